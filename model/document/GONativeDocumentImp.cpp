#include "model/document/GONativeDocumentImp.h"

#include <utility>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/geometry/GMatrix.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/catalog/GONativeBookmarkImp.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageLabel.h"
#include "model/document/pages/GOPageTree.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

namespace {

constexpr int32_t kMaxKids = 10;
constexpr int32_t kMovedKids = 5;

struct Keys {
    GNameKey type{"Type"}, kids{"Kids"}, count{"Count"}, parent{"Parent"}, pages{"Pages"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

void PutCount(const GADict& node, int32_t count) {
    node.Put(GetKeys().count, GANumber(node.GetDoc(), count, GAStorage::Direct));
}

int32_t CountPages(const GADict& kid) {
    return GOIsPage(kid) ? 1 : GOGetDeclaredPageCount(kid);
}

GADict NewPagesNode(const GADoc& doc) {
    const GADict node(doc, GAStorage::Indirect);
    node.Put(GetKeys().type, GAName(doc, GetKeys().pages, GAStorage::Direct));
    node.Put(GetKeys().kids, GAArray(doc, GAStorage::Direct));
    return node;
}

// Takes the page out of its node, and the nodes above it that this leaves empty out of theirs. Does nothing for a page
// that its node doesn't hold.
void RemoveFromPagesNode(const GADict& page, GADict node) {
    GADict kid = page;
    bool isRemoved = true;
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (isRemoved) {
            const GAArray kids = node.GetArray(GetKeys().kids);
            const int32_t before = kids.GetCount();
            kids.RemoveObject(kid);
            if (kids.GetCount() == before) return;
            isRemoved = kids.GetCount() == 0;
        }
        PutCount(node, GOGetDeclaredPageCount(node) - 1);
        kid = node;
        node = GOGetPageTreeParent(node);
    }
}

// A new node with the last kids of a node that has too many. Not set when it hasn't.
GADict SplitPagesNode(const GADict& node) {
    const GAArray kids = node.GetArray(GetKeys().kids);
    if (kids.GetCount() <= kMaxKids) return {};
    const GADict sibling = NewPagesNode(node.GetDoc());
    const GAArray moved = sibling.GetArray(GetKeys().kids);
    const int32_t first = kids.GetCount() - kMovedKids;
    int32_t count = 0;
    for (int32_t i = 0; i < kMovedKids; ++i) {
        const GADict kid = kids.GetDict(first);
        kids.Remove(first);
        moved.Append(kid);
        kid.Put(GetKeys().parent, sibling);
        count += CountPages(kid);
    }
    PutCount(sibling, count);
    PutCount(node, GOGetDeclaredPageCount(node) - count);
    return sibling;
}

void InsertKid(const GADict& node, const GAArray& kids, int32_t place, const GADict& kid) {
    kid.Put(GetKeys().parent, node);
    kids.Insert(place, kid);
}

// index counts from the node's first page. A page that comes right behind those of a node goes into that node.
void InsertIntoPagesNode(const GADict& node, int32_t index, const GADict& page) {
    const GAArray kids = node.GetArray(GetKeys().kids);
    int32_t place = 0;
    for (; place < kids.GetCount() && index > 0; ++place) {
        const GADict kid = kids.GetDict(place);
        if (!GOIsPage(kid) && index <= CountPages(kid)) break;
        index -= CountPages(kid);
    }
    const GADict next = place < kids.GetCount() ? kids.GetDict(place) : GADict();
    if (next.IsSet() && !GOIsPage(next)) {
        InsertIntoPagesNode(next, index, page);
        if (const GADict sibling = SplitPagesNode(next); sibling.IsSet()) InsertKid(node, kids, place + 1, sibling);
    } else {
        InsertKid(node, kids, place, page);
    }
    PutCount(node, GOGetDeclaredPageCount(node) + 1);
}

// Whether the page tree leads to the page.
bool HasPlace(const GADict& page) {
    const GADict parent = GOGetPageTreeParent(page);
    const GAArray kids = parent.IsSet() ? GOGetPageTreeKids(parent) : GAArray();
    for (int32_t i = 0; kids.IsSet() && i < kids.GetCount(); ++i) {
        if (kids.Get(i) == page) return true;
    }
    return false;
}

// Copies what pages hold. A page that producers left without a type is told by the tree.
class PageImportStrategy : public GOPagelessCloneStrategy {
  public:
    PageImportStrategy(const GADoc& source, const GADoc& target)
        : GOPagelessCloneStrategy(target),
          sourcePages_(source.GetCatalog().GetDict(GetKeys().pages)),
          loader_(static_cast<GANativeObjectFactory&>(source.RequireObjectFactory()).GetLoader()) {
        loader_.ForgetFailures();
    }

    // What couldn't be parsed reads as null, and was copied so. Throws as a full save of the source would.
    void CheckNothingIsLost() const { loader_.CheckNothingIsLost(); }

  private:
    // Asking the tree means reading all of it, so that is left for what may be a page.
    bool IsOfPageTree(const GADict& dict) override {
        if (GOPagelessCloneStrategy::IsOfPageTree(dict)) return true;
        const bool mayBePage =
            dict.Has(GetKeys().parent) || dict.Has(GNameKey("MediaBox")) || dict.Has(GNameKey("Resources"));
        return mayBePage && !dict.Has(GNameKey("Subtype")) && IsInTree(dict);
    }

    // Damage elsewhere in the tree costs these pages nothing.
    bool IsInTree(const GADict& dict) {
        CheckNothingIsLost();
        const bool isHeld = sourcePages_.Holds(dict);
        loader_.ForgetFailures();
        return isHeld;
    }

    GOPagePlaces sourcePages_;
    GAObjectLoader& loader_;
};

// With what the page has from the nodes above it.
void CopyPage(const GADict& source, const GADict& copy, GACloneStrategy& strategy) {
    strategy.CloneAllEntries(source, copy, copy.GetDoc(), GetKeys().parent);
    for (const GOInheritedAttribute& attribute : GOGetInheritedAttributes()) {
        const auto& [key, type] = attribute;
        if (attribute.IsUsable(GOGetAttributeHolder(source, key).Get(key))) continue;
        GAObject inherited = GOFindInheritedEntry(GOGetPageTreeParent(source), key, type);
        if (inherited.IsNull()) continue;
        inherited.Clone(strategy, copy.GetDoc());
        GOGetAttributeHolder(copy, key).Put(key, inherited);
    }
}

// The XFA of a form has its pages and values a second time, and viewers that know it show those. Where the pages only
// ask to wait for such a viewer, it is the form itself.
void RemoveXFA(const GADict& catalog) {
    const GNameKey xfa("XFA");
    const GADict form = GAFindDict(catalog, "AcroForm");
    const bool isDynamic = GAAsBool(catalog.Get(GNameKey("NeedsRendering")), false);
    if (form.IsSet() && form.Has(xfa) && !isDynamic) form.Remove(xfa);
}

}  // namespace

// Without a place in the tree only its type tells that it was a page.
void GONativeDocumentImp::RemovePage(GOPage& page) {
    document_.PushDownInheritedAttributes();
    // First: where the form can't be read, the page stays.
    RemoveXFA(document_.GetGADoc().GetCatalog());
    page.UnlinkBeads();
    page.ClaimWidgets();
    const GADict& dict = page.GetPageDict();
    if (!GAIsName(dict.Get(GetKeys().type), "Page"))
        dict.Put(GetKeys().type, GAName(dict.GetDoc(), GNameKey("Page"), GAStorage::Direct));
    RemoveFromPagesNode(dict, GOGetPageTreeParent(dict));
}

void GONativeDocumentImp::InsertNewPage(int32_t index, const GRect& mediaBox) {
    const GSharedObject<GOPage> page = new GOPage(document_, mediaBox);
    InsertPage(index, *page);
}

void GONativeDocumentImp::InsertPage(int32_t index, GOPage& page) {
    if (page.GetPageDict().GetDoc() != document_.GetGADoc()) throw GAExWrongObjectType();
    document_.PushDownInheritedAttributes();
    if (HasPlace(page.GetPageDict())) page.CopyPageDict();
    InsertIntoTree(index, page.GetPageDict());
}

void GONativeDocumentImp::InsertIntoTree(int32_t index, const GADict& page) {
    const GADoc& doc = document_.GetGADoc();
    const GADict root = doc.GetCatalog().GetDict(GetKeys().pages);
    InsertIntoPagesNode(root, index, page);
    const GADict sibling = SplitPagesNode(root);
    if (!sibling.IsSet()) return;
    const GADict newRoot = NewPagesNode(doc);
    const GAArray kids = newRoot.GetArray(GetKeys().kids);
    InsertKid(newRoot, kids, 0, root);
    InsertKid(newRoot, kids, 1, sibling);
    PutCount(newRoot, CountPages(root) + CountPages(sibling));
    doc.GetCatalog().Put(GetKeys().pages, newRoot);
}

// Labels that can't be read, here or there, cost no pages.
static std::vector<GOPageLabel> ReadLabels(GODocument& source, int32_t first, size_t count) try {
    std::vector<GOPageLabel> labels;
    if (!source.HasPageLabels()) return labels;
    labels.resize(count);
    for (GOPageLabel& label : labels) source.GetPageLabel(source.ToPDFIndex(first++), label);
    return labels;
} catch (const GAException&) {
    return {};
}

static void WriteLabels(GODocument& document, int32_t index, const std::vector<GOPageLabel>& labels) try {
    for (const GOPageLabel& label : labels) document.SetPageLabel(index++, label);
} catch (const GAException&) {
}

// All pages are there before anything is copied, so that links among them find their way, whatever their order.
// They enter the tree last: a failure while copying leaves no half page there. Only that goes on the record, as for any
// new page.
int32_t GONativeDocumentImp::ImportPages(int32_t index, GODocument& source, int32_t first, int32_t count) {
    std::vector<GSharedObject<GOPage>> pages;
    for (int64_t i = std::max(first, 0); i < int64_t(first) + count; ++i) {
        const GSharedObject<GOPage> page = source.LoadPage(source.ToPDFIndex(int32_t(i)));
        if (!page) break;
        pages.push_back(page);
    }
    const std::vector<GOPageLabel> labels = ReadLabels(source, std::max(first, 0), pages.size());
    document_.PushDownInheritedAttributes();
    const GADoc& doc = document_.GetGADoc();
    PageImportStrategy strategy(source.GetGADoc(), doc);
    std::vector<GADict> copies;
    {
        const GAUndoSuspender suspender(doc);
        for (const GSharedObject<GOPage>& page : pages) {
            const GRect mediaBox = page->GetBox(GOBox::Media, false, GOPageSpace::User);
            const GSharedObject<GOPage> copy = new GOPage(document_, mediaBox);
            copies.push_back(copy->GetPageDict());
            strategy.ResetFirst();
            strategy.AddClone(page->GetPageDict(), copy->GetPageDict());
        }
        for (size_t i = 0; i < pages.size(); ++i) CopyPage(pages[i]->GetPageDict(), copies[i], strategy);
        strategy.CheckNothingIsLost();
    }
    for (size_t i = 0; i < copies.size(); ++i) InsertIntoTree(index + int32_t(i), copies[i]);
    WriteLabels(document_, index, labels);
    return int32_t(copies.size());
}

GOBookmark* GONativeDocumentImp::GetOutlines(bool create) {
    const GADoc& doc = document_.GetGADoc();
    const GNameKey outlines("Outlines");
    if (create && doc.GetCatalog().Get(outlines).GetType() != GAType::Dict) {
        doc.GetCatalog().Put(outlines, GADict(doc, GAStorage::Indirect));
    }
    if (create && !std::exchange(isOutlineMended_, true)) GOMendOutline(doc.GetCatalog().GetDict(outlines));
    return GOObjectFactory::Get()->GetBookmark(doc.GetCatalog().Get(outlines));
}
