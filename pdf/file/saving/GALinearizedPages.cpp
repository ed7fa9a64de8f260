#include "pdf/file/saving/GALinearizedPages.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "foundation/GLimits.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVGatherObjects.h"
#include "pdf/objects/walks/GAVisitor.h"

namespace {

const std::array<GNameKey, 4>& GetInheritableKeys() {
    static const std::array keys = {GNameKey("Resources"), GNameKey("MediaBox"), GNameKey("CropBox"),
                                    GNameKey("Rotate")};
    return keys;
}

const GNameKey& KidsKey() {
    static const GNameKey key("Kids");
    return key;
}

class PageTree {
  public:
    using Inherited = std::array<GAObject, 4>;

    // False when the tree is no tree of indirect dictionaries.
    bool Enter(const GAObject& node, Inherited inherited, int32_t depth) {
        if (depth > kMaxPageTreeDepth || node.GetType() != GAType::Dict || !node.IsIndirect()) return false;
        const GAObjectID id = node.GetID();
        if (visited_.Contains(id)) return false;
        visited_[id] = true;
        const GADict dict = node.ToDict();
        if (!dict.Has(KidsKey())) {
            PutInherited(dict, inherited);
            pages.push_back(id);
            return true;
        }
        const GAObject kids = dict.Get(KidsKey());
        if (kids.GetType() != GAType::Array) return false;
        TakeInherited(dict, inherited);
        for (int32_t i = 0; i < kids.ToArray().GetCount(); ++i) {
            if (!Enter(kids.ToArray().Get(i), inherited, depth + 1)) return false;
        }
        nodes_.push_back(dict);
        return true;
    }
    // Only now, since a tree that can't be used stays as it was but for what its pages repeat.
    void ClearNodes() const {
        for (const GADict& node : nodes_) {
            for (const GNameKey key : GetInheritableKeys()) {
                if (node.Has(key)) node.Remove(key);
            }
        }
    }

    std::vector<GAObjectID> pages;

  private:
    static void TakeInherited(const GADict& node, Inherited& inherited) {
        for (size_t i = 0; i < inherited.size(); ++i) {
            const GNameKey key = GetInheritableKeys()[i];
            if (node.Has(key)) inherited[i] = node.Get(key);
        }
    }
    static void PutInherited(const GADict& page, const Inherited& inherited) {
        for (size_t i = 0; i < inherited.size(); ++i) {
            const GNameKey key = GetInheritableKeys()[i];
            if (!inherited[i].IsSet() || inherited[i].IsNull() || page.Has(key)) continue;
            GAObject value = inherited[i];
            value.CopyToDoc(page.GetDoc(), false);
            page.Put(key, value);
        }
    }

    GHashMap<GAObjectID, bool> visited_;
    std::vector<GADict> nodes_;
};

// Pages lead to other pages, whose objects are theirs.
class StayOutOfPages : public GAProcessingStrategy {
  public:
    explicit StayOutOfPages(const GHashMap<GAObjectID, bool>& isPage) : isPage_(isPage) {}
    bool ShouldProcess(const GAObject& object) override {
        return !object.IsIndirect() || !isPage_.Contains(object.GetID());
    }
    bool ShouldProcessEntry(GNameKey, const GAObject& value) override { return ShouldProcess(value); }

  private:
    const GHashMap<GAObjectID, bool>& isPage_;
};

class MakeLengthsDirect : public GAVisitor {
  public:
    void VisitStream(const GAStream& stream) override {
        static const GNameKey kLength("Length");
        const GAObject length = stream.GetDict().Get(kLength);
        if (!length.IsIndirect() || length.GetType() != GAType::Number) return;
        stream.GetDict().Put(kLength, GANumber(stream.GetDoc(), length.ToNumber().GetReal(), GAStorage::Direct));
    }
};

void Walk(const GAObject& root, StayOutOfPages& strategy, GAVGatherObjects& collect) {
    if (!strategy.IsVisited(root) && strategy.ShouldProcess(root)) root.Accept(collect, strategy);
}

}  // namespace

std::vector<GAObjectID> GAFlattenPageTree(const GADict& catalog) {
    PageTree tree;
    if (!tree.Enter(catalog.Get(GNameKey("Pages")), {}, 0)) return {};
    tree.ClearNodes();
    return tree.pages;
}

void GAMakeStreamLengthsDirect(const GATrailerEntries& trailer) {
    MakeLengthsDirect visitor;
    GADeepProcessingStrategy strategy;
    for (const auto& [key, value] : trailer) {
        if (!strategy.IsVisited(value)) value.Accept(visitor, strategy);
    }
}

GALinearizedPages::GALinearizedPages(GANativeObjectFactory& factory, GASaveTable& table,
                                     const GATrailerEntries& trailer, const std::vector<GAObjectID>& pageIDs)
    : pages(pageIDs.size()), factory_(factory), table_(table), needed_(pageIDs.size()) {
    for (const GAObjectID& page : pageIDs) isPage_[page] = true;
    FindUsers(trailer, pageIDs);
    PlaceObjects(factory.GetCatalog().GetID(), pageIDs);
}

void GALinearizedPages::FindUsers(const GATrailerEntries& trailer, const std::vector<GAObjectID>& pageIDs) {
    static const GNameKey kRoot("Root"), kEncrypt("Encrypt");
    for (const auto& [key, value] : trailer) {
        if (key == kRoot) continue;
        for (const GAObjectID& id : Reach(value)) (key == kEncrypt ? users_[id].document : users_[id].others) = true;
    }
    FindUsersInCatalog(factory_.GetCatalog());
    for (size_t i = 0; i < pageIDs.size(); ++i) {
        needed_[i] = ReachPage(pageIDs[i]);
        for (const GAObjectID& id : needed_[i]) {
            Users& users = users_[id];
            i == 0 ? void(users.firstPage = true) : void(++users.otherPages);
        }
    }
}

void GALinearizedPages::FindUsersInCatalog(const GADict& catalog) {
    static const GNameKey kOutlines("Outlines"), kPageMode("PageMode");
    static const GNameKey kAtOpening[] = {GNameKey("ViewerPreferences"), kPageMode, GNameKey("Threads"),
                                          GNameKey("OpenAction"), GNameKey("AcroForm")};
    const GAObject mode = catalog.Get(kPageMode);
    outlinesAreShown = mode.GetType() == GAType::Name && mode.ToName().EqualsText("UseOutlines");
    GADictIterator entries(catalog);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        const bool isAtOpening = std::ranges::find(kAtOpening, key) != std::end(kAtOpening);
        for (const GAObjectID& id : Reach(value)) {
            Users& users = users_[id];
            (key == kOutlines ? users.outlines : isAtOpening ? users.document : users.others) = true;
            if (key == kOutlines) outlines.push_back(id);
        }
    }
}

std::vector<GAObjectID> GALinearizedPages::Reach(const GAObject& root) const {
    StayOutOfPages strategy(isPage_);
    std::vector<GAObjectID> found;
    GAVGatherObjects collect(found);
    Walk(root, strategy, collect);
    return WithoutMerged(std::move(found));
}

std::vector<GAObjectID> GALinearizedPages::ReachPage(const GAObjectID& page) const {
    static const GNameKey kParent("Parent"), kThumb("Thumb");
    StayOutOfPages strategy(isPage_);
    std::vector<GAObjectID> found;
    GAVGatherObjects collect(found);
    GADictIterator entries(factory_.LoadObject(page).ToDict());
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        if (key != kParent && key != kThumb) Walk(value, strategy, collect);
    }
    return WithoutMerged(std::move(found));
}

// In place of objects that aren't written come those that stand for them, once each.
std::vector<GAObjectID> GALinearizedPages::WithoutMerged(std::vector<GAObjectID> found) const {
    std::vector<GAObjectID> written;
    GHashMap<GAObjectID, bool> isKnown;
    for (GAObjectID id : found) {
        const GASaveRecord* const record = table_.Find(id);
        if (record && record->isSkipped) id = record->mergedInto;
        if (!isKnown.Contains(id)) written.push_back(id);
        isKnown[id] = true;
    }
    return written;
}

void GALinearizedPages::Place(std::vector<GAObjectID>& section, const GAObjectID& id) {
    Users& users = users_[id];
    if (std::exchange(users.isPlaced, true)) return;
    section.push_back(id);
}

void GALinearizedPages::PlaceObjects(const GAObjectID& catalog, const std::vector<GAObjectID>& pageIDs) {
    Place(document, catalog);
    Place(firstPage, pageIDs[0]);
    for (size_t i = 1; i < pageIDs.size(); ++i) Place(pages[i].own, pageIDs[i]);
    std::erase_if(outlines, [&](const GAObjectID& id) { return users_[id].isPlaced; });
    for (const GAObjectID& id : outlines) Place(outlinesAreShown ? firstPage : others, id);
    for (const auto& [id, record] : table_.GetRecords()) {
        if (record.isSkipped) continue;
        const Users users = users_[id];
        if (users.document) {
            Place(document, id);
        } else if (users.firstPage) {
            Place(firstPage, id);
        } else if (users.otherPages > 1) {
            Place(shared, id);
        } else if (users.otherPages == 0 || users.others) {
            Place(others, id);
        }
    }
    GHashMap<GAObjectID, bool> isShared;
    for (const GAObjectID& id : firstPage) isShared[id] = true;
    for (const GAObjectID& id : shared) isShared[id] = true;
    for (size_t i = 1; i < pageIDs.size(); ++i) {
        for (const GAObjectID& id : needed_[i]) {
            if (isShared.Contains(id)) {
                pages[i].shared.push_back(id);
            } else {
                Place(pages[i].own, id);
            }
        }
    }
}
