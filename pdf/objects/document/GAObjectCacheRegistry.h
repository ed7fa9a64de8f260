#pragma once

#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "foundation/signals/GSignal.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GAObjectCache.h"

// Tells the caches of a document when they become invalid and valid again. It exists while the layer is started. When a
// document closes it is forgotten: its caches live on, but are told nothing more.
class GAObjectCacheRegistry : public GReceiver<GADoc>, public GReceiver<GADocDidSaveMessage> {
  public:
    // Null while the layer isn't started.
    static GAObjectCacheRegistry* Get();
    static void Create();
    static void Destroy();

    void Add(GAObjectCache& cache);
    void Remove(GAObjectCache& cache);
    bool IsValid(const GADoc& doc) const { return !invalid_.contains(doc.GetObject()); }
    void SetValidity(const GADoc& doc, bool valid);

    void OnMessage(int32_t id, const GADoc& doc) override;
    void OnMessage(int32_t id, const GADocDidSaveMessage& message) override;

  private:
    GAObjectCacheRegistry();

    // Keyed by the documents' values.
    std::unordered_set<GAObject, GAObjectIdentityHash> invalid_;
    std::unordered_map<GAObject, std::unordered_set<GAObjectCache*>, GAObjectIdentityHash> caches_;
};
