#include "foundation/containers/GPair.h"
#include "foundation/signals/GSignal.h"
#include "model/document/GODocument.h"
#include "model/document/GODocumentImp.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GAValues.h"

// The document's pages: found, kept while they are used, and changed. Page objects in the cache follow their pages to
// new indices.

void GODocument::RefreshPageCount() {
    pageCount_ = doc_.GetCatalog().GetDict(GNameKey("Pages")).GetNumber(GNameKey("Count")).GetInt();
}

int32_t GODocument::GetPageCount() {
    if (pageCount_ < 0) RefreshPageCount();
    return pageCount_;
}

// With a map, a page that nobody holds may still have no other place than the cache.
void GODocument::PurgePageCache() {
    if (indexMap_) return;
    for (auto entry = pages_.begin(); entry != pages_.end();) {
        if (entry->second->GetRefCount() > 1) {
            ++entry;
            continue;
        }
        const GSharedObject<GOPage> page = entry->second;
        entry = pages_.erase(entry);
        page->NotifyChanged();
    }
}

GSharedObject<GOPage> GODocument::GetPage(int32_t index) {
    if (auto cached = pages_.find(index); cached != pages_.end()) return cached->second;
    try {
        PurgePageCache();
        if (const GSharedObject<GOPage> page = LoadPage(ToPDFIndex(index))) {
            page->SetIndex(index);
            return pages_[index] = page;
        }
    } catch (const GAException&) {
    }
    throw GOSimpleException(kGOPageNotAcquired);
}

GSharedObject<GOPage> GODocument::LoadPage(int32_t pdfIndex) {
    const GADict dict = GOFindPageInTree(doc_.GetCatalog().GetDict(GNameKey("Pages")), pdfIndex);
    return dict.IsSet() ? new GOPage(*this, dict, pdfIndex) : nullptr;
}

int32_t GODocument::GetKeyOfPDFIndex(int32_t pdfIndex) const {
    const int32_t index = indexMap_ ? indexMap_->ToDocumentIndex(pdfIndex) : pdfIndex;
    return index < 0 ? ~pdfIndex : index;
}

GSharedObject<GOPage> GODocument::GetPageForDestination(const GAObject& destination) {
    GAObject target = destination;
    if (target.GetType() != GAType::Array) target = FindNamedDestination(destination);
    if (target.GetType() == GAType::Dict) target = target.ToDict().Get(GNameKey("D"));
    if (target.GetType() != GAType::Array) return nullptr;
    const GAObject page = target.ToArray().Get(0);
    if (page.GetType() != GAType::Dict) return nullptr;

    const int32_t key = GetKeyOfPDFIndex(GOCountPagesBefore(page.ToDict()));
    if (auto cached = pages_.find(key); cached != pages_.end() && cached->second->GetPageDict() == page) {
        return cached->second;
    }
    return pages_[key] = new GOPage(*this, page.ToDict(), key);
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
    return GOFindInNameTree(names.ToDict().Get(destinations), name.ToString().GetBytes());
}

template <class NewKey>
void GODocument::RekeyPages(NewKey&& newKey) {
    PageCache rekeyed;
    for (auto& [key, page] : pages_) {
        const int32_t changed = newKey(key);
        page->SetIndex(changed);
        rekeyed[changed] = page;
    }
    pages_.swap(rekeyed);
}

void GODocument::SetPageIndexMap(const GOPageIndexMap* map) {
    if (map == indexMap_) return;
    if (indexMap_) {
        RekeyPages([this](int32_t key) {
            const int32_t pdfIndex = key < 0 ? ~key : indexMap_->ToPDFIndex(key);
            return pdfIndex < 0 ? ~key : pdfIndex;
        });
    }
    indexMap_ = map;
    if (indexMap_) RekeyPages([this](int32_t pdfIndex) { return GetKeyOfPDFIndex(pdfIndex); });
}

GODocumentImp& GODocument::GetImp() {
    if (!imp_) imp_ = GOObjectImpFactory::Get().CreateDocumentImp(*this);
    return *imp_;
}

void GODocument::PushDownInheritedAttributes() {
    if (isTreePrepared_) return;
    GOPreparePageTree(doc_.GetCatalog().GetDict(GNameKey("Pages")));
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

// Behind the nearest page before it that has a place in the tree.
int32_t GODocument::GetInsertionPoint(int32_t index) const {
    int32_t pdfIndex = ToPDFIndex(index);
    if (pdfIndex >= 0) return pdfIndex;
    while (pdfIndex < 0 && index > 0) pdfIndex = ToPDFIndex(--index);
    return pdfIndex + 1;
}

void GODocument::RekeyAfterInsertion(int32_t index, int32_t pdfIndex, int32_t count) {
    RekeyPages([=](int32_t key) {
        if (key >= 0) return key >= index ? key + count : key;
        return ~key >= pdfIndex ? key - count : key;
    });
}

void GODocument::RekeyAfterDeletion(int32_t index, int32_t pdfIndex) {
    if (const auto deleted = pages_.find(index); deleted != pages_.end()) {
        const GSharedObject<GOPage> page = deleted->second;
        pages_.erase(deleted);
        if (page->GetRefCount() == 1) page->NotifyChanged();
    }
    RekeyPages([=](int32_t key) {
        if (key >= 0 || pdfIndex < 0) return key > index ? key - 1 : key;
        return pdfIndex < ~key ? key + 1 : key;
    });
}

static void AnnouncePage(int32_t id, GODocument& document, int32_t index) {
    GSignal<GPair<GODocument*, long>>::Get(id).Send({&document, index});
}

void GODocument::DeletePage(int32_t index) try {
    CheckPermissions(kGOChangePages);
    AnnouncePage(GOSignalWillDeletePage, *this, index);
    const int32_t pdfIndex = ToPDFIndex(index);
    if (pdfIndex >= 0) {
        PushDownInheritedAttributes();
        const GSharedObject<GOPage> page = LoadPage(pdfIndex);
        if (!page) throw GOSimpleException(kGOPageNotRemoved);
        page->UnlinkBeads();
        GetImp().RemovePage(*page);
    }
    RekeyAfterDeletion(index, pdfIndex);
    AnnouncePage(GOSignalDidDeletePage, *this, index);
    RefreshPageCount();
} catch (const GOException&) {
    throw;
} catch (const GAException&) {
    throw GOSimpleException(kGOPageNotRemoved);
}

void GODocument::InsertNewPage(int32_t index, const GRect& mediaBox) try {
    CheckPermissions(kGOChangePages);
    AnnouncePage(GOSignalWillInsertPage, *this, index);
    const int32_t pdfIndex = GetInsertionPoint(index);
    GetImp().InsertNewPage(pdfIndex, mediaBox);
    RekeyAfterInsertion(index, pdfIndex, 1);
    RefreshPageCount();
    AnnouncePage(GOSignalDidInsertPage, *this, index);
} catch (const GOException&) {
    throw;
} catch (const GAException&) {
    throw GOSimpleException(kGOPageNotInserted);
}

void GODocument::InsertPage(int32_t index, const GSharedObject<GOPage>& page) try {
    CheckPermissions(kGOChangePages);
    AnnouncePage(GOSignalWillInsertPage, *this, index);
    const int32_t pdfIndex = GetInsertionPoint(index);
    GetImp().InsertPage(pdfIndex, *page);
    RekeyAfterInsertion(index, pdfIndex, 1);
    page->SetIndex(index);
    pages_[index] = page;
    RefreshPageCount();
    AnnouncePage(GOSignalDidInsertPage, *this, index);
} catch (const GOException&) {
    throw;
} catch (const GAException&) {
    throw GOSimpleException(kGOPageNotInserted);
}

void GODocument::ImportPages(int32_t index, GODocument& source, int32_t first, int32_t count) try {
    CheckPermissions(kGOChangePages);
    struct Importing {
        bool& flag;
        const bool before = std::exchange(flag, true);
        ~Importing() { flag = before; }
    } importing{isImporting_};
    const GADocInsertPagesMessage message{doc_, index - 1, source.doc_, first, first + count - 1};
    GSignal<GADocInsertPagesMessage>::Get(GASignalWillInsertPages).Send(message);
    const int32_t pdfIndex = GetInsertionPoint(index);
    const int32_t imported = GetImp().ImportPages(pdfIndex, source, first, count);
    RekeyAfterInsertion(index, pdfIndex, imported);
    RefreshPageCount();
    GSignal<GADocInsertPagesMessage>::Get(GASignalDidInsertPages).Send(message);
} catch (const GOException&) {
    throw;
} catch (const GAException&) {
    throw GOSimpleException(kGOPageNotInserted);
}
