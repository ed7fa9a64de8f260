#include "pdf/file/saving/GADeletedPages.h"

#include <algorithm>

#include "foundation/GLimits.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/bodies/GANativeContents.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

struct Keys {
    GNameKey type{"Type"}, parent{"Parent"}, kids{"Kids"}, annots{"Annots"}, subtype{"Subtype"}, page{"P"}, value{"V"},
        byteRange{"ByteRange"}, tagKind{"S"}, tagKids{"K"}, tagPage{"Pg"}, fields{"Fields"}, calculated{"CO"},
        certificate{"DocMDP"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

GAArray FindArray(const GADict& dict, const GNameKey& key) {
    const GAObject value = dict.Get(key);
    return value.GetType() == GAType::Array ? value.ToArray() : GAArray();
}

GAArrayNativeImp& GetNative(const GAArray& array) {
    return static_cast<GAArrayNativeImp&>(*array.GetImp()->AsArray());
}

// False for what was there already. Thousands of dictionaries may name one long array, which is then read once.
bool AddIfShared(GVisitedSet<GAObjectID>& seen, const GAObject& object) {
    return !object.IsIndirect() || seen.Add(object.GetID());
}

}  // namespace

GADeletedPages::GADeletedPages(GANativeObjectFactory& factory) : factory_(factory) {
    const GADict catalog = factory_.GetCatalog(), root = GAFindDict(catalog, "Pages");
    isTreeWhole_ = root.IsSet() && EnterTree(root, 1) && GAAsInt(root.Get(GNameKey("Count")), -1) == pageCount_;
    if (const GADict form = GAFindDict(catalog, "AcroForm"); isTreeWhole_ && form.IsSet()) ThinLists(form);
}

GADeletedPages::ThinnedLists::~ThinnedLists() {
    for (auto& [list, elements] : lists) GetNative(list).SwapElements(elements);
}

// False where the tree can't be followed to its end.
bool GADeletedPages::EnterTree(const GADict& node, int32_t depth) {
    const GAArray kids = FindArray(node, GetKeys().kids);
    if (!kids.IsSet() || depth > kMaxPageTreeDepth) return false;
    if (!AddIfShared(nodes_, node) || !AddIfShared(nodes_, kids)) return false;
    for (int32_t i = 0; i < kids.GetCount(); ++i) {
        const GADict kid = GAAsDict(kids.Get(i));
        if (!kid.IsSet()) return false;
        if (kid.Has(GetKeys().kids)) {
            if (!EnterTree(kid, depth + 1)) return false;
        } else {
            ++pageCount_;
            if (kid.IsIndirect()) pages_[kid.GetID()] = true;
        }
    }
    return true;
}

bool GADeletedPages::ShouldProcess(const GAObject& object) {
    if (!isTreeWhole_ || object.GetType() != GAType::Dict) return true;
    if (Find(object) == Place::OnDeletedPage) return false;
    ThinLists(object.ToDict());
    return true;
}

// A certificate that the catalog refers to is the value of a field, and stays with that.
bool GADeletedPages::ShouldProcessEntry(GNameKey key, const GAObject& value) {
    const bool isCertificate = key == GetKeys().certificate && value.IsIndirect();
    return !(isTreeWhole_ && isCertificate) && ShouldProcess(value);
}

GADeletedPages::Place GADeletedPages::Find(const GAObject& object) {
    if (object.GetType() != GAType::Dict || !object.IsIndirect()) return Place::Elsewhere;
    const GAObjectID id = object.GetID();
    if (pages_.Contains(id) || nodes_.Contains(id)) return Place::Elsewhere;
    if (const Place* const known = places_.Find(id)) return *known;
    const GDepthGuard guard(depth_, kMaxNestedObjects);
    if (!guard) return Place::Elsewhere;
    // Until more is known, also for what stands among its own kids.
    places_[id] = Place::Elsewhere;
    const GADict dict = object.ToDict();
    const bool isDeletedPage = GAIsName(dict.Get(GetKeys().type), "Page") && dict.Has(GetKeys().parent);
    const Place place = isDeletedPage || IsOnDeletedPage(dict) ? Place::OnDeletedPage
                        : dict.Has(GetKeys().tagKind)          ? FindTag(dict)
                                                               : FindAmongKids(dict);
    places_[id] = place;
    return place;
}

bool GADeletedPages::IsOnDeletedPage(const GADict& annotation) {
    return annotation.Has(GetKeys().subtype) && Find(annotation.Get(GetKeys().page)) == Place::OnDeletedPage &&
           !ShowsInTree(annotation) && !IsBeingSigned(annotation);
}

bool GADeletedPages::ShowsInTree(const GADict& annotationOrField) {
    if (!shown_) {
        shown_.emplace();
        for (const auto& [page, isPage] : pages_) {
            const GADict dict = GAAsDict(factory_.LoadObject(page));
            const GAArray annots = dict.IsSet() ? FindArray(dict, GetKeys().annots) : GAArray();
            if (!annots.IsSet() || !AddIfShared(*shown_, annots)) continue;
            for (int32_t i = 0; i < annots.GetCount(); ++i) {
                // A copied widget names its field, which may not know it.
                GADict next = GAAsDict(annots.Get(i));
                while (next.IsSet() && (next.IsDirect() || shown_->Add(next.GetID())))
                    next = GAAsDict(next.Get(GetKeys().parent));
            }
        }
    }
    return shown_->Contains(annotationOrField.GetID());
}

GADeletedPages::Place GADeletedPages::FindAmongKids(const GADict& field) {
    const GAObject kids = field.Get(GetKeys().kids);
    if (kids.GetType() != GAType::Array) return Place::Elsewhere;
    const Place place = FindGreatest(kids, [&](const GAObject& kid) { return Find(kid); });
    return place == Place::OnDeletedPage && ShowsInTree(field) ? Place::Elsewhere : place;
}

// One without content, such as an empty cell of a table, shows where it says, if it says so at all.
GADeletedPages::Place GADeletedPages::FindTag(const GADict& tag) {
    const Place own = Find(tag.Get(GetKeys().tagPage));
    const Place place =
        FindGreatest(tag.Get(GetKeys().tagKids), [&](const GAObject& kid) { return FindTagKid(kid, own); });
    return place == Place::Nowhere && tag.Has(GetKeys().tagPage) ? own : place;
}

// Another tag, or a piece of content: a number means one on the tag's own page, a dictionary may name another page.
GADeletedPages::Place GADeletedPages::FindTagKid(const GAObject& kid, Place ofTag) {
    const GADict dict = GAAsDict(kid);
    if (!dict.IsSet()) return kid.GetType() == GAType::Number ? ofTag : Place::Elsewhere;
    if (dict.Has(GetKeys().tagKind)) return Find(dict);
    return dict.Has(GetKeys().tagPage) ? Find(dict.Get(GetKeys().tagPage)) : ofTag;
}

// Where the kids show. Some may be missing from an earlier save.
template <class FindKid>
GADeletedPages::Place GADeletedPages::FindGreatest(const GAObject& kids, FindKid findKid) {
    if (kids.IsNull()) return Place::Nowhere;
    if (kids.GetType() != GAType::Array) return findKid(kids);
    if (!AddIfShared(kids_, kids)) return Place::Elsewhere;
    Place greatest = Place::Nowhere;
    for (int32_t i = 0; i < kids.ToArray().GetCount() && greatest != Place::Elsewhere; ++i) {
        if (const GAObject kid = kids.ToArray().Get(i); !kid.IsNull()) greatest = std::max(greatest, findKid(kid));
    }
    return greatest;
}

// The signature is filled into the finished file.
bool GADeletedPages::IsBeingSigned(const GADict& widget) const {
    for (const GADict& field : {widget, GAFindDict(widget, GetKeys().parent)}) {
        const GADict value = GAFindDict(field, GetKeys().value);
        if (value.IsSet() && value.Has(GetKeys().byteRange) && factory_.IsChanged(value.GetID())) return true;
    }
    return false;
}

void GADeletedPages::ThinLists(const GADict& dict) {
    const auto find = [&](const GAObject& kid) { return Find(kid); };
    for (const GNameKey& key : {GetKeys().fields, GetKeys().calculated}) Thin(dict.Get(key), find);
    if (!dict.Has(GetKeys().tagKind)) Thin(dict.Get(GetKeys().kids), find);
    const GAObject tagKids = dict.Get(GetKeys().tagKids);
    // Another tag may share the list, and stand on another page.
    const Place own = tagKids.IsIndirect() ? Place::Elsewhere : Find(dict.Get(GetKeys().tagPage));
    Thin(tagKids, [&](const GAObject& kid) { return FindTagKid(kid, own); });
}

// A null that was there stays: it may be an object that can't be read, and without its place nobody would miss it.
template <class FindKid>
void GADeletedPages::Thin(const GAObject& list, FindKid findKid) {
    if (list.GetType() != GAType::Array || !AddIfShared(lists_, list)) return;
    const auto isLeftOut = [&](const GANativeContents::Content& element) {
        return findKid(GANativeContents::Resolve(element)) == Place::OnDeletedPage;
    };
    GAArrayNativeImp& array = GetNative(list.ToArray());
    if (std::ranges::none_of(array.GetElements(), isLeftOut)) return;
    GAArrayNativeImp::Elements elements;
    for (const GANativeContents::Content& element : array.GetElements()) {
        if (!isLeftOut(element)) elements.Append(element);
    }
    thinned_.lists.emplace_back(list.ToArray(), std::move(elements));
    array.SwapElements(thinned_.lists.back().second);
}
