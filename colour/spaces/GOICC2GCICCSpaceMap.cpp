#include "colour/spaces/GOICC2GCICCSpaceMap.h"

#include "colour/management/GCICCProfileCache.h"
#include "colour/management/engines/GBCMConverterFactory.h"
#include "colour/spaces/GOICCSpace.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GSignal.h"
#include "foundation/streams/GInStream.h"
#include "model/document/errors/GOHandles.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GAStream.h"

class GOICC2GCICCSpaceMap::Listener : public GReceiver<GADoc> {
  public:
    explicit Listener(GOICC2GCICCSpaceMap& map) : map_(map) { Subscribe(GASignalReleaseCaches); }
    void OnMessage(int32_t, const GADoc& doc) override {
        std::erase_if(map_.spaces_, [&](const auto& entry) { return GOIsDeadOrOf(entry.first, doc); });
    }

  private:
    GOICC2GCICCSpaceMap& map_;
};

GOICC2GCICCSpaceMap::GOICC2GCICCSpaceMap() : listener_(std::make_unique<Listener>(*this)) {}
GOICC2GCICCSpaceMap::~GOICC2GCICCSpaceMap() = default;

static std::unique_ptr<GOICC2GCICCSpaceMap>& GetHolder() {
    static std::unique_ptr<GOICC2GCICCSpaceMap> map;
    return map;
}

GOICC2GCICCSpaceMap& GOICC2GCICCSpaceMap::GetInstance() {
    auto& map = GetHolder();
    if (!map) map.reset(new GOICC2GCICCSpaceMap);
    return *map;
}

void GOICC2GCICCSpaceMap::Destroy() {
    GetHolder().reset();
}

// Null for a profile without usable colours: a damaged one must not lose more than its accuracy.
static std::unique_ptr<GCICCBased> MakeSpace(const GAStream& stream) {
    try {
        const std::unique_ptr<GInStream> data = stream.GetStream(true);
        if (!data) return nullptr;
        const GSharedObject<GCICCProfile> profile = GCICCProfileCache::Get()->GetProfileFromStream(*data);
        return profile && GCIsUsableProfile(profile) ? GCICCBased::Create(profile) : nullptr;
    } catch (const GException&) {
        return nullptr;
    }
}

const GCICCBased* GOICC2GCICCSpaceMap::GetGCSpace(const GOICCSpace& space) {
    const GAStream stream = space.GetArray().GetStream(1);
    auto found = spaces_.find(stream);
    if (found == spaces_.end()) found = spaces_.emplace(stream, MakeSpace(stream)).first;
    const GCICCBased* made = found->second.get();
    return made && made->GetRanges().GetCount() == 2 * space.GetComponentCount() ? made : nullptr;
}

GSharedObject<GCICCProfile> GOICC2GCICCSpaceMap::GetGCSpaceRef(const GOICCSpace& space) {
    const GCICCBased* made = GetGCSpace(space);
    return made ? made->GetProfile() : nullptr;
}
