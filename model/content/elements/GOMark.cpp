#include "model/content/elements/GOMark.h"

#include "model/content/processing/GOProcessingStrategy.h"
#include "visitors/GOVisitGuard.h"

GOMark::GOMark(const GBuffer& tag, int32_t kind) : properties_(tag), kind_(kind) {}

GOMark::GOMark(const GBuffer& tag, const GAObject& properties, int32_t kind) : GOMark(tag, kind) {
    properties_.SetProperties(properties);
}

GOMark::GOMark(const GBuffer& tag, GOPropertiesResource* resource, int32_t kind) : GOMark(tag, kind) {
    properties_.SetPropertiesResource(resource);
}

GOMark::GOMark(const GOMark& other, GOCloneStrategy& strategy)
    : GOContentObject(other, strategy), properties_(other.properties_, strategy), kind_(other.kind_) {}

GOClone GOMark::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOMark>(*this, strategy);
}

void GOMark::Accept(GOVisitor& visitor) {
    if (auto replacement = GOProcessResource(GetPropertiesResource(), IsSelected(), visitor)) {
        SetPropertiesResource(static_cast<GOPropertiesResource*>(replacement.Get()));
    }
    GOGuardVisit(visitor, [&] { visitor.VisitMark(*this); });
}

void GOMark::SetProperties(const GAObject& properties) {
    properties_.SetProperties(properties);
    NotifyChanged();
}

void GOMark::SetPropertiesResource(GOPropertiesResource* resource) {
    properties_.SetPropertiesResource(resource);
    NotifyChanged();
}
