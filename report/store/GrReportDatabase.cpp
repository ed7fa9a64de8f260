#include "report/store/GrReportDatabase.h"

#include <ranges>

#include "foundation/messages/GException.h"
#include "model/document/GODocument.h"
#include "model/document/pages/GOPage.h"
#include "platform/files/GPathName.h"
#include "report/logging/GrDefaultLogging.h"
#include "report/store/GrRDBSliceDoc.h"
#include "report/texts/GrMessages.h"
#include "report/values/GrSimpleValues.h"
#include "visitors/GOVisitor.h"

GrReportDatabase::GrReportDatabase(GrReportDatabase* base)
    : GrRecordCollectionParent(nullptr), base_(base), copies_(*this), pool_(*this), records_(*this) {
    GNewUniqueID(id_);
    if (base_) records_.SetBase(&base_->records_);
    SetTracking(true);
}

GrReportDatabase::~GrReportDatabase() = default;

GrRDBSliceDoc* GrReportDatabase::FindBoundSlice(const GADoc& doc) {
    if (lastSlice_ && lastSlice_->GetDocument() == doc) return lastSlice_;
    for (const auto& slice : slices_) {
        if (slice->GetDocument() == doc) return lastSlice_ = slice.get();
    }
    return nullptr;
}

GrRDBSliceDoc* GrReportDatabase::FindSlice(const GBuffer& first, const GBuffer& second, const GPathName& path) const {
    if (!first.IsEmpty() || !second.IsEmpty()) {
        GrRDBSliceDoc* const* found = slicesByID_.Find(first + second);
        if (!found) found = slicesByID_.Find(first);
        if (found) return *found;
    }
    if (path.IsEmpty()) return nullptr;
    for (auto slice = slices_.rbegin(); slice != slices_.rend(); ++slice) {
        if ((*slice)->IsKnownByPath(path)) return slice->get();
    }
    return nullptr;
}

// Found by its path, the slice may get its first identifiers here.
GrRDBSliceDoc* GrReportDatabase::FindSliceDoc(const GADoc& doc) {
    doc.RequireObjectFactory();
    if (GrRDBSliceDoc* bound = FindBoundSlice(doc)) return bound;
    GBuffer first, second;
    GrGetDocumentIDs(doc, first, second);
    GrRDBSliceDoc* known = FindSlice(first, second, doc.GetPathName());
    if (!known) return nullptr;
    known->SetDocument(doc);
    EnterSliceDoc(*known);
    return known;
}

GrRDBSliceDoc& GrReportDatabase::GetSliceDoc(const GADoc& doc) {
    GrRDBSliceDoc* known = FindSliceDoc(doc);
    return known ? *known : AddSliceDoc(std::make_unique<GrRDBSliceDoc>(doc, *this));
}

GrRDBSliceDoc& GrReportDatabase::ReadSliceDoc(const GADict& stored) {
    return AddSliceDoc(std::make_unique<GrRDBSliceDoc>(stored, *this));
}

GrRDBSliceDoc& GrReportDatabase::AddSliceDoc(std::unique_ptr<GrRDBSliceDoc> slice) {
    GrRDBSliceDoc& added = *slices_.emplace_back(std::move(slice));
    EnterSliceDoc(added);
    LinkBaseSlice(added);
    return added;
}

void GrReportDatabase::EnterSliceDoc(GrRDBSliceDoc& slice) {
    GBuffer first, second;
    slice.GetDocumentIDs(first, second);
    for (const GBuffer& key : {first + second, first}) {
        if (!key.IsEmpty()) slicesByID_.Put(key, &slice);
    }
}

void GrReportDatabase::LinkBaseSlice(GrRDBSliceDoc& slice) {
    GBuffer first, second;
    slice.GetDocumentIDs(first, second);
    slice.SetBase(base_ ? base_->FindSlice(first, second, slice.GetPathName()) : nullptr);
}

GrReportDatabase::CheckParts GrReportDatabase::CreateCheckParts(int32_t recordType, int32_t actionID) {
    GrRecordConstants& constants = pool_.CreateConstants();
    constants.SetValue(GNameKey("Category"), std::make_unique<GrValueBuffer>(GrRecordType::Name(recordType)));
    constants.SetValue(GNameKey("ActionID"), std::make_unique<GrValueNumber>(actionID));
    return {&pool_.CreateContext(), &constants};
}

void GrReportDatabase::EndWalk(GOVisitor& visitor, GOPage& page) {
    auto* const check = dynamic_cast<GrDefaultLogging*>(&visitor);
    if (!check || !check->IsLogging()) return;
    GrRDBSliceDoc* const slice = FindSliceDoc(page.GetDocument().GetGADoc());
    if (slice) slice->GetPageSlices().EndWalk(page);
}

void GrReportDatabase::LogFailure(GrDefaultLogging& logging, const GException& failure) {
    CheckParts& parts = failureParts_[logging.GetActionID()];
    if (!parts.context) {
        parts = CreateCheckParts(GrRecordType::kFailure, logging.GetActionID());
        // The variables of a frame would be required too, and no failure has them.
        parts.context->SetExtensionIDs({});
        parts.context->SetExplicitText(kGrEnglish, "%[]ErrorMessage% (%[]ErrorCode%)");
    }
    GrRecordConfiguration& configuration = pool_.FindConfiguration(
        *parts.context, *parts.constants, logging.GetFailureWarningLevel(), logging.GetAllowSignOff());
    const GrFailureLevelScope level(logging, &configuration);
    if (!logging.CanLogWith(&configuration)) return;
    const GrConfigurationOverride override(logging, &configuration);
    logging.LogInstance();
    logging.LogValue(GNameKey("ErrorCode"), std::make_unique<GrValueNumber>(failure.GetCode()));
    logging.LogValue(GNameKey("ErrorMessage"), std::make_unique<GrValueString>(failure.GetFullMessageText()));
}
