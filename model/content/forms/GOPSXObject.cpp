#include "model/content/forms/GOPSXObject.h"

#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "visitors/GOVisitGuard.h"

std::unique_ptr<GOObject> GOPSXObjectResource::Clone(GOCloneStrategy& strategy) const {
    return Register(std::make_unique<GOPSXObjectResource>(*this, strategy));
}

std::unique_ptr<GOXObject> GOPSXObjectResource::CreateElement() {
    return std::make_unique<GOPSXObject>(this);
}

std::unique_ptr<GOObject> GOPSXObject::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOPSXObject>(*this, strategy);
}

void GOPSXObject::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptResource(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitPSXObject(*this); });
}

std::unique_ptr<GOObject> GOInlinePS::Clone(GOCloneStrategy&) const {
    return std::make_unique<GOInlinePS>(*this);
}

void GOInlinePS::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitInlinePS(*this); });
}
