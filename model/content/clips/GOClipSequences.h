#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "model/content/clips/GOClippingObject.h"

// The single clips of a group, or some of them, in the order in which they came into force; groups within it don't
// count. Known by a hash that can be put together from those of its parts.
struct GOClipSequence {
    int64_t length = 0;
    uint64_t hash = 0;
    uint64_t power = 1;  // the base to the length

    void Append(const GOClipSequence& next) {
        length += next.length;
        hash = hash * next.power + next.hash;
        power *= next.power;
    }
    bool operator==(const GOClipSequence& other) const { return length == other.length && hash == other.hash; }
};

// Compares the clips of a content's objects. An object may have thousands, nearly all of which it shares with the
// object before it: their groups are looked into once, so that a comparison takes time for the new ones only.
class GOClipSequences {
  public:
    // Null has no clips.
    GOClipSequence Get(GOClippingObject* clip);
    // Whether the clip begins with all of the sequence.
    bool BeginsWith(GOClippingObject* clip, const GOClipSequence& sequence);
    // The single clips after the first ones.
    void CollectRest(GOClippingObject& clip, int64_t skipped, std::vector<GSharedObject<GOClippingObject>>& rest);

  private:
    struct Known {
        GSharedObject<GOClippingObject> clip;  // so that its address stays its own
        GOClipSequence sequence;
    };

    GOClipSequence GetFirst(GOClippingObject& clip, int64_t count);

    std::unordered_map<const GOClippingObject*, Known> known_;
};
