#pragma once

#include <memory>

#include "model/content/elements/GOElement.h"

class GOColorSpaceResource;
class GOColorValue;
class GOShadingResource;
struct GPoint;

// A shading that fills the clip. Its matrix leads from the shading's space to that of the content.
class GOShading : public GOElement {
  public:
    explicit GOShading(GOShadingResource* resource);
    GOShading(const GOShading& other, GOCloneStrategy& strategy);
    ~GOShading() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Shading); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    // From the space of the content that is being visited to the page's or the device's; any other leaves it as it is.
    static void TransformBounds(GRect& rect, int32_t space);
    bool IntersectsQuadrilateral(const GOQuadrilateral&) const override { return true; }

    GOShadingResource* GetShadingResource() const;
    void SetShadingResource(GOShadingResource* resource);
    GOColorSpaceResource* GetColorSpace() const;
    // Changes the shading of this element alone. False when its functions can't follow.
    bool ConvertToColorSpace(GOColorSpaceResource& space);
    // At a point in the element's space; see GOShadingImp.
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) const;

  private:
    void AcceptColorSpace(GOVisitor& visitor);

    GSharedObject<GOShadingResource> resource_;
};
