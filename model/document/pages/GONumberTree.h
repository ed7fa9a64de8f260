#pragma once

#include <cstdint>

#include "foundation/memory/GNonCopyable.h"
#include "pdf/objects/values/GADict.h"

template <class T>
class GArray;

// A number tree of a PDF document: integers in ascending order, each with a value. It is read and changed where it
// lies; this object is a short-lived view of it.
//
// A leaf has Nums, an array of keys and values in turn; any other node has Kids, and each node below the root the range
// of its keys as Limits. Nodes that grow beyond 100 kids or pairs give the last 50 to a new node; none are ever joined.
// A node whose Kids are empty is a leaf that has no pairs yet.
//
// Nodes, keys and limits of the wrong type throw GAExWrongObjectType. A node that is met again, perhaps inside itself,
// counts as empty.
class GONumberTree : GNonCopyable {
  public:
    // A dictionary that is no node yet becomes an empty leaf.
    explicit GONumberTree(const GADict& root);

    // Without such a key, value becomes the null object.
    bool Get(int32_t key, GAObject& value) const;
    // Replaces the value that the key had.
    void Insert(int32_t key, const GAObject& value);
    // False when there was no such key.
    bool Remove(int32_t key);
    // Replaces keys, in the tree's order.
    void GetKeys(GArray<int32_t>& keys) const;

  private:
    struct Walk;

    static bool LookupIn(const GADict& node, int32_t key, GAObject& value, Walk& walk);
    static void InsertInto(const GADict& node, int32_t key, const GAObject& value, int32_t depth);
    static void InsertIntoLeaf(const GADict& node, int32_t key, const GAObject& value);
    static bool RemoveFrom(const GADict& node, int32_t key, Walk& walk);
    static void CollectKeys(const GADict& node, GArray<int32_t>& keys, Walk& walk);

    static int32_t FirstKey(const GADict& node);
    static int32_t LastKey(const GADict& node);
    static void UpdateLimits(const GADict& node);
    // The new node with the last half of one that has grown too large; not set when it hasn't.
    static GADict SplitNode(const GADict& node);
    static GADict NewNode(const GADoc& doc);

    GADict root_;
};
