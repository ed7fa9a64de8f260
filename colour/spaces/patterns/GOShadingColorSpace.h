#pragma once

#include "colour/spaces/patterns/GOPatternResource.h"

class GOExtGStateResource;
class GOShadingResource;
struct GMatrix;
struct GPoint;

// A pattern that paints a shading, with a matrix from the shading's space to that of the content that the pattern
// belongs to.
class GOShadingColorSpace : public GOPatternResource {
  public:
    explicit GOShadingColorSpace(const GAObject& dict);
    GOShadingColorSpace(const GOShadingColorSpace& source, GOCloneStrategy& strategy);
    ~GOShadingColorSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ShadingColorSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    GOColorSpaceType GetType() const override { return GOColorSpaceType::ShadingPattern; }
    void GetFamilyName(GBuffer& name) const override;
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return IsEquivalentTo(other); }
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue>) const override { return nullptr; }
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return nullptr; }
    void ClampValue(GOColorValue&) const override {}
    // That of the shading.
    GOColorSpaceResource* GetBaseSpace() const override;
    GOColorSpaceResource* GetProcessSpace() const override { return GetBaseSpace()->GetProcessSpace(); }
    void GetBBox(GRect& box) const override;

    // Lent; throws GAExWrongObjectType when there is none.
    virtual GOShadingResource* GetShading() const;
    virtual void GetMatrix(GMatrix& matrix) const;
    virtual bool ConvertToColorSpace(GOColorSpaceResource& space);
    virtual int32_t GetShadingType() const;
    // At a point in the pattern's space; see GOShadingImp.
    virtual bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) const;
    virtual void GetEndColors(GOColorValue& first, GOColorValue& second) const;

    // May be null. Lent.
    virtual GOExtGStateResource* GetExtGState() const;
    virtual void SetExtGState(GOExtGStateResource* state);

  protected:
    void ForgetDerived() override;

  private:
    mutable GSharedObject<GOShadingResource> shading_;
    mutable GSharedObject<GOExtGStateResource> extGState_;
};
