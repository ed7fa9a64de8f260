#pragma once

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCConverter.h"

// Conversions by the formulas of PDF's calibrated spaces. XYZ is the hub: conversions into it adapt from the white
// point of their space to D50, conversions out of it adapt back. They ignore transfer functions. Each keeps a copy of
// its space.

class GCCIEConverter : public GCConverter {
  public:
    void Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                 GFunction* blackGeneration, GArray<double>& output) final;

  protected:
    virtual void ConvertColors(const GArray<double>& input, GArray<double>& output) const = 0;
};

class GCCalGrayToXYZ : public GCCIEConverter {
  public:
    explicit GCCalGrayToXYZ(const GCCalGray& source) : source_(source) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCCalGray source_;
};

class GCCalRGBToXYZ : public GCCIEConverter {
  public:
    explicit GCCalRGBToXYZ(const GCCalRGB& source) : source_(source) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCCalRGB source_;
};

class GCLabToXYZ : public GCCIEConverter {
  public:
    explicit GCLabToXYZ(const GCLab& source) : source_(source) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCLab source_;
};

class GCXYZToCalGray : public GCCIEConverter {
  public:
    explicit GCXYZToCalGray(const GCCalGray& target) : target_(target) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCCalGray target_;
};

class GCXYZToCalRGB : public GCCIEConverter {
  public:
    explicit GCXYZToCalRGB(const GCCalRGB& target) : target_(target) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCCalRGB target_;
};

class GCXYZToLab : public GCCIEConverter {
  public:
    explicit GCXYZToLab(const GCLab& target) : target_(target) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCLab target_;
};

// Lab through the RGB of the proofing table.
class GCLabToGray : public GCCIEConverter {
  public:
    explicit GCLabToGray(const GCLab& source) : source_(source) {}

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
    GCLab source_;
};

// Copies, and says that it needn't be run. Output may be the input.
class GCCIEIdentity : public GCCIEConverter {
  public:
    bool AcceptsTransfer(const Functions&) const override { return false; }

  private:
    void ConvertColors(const GArray<double>& input, GArray<double>& output) const override;
};

class GCCalGrayIdentity : public GCCIEIdentity {};
class GCCalRGBIdentity : public GCCIEIdentity {};
class GCLabIdentity : public GCCIEIdentity {};
