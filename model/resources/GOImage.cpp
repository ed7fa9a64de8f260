#include "model/resources/GOImage.h"

#include "model/content/GOGraphicsState.h"
#include "model/content/GOProcessingStrategy.h"
#include "model/content/GOQuadrilateral.h"
#include "model/resources/GOImageResource.h"
#include "visitors/GOVisitGuard.h"

GOImage::GOImage(GOImageResource* resource) : GOXObject(resource) {}

GOImage::GOImage(const GOImage& other, GOCloneStrategy& strategy)
    : GOXObject(other, strategy), maskColor_(other.maskColor_, strategy) {}

std::unique_ptr<GOObject> GOImage::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOImage>(*this, strategy);
}

void GOImage::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    AcceptResource(visitor);
    GOGuardVisit(visitor, [&] {
        const GOImageResource* resource = GetImageResource();
        GOColorSpaceResource* space = IsImageMask() ? maskColor_.GetColorSpace() : resource->GetColorSpace();
        visitor.GetProcessingStrategy().ProcessResourceOnce(space, visitor);
    });
    GOGuardVisit(visitor, [&] { visitor.VisitImage(*this); });
}

void GOImage::GetBounds(GRect& bounds, int32_t space) const {
    GOGetUnitSquareBounds(*this, bounds, space);
}

bool GOImage::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    return GOUnitSquareIntersects(*this, area);
}

void GOImage::SetGraphicsState(const GOGraphicsState& state) {
    GOXObject::SetGraphicsState(state);
    if (IsImageMask()) maskColor_ = state.GetFillColor();
}

void GOImage::GetGraphicsState(GOGraphicsState& state) const {
    GOXObject::GetGraphicsState(state);
    if (maskColor_.HasColorSpace()) state.SetFillColor(maskColor_);
}

GOImageResource* GOImage::GetImageResource() const {
    return static_cast<GOImageResource*>(GetResource());
}

bool GOImage::IsImageMask() const {
    const GOImageResource* resource = GetImageResource();
    return resource && resource->IsImageMask();
}

static GOQuadrilateral GetUnitSquare(const GOElement& element) {
    GOQuadrilateral square(GRect{0, 0, 1, 1});
    square.Transform(element.GetMatrix());
    return square;
}

void GOGetUnitSquareBounds(const GOElement& element, GRect& bounds, int32_t space) {
    GOQuadrilateral square = GetUnitSquare(element);
    square.TransformToSpace(space);
    square.GetBoundingBox(bounds);
}

bool GOUnitSquareIntersects(const GOElement& element, const GOQuadrilateral& area) {
    const GOQuadrilateral square = GetUnitSquare(element);
    return square.Intersects(area) || square.ContainsPoint(area[0]) || area.ContainsPoint(square[0]);
}
