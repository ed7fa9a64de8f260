#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "model/document/resources/GOResource.h"
#include "pdf/objects/values/GAObject.h"

class GOColorSpaceResource;
class GOColorValue;
class GOShadingImp;
struct GPoint;
struct GRect;

// A shading: a dictionary, or a stream for those made of points. What it says is read when it is first asked for, and
// one of a type that PDF doesn't know throws GOSimpleException 1117001 then.
class GOShadingResource : public GOResource {
  public:
    explicit GOShadingResource(const GAObject& object);
    GOShadingResource(const GOShadingResource& source, GOCloneStrategy& strategy);
    ~GOShadingResource() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ShadingResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    const GAObject& GetPDFObject() const override { return object_; }
    void SetPDFObject(const GAObject& object) override;
    void ResetState() override;
    GOResource* CreateFromPDFObject(const GAObject& object) const override;

    // For a copy in which another colour space was put in the place of the original's: lets the functions follow it,
    // and takes the old space back where they can't.
    void FollowColorSpace(const GOShadingResource& original);

    // See GOShadingImp for all of these.
    GOShadingImp& GetImp() const;
    int32_t GetShadingType() const;
    GOColorSpaceResource* GetColorSpace() const;
    bool ConvertToColorSpace(GOColorSpaceResource& space);
    const GArray<double>& GetBackground() const;
    // In the shading's own space. Infinite where nothing bounds it, zero when it paints nothing: ask IsEmpty.
    void GetBBox(GRect& box) const;
    bool IsEmpty() const;
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) const;
    void GetEndColors(GOColorValue& first, GOColorValue& second) const;

  private:
    GAObject object_;
    mutable std::unique_ptr<GOShadingImp> imp_;
};
