#pragma once

#include <map>
#include <memory>
#include <vector>

#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GUniqueID.h"
#include "report/records/GrConfigurationPool.h"
#include "report/records/GrRecordCollection.h"
#include "report/store/GrCopies.h"

class GException;
class GOPage;
class GOVisitor;
class GPathName;
class GrDefaultLogging;
class GrRDBSliceDoc;

// The results of preflight checks. Checks log into the database that a GrCurrentScope has made current:
//
//     GrReportDatabase database;
//     GrCurrentScope scope(database);
//     check.BeginCheck();
//     page->Accept(check);
//     GAObject stored = database.GetSliceDoc(document.GetGADoc()).WriteToPDF(target);
//
// It has a slice for each document, that a slice for each page, and each of the three has records of its own. Checked
// documents may be changed, saved and closed at any time. The database must go before the object model is stopped.
//
// Each run wants a new database, with that of the run before as its base, which must outlive it. Records are linked to
// those of the base where check, document and the page's content are the same. In one database, a later check takes
// back only what was found in content that has changed, and not what a check with other settings, or a page's boxes and
// annotations, were the cause of.
class GrReportDatabase : public GrRecordCollectionParent {
  public:
    explicit GrReportDatabase(GrReportDatabase* base = nullptr);
    ~GrReportDatabase() override;

    // Null when there is none; nothing is logged then.
    static GrReportDatabase* Current() { return current_; }
    GrReportDatabase& GetReportDatabase() override { return *this; }
    GrReportDatabase* GetBaseDatabase() const { return base_; }
    // No other database of the process has it, or had it.
    int32_t GetUniqueID() const { return id_.GetValue(); }

    // The slice of an open document, bound to it; made when there is none. Documents are told by their identifiers,
    // else by the first of them, and those without any by their paths. So are those that had none yet when they were
    // checked.
    GrRDBSliceDoc& GetSliceDoc(const GADoc& doc);
    // Takes in what GrRDBSliceDoc::WriteToPDF wrote, as a slice that is bound to no document yet and needs the stored
    // objects no longer. When they are damaged it throws, and no slice is added.
    GrRDBSliceDoc& ReadSliceDoc(const GADict& stored);
    GrRDBSliceDoc& AddSliceDoc(std::unique_ptr<GrRDBSliceDoc> slice);
    // From now on the slice is also found by the identifiers that it has now.
    void EnterSliceDoc(GrRDBSliceDoc& slice);
    void LinkBaseSlice(GrRDBSliceDoc& slice);
    const std::vector<std::unique_ptr<GrRDBSliceDoc>>& GetSliceDocs() const { return slices_; }

    // For what belongs to no document.
    GrRecord& GetRecord(GrRecordConfiguration& configuration) { return records_.GetRecord(configuration); }
    GrRecordCollection& GetRecords() { return records_; }

    GrConfigurationPool& GetConfigurationPool() { return pool_; }
    GrCopies& GetCopies() { return copies_; }
    // Where the database keeps its stored objects. Nobody may save or close it.
    const GADoc& GetDocument() { return copies_.GetDocument(); }
    // Lent until a document is saved or closed.
    GADeepCloneStrategy& GetCloneStrategy(const GADoc& target) { return copies_.GetCloneStrategy(target); }

    // What every visitor can come to call. Virtual so that a program that makes no database isn't linked with one.
    struct CheckParts {
        GrRecordContext* context = nullptr;
        GrRecordConstants* constants = nullptr;
    };
    virtual CheckParts CreateCheckParts(int32_t recordType, int32_t actionID);
    // Logs "ErrorCode" and "ErrorMessage" for the object that is being visited. All failures of one action share their
    // context and constants.
    virtual void LogFailure(GrDefaultLogging& logging, const GException& failure);
    // The visitor has come to the end of the page. If it is a check, what isn't found any more goes.
    virtual void EndWalk(GOVisitor& visitor, GOPage& page);

  private:
    friend class GrCurrentScope;

    GrRDBSliceDoc* FindBoundSlice(const GADoc& doc);
    GrRDBSliceDoc* FindSliceDoc(const GADoc& doc);
    GrRDBSliceDoc* FindSlice(const GBuffer& first, const GBuffer& second, const GPathName& path) const;

    static constinit inline GrReportDatabase* current_ = nullptr;

    GrReportDatabase* const base_;
    GUniqueID id_;
    GrCopies copies_;  // goes last, with the document that the others have objects of
    GrConfigurationPool pool_;
    GrRecordCollection records_;
    std::vector<std::unique_ptr<GrRDBSliceDoc>> slices_;
    GHashMap<GBuffer, GrRDBSliceDoc*> slicesByID_;
    GrRDBSliceDoc* lastSlice_ = nullptr;
    std::map<int32_t, CheckParts> failureParts_;  // by action
};
