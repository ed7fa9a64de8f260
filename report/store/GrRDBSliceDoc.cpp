#include "report/store/GrRDBSliceDoc.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReportDatabase.h"
#include "report/store/GrStoredForm.h"

void GrGetDocumentIDs(const GADoc& doc, GBuffer& first, GBuffer& second) {
    try {
        doc.GetID(first, second);
    } catch (const GAException&) {
        first = second = GBuffer();
    }
}

GrRDBSliceDoc::GrRDBSliceDoc(GrReportDatabase& database)
    : GrRecordCollectionParent(&database),
      database_(database),
      pages_(*this),
      records_(std::make_unique<GrRecordCollection>(*this)) {
    GReceiver<GADoc>::Subscribe(GASignalWillClose);
    GReceiver<GADoc>::Subscribe(GASignalDidClose);
    GReceiver<GADocDidSaveMessage>::Subscribe(GASignalDidSave);
}

GrRDBSliceDoc::GrRDBSliceDoc(const GADoc& doc, GrReportDatabase& database) : GrRDBSliceDoc(database) {
    SetDocument(doc);
    SetTracking(true);
}

GrRDBSliceDoc::GrRDBSliceDoc(const GADict& stored, GrReportDatabase& database) : GrRDBSliceDoc(database) {
    const GrReadStep step(stored);
    ReadFileInfo(stored.GetDict(GNameKey("FileInfo")));
    pages_.ReadFromPDF(stored.GetArray(GNameKey("PageSlices")));
    if (const GAObject records = stored.Get(GNameKey("Records")); records.GetType() == GAType::Array) {
        records_ = std::make_unique<GrRecordCollection>(records, *this);
        records_->Clean();
    }
    SetTracking(true);
}

GrRDBSliceDoc::~GrRDBSliceDoc() = default;

void GrRDBSliceDoc::RememberDocument() {
    GrGetDocumentIDs(document_, firstID_, secondID_);
    path_ = document_.GetPathName();
}

void GrRDBSliceDoc::SetDocument(const GADoc& doc) {
    if (doc == document_) return;
    pages_.Unbind();
    document_ = doc;
    if (!doc.IsSet()) return;
    RememberDocument();
    pages_.Bind();
}

void GrRDBSliceDoc::GetDocumentIDs(GBuffer& first, GBuffer& second) const {
    if (document_.IsSet()) return GrGetDocumentIDs(document_, first, second);
    first = firstID_;
    second = secondID_;
}

// Paths that differ in case are equal as GPathName, but name two files.
bool GrRDBSliceDoc::IsKnownByPath(const GPathName& path) const {
    return firstID_.IsEmpty() && secondID_.IsEmpty() && path_.GetPathString() == path.GetPathString();
}

// Before it closes, the document can still tell where its file has the pages. Somebody may ask for the slice after
// that.
void GrRDBSliceDoc::OnMessage(int32_t id, const GADoc& doc) {
    if (!document_.IsSet() || doc != document_) return;
    if (id == GASignalWillClose) RememberDocument();
    SetDocument(GADoc());
}

// A save gives the document its first identifier, or a new second one.
void GrRDBSliceDoc::OnMessage(int32_t, const GADocDidSaveMessage& message) {
    if (!document_.IsSet() || message.doc != document_) return;
    RememberDocument();
    database_.EnterSliceDoc(*this);
    pages_.Rebind();
}

void GrRDBSliceDoc::SetBase(GrRDBSliceDoc* base) {
    base_ = base;
    records_->SetBase(base ? base->records_.get() : nullptr);
    pages_.Relink();
}

GSharedObject<GrRDBSlicePage> GrRDBSliceDoc::FindPageSlice(int32_t pageIndex) {
    for (GrRDBSliceDoc* slice = this; slice; slice = slice->base_) {
        if (GSharedObject<GrRDBSlicePage> page = slice->pages_.Get(pageIndex)) return page;
    }
    return nullptr;
}

void GrRDBSliceDoc::ReadFileInfo(const GADict& info) {
    path_.AssignPathString(GrReadText(info.Get(GNameKey("OrigDocPath"))));
    const GAArray ids = info.GetArray(GNameKey("OrigDocID"));
    firstID_ = ids.GetString(0).GetBytes();
    secondID_ = ids.GetString(1).GetBytes();
}

GADict GrRDBSliceDoc::WriteFileInfo(const GADoc& target) const {
    const GADict info = GrCreateTypedDict(target, "FileInfo");
    GrPutText(info, "OrigDocPath", GetPathName().GetPathString());
    GBuffer first, second;
    GetDocumentIDs(first, second);
    const GAArray ids(target, GAStorage::Direct);
    for (const GBuffer& bytes : {first, second}) {
        const GAString id(target, bytes, GAStorage::Direct);
        id.SetHex(true);
        ids.Append(id);
    }
    info.Put(GNameKey("OrigDocID"), ids);
    return info;
}

GAObject GrRDBSliceDoc::WriteToPDF(const GADoc& target) {
    const GADict dict = GrCreateTypedDict(target, "DocSlice", GAStorage::Indirect);
    dict.Put(GNameKey("FileInfo"), WriteFileInfo(target));
    dict.Put(GNameKey("PageSlices"), pages_.WriteToPDF(target));
    dict.Put(GNameKey("Records"), records_->WriteToPDF(target));
    return dict;
}
