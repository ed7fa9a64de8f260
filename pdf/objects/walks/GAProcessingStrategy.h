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
    std::unordered_set<GAObjectPair> _visited;
    bool _first = true;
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
        : _checkValues(checkValues), _keysInclude(keysInclude) {}

    bool ShouldProcess(const GAObject& object) override { return !_excluded.contains(object); }
    bool ShouldProcessEntry(GNameKey key, const GAObject& value) override;
    void AddObject(const GAObject& object) { _excluded.insert(object); }
    void AddKey(GNameKey key) { _keys.push_back(key); }

  private:
    const bool _checkValues;
    const bool _keysInclude;
    std::unordered_set<GAObject, GAObjectIdentityHash> _excluded;
    std::vector<GNameKey> _keys;
};
