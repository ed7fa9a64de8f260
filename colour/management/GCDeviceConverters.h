#pragma once

#include <cstdint>

#include "colour/management/GCConverter.h"
#include "foundation/GGuards.h"

// Conversions between the device spaces by fixed formulas, without profiles. Each first applies the transfer functions
// of its source.

// Transfer functions of one family of device colours. One function serves all components; of four, gray takes the last.
class GCTransferApplier {
  public:
    virtual ~GCTransferApplier() = default;
    // Whole colours. Output may be the input.
    void ApplyTransfer(const GArray<double>& input, GArray<double>& output,
                       const GCConverter::Functions& transfer) const;

  protected:
    virtual void ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const = 0;
};

class GCGrayConverter : public GCTransferApplier {
  public:
    static constexpr int32_t kComponents = 1;

  protected:
    void ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const override;
};

class GCRGBConverter : public GCTransferApplier {
  public:
    static constexpr int32_t kComponents = 3;

  protected:
    void ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const override;
};

// Functions of ink take and give the complement.
class GCCMYKConverter : public GCTransferApplier {
  public:
    static constexpr int32_t kComponents = 4;

  protected:
    void ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const override;
};

// Only the transfer functions change the colour. Output may be the input.
template <class Source>
class GCDeviceIdentity : public GCConverter, public Source {
  public:
    void Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                 GFunction* blackGeneration, GArray<double>& output) override;
    bool AcceptsTransfer(const Functions& transfer) const override { return !transfer.IsEmpty(); }
};

using GCGrayToGray = GCDeviceIdentity<GCGrayConverter>;
using GCRGBToRGB = GCDeviceIdentity<GCRGBConverter>;
using GCCMYKToCMYK = GCDeviceIdentity<GCCMYKConverter>;

template <class Source>
class GCDeviceConverter : public GCConverter, public Source {
  public:
    void Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                 GFunction* blackGeneration, GArray<double>& output) override;

  protected:
    // What the formulas need besides the colour; each may be null.
    struct Inks {
        GFunction* undercolorRemoval;
        GFunction* blackGeneration;
    };
    virtual void ConvertColor(const double* color, const Inks& inks, GArray<double>& output) const = 0;
};

class GCGrayToRGB : public GCDeviceConverter<GCGrayConverter> {
    void ConvertColor(const double* gray, const Inks& inks, GArray<double>& output) const override;
};

class GCGrayToCMYK : public GCDeviceConverter<GCGrayConverter> {
    void ConvertColor(const double* gray, const Inks& inks, GArray<double>& output) const override;
};

class GCRGBToGray : public GCDeviceConverter<GCRGBConverter> {
    void ConvertColor(const double* rgb, const Inks& inks, GArray<double>& output) const override;
};

class GCRGBToCMYK : public GCDeviceConverter<GCRGBConverter> {
    void ConvertColor(const double* rgb, const Inks& inks, GArray<double>& output) const override;
};

class GCCMYKToGray : public GCDeviceConverter<GCCMYKConverter> {
    void ConvertColor(const double* cmyk, const Inks& inks, GArray<double>& output) const override;
};

class GCCMYKToRGB : public GCDeviceConverter<GCCMYKConverter> {
    void ConvertColor(const double* cmyk, const Inks& inks, GArray<double>& output) const override;
};

// No number counts as 0.
constexpr double GCClampToUnit(double value) {
    return GClamp(value, 0, 1);
}
