#include "pdf/file/saving/GALinearizedPages.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "foundation/GLimits.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/document/GAInheritedPageKeys.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVGatherObjects.h"
#include "pdf/objects/walks/GAVisitor.h"

namespace {

// Readers go on to the node above for a value of another type.
GAObject GetInheritable(const GADict& dict, size_t index) {
    constexpr std::array kTypes = {GAType::Dict, GAType::Array, GAType::Array, GAType::Number};
    const GAObject value = dict.Get(GAGetInheritedPageKeys()[index]);
    return value.GetType() == kTypes[index] ? value : GAObject();
}

const GNameKey& KidsKey() {
    static const GNameKey key("Kids");
    return key;
}

class PageTree {
  public:
    using Inherited = std::array<GAObject, 4>;

    // The catalog has a place of its own in the file, so it can't be a page too.
    explicit PageTree(const GADict& catalog) { visited_[catalog.GetID()] = true; }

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
            for (const GNameKey key : GAGetInheritedPageKeys()) {
                if (node.Has(key)) node.Remove(key);
            }
        }
    }

    std::vector<GAObjectID> pages;

  private:
    static void TakeInherited(const GADict& node, Inherited& inherited) {
        for (size_t i = 0; i < inherited.size(); ++i) {
            if (const GAObject value = GetInheritable(node, i); value.IsSet()) inherited[i] = value;
        }
    }
    static void PutInherited(const GADict& page, const Inherited& inherited) {
        for (size_t i = 0; i < inherited.size(); ++i) {
            if (!inherited[i].IsSet() || GetInheritable(page, i).IsSet()) continue;
            GAObject value = inherited[i];
            value.CopyToDoc(page.GetDoc(), false);
            page.Put(GAGetInheritedPageKeys()[i], value);
        }
    }

    GHashMap<GAObjectID, bool> visited_;
    std::vector<GADict> nodes_;
};

// Pages lead to other pages, whose objects are theirs. Links may lead to pages that aren't in the tree, and to what
// isn't written.
class StayOutOfPages : public GAProcessingStrategy {
  public:
    StayOutOfPages(const GASaveTable& table, const GVisitedSet<GAObjectID>& isPage, const GAObjectID& excluded = {})
        : table_(table), isPage_(isPage), excluded_(excluded) {}
    bool ShouldProcess(const GAObject& object) override {
        static const GNameKey kType("Type");
        if (object.GetType() == GAType::Dict && GAIsName(object.ToDict().Get(kType), "Page")) return false;
        const GAObjectID id = object.GetID();
        return !object.IsIndirect() || (table_.Find(id) && !isPage_.Contains(id) && id != excluded_);
    }
    bool ShouldProcessEntry(GNameKey, const GAObject& value) override { return ShouldProcess(value); }

  private:
    const GASaveTable& table_;
    const GVisitedSet<GAObjectID>& isPage_;
    const GAObjectID excluded_;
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

// The null object where there is no dictionary, or no such entry.
GAObject GetEntry(const GAObject& dict, const char* key) {
    return dict.GetType() == GAType::Dict ? dict.ToDict().Get(GNameKey(key)) : GANull();
}

// The elements of an array or the values of a dictionary.
std::vector<GAObject> GetValues(const GAObject& container) {
    std::vector<GAObject> values;
    if (container.GetType() == GAType::Array) {
        GAArrayIterator elements(container.ToArray());
        for (GAObject value; elements.Next(value);) values.push_back(value);
    } else if (container.GetType() == GAType::Dict) {
        GADictIterator entries(container.ToDict());
        for (GAObject value; entries.NextValue(value);) values.push_back(value);
    }
    return values;
}

// A file specification names versions for several systems, and files that go with these.
std::vector<GAObject> GetEmbeddedFiles(const GAObject& object) {
    if (!GAIsName(GetEntry(object, "Type"), "Filespec")) return {};
    std::vector<GAObject> files = GetValues(GetEntry(object, "EF"));
    for (const GAObject& related : GetValues(GetEntry(object, "RF"))) {
        for (const GAObject& file : GetValues(related)) files.push_back(file);
    }
    return files;
}

void AddIfUsed(std::vector<GALinearizedPages::Group>& groups, GALinearizedPages::Group group) {
    if (!group.own.empty() || !group.shared.empty()) groups.push_back(std::move(group));
}

}  // namespace

std::vector<GAObjectID> GAFlattenPageTree(const GADict& catalog) {
    PageTree tree(catalog);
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
                                     const GATrailerEntries& trailer, const Objects& pageIDs)
    : pages(pageIDs.size()),
      factory_(factory),
      table_(table),
      catalog_(GAGetTrailerEntry(trailer, GNameKey("Root")).ToDict()),
      pageIDs_(pageIDs) {
    for (const GAObjectID& page : pageIDs) isPage_.Add(page);
    FindUsers(trailer);

    Place(document, catalog_.GetID());
    for (size_t i = 0; i < pageIDs.size(); ++i) Place(i == 0 ? firstPage : pages[i].own, pageIDs[i]);
    Objects outlines;
    for (const GAObjectID& id : Reach(GetEntry(catalog_, "Outlines"))) Place(outlines, id);
    const bool showsOutlines = GAIsName(GetEntry(catalog_, "PageMode"), "UseOutlines");
    PlaceDocumentObjects();
    PlacePages(showsOutlines ? outlines : Objects());
    PlaceEmbeddedFiles();
    if (!showsOutlines) others.insert(others.end(), outlines.begin(), outlines.end());
    AddIfUsed(genericGroups, {"O", outlines, {}});
    PlaceGroups(GAGetTrailerEntry(trailer, GNameKey("Info")));
    PlaceThumbnails();
    for (const auto& [id, record] : table_.GetRecords()) {
        if (!record.isSkipped) Place(others, id);
    }
}

void GALinearizedPages::FindUsers(const GATrailerEntries& trailer) {
    static const GNameKey kRoot("Root"), kEncrypt("Encrypt");
    for (const auto& [key, value] : trailer) {
        if (key == kRoot) continue;
        for (const GAObjectID& id : Reach(value)) (key == kEncrypt ? users_[id].document : users_[id].others) = true;
    }
    FindUsersInCatalog();
    FindUsersInPages();
}

void GALinearizedPages::FindUsersInCatalog() {
    static const GNameKey kOutlines("Outlines"), kThreads("Threads"), kForm("AcroForm");
    static const GNameKey kAtOpening[] = {GNameKey("ViewerPreferences"), GNameKey("PageMode"), GNameKey("OpenAction")};
    GADictIterator entries(catalog_);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        if (key == kOutlines) continue;
        const bool isAtOpening = std::ranges::find(kAtOpening, key) != std::end(kAtOpening);
        for (const GAObjectID& id : Reach(value)) {
            Users& users = users_[id];
            (isAtOpening                       ? users.document
             : key == kThreads || key == kForm ? users.formOrThreads
                                               : users.others) = true;
        }
    }
    // Of these only the top is needed at opening.
    std::vector<GAObject> tops = GetValues(catalog_.Get(kThreads));
    tops.insert(tops.end(), {catalog_.Get(kThreads), catalog_.Get(kForm)});
    for (const GAObject& top : tops) {
        if (top.IsIndirect()) users_[top.GetID()].document = true;
    }
}

// By its fields a form leads from each page to all its widgets. Whatever it leads to stands with the document as soon
// as one page needs it, so the others needn't walk there again.
void GALinearizedPages::FindUsersInPages() {
    GVisitedSet<GAObjectID> excluded = isPage_;
    for (size_t i = 0; i < pages.size(); ++i) {
        needed_.push_back(ReachPage(pageIDs_[i], excluded));
        GVisitedSet<GAObjectID> isNeeded;
        for (const GAObjectID& id : needed_[i]) {
            isNeeded.Add(id);
            Users& users = users_[id];
            i == 0 ? void(users.firstPage = true) : void(++users.otherPages);
            if (users.formOrThreads) excluded.Add(id);
        }
        pages[i].thumbnail = Reach(GetEntry(factory_.LoadObject(pageIDs_[i]), "Thumb"));
        // What a thumbnail has in common with its own page, such as a colour space, is the page's.
        std::erase_if(pages[i].thumbnail, [&](const GAObjectID& id) { return isNeeded.Contains(id); });
        for (const GAObjectID& id : pages[i].thumbnail) ++users_[id].thumbnails;
    }
}

GALinearizedPages::Objects GALinearizedPages::Reach(const GAObject& root, const GAObjectID& excluded) const {
    StayOutOfPages strategy(table_, isPage_, excluded);
    Objects found;
    GAVGatherObjects collect(found);
    Walk(root, strategy, collect);
    return WithoutMerged(found);
}

GALinearizedPages::Objects GALinearizedPages::ReachPage(const GAObjectID& page,
                                                        const GVisitedSet<GAObjectID>& excluded) const {
    static const GNameKey kParent("Parent"), kThumb("Thumb");
    StayOutOfPages strategy(table_, excluded);
    Objects found;
    GAVGatherObjects collect(found);
    GADictIterator entries(factory_.LoadObject(page).ToDict());
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        if (key != kParent && key != kThumb) Walk(value, strategy, collect);
    }
    return WithoutMerged(found);
}

// In place of objects that aren't written come those that stand for them, once each.
GALinearizedPages::Objects GALinearizedPages::WithoutMerged(const Objects& found) const {
    Objects written;
    GVisitedSet<GAObjectID> known;
    for (GAObjectID id : found) {
        const GASaveRecord* const record = table_.Find(id);
        if (record && record->isSkipped) id = record->mergedInto;
        if (record && known.Add(id)) written.push_back(id);
    }
    return written;
}

void GALinearizedPages::Place(Objects& section, const GAObjectID& id) {
    if (!std::exchange(users_[id].isPlaced, true)) section.push_back(id);
}

GALinearizedPages::Group GALinearizedPages::PlaceGroup(const char* key, const Objects& ids) {
    Group group{key, {}, {}};
    for (const GAObjectID& id : ids) {
        if (users_[id].isShared) group.shared.push_back(id);
        Place(group.own, id);
    }
    others.insert(others.end(), group.own.begin(), group.own.end());
    return group;
}

void GALinearizedPages::PlaceDocumentObjects() {
    for (const auto& [id, record] : table_.GetRecords()) {
        const Users users = users_[id];
        const bool isOnPage = users.firstPage || users.otherPages > 0;
        if (!record.isSkipped && (users.document || (users.formOrThreads && isOnPage))) Place(document, id);
    }
}

void GALinearizedPages::PlacePages(const Objects& shownOutlines) {
    for (const GAObjectID& id : needed_[0]) Place(firstPage, id);
    firstPage.insert(firstPage.end(), shownOutlines.begin(), shownOutlines.end());
    for (const GAObjectID& id : firstPage) users_[id].isShared = true;
    for (size_t i = 1; i < pages.size(); ++i) {
        for (const GAObjectID& id : needed_[i]) {
            Users& users = users_[id];
            if (users.otherPages > 1 && !users.isPlaced) {
                users.isShared = true;
                Place(shared, id);
            } else if (!users.others && users.thumbnails == 0) {
                Place(pages[i].own, id);
            }
            if (users_[id].isShared) pages[i].shared.push_back(id);
        }
    }
}

void GALinearizedPages::PlaceEmbeddedFiles() {
    for (const auto& [id, record] : table_.GetRecords()) {
        if (record.isSkipped) continue;
        for (const GAObject& file : GetEmbeddedFiles(factory_.LoadObject(id)))
            AddIfUsed(embeddedFiles, PlaceGroup("B", Reach(file)));
    }
}

void GALinearizedPages::PlaceGroups(const GAObject& info) {
    // Destinations may lead into the structure tree, and its root to all of it.
    const GAObject structure = GetEntry(catalog_, "StructTreeRoot");
    const auto place = [&](const char* key, const GAObject& root) {
        return PlaceGroup(key, Reach(root, root == structure ? GAObjectID() : structure.GetID()));
    };
    const auto addGeneric = [&](const char* key, const GAObject& root) {
        AddIfUsed(genericGroups, {key, place(key, root).own, {}});
    };
    const GAObject names = GetEntry(catalog_, "Names");
    const GAObject destinations = GetEntry(names, "Dests");
    addGeneric("A", GetEntry(catalog_, "Threads"));
    addGeneric("E", destinations.IsNull() ? GetEntry(catalog_, "Dests") : destinations);
    addGeneric("L", GetEntry(catalog_, "PageLabels"));
    AddIfUsed(extendedGroups, place("V", GetEntry(catalog_, "AcroForm")));
    AddIfUsed(extendedGroups, place("C", structure));
    AddIfUsed(extendedGroups, place("R", GetEntry(names, "Renditions")));
    place(nullptr, GetEntry(catalog_, "Pages"));
    addGeneric("I", info);
}

void GALinearizedPages::PlaceThumbnails() {
    Objects ofSeveral;
    for (Page& page : pages) {
        Objects own;
        for (const GAObjectID& id : page.thumbnail) (users_[id].thumbnails > 1 ? ofSeveral : own).push_back(id);
        page.thumbnail = PlaceGroup("T", own).own;
    }
    sharedThumbnails = PlaceGroup("T", ofSeveral).own;
}
