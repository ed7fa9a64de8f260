#include "pdf/objects/document/GAObjectCache.h"

#include <vector>

#include "pdf/objects/document/GAObjectCacheRegistry.h"

GAObjectCache::GAObjectCache(const GADoc& doc) : doc_(doc), valid_(true) {
    if (auto* registry = GAObjectCacheRegistry::Get()) {
        valid_ = registry->IsValid(doc);
        registry->Add(*this);
    }
}

GAObjectCache::~GAObjectCache() {
    if (auto* registry = GAObjectCacheRegistry::Get()) registry->Remove(*this);
}

void GAObjectCache::SetValid(bool valid) {
    if (valid == valid_) return;
    valid_ = valid;
    ValidityChanged(valid);
}

static std::unique_ptr<GAObjectCacheRegistry> registryOfProcess;

GAObjectCacheRegistry* GAObjectCacheRegistry::Get() {
    return registryOfProcess.get();
}
void GAObjectCacheRegistry::Create() {
    registryOfProcess.reset(new GAObjectCacheRegistry);
}
void GAObjectCacheRegistry::Destroy() {
    registryOfProcess.reset();
}

GAObjectCacheRegistry::GAObjectCacheRegistry() {
    GReceiver<GADoc>::Subscribe(GASignalReleaseCaches);
    GReceiver<GADoc>::Subscribe(GASignalDidClose);
    GReceiver<GADocDidSaveMessage>::Subscribe(GASignalDidSave);
}

void GAObjectCacheRegistry::Add(GAObjectCache& cache) {
    caches_[cache.GetDoc().GetObject()].insert(&cache);
}

void GAObjectCacheRegistry::Remove(GAObjectCache& cache) {
    auto found = caches_.find(cache.GetDoc().GetObject());
    if (found == caches_.end()) return;
    found->second.erase(&cache);
    if (found->second.empty()) caches_.erase(found);
}

void GAObjectCacheRegistry::SetValidity(const GADoc& doc, bool valid) {
    if (valid) {
        invalid_.erase(doc.GetObject());
    } else {
        invalid_.insert(doc.GetObject());
    }
    auto found = caches_.find(doc.GetObject());
    if (found == caches_.end()) return;
    // A cache may delete itself and others when it is told.
    std::vector<GAObjectCache*> told(found->second.begin(), found->second.end());
    for (GAObjectCache* cache : told) {
        found = caches_.find(doc.GetObject());
        if (found != caches_.end() && found->second.contains(cache)) cache->SetValid(valid);
    }
}

void GAObjectCacheRegistry::OnMessage(int32_t id, const GADoc& doc) {
    if (id == GASignalReleaseCaches) return SetValidity(doc, false);
    caches_.erase(doc.GetObject());
    invalid_.erase(doc.GetObject());
}

void GAObjectCacheRegistry::OnMessage(int32_t, const GADocDidSaveMessage& message) {
    SetValidity(message.doc, true);
}
