#include "model/document/resources/GOPropertiesResource.h"

#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "visitors/GOVisitGuard.h"

GOPropertiesResource::GOPropertiesResource(const GOPropertiesResource& source, GOCloneStrategy& strategy)
    : GOResource(source), dict_(source.dict_) {
    strategy.ClonePDFObject(dict_);
}

GSharedObject<GOResource> GOPropertiesResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOPropertiesResource>(*this, strategy);
}

void GOPropertiesResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitProperties(*this); });
}

void GOPropertiesResource::SetPDFObject(const GAObject& object) {
    dict_ = object.ToDict();
}

GOResource* GOPropertiesResource::CreateFromPDFObject(const GAObject& object) const {
    return GOObjectFactory::Get()->GetPropertiesResource(object.ToDict());
}
