#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <utility>

#include "pdf/objects/values/GAObject.h"

// The policy of GAObjectImp::Hash: containers take one from the remaining depth, hash their contents through the
// strategy while it is 0 or more, and put it back.
class GAHashingStrategy {
  public:
    explicit GAHashingStrategy(int32_t depth) : depth_(depth) {}
    virtual ~GAHashingStrategy() = default;

    virtual int32_t Hash(const GAObject& object) = 0;

    // Lowers the depth for a scope.
    class Level {
      public:
        explicit Level(GAHashingStrategy& strategy) : strategy_(strategy) { --strategy_.depth_; }
        ~Level() { ++strategy_.depth_; }
        Level(const Level&) = delete;
        Level& operator=(const Level&) = delete;
        bool MayLookInside() const { return strategy_.depth_ >= 0; }

      private:
        GAHashingStrategy& strategy_;
    };

  protected:
    int32_t GetDepth() const { return depth_; }

  private:
    int32_t depth_;
};

// Hashes the objects it is given, and every indirect one below them, once for each depth.
class GACachingHashingStrategy : public GAHashingStrategy {
  public:
    explicit GACachingHashingStrategy(int32_t depth) : GAHashingStrategy(depth), initialDepth_(depth) {}

    int32_t Hash(const GAObject& object) override;

  private:
    using Key = std::pair<GAObject, int32_t>;
    struct KeyHash {
        size_t operator()(const Key& key) const { return GAObjectIdentityHash()(key.first) ^ key.second; }
    };

    const int32_t initialDepth_;
    std::unordered_map<Key, int32_t, KeyHash> hashes_;
};
