#include "model/document/pages/GOPageTree.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GNameKey.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAInheritedPageKeys.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAIndirectEntry.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

namespace {

struct Keys {
    GNameKey type{"Type"}, kids{"Kids"}, count{"Count"}, parent{"Parent"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

}  // namespace

GAArray GOGetPageTreeKids(const GADict& node) {
    const GAObject kids = node.Get(GetKeys().kids);
    return kids.GetType() == GAType::Array ? kids.ToArray() : GAArray();
}

bool GOIsPage(const GADict& dict) {
    const GAObject type = dict.Get(GetKeys().type);
    if (type.GetType() == GAType::Name) {
        if (type.ToName().EqualsText("Page")) return true;
        if (type.ToName().EqualsText("Pages")) return false;
    }
    return !GOGetPageTreeKids(dict).IsSet();
}

int32_t GOGetDeclaredPageCount(const GADict& node) {
    return GAAsInt(node.Get(GetKeys().count), -1);
}

namespace {

// What tells a node from others. Nodes that share one array of kids are as good as one node that is listed again.
GAObject GetIdentity(const GADict& dict) {
    const GAArray kids = GOIsPage(dict) ? GAArray() : GOGetPageTreeKids(dict);
    return kids.IsSet() ? GAObject(kids) : GAObject(dict);
}

}  // namespace

GOPageWalk::GOPageWalk(const GADict& root) {
    if (GOIsPage(root)) {
        single_ = root;
    } else {
        seen_.insert(GetIdentity(root));
        levels_.push_back({GOGetPageTreeKids(root)});
    }
}

GADict GOPageWalk::Next() {
    if (single_.IsSet()) return std::exchange(single_, GADict());
    while (!levels_.empty()) {
        Level& level = levels_.back();
        if (!level.kids.IsSet() || level.next >= level.kids.GetCount()) {
            levels_.pop_back();
            continue;
        }
        const GADict kid = GAAsDict(level.kids.Get(level.next));
        const bool isPage = kid.IsSet() && GOIsPage(kid);
        ++level.next;
        if (isPage) return kid;
        if (!kid.IsSet() || seen_.contains(GetIdentity(kid))) continue;
        if (levels_.size() == size_t(kMaxPageTreeDepth)) {
            isWhole_ = false;
            continue;
        }
        seen_.insert(GetIdentity(kid));
        levels_.push_back({GOGetPageTreeKids(kid)});
    }
    return {};
}

GADict GOFindPageByLeaves(const GADict& root, int32_t index) {
    GOPageWalk walk(root);
    GADict page = walk.Next();
    while (page.IsSet() && index-- > 0) page = walk.Next();
    return page;
}

std::vector<GADict> GOGetAllPages(const GADict& root) {
    std::vector<GADict> pages;
    GOPageWalk walk(root);
    for (GADict page = walk.Next(); page.IsSet(); page = walk.Next()) pages.push_back(page);
    return pages;
}

GADict GOFindPageInTree(const GADict& root, int32_t index) {
    return GOPagePlaces(root).Get(index);
}

GADict GOGetPageTreeParent(const GADict& node) {
    return GAFindDict(node, GetKeys().parent);
}

bool GOInheritedAttribute::IsUsable(const GAObject& value) const try {
    if (value.GetType() != type) return false;
    if (GRect box; type == GAType::Array) value.ToArray().GetRect(box);
    return true;
} catch (const GAException&) {
    return false;
}

const std::array<GOInheritedAttribute, 4>& GOGetInheritedAttributes() {
    const auto& [resources, mediaBox, cropBox, rotate] = GAGetInheritedPageKeys();
    static const std::array<GOInheritedAttribute, 4> attributes = {
        {{resources, GAType::Dict}, {mediaBox, GAType::Array}, {cropBox, GAType::Array}, {rotate, GAType::Number}}};
    return attributes;
}

const GNameKey& GOGetViewModeKey() {
    static const GNameKey key("TQVM:ViewModeSupport");
    return key;
}

GADict GOGetAttributeHolder(const GADict& page, const GNameKey& key) {
    const GADict modes = GAFindDict(page, GOGetViewModeKey());
    return modes.IsSet() && key == GNameKey("Resources") && modes.Has(GNameKey("UsingAltContents")) ? modes : page;
}

GAObject GOFindInheritedEntry(const GADict& page, const GNameKey& key, GAType type) {
    GADict node = page;
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (const GAObject value = node.Get(key); value.GetType() == type) return value;
        node = GOGetPageTreeParent(node);
    }
    return GANull();
}

// The first page is found as fast without counts, and most documents are only asked for that one.
GADict GOPagePlaces::Get(int32_t place) {
    if (place < 0) return {};
    const GADict page = place == 0 ? GADict() : GetByCounts(place);
    return page.IsSet() ? page : GetLeaf(place);
}

// Passes over whole nodes by their counts, which must then be right.
GADict GOPagePlaces::GetByCounts(int32_t place) {
    GADict node = root_;
    int64_t rest = place;
    for (int32_t depth = 0; depth < kMaxPageTreeDepth; ++depth) {
        if (GOIsPage(node)) return rest == 0 ? node : GADict();
        const GAArray kids = GOGetPageTreeKids(node);
        Ends& ends = ends_[node];
        while (ends.empty() || ends.back() <= rest) {
            if (!kids.IsSet() || std::ssize(ends) >= kids.GetCount()) return {};
            const GADict kid = GAAsDict(kids.Get(int32_t(ends.size())));
            const int32_t pages = !kid.IsSet() ? 0 : GOIsPage(kid) ? 1 : GOGetDeclaredPageCount(kid);
            if (pages < 0) return {};
            ends.push_back((ends.empty() ? 0 : ends.back()) + pages);
        }
        const auto end = std::ranges::upper_bound(ends, rest);
        if (end != ends.begin()) rest -= end[-1];
        node = GAAsDict(kids.Get(int32_t(end - ends.begin())));
    }
    return {};
}

GADict GOPagePlaces::GetLeaf(int32_t place) {
    while (std::ssize(leaves_) <= place) {
        const GADict page = walk_.Next();
        if (!page.IsSet()) return {};
        leafPlaces_.emplace(page, int32_t(leaves_.size()));
        leaves_.push_back(page);
    }
    return leaves_[place];
}

int32_t GOPagePlaces::Find(const GADict& page) {
    int32_t place = FindByParents(page);
    // The first page alone is looked for without regard to counts.
    if (place > 0 || Get(place) == page) return place;
    place = FindAmongLeaves(page);
    return Get(place) == page ? place : -1;
}

int32_t GOPagePlaces::FindByParents(const GADict& page) {
    if (!GOIsPage(page)) return -1;
    int64_t place = 0;
    GADict node = page;
    for (int32_t depth = 1; node != root_; ++depth) {
        const GADict parent = GOGetPageTreeParent(node);
        if (!parent.IsSet() || depth == kMaxPageTreeDepth) return -1;
        const Places& offsets = GetOffsets(parent);
        const auto offset = offsets.find(node);
        if (offset == offsets.end()) return -1;
        place += offset->second;
        node = parent;
    }
    return GToInt32(place);
}

const GOPagePlaces::Places& GOPagePlaces::GetOffsets(const GADict& node) {
    const auto [entry, isNew] = offsets_.try_emplace(node);
    Places& offsets = entry->second;
    if (!isNew || GOIsPage(node)) return offsets;
    const GAArray kids = GOGetPageTreeKids(node);
    int64_t pages = 0;
    for (int32_t i = 0; kids.IsSet() && i < kids.GetCount() && pages >= 0; ++i) {
        const GADict kid = GAAsDict(kids.Get(i));
        if (!kid.IsSet()) continue;
        offsets.emplace(kid, GToInt32(pages));
        const int32_t count = GOIsPage(kid) ? 1 : GOGetDeclaredPageCount(kid);
        pages = count < 0 ? -1 : pages + count;
    }
    if (pages < 0 || pages != GOGetDeclaredPageCount(node)) offsets.clear();
    return offsets;
}

int32_t GOPagePlaces::FindAmongLeaves(const GADict& page) {
    GetLeaf(INT32_MAX);
    const auto leaf = leafPlaces_.find(page);
    return leaf == leafPlaces_.end() ? -1 : leaf->second;
}

namespace {

// What leads from one of the page's own objects to another leads to the other's copy.
class PageCopyStrategy : public GACloneStrategy {
  public:
    explicit PageCopyStrategy(const GADict& page)
        : own_{page, page.Get(GOGetViewModeKey()), page.Get(GNameKey("Group"))} {
        const GAObject annots = page.Get(GNameKey("Annots"));
        if (annots.GetType() != GAType::Array) return;
        own_.insert(annots);
        for (int32_t i = 0; i < annots.ToArray().GetCount(); ++i) {
            const GADict annotation = GAAsDict(annots.ToArray().Get(i));
            if (annotation.IsSet()) own_.insert({annotation, annotation.Get(GOGetViewModeKey())});
        }
    }

    GACloneAction GetElementAction(const GAObject& element) override {
        return !element.IsNull() && own_.contains(element) ? GACloneAction::Clone : GACloneAction::Share;
    }
    GACloneAction GetEntryAction(GNameKey, const GAObject& value) override { return GetElementAction(value); }

  private:
    std::unordered_set<GAObject, GAObjectIdentityHash> own_;
};

}  // namespace

GADict GOCopyPageDict(const GADict& page) {
    const GAUndoSuspender suspender(page.GetDoc());
    PageCopyStrategy strategy(page);
    GAObject copy = page;
    copy.Clone(strategy, page.GetDoc());
    copy.ToDict().Remove(GNameKey("B"));
    return copy.ToDict();
}

namespace {

class PageTreePreparation {
  public:
    explicit PageTreePreparation(const GADict& root) : seen_{GetIdentity(root)} {}

    // Answers how many pages there are below the node.
    int32_t Prepare(const GADict& node);

  private:
    // Not set for what is no kid, or is one already.
    GADict GetKid(const GAArray& kids, int32_t index);

    // Held, so that no other object can take the place of one that was seen.
    std::unordered_set<GAObject, GAObjectIdentityHash> seen_;
    int32_t depth_ = 0;
};

void PutNumber(const GADict& dict, const GNameKey& key, int32_t value) {
    const GAObject old = dict.Get(key);
    if (old.GetType() == GAType::Number && old.ToNumber().GetReal() == value) return;
    dict.Put(key, GANumber(dict.GetDoc(), value, GAStorage::Direct));
}

// Indirect values are shared among the kids, and direct ones copied. A page keeps its Resources and CropBox through
// undo and redo, which changes nothing that it shows: viewing modes replace these unrecorded, so they would hit other
// ones.
void PassOnAttributes(const GADict& node, const GADict& kid) {
    for (const GOInheritedAttribute& attribute : GOGetInheritedAttributes()) {
        const GNameKey& key = attribute.key;
        GAObject value = node.Get(key);
        if (!attribute.IsUsable(value)) continue;
        const GADict holder = GOGetAttributeHolder(kid, key);
        if (attribute.IsUsable(holder.Get(key))) continue;
        std::optional<GAUndoSuspender> unrecorded;
        if ((key == GNameKey("Resources") || key == GNameKey("CropBox")) && GOIsPage(kid))
            unrecorded.emplace(kid.GetDoc());
        value.CopyToDoc(value.GetDoc(), false);
        holder.Put(key, value);
    }
}

void RemoveAttributes(const GADict& node) {
    for (const GOInheritedAttribute& attribute : GOGetInheritedAttributes()) {
        if (node.Has(attribute.key)) node.Remove(attribute.key);
    }
}

GADict PageTreePreparation::GetKid(const GAArray& kids, int32_t index) {
    const GADict kid = GAAsDict(kids.Get(index));
    if (!kid.IsSet() || seen_.insert(GetIdentity(kid)).second) return kid;
    if (!GOIsPage(kid)) return {};
    // Two pages with one dictionary: each needs its own to be moved.
    const GADict copy = GOCopyPageDict(kid);
    kids.Put(index, copy);
    seen_.insert(copy);
    return copy;
}

int32_t PageTreePreparation::Prepare(const GADict& node) {
    const GDepthGuard guard(depth_, kMaxPageTreeDepth);
    if (!guard) throw GAExWrongObjectType();
    const GADoc doc = node.GetDoc();
    GAArray kids = GOGetPageTreeKids(node);
    if (!kids.IsSet()) {
        kids = GAArray(doc, GAStorage::Direct);
        node.Put(GetKeys().kids, kids);
        seen_.insert(kids);
    }
    int64_t pages = 0;
    for (int32_t i = 0; i < kids.GetCount();) {
        const GADict kid = GetKid(kids, i);
        if (!kid.IsSet()) {
            kids.Remove(i);
            continue;
        }
        PassOnAttributes(node, kid);
        if (kid.Get(GetKeys().parent) != node) kid.Put(GetKeys().parent, node);
        pages += GOIsPage(kid) ? 1 : Prepare(kid);
        ++i;
    }
    RemoveAttributes(node);
    if (node.Get(GetKeys().type).GetType() != GAType::Name) {
        node.Put(GetKeys().type, GAName(doc, GNameKey("Pages"), GAStorage::Direct));
    }
    PutNumber(node, GetKeys().count, GToInt32(pages));
    return GToInt32(pages);
}

}  // namespace

void GOPreparePageTree(const GADict& catalog) {
    const GNameKey pages("Pages");
    GAObjectLoader& loader = static_cast<GANativeObjectFactory&>(catalog.GetDoc().RequireObjectFactory()).GetLoader();
    loader.ForgetFailures();
    GADict root = catalog.GetDict(pages);
    GOPageWalk walk(root);
    while (walk.Next().IsSet()) {
    }
    loader.CheckNothingIsLost();
    if (GOIsPage(root) || !walk.IsWhole()) throw GAExWrongObjectType();
    // Its kids must name it as their parent.
    GAMakeEntryIndirect(catalog, pages);
    root = catalog.GetDict(pages);
    if (root.Has(GetKeys().parent)) root.Remove(GetKeys().parent);
    PageTreePreparation(root).Prepare(root);
}
