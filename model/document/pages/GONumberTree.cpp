#include "model/document/pages/GONumberTree.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAValues.h"

namespace {

constexpr int32_t kMaxKids = 100;
constexpr int32_t kMaxNums = 201;
constexpr int32_t kMoved = 50;

struct Keys {
    GNameKey nums{"Nums"}, kids{"Kids"}, limits{"Limits"};
};

const Keys& GetKeyNames() {
    static const Keys keys;
    return keys;
}

// Not set when there is none.
GAArray GetArray(const GADict& node, GNameKey key) {
    const GAObject value = node.Get(key);
    return value.GetType() == GAType::Array ? value.ToArray() : GAArray();
}

// Not set in a leaf.
GAArray GetKids(const GADict& node) {
    const GAArray kids = GetArray(node, GetKeyNames().kids);
    return kids.IsSet() && kids.GetCount() > 0 ? kids : GAArray();
}

int32_t CountPairs(const GAArray& nums) {
    return nums.IsSet() ? nums.GetCount() / 2 : 0;
}

int32_t GetKey(const GAArray& nums, int32_t pair) {
    return nums.GetNumber(pair * 2).GetInt();
}

bool IsEmpty(const GADict& node) {
    return !GetKids(node).IsSet() && CountPairs(GetArray(node, GetKeyNames().nums)) == 0;
}

// How far the key is from a node's range: 0 inside, and for nodes without one.
int64_t GetDistance(const GADict& node, int32_t key) {
    const GAArray limits = GetArray(node, GetKeyNames().limits);
    if (!limits.IsSet()) return 0;
    const int64_t low = limits.GetNumber(0).GetInt(), high = limits.GetNumber(1).GetInt();
    return key > high ? key - high : key < low ? low - key : 0;
}

void PutNumber(const GAArray& array, int32_t index, int32_t number) {
    array.Put(index, GANumber(array.GetDoc(), number, GAStorage::Direct));
}

GAArray PutNewArray(const GADict& node, GNameKey key) {
    const GAArray array(node.GetDoc(), GAStorage::Direct);
    node.Put(key, array);
    return array;
}

void MoveTail(const GAArray& from, int32_t first, int32_t count, const GAArray& to) {
    for (int32_t i = 0; i < count; ++i) {
        const GAObject value = from.Get(first);
        from.Remove(first);
        to.Append(value);
    }
}

}  // namespace

struct GONumberTree::Walk {
    // False when the node is to be passed over. Balanced by Leave.
    bool Enter(const GADict& node) { return depth < kMaxPageTreeDepth && seen.insert(node).second && ++depth; }
    void Leave() { --depth; }

    std::unordered_set<GAObject, GAObjectIdentityHash> seen;
    int32_t depth = 0;
};

GONumberTree::GONumberTree(const GADict& root) : root_(root) {
    if (!root.Has(GetKeyNames().nums) && !root.Has(GetKeyNames().kids)) PutNewArray(root, GetKeyNames().nums);
}

bool GONumberTree::Get(int32_t key, GAObject& value) const {
    value = GANull();
    Walk walk;
    return LookupIn(root_, key, value, walk);
}

bool GONumberTree::LookupIn(const GADict& node, int32_t key, GAObject& value, Walk& walk) {
    if (GetDistance(node, key) > 0 || !walk.Enter(node)) return false;
    bool isFound = false;
    if (const GAArray kids = GetKids(node); kids.IsSet()) {
        for (int32_t i = 0; i < kids.GetCount() && !isFound; ++i) isFound = LookupIn(kids.GetDict(i), key, value, walk);
    } else {
        const GAArray nums = GetArray(node, GetKeyNames().nums);
        for (int32_t i = 0; i < CountPairs(nums) && !isFound; ++i) {
            isFound = GetKey(nums, i) == key;
            if (isFound) value = nums.Get(i * 2 + 1);
        }
    }
    walk.Leave();
    return isFound;
}

// The root stays the root: what it held moves below it.
void GONumberTree::Insert(int32_t key, const GAObject& value) {
    InsertInto(root_, key, value, 0);
    const GADict sibling = SplitNode(root_);
    if (!sibling.IsSet()) return;
    GAArray kids = GetKids(root_);
    if (!kids.IsSet()) {
        const GAObject nums = root_.Get(GetKeyNames().nums);
        root_.Remove(GetKeyNames().nums);
        const GADict first = NewNode(root_.GetDoc());
        first.Put(GetKeyNames().nums, nums);
        UpdateLimits(first);
        kids = PutNewArray(root_, GetKeyNames().kids);
        kids.Append(first);
    }
    kids.Append(sibling);
    UpdateLimits(root_);
}

void GONumberTree::InsertInto(const GADict& node, int32_t key, const GAObject& value, int32_t depth) {
    const GAArray kids = GetKids(node);
    if (!kids.IsSet()) return InsertIntoLeaf(node, key, value);
    if (depth == kMaxPageTreeDepth) throw GAExWrongObjectType();
    int32_t nearest = 0;
    int64_t distance = INT64_MAX;
    for (int32_t i = 0; i < kids.GetCount() && distance > 0; ++i) {
        const int64_t candidate = GetDistance(kids.GetDict(i), key);
        if (candidate >= distance) continue;
        nearest = i;
        distance = candidate;
    }
    const GADict kid = kids.GetDict(nearest);
    InsertInto(kid, key, value, depth + 1);
    if (const GADict sibling = SplitNode(kid); sibling.IsSet()) kids.Insert(nearest + 1, sibling);
    UpdateLimits(node);
}

void GONumberTree::InsertIntoLeaf(const GADict& node, int32_t key, const GAObject& value) {
    GAArray nums = GetArray(node, GetKeyNames().nums);
    if (!nums.IsSet()) nums = PutNewArray(node, GetKeyNames().nums);
    if (node.Has(GetKeyNames().kids)) node.Remove(GetKeyNames().kids);
    int32_t pair = 0;
    while (pair < CountPairs(nums) && GetKey(nums, pair) < key) ++pair;
    if (pair < CountPairs(nums) && GetKey(nums, pair) == key) {
        nums.Put(pair * 2 + 1, value);
    } else {
        nums.Insert(pair * 2, GANumber(node.GetDoc(), key, GAStorage::Direct));
        nums.Insert(pair * 2 + 1, value);
    }
    UpdateLimits(node);
}

bool GONumberTree::Remove(int32_t key) {
    Walk walk;
    return RemoveFrom(root_, key, walk);
}

bool GONumberTree::RemoveFrom(const GADict& node, int32_t key, Walk& walk) {
    if (GetDistance(node, key) > 0 || !walk.Enter(node)) return false;
    bool isRemoved = false;
    if (const GAArray kids = GetKids(node); kids.IsSet()) {
        for (int32_t i = 0; i < kids.GetCount() && !isRemoved; ++i) {
            const GADict kid = kids.GetDict(i);
            isRemoved = RemoveFrom(kid, key, walk);
            if (isRemoved && IsEmpty(kid)) kids.Remove(i);
        }
    } else {
        const GAArray nums = GetArray(node, GetKeyNames().nums);
        for (int32_t i = 0; i < CountPairs(nums) && !isRemoved; ++i) {
            if (GetKey(nums, i) != key) continue;
            nums.Remove(i * 2 + 1);
            nums.Remove(i * 2);
            isRemoved = true;
        }
    }
    if (isRemoved) UpdateLimits(node);
    walk.Leave();
    return isRemoved;
}

void GONumberTree::GetKeys(GArray<int32_t>& keys) const {
    keys.RemoveAll();
    Walk walk;
    CollectKeys(root_, keys, walk);
}

void GONumberTree::CollectKeys(const GADict& node, GArray<int32_t>& keys, Walk& walk) {
    if (!walk.Enter(node)) return;
    if (const GAArray kids = GetKids(node); kids.IsSet()) {
        for (int32_t i = 0; i < kids.GetCount(); ++i) CollectKeys(kids.GetDict(i), keys, walk);
    } else {
        const GAArray nums = GetArray(node, GetKeyNames().nums);
        for (int32_t i = 0; i < CountPairs(nums); ++i) keys.Append(GetKey(nums, i));
    }
    walk.Leave();
}

int32_t GONumberTree::FirstKey(const GADict& node) {
    GADict leaf = node;
    GAArray kids = GetKids(leaf);
    for (int32_t depth = 0; kids.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        leaf = kids.GetDict(0);
        kids = GetKids(leaf);
    }
    const GAArray nums = GetArray(leaf, GetKeyNames().nums);
    return CountPairs(nums) > 0 ? GetKey(nums, 0) : 0;
}

int32_t GONumberTree::LastKey(const GADict& node) {
    GADict leaf = node;
    GAArray kids = GetKids(leaf);
    for (int32_t depth = 0; kids.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        leaf = kids.GetDict(kids.GetCount() - 1);
        kids = GetKids(leaf);
    }
    const GAArray nums = GetArray(leaf, GetKeyNames().nums);
    return CountPairs(nums) > 0 ? GetKey(nums, CountPairs(nums) - 1) : 0;
}

void GONumberTree::UpdateLimits(const GADict& node) {
    const GAArray limits = GetArray(node, GetKeyNames().limits);
    if (!limits.IsSet()) return;
    const int32_t first = FirstKey(node), last = LastKey(node);
    if (limits.GetNumber(0).GetInt() != first) PutNumber(limits, 0, first);
    if (limits.GetNumber(1).GetInt() != last) PutNumber(limits, 1, last);
}

GADict GONumberTree::SplitNode(const GADict& node) {
    const GAArray kids = GetKids(node), nums = GetArray(node, GetKeyNames().nums);
    const bool isLeaf = !kids.IsSet();
    if (isLeaf ? !nums.IsSet() || nums.GetCount() <= kMaxNums : kids.GetCount() <= kMaxKids) return {};
    const GADict sibling = NewNode(node.GetDoc());
    if (isLeaf) {
        const GAArray moved = PutNewArray(sibling, GetKeyNames().nums);
        MoveTail(nums, (CountPairs(nums) - kMoved) * 2, kMoved * 2, moved);
    } else {
        MoveTail(kids, kids.GetCount() - kMoved, kMoved, PutNewArray(sibling, GetKeyNames().kids));
    }
    UpdateLimits(sibling);
    UpdateLimits(node);
    return sibling;
}

GADict GONumberTree::NewNode(const GADoc& doc) {
    const GADict node(doc, GAStorage::Indirect);
    const GAArray limits = PutNewArray(node, GetKeyNames().limits);
    PutNumber(limits, 0, 0);
    PutNumber(limits, 1, 0);
    return node;
}
