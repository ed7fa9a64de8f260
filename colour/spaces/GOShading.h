#pragma once

#include <memory>

#include "model/content/GOElement.h"

class GOShadingResource;

// A shading that fills the clip. Its matrix leads from the shading's space to that of the content.
class GOShading : public GOElement {
  public:
    explicit GOShading(GOShadingResource* resource);
    GOShading(const GOShading& other, GOCloneStrategy& strategy);
    ~GOShading() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Shading); }
    std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    bool IntersectsQuadrilateral(const GOQuadrilateral&) const override { return true; }

    GOShadingResource* GetShadingResource() const;
    void SetShadingResource(GOShadingResource* resource);

  private:
    GSharedObject<GOShadingResource> resource_;
};
