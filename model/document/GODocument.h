#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "model/document/GOObject.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"

class GBuffer;
class GFileType;
class GODocumentImp;
class GODocumentMetadata;
class GODPartTree;
class GOOCProperties;
class GOPage;
class GOPageLabel;
class GOPagePlaces;
class GOSignatureRequest;
class GOXMPMetadata;
class GPathName;
class GString;
enum class GOXMPStatus : int32_t;
struct GRect;

// Document indices, which callers use, against places in the page tree. Negative where there is none.
class GOPageIndexMap {
  public:
    virtual ~GOPageIndexMap() = default;
    virtual int32_t ToPDFIndex(int32_t documentIndex) const = 0;
    virtual int32_t ToDocumentIndex(int32_t pdfIndex) const = 0;
};

// What a document may permit. See GODocument::CheckPermissions.
enum GOPermission : int32_t { kGOModify = 4, kGOAnnotate = 8, kGOChangePages = 32, kGOAllPermissions = 0x100 };

// A PDF document as pages and resources.
//
// Everything derived from PDF objects may be outdated by an undo, a save or a change of the page tree. The document
// hears of these through the signals of the PDF layer, forgets what it derived, and derives it again when asked.
// Several may stand over one GADoc; when the last of them goes, so do the resources made for its objects.
//
// The page cache has one invariant: an entry is the page that the tree has at that place. Whatever may have moved pages
// ends in RestorePageCache. So a page that somebody holds follows its dictionary through insertions, deletions and
// undo, also when that brings back a deleted page. A save kills the dictionary: the held page then has no place and
// throws 1000102, and GetPage makes a new one.
class GODocument : public GOObject {
  public:
    // Opens the file, and closes it in the end.
    explicit GODocument(const GPathName& path);
    // Over a document that somebody else opened. With keepOpen it is held open until this object goes.
    GODocument(const GADoc& doc, bool keepOpen);
    ~GODocument() override;
    GODocument(const GODocument&) = delete;
    GODocument& operator=(const GODocument&) = delete;

    // Over the scratch document; null while the object model is stopped.
    static GODocument* GetDefault();
    static void SetDefault(std::unique_ptr<GODocument> document);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Document); }
    // A document isn't cloned: null.
    GOClone Clone(GOCloneStrategy&) const override { return nullptr; }
    // Visits the document alone: its pages are walked through GetPage.
    void Accept(GOVisitor& visitor) override;

    const GADoc& GetGADoc() const { return doc_; }
    // The handle to set ModDate and to save through: it remembers the one for the other.
    GADoc& GetGADoc() { return doc_; }
    // For what may outlive this object.
    std::weak_ptr<GODocument> GetLink() const { return link_; }
    const GPathName& GetPathName() const { return doc_.GetPathName(); }
    const GFileType* GetPathAttributes() const { return doc_.GetPathAttributes(); }
    bool SetPathAttributes(const GFileType& type) { return doc_.SetPathAttributes(type); }

    // Throws 1119000 when there is no such page.
    GSharedObject<GOPage> GetPage(int32_t index);
    // As the file declares it.
    int32_t GetPageCount();
    void RefreshPageCount();
    // The destination is an array, a name or a string. Null when it leads to no page.
    GSharedObject<GOPage> GetPageForDestination(const GAObject& destination);
    // Borrowed. Null: document indices are places in the page tree.
    void SetPageIndexMap(const GOPageIndexMap* map) { indexMap_ = map; }
    const GOPageIndexMap* GetPageIndexMap() const { return indexMap_; }
    int32_t ToPDFIndex(int32_t index) const { return indexMap_ ? indexMap_->ToPDFIndex(index) : index; }
    // A page object of its own, by place in the page tree; null when there is none.
    GSharedObject<GOPage> LoadPage(int32_t pdfIndex);
    // The place of a page's dictionary in the page tree; -1 when the tree doesn't lead to it.
    int32_t FindPageIndex(const GADict& page);
    // The value of a name in a name tree; the null object when there is none.
    static GAObject LookupNamedDestination(const GBuffer& name, const GAObject& root);
    // Drops the cached pages that nobody else holds, each after its signal 314. Under an index map all stay.
    void PurgePageCache();

    // These throw 1122100 when the document doesn't permit it, before anything is changed or told; 1119001 and 1119003
    // when it failed. Indices are those that the new pages get; any beyond the end appends.
    void DeletePage(int32_t index);
    void InsertNewPage(int32_t index, const GRect& mediaBox);
    // The same without asking for permission, and of the signals only GOSignalPagesMoved.
    void InsertBlankPage(int32_t index, const GRect& mediaBox);
    // A page of this document that was removed, or a clone; of one that has a place, a copy. Pages of other documents
    // are imported.
    void InsertPage(int32_t index, const GSharedObject<GOPage>& page);
    // As many of count pages as the source has from first on, with all they need.
    void ImportPages(int32_t index, GODocument& source, int32_t first, int32_t count);

    // Gives pages what they inherit, so that they may move. Mends what is wrong in the tree on the way. Does so once,
    // and again after others have changed the document.
    void PushDownInheritedAttributes();
    // What a new document still lacks before pages can be inserted.
    void EnsureCatalogStructure();

    // Labels belong to places in the page tree, and stay there when pages come and go.
    bool HasPageLabels() const;
    // The root of the labels' number tree. Without one, all pages get their numbers first.
    GADict GetPageLabelTree();
    // The pages that count on from one label. False when the page comes before all labels.
    bool FindLabelRange(int32_t index, int32_t& first, int32_t& last) const;
    // Leaves label as it was when the page has none.
    void GetPageLabel(int32_t index, GOPageLabel& label) const;
    // For this page alone. Does nothing for a page before all that have labels.
    void SetPageLabel(int32_t index, const GOPageLabel& label);

    // The document's layers, lent until the document changes beneath its model. Null when it has none and none are to
    // be created.
    GOOCProperties* EnsureOCProperties(bool create);

    // The parts that the document is divided into, lent in the same way; null when it isn't.
    GODPartTree* GetDPartTree();
    void DemoteDPartMetadata();

    // Stamps the time and brings the information dictionary and the XMP packet, where there is one, into agreement, as
    // far as the document permits changes. Then as GADoc::Save.
    void Save(const GADocSaveParams& params);
    // For the next save alone, whether that succeeds or not. Replaces an earlier request.
    void SetSignatureRequest(const GOSignatureRequest& request);

    // What the document says about itself, by the keys of the information dictionary; dates are PDF's date texts.
    // GODocumentMetadata.h says which side wins. A packet that can't be read stays as it is, and so does an Info that
    // is no dictionary.
    //
    // Writes both sides, and stores the packet. Throws 1122100, 1119004 for a date that is none, and
    // GAExWrongObjectType when neither side can be written.
    void SetInfo(GNameKey key, const GString& text);
    // Writes the shared packet alone; the next save stores it.
    void SetXMPValue(GNameKey key, const GString& text);
    // From the packet as it is stored.
    GOXMPStatus GetInfoValueFromXMP(GNameKey key, GString& text);
    // Answers whether anything was written.
    bool SyncInfoAndXMP();
    bool IsPDFVT();
    // The packet that takes changes, lent until the document closes. Null when there is none and none is to be created.
    GOXMPMetadata* GetXMPMetadata(bool create);
    // The stored one, lent until the document changes; null when there is none.
    const GOXMPMetadata* GetPrivateXMP();
    // An element of the catalog's OutputIntents as an output intent; not set for what is no dictionary.
    GADict GetOutputIntent(const GAObject& object) const;

    // Begins a step that Undo and Redo lead to; see GAUndoManager. Elements and GOPage::WriteBack lie beside it.
    int32_t BeginUndoStep();
    void Undo(int32_t step);
    void Redo(int32_t step);

    // Throws 1122100 or 1122101 unless the document permits all of what is asked, a sum of GOPermission.
    void CheckPermissions(int32_t asked) const { CheckPermissions(doc_, asked); }
    static void CheckPermissions(const GADoc& doc, int32_t asked);

    // What edits the page tree, and leads to the bookmarks.
    GODocumentImp& GetImp();

  private:
    class Listener;
    using PageCache = std::map<int32_t, GSharedObject<GOPage>>;

    GADict GetPageTreeRoot() const;
    GOPagePlaces& GetPlaces();
    GSharedObject<GOPage> GetPageAt(int32_t pdfIndex);
    GAObject FindNamedDestination(const GAObject& name) const;
    // Puts every cached page at the place that its dictionary has now. Those without one wait.
    void RestorePageCache();
    // To be called before that when the tree may have those again. Each is looked for in all of it.
    void RecallPages();
    void DropCachedPage(int32_t pdfIndex);
    // Runs a change of the page tree. However it ends, all documents over the GADoc then know the tree as it is, and
    // everybody is told.
    void ChangePageTree(const std::function<void()>& change);
    // Answers the place that the page at this one has in the mended tree; without such a page, the end.
    int32_t PreparePageTreeAt(int32_t pdfIndex);
    int32_t SettleInsertionIndex(int32_t index);
    int32_t FindInsertionPoint(int32_t index);
    void RemovePageAt(int32_t pdfIndex);
    GSharedObject<GOPage> GetUnplacedPage(const GSharedObject<GOPage>& page);
    int32_t CountPagesFrom(int32_t first, int32_t limit);

    void ResetDerivedState(bool releaseObjects);
    void ReleaseOCProperties();
    GODocumentMetadata& GetMetadata();
    void StampMetadata();

    // Owns nothing: its end tells pages that outlive the document.
    const std::shared_ptr<GODocument> link_{this, [](GODocument*) {}};
    GADoc doc_;
    const bool keepOpen_;
    int32_t pageCount_ = -1;
    const GOPageIndexMap* indexMap_ = nullptr;
    // By place in the page tree.
    PageCache pages_;
    // Have no place now. Purged like the others.
    std::vector<GSharedObject<GOPage>> waitingPages_;
    // Null until a page is looked for, and again after whatever may have moved pages.
    std::unique_ptr<GOPagePlaces> places_;
    bool isPurging_ = false;
    bool isTreePrepared_ = false;
    // Its own messages about inserted pages then tell it nothing new.
    bool isImporting_ = false;
    GSharedObject<GODPartTree> partTree_;
    std::unique_ptr<GOOCProperties> ocProperties_;
    // Null until it is needed.
    std::unique_ptr<GODocumentMetadata> metadata_;
    std::shared_ptr<const GOSignatureRequest> signatureRequest_;
    std::unique_ptr<GODocumentImp> imp_;
    std::unique_ptr<Listener> listener_;
};
