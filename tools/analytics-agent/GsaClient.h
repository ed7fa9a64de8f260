#pragma once

#include <cstdint>
#include <string>

#include "foundation/memory/GNonCopyable.h"

// What a client must know of the product whose use it reports. All texts are UTF-8.
struct GsaClientConfiguration {
    std::string serviceURL;
    std::string productID;
    std::string productVersion;
    std::string productBuild;
    bool isMultiSession = false;
    std::string productEdition;
    std::string productLanguage;
    std::string storagePath;
    bool synchronizeAtStart = false;
};

enum class GsaPrivacyMode : int32_t {
    Everything = 0,
    Anonymous = 1,  // events without custom properties
    Nothing = 2,    // neither stored nor sent
};

// Reports the use of a product to an analytics service. Nothing here waits for the network but Stop.
class GsaClient : GNonCopyable {
  public:
    virtual ~GsaClient() = default;

    virtual void Configure(const GsaClientConfiguration& configuration) = 0;
    virtual void SetPrivacyMode(GsaPrivacyMode mode) = 0;
    virtual void Start(const GsaClientConfiguration& configuration) = 0;
    // Sends what waits, for so many seconds at most.
    virtual void Stop(double timeout) = 0;
    // Describes the events that follow.
    virtual void SetCustomProperty(const std::string& value, int32_t index) = 0;
    virtual void TrackEvent(const std::string& name, const std::string& category, double value) = 0;
};
