#pragma once

#include "model/content/clips/GOClippingGroup.h"

// The clipping texts of one BT..ET. Where the members of a plain group all narrow the clip, these add up to one: the
// inside of any glyph.
class GOTextClippingGroup : public GOClippingGroup {
  public:
    GOTextClippingGroup() = default;
    GOTextClippingGroup(const GOTextClippingGroup& other, GOCloneStrategy& strategy)
        : GOClippingGroup(other, strategy) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::TextClippingGroup); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    // Only itself.
    bool Contains(const GOClippingObject* other) const override { return !other || other == this; }
    bool TestIntersection(const GOQuadrilateral& area, bool withInterior) const override;
    void GetBounds(GRect& bounds, int32_t space) const override;
};
