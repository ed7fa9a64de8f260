#include "report/records/GrObjectID.h"

#include <algorithm>

#include "foundation/text/GUniqueID.h"
#include "model/document/GODocument.h"
#include "model/document/pages/GOPage.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrRDBSlicePage.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrTextHelpers.h"
#include "visitors/GHashRect.h"
#include "visitors/GOPageSignature.h"

static constexpr const char* kTypeNames[] = {"Empty", "AnyObjectID",  "ContentObject", "AnnotID",  "PageID",
                                             "DocID", "RemContObjID", "UniqueID",      "ReportID", "Area"};

GrObjectIDType GrObjectIDTypeFromName(const GBuffer& name) {
    return GrObjectIDType(std::max(GrFindName(kTypeNames, name), 0));
}

static GADict CreateDict(const GADoc& target, const GrObjectID& id) {
    return GrCreateTypedDict(target, kTypeNames[id.GetType()]);
}

static int32_t CreateUniqueNumber() {
    GUniqueID id;
    GNewUniqueID(id);
    return id.GetValue();
}

static std::unique_ptr<GrObjectID> CreateID(GrObjectIDType type) {
    switch (type) {
        case kGrAnyObjectID:
            return std::make_unique<GrAnyObjectID>();
        case kGrAnnotationID:
            return std::make_unique<GrAnnotationID>();
        case kGrPageID:
            return std::make_unique<GrPageID>();
        case kGrDocumentID:
            return std::make_unique<GrDocumentID>();
        case kGrRemovedContentObjectID:
            return std::make_unique<GrRemovedContentObjectID>();
        case kGrUniqueObjectID:
            return std::make_unique<GrUniqueObjectID>();
        case kGrAreaID:
            return std::make_unique<GrAreaID>();
        default:
            return nullptr;
    }
}

std::unique_ptr<GrObjectID> GrReadObjectID(const GADict& stored) {
    const GrReadStep step(stored);
    std::unique_ptr<GrObjectID> id = step ? CreateID(GrObjectIDTypeFromName(GrGetTypeName(stored))) : nullptr;
    if (id) id->ReadFromPDF(stored);
    return step ? std::move(id) : nullptr;
}

std::unique_ptr<GrObjectID> GrReadStoredObjectID(const GAObject& stored) {
    const GAType type = stored.IsSet() ? stored.GetType() : GAType::Null;
    if (type == GAType::Dict) {
        if (std::unique_ptr<GrObjectID> id = GrReadObjectID(stored.ToDict())) return id;
    }
    const GrReadStep step(stored);
    if (type == GAType::Number) return std::make_unique<GrContentObjectID>(stored.ToNumber().GetInt());
    return std::make_unique<GrAnyObjectID>();
}

bool GrObjectIDKey::operator()(const GrObjectID* a, const GrObjectID* b) const {
    if (a->GetTableKey() == b->GetTableKey() && (a->Equals(*b) || b->Equals(*a))) return true;
    GrReadStep::SpendCollision();
    return false;
}

void GrAnyObjectID::ReadFromPDF(const GAObject& stored) {
    index_ = GrReadInt(stored.ToDict(), "Index");
}

GAObject GrAnyObjectID::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, *this);
    GrPutNumber(dict, "Index", index_);
    return dict;
}

void GrContentObjectID::ReadFromPDF(const GAObject& stored) {
    index_ = stored.ToNumber().GetInt();
    object_ = nullptr;
}

GAObject GrContentObjectID::WriteToPDF(const GADoc& target) const {
    if (index_ == -1) return GANull();
    return GANumber(target, index_, GAStorage::Direct);
}

int32_t GrContentObjectID::GetKey() const {
    return object_ ? int32_t(uint32_t(GHashOf<const GOContentObject*>::Get(object_)) + uint32_t(distance_)) : index_;
}

void GrContentObjectID::Resolve() {
    GrRDBSlicePage* slice = GrRDBSlicePage::Current();
    if (!object_ || !slice) return;
    index_ = slice->GetSignature().FindObject(object_);
    if (index_ >= 0) index_ += distance_;
    object_ = nullptr;
    distance_ = 0;
}

// The list's own search looks first where its walks stand. It wants an owner to compare with, which owns nothing here.
static int32_t FindAnnotationIndex(const GOAnnotation& annotation) {
    if (!annotation.GetPage()) return -1;
    const auto& annotations = annotation.GetPage()->GetAnnotations();
    std::unique_ptr<GOAnnotation> wanted(const_cast<GOAnnotation*>(&annotation));
    const int32_t index = annotations.Find(wanted);
    wanted.release();
    return index;
}

GrAnnotationID::GrAnnotationID(const GOAnnotation* annotation) {
    if (!annotation) return;
    dict_ = annotation->GetDict();
    index_ = FindAnnotationIndex(*annotation);
    try {
        kind_ = int32_t(annotation->GetSubtypeKind());
        annotation->GetRect(rect_);
    } catch (const GAException&) {
        rect_ = {};
    }
}

void GrAnnotationID::ReadFromPDF(const GAObject& stored) {
    const GADict dict = stored.ToDict();
    dict_.Reset();
    rect_ = GrReadRect(dict, "Rect");
    index_ = GrReadInt(dict, "Index");
    kind_ = GrReadInt(dict, "AnnotType");
}

GAObject GrAnnotationID::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, *this);
    GrPutRect(dict, "Rect", rect_);
    GrPutNumber(dict, "Index", index_);
    GrPutNumber(dict, "AnnotType", kind_);
    return dict;
}

// After a save the same annotation has another dictionary.
bool GrAnnotationID::IsEqual(const GrAnnotationID& other) const {
    if (dict_.IsSet() && dict_ == other.dict_) return true;
    return (!dict_.IsSet() || dict_.IsDead()) && GrRectAlmostEqual(rect_, other.rect_);
}

GrPageID::GrPageID(const GOPage* page) {
    if (!page || page->GetIndex() < 0) return;
    const GOPageIndexMap* map = page->GetDocument().GetPageIndexMap();
    index_ = map ? map->ToDocumentIndex(page->GetIndex()) : page->GetIndex();
}

void GrPageID::ReadFromPDF(const GAObject& stored) {
    index_ = GrReadInt(stored.ToDict(), "PageIndex");
}

GAObject GrPageID::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, *this);
    GrPutNumber(dict, "PageIndex", index_);
    return dict;
}

void GrPageID::MovePage(int32_t distance) {
    if (index_ >= 0) index_ = GToInt32(int64_t{index_} + distance);
}

GAObject GrDocumentID::WriteToPDF(const GADoc& target) const {
    return CreateDict(target, *this);
}

GrRemovedContentObjectID::GrRemovedContentObjectID(const GRect& box) : box_(box), number_(CreateUniqueNumber()) {}

void GrRemovedContentObjectID::ReadFromPDF(const GAObject& stored) {
    box_ = GrReadRect(stored.ToDict(), "BBox");
    number_ = GrReadInt(stored.ToDict(), "RemovedID");
}

GAObject GrRemovedContentObjectID::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, *this);
    GrPutRect(dict, "BBox", box_);
    GrPutNumber(dict, "RemovedID", number_);
    return dict;
}

bool GrRemovedContentObjectID::IsEqual(const GrRemovedContentObjectID& other) const {
    return number_ == other.number_ && GrRectAlmostEqual(box_, other.box_);
}

int32_t GrRemovedContentObjectID::GetKey() const {
    return GHashRect(box_) ^ number_;
}

GrUniqueObjectID::GrUniqueObjectID(const GrUniqueObjectID& other)
    : GrObjectIDOf(other), inner_(other.inner_ ? other.inner_->Clone() : nullptr), number_(other.number_) {}

void GrUniqueObjectID::ReadFromPDF(const GAObject& stored) {
    inner_ = GrReadStoredObjectID(stored.ToDict().Get(GNameKey("ObjectID")));
    number_ = GrReadInt(stored.ToDict(), "UniqueID");
}

GAObject GrUniqueObjectID::WriteToPDF(const GADoc& target) const {
    const GAObject inner = inner_ ? inner_->WriteToPDF(target) : GANull();
    if (inner.IsNull()) return inner;
    const GADict dict = CreateDict(target, *this);
    GrPutNumber(dict, "UniqueID", number_);
    dict.Put(GNameKey("ObjectID"), inner);
    return dict;
}

bool GrUniqueObjectID::IsEqual(const GrUniqueObjectID& other) const {
    if (number_ != other.number_) return false;
    return inner_ && other.inner_ ? other.inner_->Equals(*inner_) : !inner_ && !other.inner_;
}

// Both numbers count up side by side, and would cancel under an exclusive or.
int32_t GrUniqueObjectID::GetTableKey() const {
    constexpr uint32_t kSpread = 0x9E3779B1;
    return int32_t(uint32_t(number_) * kSpread + uint32_t(inner_ ? inner_->GetTableKey() : 0));
}

void GrUniqueObjectID::Resolve() {
    if (inner_) inner_->Resolve();
}

void GrUniqueObjectID::MovePage(int32_t distance) {
    if (inner_) inner_->MovePage(distance);
}

GrAreaID::GrAreaID() : number_(CreateUniqueNumber()) {}

void GrAreaID::ReadFromPDF(const GAObject& stored) {
    const GAArray areas = stored.ToDict().GetArray(GNameKey("Area"));
    const GrReadStep list(areas);
    for (int32_t i = 0; list && i < areas.GetCount(); ++i) {
        const GAArray area = areas.GetArray(i);
        const GrReadStep step(area);
        area.GetRect(areas_.emplace_back());
    }
    number_ = GrReadInt(stored.ToDict(), "AreaID");
}

GAObject GrAreaID::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, *this);
    const GAArray areas(target, GAStorage::Direct);
    for (const GRect& area : areas_) areas.Append(GrCreateRect(target, area));
    dict.Put(GNameKey("Area"), areas);
    GrPutNumber(dict, "AreaID", number_);
    return dict;
}

bool GrAreaID::IsEqual(const GrAreaID& other) const {
    return number_ == other.number_ && std::ranges::equal(areas_, other.areas_, GrRectAlmostEqual);
}

int32_t GrAreaID::GetKey() const {
    int32_t key = number_;
    for (const GRect& area : areas_) key ^= GHashRect(area);
    return key;
}
