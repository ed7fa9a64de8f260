#include "visitors/GOVOutputIntentCache.h"

#include <algorithm>

#include "colour/management/GCICCProfileCache.h"
#include "foundation/signals/GSignal.h"
#include "foundation/streams/GInStream.h"
#include "model/document/catalog/GOOutputIntent.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GAValues.h"

class GOVOutputIntentCache::Listener : public GReceiver<GADoc> {
  public:
    explicit Listener(GOVOutputIntentCache& cache) : cache_(cache) {
        for (int32_t id : {GASignalReleaseCaches, GASignalDidUndo, GASignalDidRedo}) Subscribe(id);
    }
    void OnMessage(int32_t, const GADoc& doc) override {
        std::erase_if(cache_.profiles_, [&](const auto& entry) { return entry.first == doc; });
    }

  private:
    GOVOutputIntentCache& cache_;
};

GOVOutputIntentCache::GOVOutputIntentCache() : listener_(std::make_unique<Listener>(*this)) {}
GOVOutputIntentCache::~GOVOutputIntentCache() = default;

static std::unique_ptr<GOVOutputIntentCache>& GetHolder() {
    static std::unique_ptr<GOVOutputIntentCache> cache;
    return cache;
}

GOVOutputIntentCache& GOVOutputIntentCache::GetInstance() {
    auto& cache = GetHolder();
    if (!cache) cache.reset(new GOVOutputIntentCache);
    return *cache;
}

void GOVOutputIntentCache::Destroy() {
    GetHolder().reset();
}

static GSharedObject<GCICCProfile> ReadProfile(const GADict& intent) {
    const GAObject stream = GOOutputIntentGetDestProfile(intent);
    if (stream.GetType() != GAType::Stream) return nullptr;
    const std::unique_ptr<GInStream> data = stream.ToStream().GetStream(true);
    const GSharedObject<GCICCProfile> profile = GCICCProfileCache::Get()->GetProfileFromStream(*data);
    return profile && profile->HasKnownColorFamily() ? profile : nullptr;
}

static GSharedObject<GCICCProfile> FindProfile(const GADoc& doc) try {
    for (const GADict& intent : GOGetOutputIntents(doc)) {
        if (auto profile = ReadProfile(intent)) return profile;
    }
    return nullptr;
} catch (const GException&) {
    return nullptr;
}

GSharedObject<GCICCProfile> GOVOutputIntentCache::GetOutputIntentProfile(const GADoc& doc) {
    const auto known = std::ranges::find(profiles_, doc, [](const auto& entry) { return entry.first; });
    if (known != profiles_.end()) return known->second;
    return profiles_.emplace_back(doc, FindProfile(doc)).second;
}
