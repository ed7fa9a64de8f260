#include "colour/management/engines/GBCMColorWorld.h"

#include "colour/management/GCException.h"
#include "colour/management/engines/BCMEngineManager.h"
#include "colour/management/engines/GBCMConverterFactory.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GHashMap.h"

namespace {

// Profiles stay open with the tables that have been read from them: the next transform often starts or ends with the
// same one.
struct OpenProfile {
    GCProfileRef profile;  // keeps the key alive
    BCMEngineProfileRef opened;
};

struct Cache {
    GHashMap<GBCMColorWorldKey, GBCMColorWorldRef> worlds;
    GHashMap<const GCICCProfile*, OpenProfile> profiles;
};

Cache& GetCache() {
    static auto& cache = *new Cache;
    return cache;
}

BCMEngineProfileRef Open(const GCProfileRef& profile) {
    if (!profile) throw BCMException(BCMEngineProfile::kInvalid);
    auto& profiles = GetCache().profiles;
    if (profiles.GetCount() >= kMaxColorWorlds && !profiles.Find(profile.Get())) profiles.RemoveAll();
    OpenProfile& entry = profiles[profile.Get()];
    if (!entry.opened) {
        entry.profile = profile;
        entry.opened = BCMEngineManager::Get()->OpenProfile(profile->GetData());
    }
    return entry.opened;
}

int32_t EngineIntent(int32_t intent) {
    constexpr int32_t kIntents[] = {kBCMNoIntent, kBCMPerceptual, kBCMSaturation, kBCMRelative, kBCMAbsolute};
    return intent >= 1 && intent <= 4 ? kIntents[intent] : kBCMNoIntent;
}

BCMEngineLinkRef CreateLink(const GBCMColorWorldKey& key) {
    constexpr int32_t kBits = 16;
    const int32_t intent = EngineIntent(key.intent);
    const BCMEngineManager& engines = *BCMEngineManager::Get();
    if (key.link) {
        const auto link = engines.OpenDeviceLinkProfile(key.link->GetData());
        return engines.CreateLinkFromDeviceLink(link, intent, kBits, key.blackPointCompensation);
    }
    const BCMEngineProfileRef source = Open(key.source), destination = Open(key.destination);
    return engines.CreateLink(source, destination, intent, kBits, key.blackPointCompensation);
}

}  // namespace

uint32_t GBCMColorWorldKey::Hash() const {
    using HashOf = GHashOf<const GCICCProfile*>;
    const uint32_t profiles = HashOf::Get(source.Get()) + 3 * HashOf::Get(destination.Get()) + HashOf::Get(link.Get());
    return (profiles >> 4) + 16 * static_cast<uint32_t>(intent) + blackPointCompensation;
}

GBCMColorWorldRef GBCMColorWorld::Get(const GBCMColorWorldKey& key) {
    auto& worlds = GetCache().worlds;
    if (const GBCMColorWorldRef* known = worlds.Find(key)) return *known;
    if (worlds.GetCount() >= kMaxColorWorlds) worlds.RemoveAll();
    try {
        return worlds[key] = GMakeShared<GBCMColorWorld>(CreateLink(key));
    } catch (const BCMException&) {
        throw GCSimpleException(kGCEngineNotAccessible);
    }
}

void GBCMColorWorld::ForgetAll() {
    GetCache().worlds.RemoveAll();
    GetCache().profiles.RemoveAll();
}

void GBCMColorWorld::Convert(const GArray<double>& input, GArray<double>& output) {
    const int32_t count = input.GetCount() / link_->GetChannelCount(0);
    output.SetCount(count * link_->GetChannelCount(link_->GetProfileCount() - 1));
    if (count && !link_->MatchColors(count, input.GetData(), output.GetData())) {
        throw GCSimpleException(kGCConversionFailed);
    }
}

bool GCIsUsableProfile(const GCProfileRef& profile) try {
    return profile && profile->HasKnownColorFamily() && Open(profile)->CanBeSource();
} catch (const BCMException&) {
    return false;
}
