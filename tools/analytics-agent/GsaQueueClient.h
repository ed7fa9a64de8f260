#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "foundation/signals/GSignal.h"
#include "tools/analytics-agent/GsaClient.h"
#include "tools/analytics-agent/GsaEventQueue.h"
#include "tools/analytics-agent/GsaUploader.h"

// Puts events into a queue on disk and sends them in batches while the program is idle (signal 100). What the service
// hasn't confirmed stays in the queue and is sent again: after a pause that doubles with each failure, or by the next
// client of the same folder. A refused batch is sent in ever smaller parts, so that only the event that it was refused
// for is lost.
class GsaQueueClient : public GsaClient, GReceiver<GEmptyMessage> {
  public:
    void Configure(const GsaClientConfiguration& configuration) override;
    // A client begins with Nothing until it hears the user's choice, so only a later Nothing is a refusal, which also
    // takes back what still waits.
    void SetPrivacyMode(GsaPrivacyMode mode) override;
    void Start(const GsaClientConfiguration& configuration) override;
    void Stop(double timeout) override;
    void SetCustomProperty(const std::string& value, int32_t index) override;
    void TrackEvent(const std::string& name, const std::string& category, double value) override;

  private:
    using Clock = std::chrono::steady_clock;

    void OnMessage(int32_t id, const GEmptyMessage& message) override;
    // Goes on with sending, for so many milliseconds at most.
    void Work(int milliseconds);
    void SendNextBatch();
    void FinishBatch(GsaUploader::State state);
    void StopSending();

    std::string serviceURL_;
    std::optional<GsaEventQueue> queue_;
    GsaPrivacyMode mode_ = GsaPrivacyMode::Nothing;
    bool hasMode_ = false;
    std::optional<GsaUploader> uploader_;
    std::string batch_;  // being sent, or empty
    Clock::time_point nextTry_ = Clock::time_point::max();
    std::chrono::seconds pause_{0};
};
