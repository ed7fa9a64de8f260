#include "colour/spaces/GOShadingResource.h"

#include <limits>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GMatrix.h"
#include "model/content/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOException.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOShadingResource::GOShadingResource(const GOShadingResource& source, GOCloneStrategy& strategy)
    : GOResource(source), object_(source.object_) {
    strategy.ClonePDFObject(object_);
}

std::unique_ptr<GOObject> GOShadingResource::Clone(GOCloneStrategy& strategy) const {
    auto copy = std::make_unique<GOShadingResource>(*this, strategy);
    GOObjectFactory::Get()->RegisterResource(*copy);
    return copy;
}

void GOShadingResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitShadingResource(*this); });
    visitor.GetProcessingStrategy().ProcessResourceOnce(GetColorSpace(), visitor);
}

GOResource* GOShadingResource::CreateFromPDFObject(const GAObject& object) const {
    return GOObjectFactory::Get()->GetShadingResource(object);
}

GADict GOShadingResource::GetDict() const {
    return object_.GetType() == GAType::Stream ? object_.ToStream().GetDict() : object_.ToDict();
}

int32_t GOShadingResource::GetShadingType() const { return GetDict().GetNumber(GNameKey("ShadingType")).GetInt(); }

GOColorSpaceResource* GOShadingResource::GetColorSpace() const {
    constexpr int32_t kColorSpaceNotRead = 1117001;
    GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(GetDict().Get(GNameKey("ColorSpace")), true);
    if (!space) throw GOSimpleException(kColorSpaceNotRead);
    return space;
}

void GOShadingResource::GetBBox(GRect& box) const {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    const GAObject value = GetDict().Get(GNameKey("BBox"));
    box = {-kInfinity, -kInfinity, kInfinity, kInfinity};
    if (value.GetType() == GAType::Array) value.ToArray().GetRect(box);
}

GOShadingResource* GOObjectFactory::GetShadingResource(const GAObject& object) {
    return static_cast<GOShadingResource*>(
        GetOrMakeResource(object, GOType::ShadingResource, [&] { return new GOShadingResource(object); }));
}

GOResource* GOObjectFactory::GetShadingAsResource(const GAObject& object) { return GetShadingResource(object); }
