#pragma once

#include <unordered_set>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GAObjectPair.h"

// Decides how far GAObject::Accept goes, and remembers which indirect objects it has visited. Objects visited in one
// walk stay visited in the next.
class GAProcessingStrategy {
  public:
    virtual ~GAProcessingStrategy() = default;

    virtual bool ShouldProcess(const GAObject& object) = 0;
    virtual bool ShouldProcessEntry(GNameKey key, const GAObject& value) = 0;

    bool IsVisited(const GAObject& object) const;
    // Keeps indirect objects, and the first object whatever its storage.
    void MarkVisited(const GAObject& object);

  private:
    std::unordered_set<GAObjectPair> visited_;
    bool first_ = true;
};

class GADeepProcessingStrategy : public GAProcessingStrategy {
  public:
    bool ShouldProcess(const GAObject&) override { return true; }
    bool ShouldProcessEntry(GNameKey, const GAObject&) override { return true; }
};

// Stays out of the objects that were added, and follows only the keys that were added, or all but these.
class GAPartialProcessingStrategy : public GAProcessingStrategy {
  public:
    // With checkValues, an entry whose value is one of the excluded objects isn't followed either.
    GAPartialProcessingStrategy(bool checkValues, bool keysInclude)
        : checkValues_(checkValues), keysInclude_(keysInclude) {}

    bool ShouldProcess(const GAObject& object) override { return !excluded_.contains(object); }
    bool ShouldProcessEntry(GNameKey key, const GAObject& value) override;
    void AddObject(const GAObject& object) { excluded_.insert(object); }
    void AddKey(GNameKey key) { keys_.push_back(key); }

  private:
    const bool checkValues_;
    const bool keysInclude_;
    std::unordered_set<GAObject, GAObjectIdentityHash> excluded_;
    std::vector<GNameKey> keys_;
};
