#include "report/values/GrResourceValues.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReportDatabase.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrMessages.h"

uint32_t GrHeldResource::Hash() const {
    return resource_ ? uint32_t(GAObjectIdentityHash()(resource_->GetPDFObject())) : 0;
}

bool GrHeldResource::IsEquivalent(const GrHeldResource& other) const {
    if (*this == other) return true;
    return resource_ && other.resource_ && resource_->GetPDFObject().IsEquivalent(other.resource_->GetPDFObject());
}

void GrHeldResource::SetRead(GOResource* resource) {
    resource_ = resource;
    if (GrReportDatabase* database = GrReportDatabase::Current()) KeepIn(*database);
}

void GrHeldResource::Write(const GADict& dict, const char* key) const {
    if (!resource_) return;
    GAObject object = resource_->GetPDFObject();
    if (GrReportDatabase* database = GrReportDatabase::Current()) {
        object = database->GetCopies().CopyInto(dict.GetDoc(), object);
    } else {
        object.CopyToDoc(dict.GetDoc(), false);
    }
    dict.Put(GNameKey(key), object);
}

void GrHeldResource::KeepIn(GrReportDatabase& database) {
    if (resource_) resource_ = database.GetCopies().Keep(*resource_);
}

GrValueColorSpace::GrValueColorSpace(GOResource* space) : GrValueColorSpace(space, kGrMessageColorSpace) {}

void GrValueColorSpace::ReadFromPDF(const GAObject& stored) {
    const GADict dict = stored.ToDict();
    const GAObject space = dict.Get(GNameKey("ColorSpace"));
    space_.SetRead(space.IsNull() ? nullptr : GOObjectFactory::Get()->GetColorSpace(space, true));
    name_.ReadFromPDF(dict.Get(GNameKey("Name")));
}

GAObject GrValueColorSpace::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    space_.Write(dict, "ColorSpace");
    dict.Put(GNameKey("Name"), name_.WriteToPDF(target));
    return dict;
}

bool GrValueColorSpace::Matches(const GrValue& other) const {
    const GrValueColorSpace* value = From(&other);
    return value && space_.IsEquivalent(value->space_);
}

void GrValueViewingMode::ReadFromPDF(const GAObject& stored) {
    object_.SetRead(GOObjectFactory::Get()->GetXObjectResource(stored.ToDict().GetStream(GNameKey("ViewingMode"))));
}

// A dictionary without the object couldn't be read again.
GAObject GrValueViewingMode::WriteToPDF(const GADoc& target) const {
    if (!object_.Get()) return GANull();
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    object_.Write(dict, "ViewingMode");
    return dict;
}

bool GrValueViewingMode::Matches(const GrValue& other) const {
    const GrValueViewingMode* value = From(&other);
    return value && object_.IsEquivalent(value->object_);
}
