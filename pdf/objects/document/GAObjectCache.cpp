#include "pdf/objects/document/GAObjectCache.h"

#include <vector>

#include "pdf/objects/document/GAObjectCacheRegistry.h"

GAObjectCache::GAObjectCache(const GADoc& doc) : _doc(doc), _valid(true) {
    if (auto* registry = GAObjectCacheRegistry::Get()) {
        _valid = registry->IsValid(doc);
        registry->Add(*this);
    }
}

GAObjectCache::~GAObjectCache() {
    if (auto* registry = GAObjectCacheRegistry::Get()) registry->Remove(*this);
}

void GAObjectCache::SetValid(bool valid) {
    if (valid == _valid) return;
    _valid = valid;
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
    _caches[cache.GetDoc().GetObject()].insert(&cache);
}

void GAObjectCacheRegistry::Remove(GAObjectCache& cache) {
    auto found = _caches.find(cache.GetDoc().GetObject());
    if (found == _caches.end()) return;
    found->second.erase(&cache);
    if (found->second.empty()) _caches.erase(found);
}

void GAObjectCacheRegistry::SetValidity(const GADoc& doc, bool valid) {
    if (valid) {
        _invalid.erase(doc.GetObject());
    } else {
        _invalid.insert(doc.GetObject());
    }
    auto found = _caches.find(doc.GetObject());
    if (found == _caches.end()) return;
    // A cache may delete itself and others when it is told.
    std::vector<GAObjectCache*> told(found->second.begin(), found->second.end());
    for (GAObjectCache* cache : told) {
        found = _caches.find(doc.GetObject());
        if (found != _caches.end() && found->second.contains(cache)) cache->SetValid(valid);
    }
}

void GAObjectCacheRegistry::OnMessage(int32_t id, const GADoc& doc) {
    if (id == GASignalReleaseCaches) return SetValidity(doc, false);
    _caches.erase(doc.GetObject());
    _invalid.erase(doc.GetObject());
}

void GAObjectCacheRegistry::OnMessage(int32_t, const GADocDidSaveMessage& message) {
    SetValidity(message.doc, true);
}
