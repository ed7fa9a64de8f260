#include "model/document/GODocument.h"

#include <initializer_list>
#include <unordered_map>
#include <vector>

#include "foundation/containers/GPair.h"
#include "foundation/signals/GSignal.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GODocumentImp.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/catalog/GODPartTree.h"
#include "model/document/errors/GOException.h"
#include "model/document/layers/GOOCProperties.h"
#include "model/document/metadata/GODocumentMetadata.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"
#include "visitors/GOVisitGuard.h"

// The GODocuments that stand over each GADoc.
using Registry = std::unordered_map<GAObject, std::vector<GODocument*>, GAObjectIdentityHash>;

static Registry& GetRegistry() {
    static Registry registry;
    return registry;
}

static void Register(GODocument& document) {
    GetRegistry()[document.GetGADoc().GetObject()].push_back(&document);
}

// Whether this was the last one over its GADoc.
static bool Unregister(GODocument& document) {
    const auto entry = GetRegistry().find(document.GetGADoc().GetObject());
    std::erase(entry->second, &document);
    if (!entry->second.empty()) return false;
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
        Join<GADocWillSaveMessage>({GASignalWillSave});
        Join<GADoc>({GASignalReleaseCaches});
        Join<GADocDidSaveMessage>({GASignalDidSave});
        Join<GADoc>({GASignalWillChangeDoc, GASignalDidChangeDoc, GASignalWillUndo, GASignalWillRedo, GASignalDidUndo,
                     GASignalDidRedo, GASignalWillClose});
        Join<GPair<GADoc, long>>({GASignalDidChangePage, GASignalHostDidChangePage});
        Join<GADocInsertPagesMessage>(
            {GASignalWillInsertPages, GASignalHostWillInsertPages, GASignalDidInsertPages, GASignalHostDidInsertPages});
        Join<GADocDeletePagesMessage>({GASignalWillDeletePages, GASignalDidDeletePages});
        Join<GADocDidChangePagesMessage>({GASignalDidChangePages});
        Join<GADocReplacePagesMessage>({GASignalWillReplacePages, GASignalDidReplacePages});
        Join<GAOCDidChangeMessage>({GASignalLayersDidChange});
        Join<GADoc>({GASignalDidClose});
    }

    void OnMessage(int32_t id, const GADoc& doc) override {
        if (!IsOurs(doc)) return;
        switch (id) {
            case GASignalWillUndo:
            case GASignalWillRedo:
            case GASignalWillChangeDoc:
                return BeforeChange();
            case GASignalWillClose:
                document_.metadata_.reset();
                return BeforeChange();
            case GASignalReleaseCaches:
                return document_.ResetDerivedState(true);
            case GASignalDidClose:
                return document_.RestorePageCache();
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
        if (!IsOurs(message.doc)) return;
        const bool isAhead = id == GASignalWillInsertPages || id == GASignalHostWillInsertPages;
        if (document_.isImporting_) return Announce(isAhead ? GOSignalDocumentWillChange : GOSignalDocumentDidChange);
        isAhead ? BeforeChange() : AfterChange();
    }
    void OnMessage(int32_t id, const GADocDeletePagesMessage& message) override {
        if (IsOurs(message.doc)) id == GASignalWillDeletePages ? BeforeChange() : AfterChange();
    }
    void OnMessage(int32_t id, const GADocReplacePagesMessage& message) override {
        if (IsOurs(message.doc)) id == GASignalWillReplacePages ? BeforeChange() : AfterChange();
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
    template <class Message>
    void Join(std::initializer_list<GADocSignal> ids) {
        for (const GADocSignal id : ids) GReceiver<Message>::Subscribe(id);
    }
    bool IsOurs(const GADoc& doc) const { return doc == document_.doc_; }
    void BeforeChange() {
        Announce(GOSignalDocumentWillChange);
        document_.ResetDerivedState(true);
    }
    void AfterChange() {
        document_.RecallPages();
        document_.RestorePageCache();
        document_.ResetDerivedState(true);
        for (const auto& [place, held] : document_.pages_) held->RefreshAnnotations();
        for (const auto& held : document_.waitingPages_) held->RefreshAnnotations();
        GSignal<GADoc>::Get(GOSignalPagesMoved).Send(document_.doc_);
        Announce(GOSignalDocumentDidChange);
    }
    void ChangePages(long first, long last) {
        AnnouncePages(GOSignalPageWillChange, first, last);
        document_.PurgePageCache();
        document_.places_.reset();
        for (const auto& [place, held] : document_.pages_) {
            if (place >= first && place <= last) held->RefreshAnnotations();
        }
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
    Register(*this);
}

GODocument::GODocument(const GADoc& doc, bool keepOpen) : doc_(doc), keepOpen_(keepOpen) {
    if (keepOpen) doc_.LoadOrCreate();
    listener_ = std::make_unique<Listener>(*this);
    Register(*this);
}

// Closing sends signals that this document still answers. Nothing of it may get out: it would end the program.
GODocument::~GODocument() {
    try {
        listener_->Announce(GOSignalDocumentWillChange);
    } catch (const GException&) {
    }
    try {
        ResetDerivedState(Unregister(*this));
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

void GODocument::CheckPermissions(const GADoc& doc, int32_t asked) {
    const int32_t permissions = doc.GetPermissions();
    if (permissions & kGOAllPermissions || (permissions & asked) == asked) return;
    throw GOSimpleException(asked & kGOAnnotate ? kGOAnnotatingForbidden : kGOModifyingForbidden);
}

GOOCProperties* GODocument::EnsureOCProperties(bool create) {
    if (ocProperties_) return ocProperties_.get();
    const GAObject dict = doc_.GetCatalog().Get(GNameKey("OCProperties"));
    if (dict.GetType() == GAType::Dict) {
        ocProperties_ = std::make_unique<GOOCProperties>(*this, dict.ToDict());
    } else if (create) {
        ocProperties_ = std::make_unique<GOOCProperties>(*this);
    }
    return ocProperties_.get();
}

GADict GODocument::GetOutputIntent(const GAObject& object) const {
    return object.IsSet() ? GAAsDict(object) : GADict();
}

GODPartTree* GODocument::GetDPartTree() {
    if (!partTree_ && doc_.GetCatalog().Has(GNameKey("DPartRoot"))) partTree_ = new GODPartTree(*this);
    return partTree_.Get();
}

void GODocument::DemoteDPartMetadata() {
    const GSharedObject<GODPartTree> tree = GetDPartTree();
    if (!tree) return;
    const GODPartNodeIterator<GODPartNode> end;
    for (GODPartNodeIterator<GODPartNode> node(tree->GetRootNode()); !(node == end); ++node) {
        node->DemoteManagedMetadata();
    }
}

// A document whose last layer was removed has no need of their dictionary, unless an undo is about to bring it back.
void GODocument::ReleaseOCProperties() {
    const std::unique_ptr<GOOCProperties> released = std::move(ocProperties_);
    if (!released || doc_.GetUndoManager().IsSuspended() || !released->AllGroupsRemoved()) return;
    const GADict catalog = doc_.GetCatalog();
    const GNameKey key("OCProperties");
    if (catalog.Get(key) == released->GetImp().GetDict()) catalog.Remove(key);
}

void GODocument::ResetDerivedState(bool releaseObjects) {
    if (metadata_) metadata_->ReleasePrivateXMP();
    partTree_ = nullptr;
    ReleaseOCProperties();
    PurgePageCache();
    pageCount_ = -1;
    places_.reset();
    isTreePrepared_ = false;
    if (releaseObjects && GOObjectFactory::Get()) GOObjectFactory::Get()->ReleaseDocumentObjects(doc_);
}

void GODocument::ChangePageTree(const std::function<void()>& change) {
    const auto restore = [this] {
        for (GODocument* document : GetRegistry()[doc_.GetObject()]) {
            // This one knows itself which pages come and go.
            if (document != this) document->RecallPages();
            document->RestorePageCache();
        }
        GSignal<GADoc>::Get(GOSignalPagesMoved).Send(doc_);
    };
    try {
        change();
    } catch (...) {
        isTreePrepared_ = false;
        restore();
        throw;
    }
    restore();
}

int32_t GODocument::BeginUndoStep() {
    return doc_.GetUndoManager().BeginStep();
}
void GODocument::Undo(int32_t step) {
    doc_.GetUndoManager().UndoTo(step);
}
void GODocument::Redo(int32_t step) {
    doc_.GetUndoManager().RedoTo(step);
}
