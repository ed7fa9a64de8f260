#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/signals/GSignal.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocMessages.h"
#include "platform/files/GPathName.h"
#include "report/records/GrRecordCollection.h"
#include "report/store/GrRDBPageSliceCache.h"

// Both empty for a document whose "ID" is missing or broken.
void GrGetDocumentIDs(const GADoc& doc, GBuffer& first, GBuffer& second);

// The results for one document. While it is bound to the open document it follows the pages as they come and go; when
// that closes, it keeps all that is needed to be written, and to be bound to the same document again.
//
//     << /Type /DocSlice /FileInfo << /Type /FileInfo /OrigDocPath (...) /OrigDocID [<...> <...>] >>
//        /PageSlices 9 0 R /Records [...] >>
class GrRDBSliceDoc : public GrRecordCollectionParent, public GReceiver<GADoc>, GReceiver<GADocDidSaveMessage> {
  public:
    // Slices are made by their database: see its GetSliceDoc and ReadSliceDoc.
    GrRDBSliceDoc(const GADoc& doc, GrReportDatabase& database);
    GrRDBSliceDoc(const GADict& stored, GrReportDatabase& database);
    ~GrRDBSliceDoc() override;
    GrReportDatabase& GetReportDatabase() override { return database_; }

    // Not set while the slice is unbound.
    const GADoc& GetDocument() const { return document_; }
    void SetDocument(const GADoc& doc);
    // Of the bound document, or as they were last.
    void GetDocumentIDs(GBuffer& first, GBuffer& second) const;
    const GPathName& GetPathName() const { return document_.IsSet() ? document_.GetPathName() : path_; }
    // Whether the slice is that of a document without identifiers at this path.
    bool IsKnownByPath(const GPathName& path) const;

    // Borrowed; may be null.
    void SetBase(GrRDBSliceDoc* base);
    GrRDBSliceDoc* GetBase() const { return base_; }

    // Asking for one page slice may put all others away that nobody holds, with their records.
    // For a page of the bound document; made when there is none.
    GSharedObject<GrRDBSlicePage> GetPageSlice(GOPage& page) { return pages_.GetOrCreate(page); }
    // By place in the page tree: this slice's, or else the nearest base's. Null when none has one.
    GSharedObject<GrRDBSlicePage> FindPageSlice(int32_t pageIndex);
    GrRDBPageSliceCache& GetPageSlices() { return pages_; }

    // For what belongs to no page.
    GrRecord& GetRecord(GrRecordConfiguration& configuration) { return records_->GetRecord(configuration); }
    GrRecordCollection& GetRecords() { return *records_; }

    GAObject WriteToPDF(const GADoc& target);

    void OnMessage(int32_t id, const GADoc& doc) override;

  private:
    explicit GrRDBSliceDoc(GrReportDatabase& database);
    void OnMessage(int32_t id, const GADocDidSaveMessage& message) override;
    void RememberDocument();
    void ReadFileInfo(const GADict& info);
    GADict WriteFileInfo(const GADoc& target) const;

    GrReportDatabase& database_;
    GADoc document_;
    GBuffer firstID_;
    GBuffer secondID_;
    GPathName path_;
    GrRDBPageSliceCache pages_;
    std::unique_ptr<GrRecordCollection> records_;
    GrRDBSliceDoc* base_ = nullptr;
};
