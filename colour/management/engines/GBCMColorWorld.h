#pragma once

#include <cstdint>

#include "colour/management/GCConversionInfo.h"
#include "colour/management/engines/BCMEngineLink.h"

// What tells transforms apart. Profiles are known by their objects, of which there is one for each profile.
struct GBCMColorWorldKey {
    GCProfileRef source, destination, link;
    int32_t intent = 0;  // of the colour settings
    bool blackPointCompensation = false;

    bool operator==(const GBCMColorWorldKey&) const = default;
    uint32_t Hash() const;
};

// An engine's transform between two profiles, or through one device link.
class GBCMColorWorld : public GRefCount {
  public:
    // The transform for a key, which is kept for the next who asks. Throws GCSimpleException 1200003 when there is
    // none.
    static GSharedObject<GBCMColorWorld> Get(const GBCMColorWorldKey& key);
    static void ForgetAll();

    explicit GBCMColorWorld(BCMEngineLinkRef link) : link_(std::move(link)) {}

    // As many whole colours as there are. Throws 1200004 when the engine fails.
    void Convert(const GArray<double>& input, GArray<double>& output);

  private:
    BCMEngineLinkRef link_;
};

using GBCMColorWorldRef = GSharedObject<GBCMColorWorld>;
