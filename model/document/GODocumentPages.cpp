#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GPair.h"
#include "foundation/signals/GSignal.h"
#include "model/document/GODocument.h"
#include "model/document/GODocumentImp.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/errors/GOHandles.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// The document's pages: found, kept while they are used, and changed. The cache goes by places in the page tree; an
// index map only says which place a caller means.

namespace {

struct FlagScope {
    bool& flag;
    const bool before = std::exchange(flag, true);
    ~FlagScope() { flag = before; }
};

}  // namespace

GADict GODocument::GetPageTreeRoot() const {
    return doc_.GetCatalog().GetDict(GNameKey("Pages"));
}

// A save gives the tree another root, and others may hear of it before this document does.
GOPagePlaces& GODocument::GetPlaces() {
    const GADict root = GetPageTreeRoot();
    if (!places_ || places_->GetRoot() != root) places_ = std::make_unique<GOPagePlaces>(root);
    return *places_;
}

void GODocument::RefreshPageCount() {
    pageCount_ = GetPageTreeRoot().GetNumber(GNameKey("Count")).GetInt();
}

int32_t GODocument::GetPageCount() {
    if (pageCount_ < 0) RefreshPageCount();
    return pageCount_;
}

// A tree that can't be read has a place for no page.
void GODocument::RestorePageCache() {
    pageCount_ = -1;
    places_.reset();
    PageCache cached = std::exchange(pages_, {});
    for (const auto& [place, page] : cached) page->SetIndex(-1);
    std::erase_if(cached, [](const auto& entry) { return !GOIsAlive(entry.second->GetPageDict()); });
    if (cached.empty()) return;
    try {
        GOPagePlaces& places = GetPlaces();
        for (const auto& [oldPlace, page] : cached) {
            const int32_t place = places.Find(page->GetPageDict());
            if (place >= 0 && pages_.emplace(place, page).second) page->SetIndex(place);
        }
    } catch (const GAException&) {
    }
    // The newest last, which comes first when they are recalled.
    for (const auto& [oldPlace, page] : std::views::reverse(cached)) {
        if (page->GetIndex() < 0) waitingPages_.push_back(page);
    }
}

// Behind all places, so that a page that has one comes before an older object of the same page.
void GODocument::RecallPages() {
    int32_t noPlace = INT32_MAX;
    for (const GSharedObject<GOPage>& page : std::exchange(waitingPages_, {})) pages_.emplace(noPlace--, page);
}

// Whoever hears of it still finds the page at its place, and keeps it there by holding it.
void GODocument::DropCachedPage(int32_t pdfIndex) {
    const auto entry = pages_.find(pdfIndex);
    if (entry == pages_.end() || entry->second->GetRefCount() > 1) return;
    const GSharedObject<GOPage> page = entry->second;
    if (GOIsAlive(page->GetPageDict())) page->NotifyChanged();
    constexpr int32_t kHeldByCacheAndHere = 2;
    if (page->GetRefCount() == kHeldByCacheAndHere) pages_.erase(page->GetIndex());
}

// Receivers of the signal may ask for pages, which changes the cache.
void GODocument::PurgePageCache() {
    std::erase_if(waitingPages_, [](const GSharedObject<GOPage>& page) { return page->GetRefCount() == 1; });
    if (indexMap_ || isPurging_) return;
    const FlagScope purging{isPurging_};
    std::vector<int32_t> unheld;
    for (const auto& [place, page] : pages_) {
        if (page->GetRefCount() == 1) unheld.push_back(place);
    }
    for (int32_t place : unheld) DropCachedPage(place);
}

// Null when there is none. Others may hear of a save before this document does, and ask it at once.
GSharedObject<GOPage> GODocument::GetPageAt(int32_t pdfIndex) {
    if (!pages_.empty() && !GOIsAlive(pages_.begin()->second->GetPageDict())) RestorePageCache();
    if (!pages_.contains(pdfIndex)) PurgePageCache();
    if (const auto cached = pages_.find(pdfIndex); cached != pages_.end()) return cached->second;
    const GSharedObject<GOPage> page = LoadPage(pdfIndex);
    if (page) pages_.emplace(pdfIndex, page);
    return page;
}

GSharedObject<GOPage> GODocument::GetPage(int32_t index) {
    try {
        if (const GSharedObject<GOPage> page = GetPageAt(ToPDFIndex(index))) return page;
    } catch (const GAException&) {
    }
    throw GOSimpleException(kGOPageNotAcquired);
}

GSharedObject<GOPage> GODocument::LoadPage(int32_t pdfIndex) {
    const GADict dict = GetPlaces().Get(pdfIndex);
    return dict.IsSet() ? new GOPage(*this, dict, pdfIndex) : nullptr;
}

int32_t GODocument::FindPageIndex(const GADict& page) {
    GOCheckAlive(page);
    return GetPlaces().Find(page);
}

GSharedObject<GOPage> GODocument::GetPageForDestination(const GAObject& destination) {
    GOCheckAlive(destination);
    GAObject target = destination;
    if (target.GetType() != GAType::Array) target = FindNamedDestination(destination);
    if (target.GetType() == GAType::Dict) target = target.ToDict().Get(GNameKey("D"));
    if (target.GetType() != GAType::Array) return nullptr;
    const GADict page = GAAsDict(target.ToArray().Get(0));
    const int32_t place = page.IsSet() ? FindPageIndex(page) : -1;
    return place < 0 ? nullptr : GetPageAt(place);
}

// Names stand in the catalog's own dictionary, strings in a tree; both ways came with versions that files don't keep
// to.
GAObject GODocument::FindNamedDestination(const GAObject& name) const {
    const GADict catalog = doc_.GetCatalog();
    const GNameKey destinations("Dests");
    if (name.GetType() == GAType::Name) {
        const GAObject dict = catalog.Get(destinations);
        return dict.GetType() == GAType::Dict ? dict.ToDict().Get(name.ToName().GetKey()) : GANull();
    }
    const GAObject names = catalog.Get(GNameKey("Names"));
    if (name.GetType() != GAType::String || names.GetType() != GAType::Dict) return GANull();
    return LookupNamedDestination(name.ToString().GetBytes(), names.ToDict().Get(destinations));
}

// Nodes hold either pairs of names and values, or children with the range of theirs.
GAObject GODocument::LookupNamedDestination(const GBuffer& name, const GAObject& root) {
    const GNameKey namesKey("Names"), limitsKey("Limits");
    GADict node = GAAsDict(root);
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (const GAObject names = node.Get(namesKey); names.GetType() == GAType::Array) {
            const GAArray pairs = names.ToArray();
            for (int32_t i = 0; i + 1 < pairs.GetCount(); i += 2) {
                const GAObject key = pairs.Get(i);
                if (key.GetType() == GAType::String && key.ToString().PeekBytes() == name) return pairs.Get(i + 1);
            }
            return GANull();
        }
        const GAArray kids = GOGetPageTreeKids(node);
        node = GADict();
        for (int32_t i = 0; kids.IsSet() && i < kids.GetCount() && !node.IsSet(); ++i) {
            const GADict kid = GAAsDict(kids.Get(i));
            const GAObject limits = kid.IsSet() ? kid.Get(limitsKey) : GANull();
            if (limits.GetType() != GAType::Array) continue;
            const GAObject last = limits.ToArray().Get(1);
            if (last.GetType() == GAType::String && name <= last.ToString().PeekBytes()) node = kid;
        }
    }
    return GANull();
}

GODocumentImp& GODocument::GetImp() {
    if (!imp_) imp_ = GOObjectImpFactory::Get().CreateDocumentImp(*this);
    return *imp_;
}

void GODocument::PushDownInheritedAttributes() {
    if (isTreePrepared_) return;
    ChangePageTree([this] { GOPreparePageTree(doc_.GetCatalog()); });
    isTreePrepared_ = true;
}

void GODocument::EnsureCatalogStructure() {
    CheckPermissions(kGOModify);
    const GADict catalog = doc_.GetCatalog();
    const GNameKey typeKey("Type"), pagesKey("Pages");
    if (!catalog.Has(typeKey)) catalog.Put(typeKey, GAName(doc_, GNameKey("Catalog"), GAStorage::Direct));
    if (!catalog.Has(pagesKey)) catalog.Put(pagesKey, GADict(doc_, GAStorage::Indirect));
    const GADict root = catalog.GetDict(pagesKey);
    if (!root.Has(typeKey)) root.Put(typeKey, GAName(doc_, pagesKey, GAStorage::Direct));
    PushDownInheritedAttributes();
    RefreshPageCount();
}

// Wrong counts give a page another place than it has once they are mended.
int32_t GODocument::PreparePageTreeAt(int32_t pdfIndex) {
    GADict misplaced;
    if (!isTreePrepared_) {
        const GADict root = GetPageTreeRoot(), page = GOFindPageInTree(root, pdfIndex);
        if (page != GOFindPageByLeaves(root, pdfIndex)) misplaced = page;
        PushDownInheritedAttributes();
    }
    const int32_t place = misplaced.IsSet() ? FindPageIndex(misplaced) : -1;
    return place >= 0 ? place : std::min(pdfIndex, GetPageCount());
}

// The index that others are told: the one that the new page gets.
int32_t GODocument::SettleInsertionIndex(int32_t index) {
    if (indexMap_) return index;
    if (index < 0) throw GOSimpleException(kGOPageNotInserted);
    return PreparePageTreeAt(index);
}

// Behind the nearest page before it that has a place in the tree.
int32_t GODocument::FindInsertionPoint(int32_t index) {
    int32_t pdfIndex = ToPDFIndex(index);
    if (pdfIndex >= 0) return PreparePageTreeAt(pdfIndex);
    while (pdfIndex < 0 && index > 0) pdfIndex = ToPDFIndex(--index);
    return PreparePageTreeAt(std::max(pdfIndex, -1) + 1);
}

// Reads the tree anew, so that the caller learns what can't be parsed.
int32_t GODocument::CountPagesFrom(int32_t first, int32_t limit) {
    places_.reset();
    int32_t count = 0;
    size_t listed = 0;
    while (count < limit && GetPlaces().Get(ToPDFIndex(GToInt32(int64_t(first) + count))).IsSet()) {
        if (++count == kMaxRepeatedPages) listed = GOGetAllPages(GetPageTreeRoot()).size();
        if (size_t(count) > listed + kMaxRepeatedPages) throw GOSimpleException(kGOPageNotInserted);
    }
    return count;
}

static void AnnouncePage(int32_t id, GODocument& document, int32_t index) {
    GSignal<GPair<GODocument*, long>>::Get(id).Send({&document, index});
}

// What the PDF layer throws becomes the model's failure of that code.
template <class Work>
static void FailAs(GOErrorCode code, Work&& work) try {
    work();
} catch (const GOException&) {
    throw;
} catch (const GAException&) {
    throw GOSimpleException(code);
}

void GODocument::DeletePage(int32_t index) {
    FailAs(kGOPageNotRemoved, [&] {
        CheckPermissions(kGOChangePages);
        if (!indexMap_) {
            if (CountPagesFrom(index, 1) == 0) throw GOSimpleException(kGOPageNotRemoved);
            index = PreparePageTreeAt(index);
        }
        AnnouncePage(GOSignalWillDeletePage, *this, index);
        if (const int32_t pdfIndex = ToPDFIndex(index); pdfIndex >= 0) RemovePageAt(PreparePageTreeAt(pdfIndex));
        AnnouncePage(GOSignalDidDeletePage, *this, index);
    });
}

void GODocument::RemovePageAt(int32_t pdfIndex) {
    const GSharedObject<GOPage> page = LoadPage(pdfIndex);
    if (!page) throw GOSimpleException(kGOPageNotRemoved);
    DropCachedPage(pdfIndex);
    ChangePageTree([&] {
        GetImp().RemovePage(*page);
        // It would be looked for in the whole tree.
        if (const auto held = pages_.extract(pdfIndex)) {
            held.mapped()->SetIndex(-1);
            waitingPages_.push_back(held.mapped());
        }
    });
}

void GODocument::InsertBlankPage(int32_t index, const GRect& mediaBox) {
    FailAs(kGOPageNotInserted, [&] {
        const int32_t pdfIndex = FindInsertionPoint(SettleInsertionIndex(index));
        ChangePageTree([&] { GetImp().InsertNewPage(pdfIndex, mediaBox); });
    });
}

void GODocument::InsertNewPage(int32_t index, const GRect& mediaBox) {
    FailAs(kGOPageNotInserted, [&] {
        CheckPermissions(kGOChangePages);
        index = SettleInsertionIndex(index);
        AnnouncePage(GOSignalWillInsertPage, *this, index);
        InsertBlankPage(index, mediaBox);
        AnnouncePage(GOSignalDidInsertPage, *this, index);
    });
}

// One page object stands at one place of one document.
GSharedObject<GOPage> GODocument::GetUnplacedPage(const GSharedObject<GOPage>& page) {
    const auto cached = pages_.find(page->GetIndex());
    const bool isPlaced = &page->GetDocument() != this || (cached != pages_.end() && cached->second == page);
    return isPlaced ? new GOPage(*this, page->GetPageDict(), -1) : page;
}

void GODocument::InsertPage(int32_t index, const GSharedObject<GOPage>& page) {
    FailAs(kGOPageNotInserted, [&] {
        CheckPermissions(kGOChangePages);
        GOCheckBelongsTo(page ? page->GetPageDict() : GADict(), doc_);
        // The pages of earlier insertions would all be looked for again.
        PurgePageCache();
        index = SettleInsertionIndex(index);
        AnnouncePage(GOSignalWillInsertPage, *this, index);
        const int32_t pdfIndex = FindInsertionPoint(index);
        const GSharedObject<GOPage> inserted = GetUnplacedPage(page);
        ChangePageTree([&] {
            GetImp().InsertPage(pdfIndex, *inserted);
            std::erase(waitingPages_, inserted);
            pages_.emplace(-1, inserted);
        });
        AnnouncePage(GOSignalDidInsertPage, *this, index);
    });
}

void GODocument::ImportPages(int32_t index, GODocument& source, int32_t first, int32_t count) {
    FailAs(kGOPageNotInserted, [&] {
        CheckPermissions(kGOChangePages);
        const FlagScope importing{isImporting_};
        if (first < 0) count = GToInt32(int64_t(count) + std::exchange(first, 0));
        // A page that can't be parsed on the way would be left out, or another one taken for it.
        GAObjectLoader& loader = static_cast<GANativeObjectFactory&>(source.doc_.RequireObjectFactory()).GetLoader();
        loader.ForgetFailures();
        count = source.CountPagesFrom(first, count);
        loader.CheckNothingIsLost();
        index = SettleInsertionIndex(index);
        const GADocInsertPagesMessage message{doc_, index - 1, source.doc_, first, first + count - 1};
        GSignal<GADocInsertPagesMessage>::Get(GASignalWillInsertPages).Send(message);
        const int32_t pdfIndex = FindInsertionPoint(index);
        ChangePageTree([&] { GetImp().ImportPages(pdfIndex, source, first, count); });
        GSignal<GADocInsertPagesMessage>::Get(GASignalDidInsertPages).Send(message);
    });
}
