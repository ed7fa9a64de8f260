#include "model/resources/images/GOImageResource.h"

#include "model/document/GOObjectFactory.h"
#include "model/resources/images/GOImage.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

GSharedObject<GOResource> GOImageResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOImageResource>(*this, strategy);
}

void GOImageResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitImageResource(*this); });
}

std::unique_ptr<GOXObject> GOImageResource::CreateElement() {
    return std::make_unique<GOImage>(this);
}

bool GOImageResource::IsImageMask() const {
    return GAAsBool(GOGetImageParameter(GetStream().GetDict(), "IM", "ImageMask"), false);
}

GOColorSpaceResource* GOImageResource::GetColorSpace() const {
    GAObject space = GOGetImageParameter(GetStream().GetDict(), "CS", "ColorSpace");
    if (space.GetType() == GAType::Name) space = GOGetLongSpaceName(space.ToName());
    return space.IsNull() || IsImageMask() ? nullptr : GOObjectFactory::Get()->GetColorSpace(space, true);
}
