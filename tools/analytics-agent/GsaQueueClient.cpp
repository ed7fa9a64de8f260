#include "tools/analytics-agent/GsaQueueClient.h"

#include <algorithm>
#include <utility>

using std::chrono::seconds;

namespace {

constexpr seconds kGatherEvents{2};
constexpr seconds kFirstPause{1};
constexpr seconds kLongestPause{900};

}  // namespace

void GsaQueueClient::Configure(const GsaClientConfiguration& configuration) {
    serviceURL_ = configuration.serviceURL;
    queue_.emplace(configuration.storagePath,
                   std::initializer_list<std::string_view>{configuration.productID, configuration.productVersion,
                                                           configuration.productBuild, configuration.productEdition,
                                                           configuration.productLanguage,
                                                           configuration.isMultiSession ? "true" : "false"});
}

void GsaQueueClient::SetPrivacyMode(GsaPrivacyMode mode) {
    const bool isChoice = std::exchange(hasMode_, true);
    if (mode > mode_) StopSending();
    mode_ = mode;
    if (mode == GsaPrivacyMode::Anonymous) queue_->ForgetProperties();
    if (mode == GsaPrivacyMode::Nothing && isChoice) queue_->ForgetEvents();
}

void GsaQueueClient::Start(const GsaClientConfiguration& configuration) {
    if (configuration.synchronizeAtStart) nextTry_ = Clock::now();
    Subscribe(kSignalIdle);
}

void GsaQueueClient::Stop(double timeout) {
    Unsubscribe(kSignalIdle);
    const Clock::time_point end = Clock::now() + std::chrono::milliseconds(static_cast<int64_t>(timeout * 1000));
    if (batch_.empty()) nextTry_ = Clock::now();
    // A failure moves the next try into the future and so ends this.
    while (!batch_.empty() || nextTry_ <= Clock::now()) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        if (left.count() <= 0) break;
        Work(static_cast<int>(left.count()));
    }
    StopSending();
}

void GsaQueueClient::SetCustomProperty(const std::string& value, int32_t index) {
    queue_->SetProperty(index, value);
}

void GsaQueueClient::TrackEvent(const std::string& name, const std::string& category, double value) {
    if (mode_ == GsaPrivacyMode::Nothing) return;
    queue_->Add(name, category, value, mode_ == GsaPrivacyMode::Everything);
    if (nextTry_ == Clock::time_point::max()) nextTry_ = Clock::now() + kGatherEvents;
}

void GsaQueueClient::OnMessage(int32_t, const GEmptyMessage&) {
    Work(0);
}

void GsaQueueClient::Work(int milliseconds) {
    if (batch_.empty()) {
        if (Clock::now() >= nextTry_) SendNextBatch();
        return;
    }
    const GsaUploader::State state = uploader_->Advance(milliseconds);
    if (state != GsaUploader::State::Sending) FinishBatch(state);
}

void GsaQueueClient::SendNextBatch() {
    if (!queue_->TakeTurn()) {
        nextTry_ = Clock::now() + kFirstPause;
        return;
    }
    std::optional<GsaEventQueue::Batch> batch;
    if (mode_ != GsaPrivacyMode::Nothing) batch = queue_->GetNextBatch();
    if (!batch) {
        StopSending();
        nextTry_ = Clock::time_point::max();
        return;
    }
    if (!uploader_) uploader_.emplace(serviceURL_);
    uploader_->Send(batch->key, batch->json);
    batch_ = batch->key;
}

void GsaQueueClient::FinishBatch(GsaUploader::State state) {
    const std::string batch = std::exchange(batch_, {});
    using enum GsaUploader::State;
    if ((state == Confirmed && queue_->RemoveBatch(batch)) || (state == Refused && queue_->RefuseBatch(batch))) {
        pause_ = seconds(0);
        nextTry_ = Clock::now();
        return;
    }
    StopSending();
    pause_ = std::clamp(pause_ * 2, kFirstPause, kLongestPause);
    nextTry_ = Clock::now() + pause_;
}

// Also closes the connection, whose certificates take megabytes.
void GsaQueueClient::StopSending() {
    batch_.clear();
    uploader_.reset();
    queue_->EndTurn();
}
