#pragma once

#include <functional>
#include <map>
#include <set>
#include <vector>

#include "foundation/signals/GSignal.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"
#include "report/store/GrRDBSlicePage.h"
#include "visitors/GOPageSignature.h"

class GODocument;
class GOPagePlaces;

// What the cache knows of one page.
struct GrRDBPageSliceEntry {
    GSharedObject<GrRDBSlicePage> slice;  // null while it is only stored
    GADict page;                          // not set without a document
    bool isDoubtful = false;              // the page may show something else than the findings say
    bool showsEdits = false;              // GrRDBSlicePage::ShowsEdits, while that is only stored
    int32_t storedPosition = -1;
    // What the stored copy was made of.
    int32_t storedPageIndex = -1;
    int64_t storedRevision = 0;
};

// The page slices of a document slice, by places in the page tree.
//
// Memory: with more than kMaxLoaded pages, the slices that nobody holds are stored in an array of the database's own
// document, and read again when they are asked for. A slice lets go of its page when the check has moved on and nobody
// else holds the page, when the page changes, and before its document is saved, undone or destroyed.
//
// Places: an entry knows its page's dictionary, and after every change of the page tree it moves to where that stands
// now. So index maps, undo and mended trees need no arithmetic. The entries of pages that are in no place wait at
// negative ones: an undo, or whoever moves a page, may bring it back. Without a document, entries go by the places in
// the file, which is asked for them when a document comes or goes that differs from it.
//
// Contents: pages may have changed since their findings were made, when the document was closed, or saved without the
// edits that were checked. They are compared when somebody asks for their slices.
class GrRDBPageSliceCache : public GReceiver<GADoc>,
                            public GReceiver<GSharedObject<GOPage>>,
                            public GReceiver<GODocument*> {
  public:
    static constexpr size_t kMaxLoaded = 200;

    explicit GrRDBPageSliceCache(GrRDBSliceDoc& owner);
    ~GrRDBPageSliceCache() override;

    // Null when nothing is known of the page, or there is no such place.
    GSharedObject<GrRDBSlicePage> Get(int32_t pageIndex);
    GSharedObject<GrRDBSlicePage> GetOrCreate(GOPage& page);
    // See GrRDBSlicePage; does nothing for a page without a slice.
    void EndWalk(GOPage& page);
    // Of the pages that have a place; ascending.
    std::vector<int32_t> GetPageIndices();
    size_t GetLoadedCount() const { return loaded_.size(); }

    // After the owner got another base. Loaded slices whose page differs from the base's are dropped.
    void Relink();
    // When the owner has got a document; when that has saved, which gives it new objects; and before the owner lets go
    // of it.
    void Bind();
    void Rebind();
    void Unbind();
    // For changes of the page tree that the cache can't see for itself.
    void InsertPages(int32_t first, int32_t last);
    void DeletePages(int32_t first, int32_t last);

    // A new indirect array of the page slices, in page order.
    GAObject WriteToPDF(const GADoc& target);
    void ReadFromPDF(const GAArray& stored);

    // Stores the slice unless its stored copy is up to date.
    void Store(int32_t pageIndex);
    // Makes room for the page.
    void Trim(int32_t pageIndex);
    GSharedObject<GrRDBSlicePage> Load(int32_t storedPosition);

    // Shared by the signatures of all pages, which mostly use the same fonts.
    GOStreamHashes& GetStreamHashes() { return streamHashes_; }

    void OnMessage(int32_t id, const GADoc& doc) override;
    void OnMessage(int32_t id, const GSharedObject<GOPage>& page) override;
    void OnMessage(int32_t id, GODocument* const& document) override;

  private:
    using Entries = std::map<int32_t, GrRDBPageSliceEntry>;

    GSharedObject<GrRDBSlicePage> FindBase(int32_t pageIndex) const;
    GSharedObject<GrRDBSlicePage> GetLoaded(int32_t pageIndex);
    GSharedObject<GrRDBSlicePage> Create(GOPage& page, int32_t pageIndex);
    // The index of the page's entry, or the one that a new entry gets.
    int32_t FindIndex(const GOPage& page) const;
    void Unload(int32_t pageIndex);
    void ReleasePages(const std::function<bool(GrRDBSlicePage&)>& shallRelease);

    void FindPages();
    void FollowPageTree();
    // Lends the document as its file has it, with the places of the pages there.
    void AskFile(const std::function<void(const GADoc&, GOPagePlaces&)>& ask);
    // Answers an entry's new index. One that gets none waits at a negative one, or goes when it has no page.
    using Move = std::function<int32_t(int32_t, GrRDBPageSliceEntry&)>;
    void MoveEntries(const Move& move);
    void Remove(GrRDBPageSliceEntry& entry);
    GAArray& GetStored();

    GrRDBSliceDoc& owner_;
    Entries entries_;
    std::set<int32_t> loaded_;
    GAArray stored_;
    GOStreamHashes streamHashes_;
};
