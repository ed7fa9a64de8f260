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
    explicit GAHashingStrategy(int32_t depth) : _depth(depth) {}
    virtual ~GAHashingStrategy() = default;

    virtual int32_t Hash(const GAObject& object) = 0;

    // Lowers the depth for a scope.
    class Level {
      public:
        explicit Level(GAHashingStrategy& strategy) : _strategy(strategy) { --_strategy._depth; }
        ~Level() { ++_strategy._depth; }
        Level(const Level&) = delete;
        Level& operator=(const Level&) = delete;
        bool MayLookInside() const { return _strategy._depth >= 0; }

      private:
        GAHashingStrategy& _strategy;
    };

  protected:
    int32_t GetDepth() const { return _depth; }

  private:
    int32_t _depth;
};

// Hashes the objects it is given, and every indirect one below them, once for each depth.
class GACachingHashingStrategy : public GAHashingStrategy {
  public:
    explicit GACachingHashingStrategy(int32_t depth) : GAHashingStrategy(depth), _initialDepth(depth) {}

    int32_t Hash(const GAObject& object) override;

  private:
    using Key = std::pair<GAObject, int32_t>;
    struct KeyHash {
        size_t operator()(const Key& key) const { return GAObjectIdentityHash()(key.first) ^ key.second; }
    };

    const int32_t _initialDepth;
    std::unordered_map<Key, int32_t, KeyHash> _hashes;
};
