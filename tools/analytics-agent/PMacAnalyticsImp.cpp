#include "tools/analytics-agent/PMacAnalyticsImp.h"

#include <utility>

#include "foundation/encodings/GUTF8Encoding.h"
#include "platform/files/GPathName.h"

namespace {

constexpr double kSecondsToSynchronize = 10;

}  // namespace

PMacAnalyticsImp::PMacAnalyticsImp(std::unique_ptr<GsaClient> client, const GString& productID,
                                   const GString& serviceURL, const GString& productEdition,
                                   const GString& productVersion, const GString& productBuild,
                                   const GString& productLanguage, const GPathName& storageLocation)
    : client_(std::move(client)),
      configuration_{.serviceURL = GToUTF8(serviceURL),
                     .productID = GToUTF8(productID),
                     .productVersion = GToUTF8(productVersion),
                     .productBuild = GToUTF8(productBuild),
                     .productEdition = GToUTF8(productEdition),
                     .productLanguage = GToUTF8(productLanguage),
                     .storagePath = GToUTF8(storageLocation.GetDisplayPath())} {
    client_->Configure(configuration_);
    PMacAnalyticsImp::SetPrivacyMode(kPrivacyUndecided);
}

PMacAnalyticsImp::~PMacAnalyticsImp() {
    try {
        PMacAnalyticsImp::Stop();
    } catch (...) {
        // What wasn't sent is sent next time.
    }
}

void PMacAnalyticsImp::Start() {
    if (isStarted_ || (privacyType_ != kPrivacyAnonymous && privacyType_ != kPrivacyEverything)) return;
    GsaClientConfiguration configuration = configuration_;
    configuration.synchronizeAtStart = true;
    client_->Start(configuration);
    isStarted_ = true;
}

void PMacAnalyticsImp::Stop() {
    if (!std::exchange(isStarted_, false)) return;
    client_->Stop(kSecondsToSynchronize);
}

void PMacAnalyticsImp::SetPrivacyMode(int32_t privacyType) {
    client_->SetPrivacyMode(privacyType == kPrivacyAnonymous    ? GsaPrivacyMode::Anonymous
                            : privacyType == kPrivacyEverything ? GsaPrivacyMode::Everything
                                                                : GsaPrivacyMode::Nothing);
    privacyType_ = privacyType;
}

void PMacAnalyticsImp::SetCustomProperty(int32_t index, const GString& value) {
    client_->SetCustomProperty(GToUTF8(value), index);
}

void PMacAnalyticsImp::TrackEvent(const GString& category, const GString& name) {
    if (isStarted_) client_->TrackEvent(GToUTF8(name), GToUTF8(category), 0.0);
}
