#include "report/logging/GrDefaultLogging.h"

#include <cmath>
#include <utility>

#include "model/content/clips/GOClippingObject.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOElement.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/paths/GOSubPath.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GODocument.h"
#include "model/document/pages/GOPage.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/GAException.h"
#include "report/records/GrObjectID.h"
#include "report/records/GrRecord.h"
#include "report/store/GrRDBSliceDoc.h"
#include "report/store/GrReportDatabase.h"
#include "report/values/GrSimpleValues.h"

namespace {

bool IsFinite(const GRect& box) {
    return std::isfinite(box.x0) && std::isfinite(box.y0) && std::isfinite(box.x1) && std::isfinite(box.y1);
}

// The context's own matrix is that of the streamed form, pattern, glyph or soft mask that is open by now.
GRect GetBoundsOfReportedElement(const GOElement& element) {
    GMatrix toPage;
    for (const GOContent* content : GOProcessingContext::GetContentStack()) {
        if (content->GetOwner()) toPage = content->GetOwner()->GetContentMatrix() * toPage;
        if (content->GetCurrent() == &element) break;
    }
    GRect bounds;
    element.GetBounds(bounds, kContentSpace);
    bounds.Transform(toPage);
    return bounds;
}

// Nothing for objects that are broken or unbounded.
std::optional<GRect> FindBox(const GOContentObject* owner) {
    GRect box;
    try {
        if (owner && owner->IsKindOf(GOType::Element)) {
            const auto& element = static_cast<const GOElement&>(*owner);
            if (GOProcessingContext::GetVisit().distance > 0 || GOProcessingContext::GetNestedContentDepth() > 0) {
                box = GetBoundsOfReportedElement(element);
            } else {
                element.GetBounds(box, kPageSpace);
            }
        } else if (const GOAnnotation* annotation = GOProcessingContext::GetCurrentAnnotation()) {
            annotation->GetRect(box);
        } else {
            return std::nullopt;
        }
    } catch (const GAbortException&) {
        throw;
    } catch (const GMemoryException&) {
        throw;
    } catch (const GException&) {
        return std::nullopt;
    }
    return IsFinite(box) ? std::optional(box) : std::nullopt;
}

// What an annotation shows goes by its number. What a streamed page shows is the page's, but for what lies in patterns,
// glyphs and soft masks.
std::unique_ptr<GrObjectID> CreateVisitedObjectID() {
    const GOAnnotation* annotation = GOProcessingContext::GetCurrentAnnotation();
    const GOContentObject* element = GOProcessingContext::GetReportedElement();
    const GOPage* page = GOProcessingContext::GetCurrentPage();
    const GOVisit& visit = GOProcessingContext::GetVisit();
    const bool isNested = GOProcessingContext::GetNestedContentDepth() > 0;

    std::unique_ptr<GrObjectID> id;
    if (annotation) {
        id = std::make_unique<GrAnnotationID>(annotation);
    } else if (element) {
        id = std::make_unique<GrContentObjectID>(*element, visit.distance);
    } else if (page) {
        id = std::make_unique<GrPageID>(page);
    } else {
        id = std::make_unique<GrDocumentID>(GOProcessingContext::GetCurrentDocument());
    }
    const auto addNumber = [&](int32_t number) { id = std::make_unique<GrUniqueObjectID>(std::move(id), number); };
    if (annotation || (isNested && !element)) addNumber(visit.number);
    if (isNested) addNumber(visit.nested);
    return id;
}

}  // namespace

bool GrGetObjectBoundingBox(const GOContentObject& object, GRect& box) {
    box = {};
    try {
        if (object.IsKindOf(GOType::Element)) {
            static_cast<const GOElement&>(object).GetBounds(box, kPageSpace);
        } else if (object.IsKindOf(GOType::ClippingObject)) {
            static_cast<const GOClippingObject&>(object).GetBounds(box, kPageSpace);
        } else if (object.IsKindOf(GOType::SubPath)) {
            static_cast<const GOSubPath&>(object).GetBounds(box, kPageSpace);
        } else {
            return false;
        }
    } catch (const GAException&) {
        box = {};
        return false;
    }
    return true;
}

void GrDefaultLogging::SetWarningLevel(int32_t level) {
    if (std::exchange(level_, level) != level) configuration_ = nullptr;
}

void GrDefaultLogging::SetAllowSignOff(bool allow) {
    if (std::exchange(allowSignOff_, allow) != allow) configuration_ = nullptr;
}

void GrDefaultLogging::EnableLogging(bool on) {
    if (!on) {
        SetWarningLevel(GrWarningLevel::kIgnore);
    } else if (GetWarningLevel() == GrWarningLevel::kIgnore) {
        SetWarningLevel(GrWarningLevel::kCaution);
    }
    SetAllowSignOff(false);
}

bool GrDefaultLogging::HasBegunInCurrentDatabase() const {
    const GrReportDatabase* database = GrReportDatabase::Current();
    return context_ && database && database->GetUniqueID() == databaseID_;
}

void GrDefaultLogging::BeginCheck() {
    if (level_ == GrWarningLevel::kIgnore && failureLevel_ == GrWarningLevel::kIgnore) return;
    GrReportDatabase* database = GrReportDatabase::Current();
    if (!database || HasBegunInCurrentDatabase()) return;
    const GrReportDatabase::CheckParts parts = database->CreateCheckParts(GetRecordType(), GetActionID());
    databaseID_ = database->GetUniqueID();
    context_ = parts.context;
    constants_ = parts.constants;
    configuration_ = nullptr;
    if (stringID_) context_->SetStringID(*stringID_);
    InitContext();
}

void GrDefaultLogging::SetContextStringID(int32_t id) {
    stringID_ = id;
    if (HasBegunInCurrentDatabase()) context_->SetStringID(id);
}

GrRecordConfiguration* GrDefaultLogging::CurrentConfiguration() {
    if (override_) return *override_;
    if (!HasBegunInCurrentDatabase()) {
        if (context_) BeginCheck();
        if (!HasBegunInCurrentDatabase()) return nullptr;
    }
    if (!configuration_) {
        if (stringID_) context_->SetStringID(*stringID_);
        GrConfigurationPool& pool = GrReportDatabase::Current()->GetConfigurationPool();
        configuration_ = &pool.FindConfiguration(*context_, *constants_, level_, allowSignOff_);
    }
    return configuration_;
}

bool GrDefaultLogging::CanLogWith(const GrRecordConfiguration* configuration) const {
    return configuration && level_ != GrWarningLevel::kIgnore && GrReportDatabase::Current();
}

bool GrDefaultLogging::IsLogging() {
    return level_ != GrWarningLevel::kIgnore && CanLogWith(CurrentConfiguration());
}

bool GrDefaultLogging::WantsVariable(GNameKey name) {
    return IsLogging() && CurrentConfiguration()->GetContext().UsesVariable(name);
}

// A page's walk opens no scope for its document.
GrRecord* GrDefaultLogging::CurrentRecord() {
    if (!IsLogging()) return nullptr;
    GrReportDatabase& database = *GrReportDatabase::Current();
    GrRecordConfiguration& configuration = *CurrentConfiguration();
    GOPage* page = GOProcessingContext::GetCurrentPage();
    const GODocument* document = page ? &page->GetDocument() : GOProcessingContext::GetCurrentDocument();
    if (!document) return &database.GetRecord(configuration);
    GrRDBSliceDoc& slice = database.GetSliceDoc(document->GetGADoc());
    return page ? &slice.GetPageSlice(*page)->GetRecord(configuration) : &slice.GetRecord(configuration);
}

void GrDefaultLogging::LogInstance() {
    if (IsLogging()) LogValue(GrGetInstancesName(), std::make_unique<GrValueNumber>(0));
}

void GrDefaultLogging::LogValue(GNameKey name, std::unique_ptr<GrValue> value) {
    GrRecord* record = CurrentRecord();
    if (!record) return;
    const GOContentObject* owner = GOProcessingContext::GetReportedElement();
    const bool isNested = GOProcessingContext::GetNestedContentDepth() > 0;
    if (isNested && owner && !owner->IsSelected() && LogSelectedOnly()) return;
    if (const std::optional<GRect> box = FindBox(owner)) {
        record->LogValue(name, std::move(value), CreateObjectID(), *box);
    } else {
        record->LogValue(name, std::move(value), CreateObjectID());
    }
}

std::unique_ptr<GrObjectID> GrDefaultLogging::CreateRemovedObjectID() const {
    const GOAnnotation* annotation = GOProcessingContext::GetCurrentAnnotation();
    const GOContentObject* element = GOProcessingContext::GetCurrentElement();
    if (annotation && !element) return std::make_unique<GrAnnotationID>(annotation);
    GRect box;
    if (element && GrGetObjectBoundingBox(*element, box) && !IsFinite(box)) box = {};
    if (idOptions_.numbersRemovals) return std::make_unique<GrRemovedContentObjectID>(box, idOptions_.number);
    return std::make_unique<GrRemovedContentObjectID>(box);
}

std::unique_ptr<GrObjectID> GrDefaultLogging::CreateObjectID() {
    std::unique_ptr<GrObjectID> id = idOptions_.objectsAreRemoved ? CreateRemovedObjectID() : CreateVisitedObjectID();
    if (!idOptions_.wrapsInNumber) return id;
    return std::make_unique<GrUniqueObjectID>(std::move(id), idOptions_.number);
}

GrFailureLevelScope::GrFailureLevelScope(GrDefaultLogging& logging, const GrRecordConfiguration* configuration)
    : logging_(logging) {
    const GrRecordType::Code type = configuration ? configuration->GetRecordType() : GrRecordType::kNone;
    if (type != GrRecordType::kFailure && type != GrRecordType::kAnticipatedFailure) return;
    savedLevel_ = logging_.GetWarningLevel();
    logging_.SetWarningLevel(logging_.GetFailureWarningLevel());
}

GrFailureLevelScope::~GrFailureLevelScope() {
    if (savedLevel_) logging_.SetWarningLevel(*savedLevel_);
}
