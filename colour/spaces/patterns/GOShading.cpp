#include "colour/spaces/patterns/GOShading.h"

#include <algorithm>
#include <cmath>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/geometry/GMatrix.h"
#include "model/content/clips/GOClippingObject.h"
#include "model/content/elements/GOPaintedElement.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "visitors/GOVisitGuard.h"

GOShading::GOShading(GOShadingResource* resource) : resource_(resource) {}

GOShading::GOShading(const GOShading& other, GOCloneStrategy& strategy)
    : GOElement(other, strategy),
      resource_(static_cast<GOShadingResource*>(strategy.CloneResource(other.resource_.Get()).Get())) {}

GOShading::~GOShading() = default;

GOClone GOShading::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOShading>(*this, strategy);
}

void GOShading::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    GOGuardVisit(visitor, [&] {
        if (GSharedObject<GOResource> other = GOProcessResource(resource_.Get(), IsSelected(), visitor)) {
            SetShadingResource(static_cast<GOShadingResource*>(other.Get()));
        }
    });
    if (visitor.GetProcessingStrategy().WantsClass(GOGetColorSpaceTypeMask())) AcceptColorSpace(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitShading(*this); });
}

void GOShading::AcceptColorSpace(GOVisitor& visitor) {
    GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (!strategy.GetProcessFillColorSpaces()) return;
    GOGuardVisit(visitor, [&] {
        const GSharedObject<GOResource> space = GOProcessResource(GetColorSpace(), IsSelected(), visitor);
        if (!space || !space->IsKindOf(GOType::UniformColorSpace)) return;
        const GSharedObject<GOShadingResource> old = resource_;
        ConvertToColorSpace(static_cast<GOColorSpaceResource&>(*space));
        if (!(old == resource_)) strategy.RecordReplacement(*old, *resource_, false);
    });
}

void GOShading::TransformBounds(GRect& rect, int32_t space) {
    if (space == kPageSpace) rect.Transform(GOProcessingContext::GetPageLevelMatrix());
    if (space == kDeviceSpace) rect.Transform(GOProcessingContext::GetDeviceMatrix());
}

void GOShading::GetBounds(GRect& bounds, int32_t space) const {
    resource_->GetBBox(bounds);
    const bool isFinite =
        std::isfinite(bounds.x0) && std::isfinite(bounds.y0) && std::isfinite(bounds.x1) && std::isfinite(bounds.y1);
    if (space == kContentSpace || !isFinite) {
        bounds.Transform(GetMatrix());
        TransformBounds(bounds, space);
    } else {
        GOQuadrilateral corners(bounds);
        corners.Transform(GetMatrix());
        corners.TransformToSpace(space);
        corners.GetBoundingBox(bounds);
    }
    const GOClippingObject* clip = GetClipGroup();
    if (!clip) return;
    GRect clipped;
    clip->GetBounds(clipped, space);
    bounds = {std::max(bounds.x0, clipped.x0), std::max(bounds.y0, clipped.y0), std::min(bounds.x1, clipped.x1),
              std::min(bounds.y1, clipped.y1)};
    if (bounds.x0 > bounds.x1 || bounds.y0 > bounds.y1) bounds = {};
}

GOShadingResource* GOShading::GetShadingResource() const {
    return resource_.Get();
}

void GOShading::SetShadingResource(GOShadingResource* resource) {
    resource_ = resource;
    NotifyChanged();
}

GOColorSpaceResource* GOShading::GetColorSpace() const {
    return resource_->GetColorSpace();
}

bool GOShading::ConvertToColorSpace(GOColorSpaceResource& space) {
    // The element keeps the new colours over an undo.
    const GAUndoSuspender suspender(resource_->GetPDFObject().GetDoc());
    GACloneKeepStrategy strategy;
    strategy.AddKey(GNameKey("ColorSpace"));
    resource_ = static_cast<GOShadingResource*>(resource_->AddReference(strategy));
    const bool converted = resource_->ConvertToColorSpace(space);
    NotifyChanged();
    return converted;
}

bool GOShading::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) const {
    return resource_->GetColorAt(GetMatrix().GetInverse().Transform(point), color, extend);
}

std::unique_ptr<GOElement> GOObjectFactory::CreateShadingElement(GOShadingResource& shading) {
    return std::make_unique<GOShading>(&shading);
}
