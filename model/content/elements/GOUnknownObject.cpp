#include "model/content/elements/GOUnknownObject.h"

#include "visitors/GOVisitGuard.h"

GOClone GOUnknownObject::Clone(GOCloneStrategy&) const {
    return std::make_unique<GOUnknownObject>(*this);
}

void GOUnknownObject::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitUnknownObject(*this); });
}
