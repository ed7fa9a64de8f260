#include "model/content/clips/GOTextClippingGroup.h"

#include "model/content/elements/GOBounds.h"
#include "visitors/GOVisitGuard.h"

GOClone GOTextClippingGroup::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOTextClippingGroup>(*this, strategy);
}

void GOTextClippingGroup::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.BeginTextClippingGroup(*this); });
    AcceptMembers(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndTextClippingGroup(*this); });
}

bool GOTextClippingGroup::TestIntersection(const GOQuadrilateral& area, bool withInterior) const {
    for (int32_t i = 0; i < GetCount(); ++i) {
        if (GetAt(i)->TestIntersection(area, withInterior)) return true;
    }
    return false;
}

void GOTextClippingGroup::GetBounds(GRect& bounds, int32_t space) const {
    bounds = GRect();
    for (int32_t i = 0; i < GetCount(); ++i) {
        GRect member;
        GetAt(i)->GetBounds(member, space);
        GOAddRect(bounds, member);
    }
}
