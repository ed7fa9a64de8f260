#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GRefCount.h"

class GCICCProfile;

// What kind of colours a space of the conversion layer holds. The first ones also name the families of the colour
// settings.
enum class GCSpaceKind : int32_t {
    None = 0,
    Device = 1,
    Gray = 2,
    RGB = 3,
    CMYK = 4,
    Calibrated = 5,
    CalGray = 6,
    CalRGB = 7,
    Lab = 8,
    ICCBased = 9,
    ICCBasedGray = 10,
    ICCBasedRGB = 11,
    ICCBasedCMYK = 12,
    ICCBasedLab = 13,
    XYZ = 15,
};

// A colour space as conversions see it: its kind, the range of each component, and what the formulas of the calibrated
// kinds need. It knows nothing of PDF objects. Whoever keeps one keeps a clone.
class GCColorSpace {
  public:
    virtual ~GCColorSpace() = default;

    virtual GCSpaceKind GetKind() const { return GCSpaceKind::None; }
    virtual std::unique_ptr<GCColorSpace> Clone() const = 0;
    // Minimum and maximum of each component in turn.
    virtual GArray<double>& GetRanges() { return ranges_; }
    const GArray<double>& GetRanges() const { return ranges_; }

    bool IsICCBased() const { return GetKind() >= GCSpaceKind::ICCBasedGray && GetKind() <= GCSpaceKind::ICCBasedLab; }
    bool HasSameRanges(const GCColorSpace& other, double tolerance) const;

  protected:
    GCColorSpace() = default;
    explicit GCColorSpace(const GArray<double>& ranges) : ranges_(ranges) {}
    GCColorSpace(const GCColorSpace&) = default;

  private:
    GArray<double> ranges_;
};

class GCDevice : public GCColorSpace {
  public:
    GCSpaceKind GetKind() const override { return GCSpaceKind::Device; }

  protected:
    explicit GCDevice(int32_t components);
};

class GCDeviceGray : public GCDevice {
  public:
    GCDeviceGray() : GCDevice(1) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::Gray; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCDeviceGray>(*this); }
};

class GCDeviceRGB : public GCDevice {
  public:
    GCDeviceRGB() : GCDevice(3) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::RGB; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCDeviceRGB>(*this); }
};

class GCDeviceCMYK : public GCDevice {
  public:
    GCDeviceCMYK() : GCDevice(4) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::CMYK; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCDeviceCMYK>(*this); }
};

// Base of the spaces that are defined by the CIE's colours. The white point is that of D65 unless told otherwise.
class GCCalibrated : public GCColorSpace {
  public:
    GCSpaceKind GetKind() const override { return GCSpaceKind::Calibrated; }
    GArray<double>& GetWhitePoint() { return whitePoint_; }
    const GArray<double>& GetWhitePoint() const { return whitePoint_; }
    bool IsEqual(const GCCalibrated& other, double rangeTolerance) const;

  protected:
    GCCalibrated() = default;
    GCCalibrated(const GArray<double>& whitePoint, const GArray<double>& blackPoint, const GArray<double>& ranges)
        : GCColorSpace(ranges), whitePoint_(whitePoint), blackPoint_(blackPoint) {}

    GArray<double> whitePoint_{0.9505, 1, 1.089};
    GArray<double> blackPoint_{0, 0, 0};
};

class GCCalGray : public GCCalibrated {
  public:
    GCCalGray(const GArray<double>& whitePoint, const GArray<double>& blackPoint, double gamma)
        : GCCalibrated(whitePoint, blackPoint, {0, 1}), gamma_(gamma) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::CalGray; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCCalGray>(*this); }
    double GetGamma() const { return gamma_; }
    bool IsEqual(const GCCalGray& other) const;

  private:
    double gamma_;
};

class GCCalRGB : public GCCalibrated {
  public:
    // The matrix in PDF's order: XA YA ZA XB YB ZB XC YC ZC.
    GCCalRGB(const GArray<double>& whitePoint, const GArray<double>& blackPoint, const GArray<double>& gamma,
             const GArray<double>& matrix);
    GCSpaceKind GetKind() const override { return GCSpaceKind::CalRGB; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCCalRGB>(*this); }
    GArray<double>& GetGamma() { return gamma_; }
    const GArray<double>& GetGamma() const { return gamma_; }
    GArray<double>& GetMatrix() { return matrix_; }
    const GArray<double>& GetMatrix() const { return matrix_; }
    // Row by row, as it was when the space was made.
    const GArray<double>& GetInverseMatrix() const { return inverse_; }
    bool IsEqual(const GCCalRGB& other) const;

  private:
    GArray<double> gamma_, matrix_, inverse_;
};

class GCICCBasedLab;

class GCLab : public GCCalibrated {
  public:
    GCLab(const GArray<double>& whitePoint, const GArray<double>& blackPoint, const GArray<double>& ranges)
        : GCCalibrated(whitePoint, blackPoint, ranges) {}
    explicit GCLab(const GCICCBasedLab& space);
    GCSpaceKind GetKind() const override { return GCSpaceKind::Lab; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCLab>(*this); }
    bool IsEqual(const GCLab& other) const { return GCCalibrated::IsEqual(other, 0.0016); }
};

class GCXYZ : public GCColorSpace {
  public:
    static constexpr double kMaximum = 65535.0 / 32768;

    GCXYZ() : GCColorSpace({0, kMaximum, 0, kMaximum, 0, kMaximum}) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::XYZ; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCXYZ>(*this); }
};
