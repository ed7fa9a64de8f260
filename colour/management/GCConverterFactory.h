#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCConverter.h"
#include "platform/files/GPathName.h"

class GCConversionInfo;

enum class GCEngineType : int32_t {
    NotSet = -1,
    None = 0,  // built-in formulas only
    ColorSync = 1,
    AdobeCMM = 2,
    LittleCMS = 3,
    Callback = 4,
    Unavailable = 5,
};

// Makes the converter for a conversion. One factory is installed at a time, as the colour settings say.
//
// Without management, device colours convert by fixed formulas and all others pass through XYZ in a chain of steps;
// spaces with a profile count as the device space of their family.
class GCConverterFactory {
  public:
    virtual ~GCConverterFactory() = default;

    virtual GCEngineType GetEngineType() const = 0;
    // Null for spaces that nothing leads out of.
    virtual GCConverterRef CreateUnmanagedConverter(const GCConversionInfo& info);
    virtual GCConverterRef CreateConverter(const GCConversionInfo& info) = 0;
    virtual void ClearCache() {}
};

// May be null. Installing one deletes the one before.
GCConverterFactory* GCGetConverterFactory();
void GCSetConverterFactory(std::unique_ptr<GCConverterFactory> factory);

// Without colour management, and in the place of an engine that isn't there: managed conversions throw 1200012.
class GCDefaultConverterFactory : public GCConverterFactory {
  public:
    GCEngineType GetEngineType() const override { return GCEngineType::None; }
    GCConverterRef CreateConverter(const GCConversionInfo& info) override;
};

class GCUnavailableConverterFactory : public GCDefaultConverterFactory {
  public:
    explicit GCUnavailableConverterFactory(GCEngineType requested) : requested_(requested) {}
    GCEngineType GetEngineType() const override { return GCEngineType::Unavailable; }
    GCEngineType GetRequestedType() const { return requested_; }

  private:
    GCEngineType requested_;
};

// Runs its steps one after the other.
class GCMultiStepConverter : public GCConverter {
  public:
    explicit GCMultiStepConverter(std::vector<GCConverterRef> steps) : steps_(std::move(steps)) {}
    void Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                 GFunction* blackGeneration, GArray<double>& output) override;

  private:
    std::vector<GCConverterRef> steps_;
};

// The chains. Each leads from a space, or from the family of a device space, to any other.
GCConverterRef GCCreateConverterFromGray(const GCColorSpace& target);
GCConverterRef GCCreateConverterFromRGB(const GCColorSpace& target);
GCConverterRef GCCreateConverterFromCMYK(const GCColorSpace& target);
GCConverterRef GCCreateConverterFromXYZ(const GCColorSpace& target);
GCConverterRef GCCreateConverterFromCalGray(const GCCalGray& source, const GCColorSpace& target);
GCConverterRef GCCreateConverterFromCalRGB(const GCCalRGB& source, const GCColorSpace& target);
GCConverterRef GCCreateConverterFromLab(const GCLab& source, const GCColorSpace& target);
void GCAppendConvertersFromXYZ(const GCColorSpace& target, std::vector<GCConverterRef>& steps);

// Where the library's default profiles lie.
GPathName GCDefaultGrayProfilePath();
GPathName GCDefaultRGBProfilePath();
GPathName GCDefaultCMYKProfilePath();
GPathName GCDefaultLabProfilePath();
