#include "model/document/catalog/GONativeBookmarkImp.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "colour/spaces/GOColorValue.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/catalog/GOBookmark.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

struct Keys {
    GNameKey parent{"Parent"}, first{"First"}, last{"Last"}, prev{"Prev"}, next{"Next"}, count{"Count"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

// Not set where there is none.
void SetLink(const GADict& item, GNameKey key, const GADict& link) {
    if (link.IsSet()) {
        item.Put(key, link);
    } else if (item.Has(key)) {
        item.Remove(key);
    }
}

// Makes two items neighbours. One that isn't set stands for the end of the parent's list.
void Join(const GADict& parent, const GADict& before, const GADict& after) {
    before.IsSet() ? SetLink(before, GetKeys().next, after) : SetLink(parent, GetKeys().first, after);
    after.IsSet() ? SetLink(after, GetKeys().prev, before) : SetLink(parent, GetKeys().last, before);
}

int32_t GetCount(const GADict& item) {
    return item.Has(GetKeys().count) ? item.GetNumber(GetKeys().count).GetInt() : 0;
}

void PutCount(const GADict& item, int64_t count) {
    item.Put(GetKeys().count, GANumber(item.GetDoc(), GToInt32(count), GAStorage::Direct));
}

using SeenItems = std::unordered_set<GAObject, GAObjectIdentityHash>;

int64_t CountVisible(const GADict& parent) {
    int64_t count = 0;
    SeenItems seen;
    GADict child = GAFindDict(parent, GetKeys().first);
    while (child.IsSet() && seen.insert(child).second) {
        count += int64_t(1) + std::max(GetCount(child), 0);
        child = GAFindDict(child, GetKeys().next);
    }
    return count;
}

// Nothing can refer to a direct dictionary.
void MendLink(const GADict& item, GNameKey key, const GADict& link) {
    if (GAFindDict(item, key) != link && (!link.IsSet() || link.IsIndirect())) SetLink(item, key, link);
}

// Adds the children to those whose own are still to be mended.
void MendChildren(const GADict& parent, SeenItems& seen, std::vector<GADict>& open) {
    const GNameKey title("Title");
    GADict last;
    GADict item = GAFindDict(parent, GetKeys().first);
    for (; item.IsSet() && seen.insert(item).second; item = GAFindDict(item, GetKeys().next)) {
        if (item.Has(title)) {
            MendLink(item, GetKeys().parent, parent);
            MendLink(item, GetKeys().prev, last);
            open.push_back(item);
        }
        last = item;
    }
    // A list may go on behind an item that can't be read, and then only the last link leads there.
    const bool isWhole = last.IsSet() ? last.Has(title) && !last.Has(GetKeys().next) : !parent.Has(GetKeys().first);
    // A last link to the parent itself leads to no item.
    if (isWhole || GAFindDict(parent, GetKeys().last) == parent) MendLink(parent, GetKeys().last, last);
}

}  // namespace

void GOMendOutline(const GADict& root) {
    const GAUnnoticedEdit edit(root.GetDoc());
    SeenItems seen{root};
    std::vector<GADict> open{root};
    while (!open.empty()) {
        const GADict parent = open.back();
        open.pop_back();
        MendChildren(parent, seen, open);
    }
}

void GONativeBookmarkImp::UpdateCounts(const GADict& item) {
    GADict parent = GAFindDict(item, GetKeys().parent);
    for (int32_t depth = 0; parent.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        PutCount(parent, CountVisible(parent));
        parent = GAFindDict(parent, GetKeys().parent);
    }
}

void GONativeBookmarkImp::Insert(const GADict& parent, const GADict& before, const GADict& item, const GADict& after) {
    Join(parent, before, item);
    Join(parent, item, after);
    item.Put(GetKeys().parent, parent);
    UpdateCounts(item);
}

// Where the parent and the neighbours disagree about an item's place, others would go with it: it stays.
void GONativeBookmarkImp::Remove(const GADict& parent, const GADict& before, const GADict& item, const GADict& after) {
    const bool isFirst = GAFindDict(parent, GetKeys().first) == item,
               isLast = GAFindDict(parent, GetKeys().last) == item;
    if (isFirst == before.IsSet() || isLast == after.IsSet()) throw GAExWrongObjectType();
    Join(parent, before, after);
    UpdateCounts(item);
    for (const GNameKey key : {GetKeys().parent, GetKeys().prev, GetKeys().next}) SetLink(item, key, GADict());
}

void GONativeBookmarkImp::AppendChild(GOBookmark& bookmark) {
    const GADict& parent = bookmark_.GetDict();
    const GADict last = GAFindDict(parent, GetKeys().last);
    Insert(parent, last, bookmark.GetDict(), last.IsSet() ? GAFindDict(last, GetKeys().next) : GADict());
}

void GONativeBookmarkImp::InsertBefore(GOBookmark& bookmark) {
    const GADict& item = bookmark_.GetDict();
    Insert(item.GetDict(GetKeys().parent), GAFindDict(item, GetKeys().prev), bookmark.GetDict(), item);
}

void GONativeBookmarkImp::InsertAfter(GOBookmark& bookmark) {
    const GADict& item = bookmark_.GetDict();
    Insert(item.GetDict(GetKeys().parent), item, bookmark.GetDict(), GAFindDict(item, GetKeys().next));
}

void GONativeBookmarkImp::RemoveNext() {
    const GADict& item = bookmark_.GetDict();
    const GADict next = GAFindDict(item, GetKeys().next);
    if (next.IsSet()) Remove(item.GetDict(GetKeys().parent), item, next, GAFindDict(next, GetKeys().next));
}

void GONativeBookmarkImp::RemovePrev() {
    const GADict& item = bookmark_.GetDict();
    const GADict prev = GAFindDict(item, GetKeys().prev);
    if (prev.IsSet()) Remove(item.GetDict(GetKeys().parent), GAFindDict(prev, GetKeys().prev), prev, item);
}

void GONativeBookmarkImp::RemoveFirstChild() {
    const GADict& parent = bookmark_.GetDict();
    const GADict first = GAFindDict(parent, GetKeys().first);
    if (first.IsSet()) Remove(parent, GADict(), first, GAFindDict(first, GetKeys().next));
}

void GONativeBookmarkImp::RemoveLastChild() {
    const GADict& parent = bookmark_.GetDict();
    const GADict last = GAFindDict(parent, GetKeys().last);
    if (last.IsSet()) Remove(parent, GAFindDict(last, GetKeys().prev), last, GAFindDict(last, GetKeys().next));
}

void GONativeBookmarkImp::SetOpen(bool open) {
    const GADict& item = bookmark_.GetDict();
    const int32_t count = GetCount(item);
    if (open ? count >= 0 : count <= 0) return;
    PutCount(item, -int64_t(count));
    UpdateCounts(item);
}

void GONativeBookmarkImp::SetFlags(int32_t flags) {
    const GADict& item = bookmark_.GetDict();
    item.Put(GNameKey("F"), GANumber(item.GetDoc(), flags, GAStorage::Direct));
}

void GONativeBookmarkImp::SetColor(const GORGBValue& color) {
    const GADict& item = bookmark_.GetDict();
    const GAArray components(item.GetDoc(), GAStorage::Indirect);
    double values[3];
    color.GetRGB(values[0], values[1], values[2]);
    for (const double value : values) components.Append(GANumber(item.GetDoc(), value, GAStorage::Direct));
    item.Put(GNameKey("C"), components);
}
