#include "model/content/forms/GOXObject.h"

#include "foundation/geometry/GGeometry.h"
#include "model/content/clips/GOClippingObject.h"
#include "model/content/elements/GOBounds.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "visitors/GOVisitGuard.h"

GOXObject::GOXObject(GOXObjectResource* resource) : resource_(resource) {}

GOXObject::GOXObject(const GOXObject& other, GOCloneStrategy& strategy) : GOElement(other, strategy) {
    GSharedObject<GOResource> resource = strategy.CloneResource(other.resource_.Get());
    resource_ = static_cast<GOXObjectResource*>(resource.Get());
}

GOXObject::~GOXObject() = default;

GOClone GOXObject::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOXObject>(*this, strategy);
}

void GOXObject::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptResource(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitXObject(*this); });
}

bool GOXObject::AcceptResource(GOVisitor& visitor) {
    const auto replacement = GOProcessResource(resource_.Get(), IsSelected(), visitor);
    if (!replacement) return false;
    StoreResource(static_cast<GOXObjectResource*>(replacement.Get()));
    GOContentObject::NotifyChanged();
    return true;
}

void GOXObject::GetBounds(GRect& bounds, int32_t) const {
    bounds = GRect();
}

bool GOXObject::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    GRect bounds;
    GetBounds(bounds, kContentSpace);
    if (area.ContainsRect(bounds)) return true;
    const GPoint outline[] = {area[0], area[1], area[2], area[3], area[0]};
    if (GPolylineIntersectsRect(outline, 5, bounds.x0, bounds.y0, bounds.x1, bounds.y1)) return true;
    return GetClipGroup() && GetClipGroup()->Intersects(area);
}

GOXObjectResource* GOXObject::GetResource() const {
    return resource_.Get();
}

void GOXObject::SetResource(GOXObjectResource* resource) {
    StoreResource(resource);
    NotifyChanged();
}

void GOXObject::StoreResource(GOXObjectResource* resource) {
    resource_ = resource;
}
