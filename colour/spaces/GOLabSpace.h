#pragma once

#include "colour/spaces/GOCalibratedColorSpace.h"

class GOLabValue : public GOFixedColorValue<3> {
  public:
    GOLabValue() = default;
    GOLabValue(double l, double a, double b) { SetLab(l, a, b); }
    std::unique_ptr<GOColorValue> Clone() const override { return std::make_unique<GOLabValue>(*this); }
    Kind GetKind() const override { return kLab; }

    virtual GOLabValue& SetLab(double l, double a, double b);
    void GetLab(double& l, double& a, double& b) const;
};

// L runs from 0 to 100, a and b as "Range" says, else from -100 to 100.
class GOLabSpace : public GOWhitePointSpace {
  public:
    using GOWhitePointSpace::GOWhitePointSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::LabSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::Lab; }
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GOLabValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 3; }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override;

    virtual void SetRange(double aMin, double aMax, double bMin, double bMax);

  protected:
    std::unique_ptr<GCColorSpace> CreateConversionSpace() const override;
    void ForgetDerived() override;

  private:
    mutable GArray<double> range_;  // of a and b; empty until it is read
};
