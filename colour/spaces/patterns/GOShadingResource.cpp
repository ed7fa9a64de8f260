#include "colour/spaces/patterns/GOShadingResource.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "foundation/messages/GException.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "visitors/GOVisitGuard.h"

GOShadingResource::GOShadingResource(const GAObject& object) : object_(object) {}

GOShadingResource::GOShadingResource(const GOShadingResource& source, GOCloneStrategy& strategy)
    : GOResource(source), object_(source.object_) {
    strategy.ClonePDFObject(object_);
}

GOShadingResource::~GOShadingResource() = default;

GSharedObject<GOResource> GOShadingResource::CreateCopy(GOCloneStrategy& strategy) const {
    const auto copy = GMakeShared<GOShadingResource>(*this, strategy);
    copy->FollowColorSpace(*this);
    return copy;
}

void GOShadingResource::FollowColorSpace(const GOShadingResource& original) try {
    if (object_ == original.object_) return;
    const GSharedObject<GOColorSpaceResource> space(GetColorSpace());
    if (space->GetComponentCount() == original.GetColorSpace()->GetComponentCount()) return;
    GetImp().SetColorSpaceObject(original.GetImp().GetColorSpaceObject());
    ConvertToColorSpace(*space);
} catch (const GException&) {
    // What is damaged is copied as it is.
}

void GOShadingResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitShadingResource(*this); });
    GOGuardVisit(visitor, [&] { visitor.GetProcessingStrategy().ProcessResourceOnce(GetColorSpace(), visitor); });
}

GOResource* GOShadingResource::CreateFromPDFObject(const GAObject& object) const {
    return GOObjectFactory::Get()->GetShadingResource(object);
}

void GOShadingResource::SetPDFObject(const GAObject& object) {
    object_ = object;
    imp_.reset();
}

void GOShadingResource::ResetState() {
    imp_.reset();
}

GOShadingImp& GOShadingResource::GetImp() const {
    if (!imp_) imp_ = GOShadingImp::Create(object_);
    return *imp_;
}

int32_t GOShadingResource::GetShadingType() const {
    return GetImp().GetShadingType();
}

GOColorSpaceResource* GOShadingResource::GetColorSpace() const {
    return GetImp().GetColorSpace();
}

bool GOShadingResource::ConvertToColorSpace(GOColorSpaceResource& space) {
    return GetImp().ConvertToColorSpace(space);
}

const GArray<double>& GOShadingResource::GetBackground() const {
    return GetImp().GetBackground();
}

void GOShadingResource::GetBBox(GRect& box) const {
    box = GetImp().GetBBox();
}

bool GOShadingResource::IsEmpty() const {
    return GetImp().IsEmpty();
}

bool GOShadingResource::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) const {
    return GetImp().GetColorAt(point, color, extend);
}

void GOShadingResource::GetEndColors(GOColorValue& first, GOColorValue& second) const {
    GetImp().GetEndColors(first, second);
}

GOShadingResource* GOObjectFactory::GetShadingResource(const GAObject& object) {
    return static_cast<GOShadingResource*>(
        GetOrMakeResource(object, GOType::ShadingResource, [&] { return new GOShadingResource(object); }));
}

GOResource* GOObjectFactory::GetShadingAsResource(const GAObject& object) {
    return GetShadingResource(object);
}
