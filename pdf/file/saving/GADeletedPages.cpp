#include "pdf/file/saving/GADeletedPages.h"

#include "foundation/GLimits.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

struct Keys {
    GNameKey type{"Type"}, parent{"Parent"}, kids{"Kids"}, annots{"Annots"}, subtype{"Subtype"}, page{"P"}, value{"V"},
        byteRange{"ByteRange"}, tagKind{"S"}, tagKids{"K"}, tagPage{"Pg"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

GAArray FindArray(const GADict& dict, const GNameKey& key) {
    const GAObject value = dict.Get(key);
    return value.GetType() == GAType::Array ? value.ToArray() : GAArray();
}

// False for what was there already. Thousands of dictionaries may name one long array, which is then read once.
bool AddIfShared(GVisitedSet<GAObjectID>& seen, const GAObject& object) {
    return !object.IsIndirect() || seen.Add(object.GetID());
}

}  // namespace

GADeletedPages::GADeletedPages(GANativeObjectFactory& factory, const GADict& catalog) : factory_(factory) {
    const GADict root = GAFindDict(catalog, "Pages");
    isTreeWhole_ = root.IsSet() && EnterTree(root, 1) && GAAsInt(root.Get(GNameKey("Count")), -1) == pageCount_;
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

bool GADeletedPages::Covers(const GAObject& object) {
    if (!isTreeWhole_ || object.GetType() != GAType::Dict || !object.IsIndirect()) return false;
    const GAObjectID id = object.GetID();
    if (pages_.Contains(id) || nodes_.Contains(id)) return false;
    if (const bool* const known = isCovered_.Find(id)) return *known;
    const GDepthGuard guard(depth_, kMaxNestedObjects);
    if (!guard) return false;
    // Until more is known, also for what stands among its own kids.
    isCovered_[id] = false;
    const GADict dict = object.ToDict();
    const bool isDeletedPage = GAIsName(dict.Get(GetKeys().type), "Page") && dict.Has(GetKeys().parent);
    const bool isCovered = isDeletedPage || CoversAnnotation(dict) || CoversField(dict) || CoversTag(dict);
    isCovered_[id] = isCovered;
    return isCovered;
}

bool GADeletedPages::CoversAnnotation(const GADict& annotation) {
    return annotation.Has(GetKeys().subtype) && Covers(annotation.Get(GetKeys().page)) && !ShowsInTree(annotation) &&
           !IsBeingSigned(annotation);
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

// Kids may be missing from an earlier save.
bool GADeletedPages::CoversField(const GADict& field) {
    const GAArray kids = FindArray(field, GetKeys().kids);
    if (!kids.IsSet() || !AddIfShared(kids_, kids)) return false;
    bool hasKids = false;
    for (int32_t i = 0; i < kids.GetCount(); ++i) {
        if (kids.Get(i).IsNull()) continue;
        if (!Covers(kids.Get(i))) return false;
        hasKids = true;
    }
    return hasKids && !ShowsInTree(field);
}

bool GADeletedPages::CoversTag(const GADict& tag) {
    if (!tag.Has(GetKeys().tagKind)) return false;
    const bool isOnDeletedPage = Covers(tag.Get(GetKeys().tagPage));
    const GAObject kids = tag.Get(GetKeys().tagKids);
    if (kids.GetType() != GAType::Array) return CoversTagKid(kids, isOnDeletedPage);
    if (!AddIfShared(kids_, kids)) return false;
    bool isCovered = isOnDeletedPage;
    for (int32_t i = 0; i < kids.ToArray().GetCount(); ++i) {
        const GAObject kid = kids.ToArray().Get(i);
        if (kid.IsNull()) continue;
        if (!CoversTagKid(kid, isOnDeletedPage)) return false;
        isCovered = true;
    }
    return isCovered;
}

// Another tag, or a piece of content: a number means one on the tag's own page, a dictionary may name another page.
bool GADeletedPages::CoversTagKid(const GAObject& kid, bool isOnDeletedPage) {
    const GADict dict = GAAsDict(kid);
    if (!dict.IsSet()) return isOnDeletedPage && (kid.IsNull() || kid.GetType() == GAType::Number);
    if (dict.Has(GetKeys().tagKind)) return Covers(dict);
    return dict.Has(GetKeys().tagPage) ? Covers(dict.Get(GetKeys().tagPage)) : isOnDeletedPage;
}

// The signature is filled into the finished file.
bool GADeletedPages::IsBeingSigned(const GADict& widget) const {
    for (const GADict& field : {widget, GAFindDict(widget, GetKeys().parent)}) {
        const GADict value = GAFindDict(field, GetKeys().value);
        if (value.IsSet() && value.Has(GetKeys().byteRange) && factory_.IsChanged(value.GetID())) return true;
    }
    return false;
}
