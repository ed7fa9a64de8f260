#include "model/content/forms/GOPSXObject.h"

#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "visitors/GOVisitGuard.h"

GSharedObject<GOResource> GOPSXObjectResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOPSXObjectResource>(*this, strategy);
}

std::unique_ptr<GOXObject> GOPSXObjectResource::CreateElement() {
    return std::make_unique<GOPSXObject>(this);
}

GOClone GOPSXObject::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOPSXObject>(*this, strategy);
}

void GOPSXObject::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptResource(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitPSXObject(*this); });
}

GOClone GOInlinePS::Clone(GOCloneStrategy&) const {
    return std::make_unique<GOInlinePS>(*this);
}

void GOInlinePS::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitInlinePS(*this); });
}
