#pragma once

#include "colour/spaces/GOColorSpaceResource.h"

class GAArray;
class GADict;
class GCColorSpace;

// Spaces that are defined by the CIE's colours: arrays of the family and a dictionary or stream of parameters.
//
// Getters read the PDF object at each call and throw GOSimpleException with a code of their own when it doesn't say
// what it must; nothing tests whether the numbers make sense. Conversions take the whole space at once, as the
// conversion layer sees it, and that is made only once.
class GOCalibratedColorSpace : public GOUniformColorSpace {
  public:
    explicit GOCalibratedColorSpace(const GAObject& array);
    GOCalibratedColorSpace(const GOCalibratedColorSpace& source, GOCloneStrategy& strategy);
    ~GOCalibratedColorSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::CalibratedColorSpace); }
    void GetFamilyName(GBuffer& name) const override { ReadFamilyName(name); }
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return IsEquivalentTo(other); }

    // Throws GAExWrongObjectType when the object isn't one.
    GAArray GetArray() const;

    // Lent; null when a profile says nothing.
    const GCColorSpace* GetConversionSpace() const;

  protected:
    virtual std::unique_ptr<GCColorSpace> CreateConversionSpace() const = 0;
    void ForgetDerived() override;

  private:
    mutable std::unique_ptr<GCColorSpace> conversionSpace_;
};

// Those with a white and a black point, X Y Z each. The white point is required; black is 0 unless told otherwise.
class GOWhitePointSpace : public GOCalibratedColorSpace {
  public:
    using GOCalibratedColorSpace::GOCalibratedColorSpace;

    virtual void GetWhitePoint(double& x, double& y, double& z) const;
    virtual void SetWhitePoint(double x, double y, double z);
    virtual void GetBlackPoint(double& x, double& y, double& z) const;
    virtual void SetBlackPoint(double x, double y, double z);

  protected:
    GADict GetParameters() const;
    // count numbers; from an optional entry that isn't an array, the defaults.
    void ReadNumbers(const char* key, int32_t count, const double* defaults, int32_t errorCode,
                     GArray<double>& out) const;
    void WriteNumbers(const char* key, const GArray<double>& numbers, int32_t errorCode);
    GArray<double> ReadPoint(const char* key, const double* defaults, int32_t errorCode) const;
    GArray<double> ReadWhitePoint() const;
    GArray<double> ReadBlackPoint() const;
};

class GOCalibratedGraySpace : public GOWhitePointSpace {
  public:
    using GOWhitePointSpace::GOWhitePointSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::CalibratedGraySpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::CalGray; }
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GOTintValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 1; }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override { return GOSetUnitRanges(ranges, 1); }

    virtual double GetGamma() const;
    virtual void SetGamma(double gamma);

  protected:
    std::unique_ptr<GCColorSpace> CreateConversionSpace() const override;
};

class GOCalibratedRGBSpace : public GOWhitePointSpace {
  public:
    using GOWhitePointSpace::GOWhitePointSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::CalibratedRGBSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::CalRGB; }
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GORGBValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 3; }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override { return GOSetUnitRanges(ranges, 3); }

    virtual void GetGamma(double& r, double& g, double& b) const;
    virtual void SetGamma(double r, double g, double b);
    // Nine numbers in the order of the PDF object.
    virtual void GetMatrix(GArray<double>& matrix) const;
    // Throws 1112008 for fewer than nine.
    virtual void SetMatrix(const GArray<double>& matrix);

  protected:
    std::unique_ptr<GCColorSpace> CreateConversionSpace() const override;

  private:
    GArray<double> ReadGamma() const;
};
