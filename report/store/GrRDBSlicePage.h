#pragma once

#include <memory>
#include <optional>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GRefCount.h"
#include "model/document/pages/GOPage.h"
#include "report/records/GrRecordCollection.h"
#include "visitors/GOPageSignature.h"

class GrRDBSliceDoc;

// The results for one page, with the signature of the content in which their objects are counted.
//
//     << /Type /PageSlice /PageIndex 0 /Signature 8 0 R /AnnotSignature [2 2 1] /Records [...] >>
//
// While a page is checked, its content objects are known by their addresses. The slice is bound then: it holds the very
// page object, until Finish has turned the addresses into places in the signature. An unbound slice needs no document.
// No slice may outlive its document slice.
class GrRDBSlicePage : public GRefCount, public GrRecordCollectionParent {
  public:
    GrRDBSlicePage(GOPage& page, GrRDBSliceDoc& owner);
    // Throws GAExWrongObjectType without "PageIndex" or "Signature", and 1122200 for a damaged signature.
    GrRDBSlicePage(const GAObject& stored, GrRDBSliceDoc& owner);
    ~GrRDBSlicePage() override;

    // The one whose IDs are being resolved or written; null at other times.
    static GrRDBSlicePage* Current() { return current_; }
    GrReportDatabase& GetReportDatabase() override;

    // The place in the page tree. The IDs of the page in the records follow it.
    int32_t GetPageIndex() const { return pageIndex_; }
    void SetPageIndex(int32_t index);
    // Both are made on first use, at the latest when the slice is unbound, and describe the page as it was checked.
    // Virtual so that programs that only make IDs aren't linked with it.
    virtual const GOPageSignature& GetSignature();
    const GArray<int32_t>& GetAnnotSignature();

    // Null while the slice is unbound.
    GOPage* GetPage() const { return page_.Get(); }
    // Finishes with the page that the slice has, and binds it to this one or, without one, to none. When the page shows
    // something else than the signature says, the findings for its content objects go: at once, or for a page that is
    // being walked, when it is finished.
    void UpdatePage(GOPage* page);
    // A check has walked the page. Earlier findings for content that was changed since go, and what the check has found
    // is finished before anybody can change the page. That waits when the walk has kept no content, which signing would
    // parse.
    void EndWalk();
    // Resolves and cleans what was logged since the last time. False when there was nothing.
    bool Finish();
    // For an unbound slice: all findings go when this page shows something else than the one that they were found on.
    void CompareWith(GOPage& page);
    // Whether the findings are those of edits that the page loses with its document's next save.
    bool ShowsEdits() const { return showsEdits_; }

    // The same page in the base database; may be null. False when it shows something else: nothing carries over then.
    bool SetBase(GSharedObject<GrRDBSlicePage> base);

    GrRecord& GetRecord(GrRecordConfiguration& configuration) { return records_->GetRecord(configuration); }
    GrRecordCollection& GetRecords() { return *records_; }

    GAObject WriteToPDF(const GADoc& target);
    // Counts up with every change that a stored copy would lack.
    int64_t GetRevision() const { return revision_; }

  private:
    friend class GrCurrentScope;

    bool IsBeingWalked() const;
    bool HasChangedContent() const;
    bool HasChangedSinceSigning() const;
    GOPageSignature Sign();
    GOPageSignature ComputeSignature(GOPage* page) const;
    void RenewSignature();
    void Unbind();
    bool MatchesBase();
    void ReadSignature(const GAObject& stored);
    GAObject WriteSignature(const GADoc& target);

    static constinit inline GrRDBSlicePage* current_ = nullptr;

    GrRDBSliceDoc& owner_;
    GSharedObject<GOPage> page_;
    int32_t pageIndex_ = -1;
    std::optional<GOPageSignature> signature_;
    bool isStale_ = false;  // the signature is yet to be compared with the page
    bool showsEdits_ = false;
    uint32_t signedChanges_ = 0;  // how often the content had been changed when it was signed
    std::optional<GArray<int32_t>> annotationKinds_;
    GSharedObject<GrRDBSlicePage> base_;
    std::unique_ptr<GrRecordCollection> records_;
    int64_t revision_ = 0;
};
