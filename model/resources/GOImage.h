#pragma once

#include <memory>

#include "colour/spaces/GOColor.h"
#include "model/content/GOXObject.h"

class GOImageResource;

// One use of an image: it fills the unit square of its matrix.
class GOImage : public GOXObject {
  public:
    explicit GOImage(GOImageResource* resource);
    GOImage(const GOImage& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Image); }
    std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;

    // Takes the colour too, with which a stencil is painted.
    void SetGraphicsState(const GOGraphicsState& state) override;
    void GetGraphicsState(GOGraphicsState& state) const override;

    GOImageResource* GetImageResource() const;
    bool IsImageMask() const;
    const GOColor& GetMaskColor() const { return maskColor_; }

  private:
    GOColor maskColor_;
};

// Where an element lies that fills the unit square of its matrix.
void GOGetUnitSquareBounds(const GOElement& element, GRect& bounds, int32_t space);
bool GOUnitSquareIntersects(const GOElement& element, const GOQuadrilateral& area);
