#pragma once

#include <cstdint>

#include "model/document/GOResource.h"
#include "pdf/objects/GAObject.h"

class GADict;
class GOColorSpaceResource;
struct GRect;

// A shading: a dictionary, or a stream for those made of points.
class GOShadingResource : public GOResource {
  public:
    explicit GOShadingResource(const GAObject& object) : object_(object) {}
    GOShadingResource(const GOShadingResource& source, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ShadingResource); }
    std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    const GAObject& GetPDFObject() const override { return object_; }
    void SetPDFObject(const GAObject& object) override { object_ = object; }
    GOResource* CreateFromPDFObject(const GAObject& object) const override;

    // 1 to 7 for those that PDF knows.
    int32_t GetShadingType() const;
    // Throws GOSimpleException 1117001 when there is none.
    GOColorSpaceResource* GetColorSpace() const;
    // In the shading's own space; infinite without a box.
    void GetBBox(GRect& box) const;

  private:
    GADict GetDict() const;

    GAObject object_;
};
