#pragma once

#include "tools/analytics-agent/GsaClient.h"
#include "tools/analytics-agent/GsaTracker.h"

class GPathName;

// A tracker that reports through a client.
class PMacAnalyticsImp : public GsaTracker {
  public:
    PMacAnalyticsImp(std::unique_ptr<GsaClient> client, const GString& productID, const GString& serviceURL,
                     const GString& productEdition, const GString& productVersion, const GString& productBuild,
                     const GString& productLanguage, const GPathName& storageLocation);
    ~PMacAnalyticsImp() override;

    void Start() override;
    void Stop() override;
    void SetPrivacyMode(int32_t privacyType) override;
    void SetCustomProperty(int32_t index, const GString& value) override;
    bool IsStarted() const override { return isStarted_; }
    void TrackEvent(const GString& category, const GString& name) override;

  private:
    const std::unique_ptr<GsaClient> client_;
    const GsaClientConfiguration configuration_;
    int32_t privacyType_ = kPrivacyUndecided;
    bool isStarted_ = false;
};
