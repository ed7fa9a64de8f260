#include "model/document/GODocument.h"

#include <unordered_map>

#include "foundation/GPair.h"
#include "foundation/GSignal.h"
#include "model/content/GOProcessingContext.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOException.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOPage.h"
#include "model/document/GOPageTree.h"
#include "pdf/objects/GADocMessages.h"
#include "pdf/objects/GAValues.h"
#include "visitors/GOVisitGuard.h"

// How many GODocuments stand over each GADoc.
using Registry = std::unordered_map<GAObject, int32_t, GAObjectIdentityHash>;

static Registry& GetRegistry() {
    static Registry registry;
    return registry;
}

// Whether this was the last one over its GADoc.
static bool Unregister(const GADoc& doc) {
    const auto entry = GetRegistry().find(doc.GetObject());
    if (entry == GetRegistry().end() || --entry->second > 0) return false;
    GetRegistry().erase(entry);
    return true;
}

// Follows what happens to the PDF objects under the document. Before a change it is announced, and after it too: what
// is derived in between would be wrong at once.
class GODocument::Listener : public GReceiver<GADoc>,
                             public GReceiver<GADocWillSaveMessage>,
                             public GReceiver<GADocDidSaveMessage>,
                             public GReceiver<GPair<GADoc, long>>,
                             public GReceiver<GADocInsertPagesMessage>,
                             public GReceiver<GADocDeletePagesMessage>,
                             public GReceiver<GADocDidChangePagesMessage>,
                             public GReceiver<GADocReplacePagesMessage>,
                             public GReceiver<GAOCDidChangeMessage> {
  public:
    explicit Listener(GODocument& document) : document_(document) {
        GReceiver<GADocWillSaveMessage>::Subscribe(GASignalWillSave);
        GReceiver<GADoc>::Subscribe(GASignalReleaseCaches);
        GReceiver<GADocDidSaveMessage>::Subscribe(GASignalDidSave);
        for (int32_t id : {720, 721, 700, 702, 701, 703, 707}) GReceiver<GADoc>::Subscribe(id);
        for (int32_t id : {737, 738}) GReceiver<GPair<GADoc, long>>::Subscribe(id);
        for (int32_t id : {712, 714, 713, 715}) GReceiver<GADocInsertPagesMessage>::Subscribe(id);
        for (int32_t id : {719, 716}) GReceiver<GADocDeletePagesMessage>::Subscribe(id);
        GReceiver<GADocDidChangePagesMessage>::Subscribe(722);
        for (int32_t id : {717, 718}) GReceiver<GADocReplacePagesMessage>::Subscribe(id);
        GReceiver<GAOCDidChangeMessage>::Subscribe(752);
    }

    void OnMessage(int32_t id, const GADoc& doc) override {
        if (!IsOurs(doc)) return;
        switch (id) {
            case GASignalWillUndo:
            case GASignalWillRedo:
            case GASignalWillClose:
            case 720:
                return BeforeChange();
            case GASignalReleaseCaches:
                return document_.ResetDerivedState(true);
            default:
                return AfterChange();
        }
    }
    void OnMessage(int32_t, const GADocWillSaveMessage& message) override {
        if (IsOurs(message.doc)) Announce(GOSignalDocumentWillChange);
    }
    void OnMessage(int32_t, const GADocDidSaveMessage& message) override {
        if (IsOurs(message.doc)) AfterChange();
    }
    void OnMessage(int32_t id, const GADocInsertPagesMessage& message) override {
        if (IsOurs(message.doc)) id == 712 || id == 714 ? BeforeChange() : AfterChange();
    }
    void OnMessage(int32_t id, const GADocDeletePagesMessage& message) override {
        if (IsOurs(message.doc)) id == 719 ? BeforeChange() : AfterChange();
    }
    void OnMessage(int32_t id, const GADocReplacePagesMessage& message) override {
        if (IsOurs(message.doc)) id == 717 ? BeforeChange() : AfterChange();
    }
    void OnMessage(int32_t, const GADocDidChangePagesMessage& message) override {
        const bool changesPages = message.changeKind >= 7 && message.changeKind <= 10;
        if (IsOurs(message.doc) && changesPages) ChangePages(message.firstPage, message.lastPage);
    }
    void OnMessage(int32_t, const GPair<GADoc, long>& message) override {
        if (IsOurs(message.first)) ChangePages(message.second, message.second);
    }
    void OnMessage(int32_t, const GAOCDidChangeMessage& message) override {
        if (IsOurs(message.doc)) document_.ResetDerivedState(true);
    }

    void Announce(int32_t id) { GSignal<GODocument*>::Get(id).Send(&document_); }

  private:
    bool IsOurs(const GADoc& doc) const { return doc == document_.doc_; }
    void BeforeChange() {
        Announce(GOSignalDocumentWillChange);
        document_.ResetDerivedState(true);
    }
    void AfterChange() {
        document_.ResetDerivedState(true);
        Announce(GOSignalDocumentDidChange);
    }
    void ChangePages(long first, long last) {
        AnnouncePages(GOSignalPageWillChange, first, last);
        document_.PurgePageCache();
        AnnouncePages(GOSignalPageDidChange, first, last);
    }
    void AnnouncePages(int32_t id, long first, long last) {
        for (long page = first; page <= last; ++page) {
            GSignal<GPair<GODocument*, long>>::Get(id).Send({&document_, page});
        }
    }

    GODocument& document_;
};

static std::unique_ptr<GODocument>& GetInstalledDefault() {
    static std::unique_ptr<GODocument> installed;
    return installed;
}

GODocument* GODocument::GetDefault() {
    return GetInstalledDefault().get();
}

void GODocument::SetDefault(std::unique_ptr<GODocument> document) {
    GetInstalledDefault() = std::move(document);
}

GODocument::GODocument(const GPathName& path) : doc_(path), keepOpen_(true) {
    listener_ = std::make_unique<Listener>(*this);
    ++GetRegistry()[doc_.GetObject()];
}

GODocument::GODocument(const GADoc& doc, bool keepOpen) : doc_(doc), keepOpen_(keepOpen) {
    if (keepOpen) doc_.LoadOrCreate();
    listener_ = std::make_unique<Listener>(*this);
    ++GetRegistry()[doc_.GetObject()];
}

// Closing sends signals that this document still answers. Nothing of it may get out: it would end the program.
GODocument::~GODocument() {
    try {
        listener_->Announce(GOSignalDocumentWillChange);
        ResetDerivedState(Unregister(doc_));
    } catch (const GException&) {
    }
    try {
        if (keepOpen_) doc_.Close();
    } catch (const GException&) {
    }
}

void GODocument::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    GOGuardVisit(visitor, [&] { visitor.BeginDocument(*this); });
}

void GODocument::CheckPermissions(int32_t asked) const {
    const int32_t permissions = doc_.GetPermissions();
    if (permissions & kGOAllPermissions || (permissions & asked) == asked) return;
    throw GOSimpleException(asked & kGOAnnotate ? kGOAnnotatingForbidden : kGOModifyingForbidden);
}

void GODocument::ResetDerivedState(bool releaseObjects) {
    PurgePageCache();
    pageCount_ = -1;
    if (releaseObjects && GOObjectFactory::Get()) GOObjectFactory::Get()->ReleaseDocumentObjects(doc_);
}

int32_t GODocument::GetPageCount() {
    if (pageCount_ < 0) {
        pageCount_ = doc_.GetCatalog().GetDict(GNameKey("Pages")).GetNumber(GNameKey("Count")).GetInt();
    }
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
        const GADict root = doc_.GetCatalog().GetDict(GNameKey("Pages"));
        const GADict dict = GOFindPageInTree(root, indexMap_ ? indexMap_->ToPDFIndex(index) : index);
        if (dict.IsSet()) return pages_[index] = new GOPage(*this, dict, index);
    } catch (const GAException&) {
    }
    throw GOSimpleException(kGOPageNotAcquired);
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
