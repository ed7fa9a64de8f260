#include "colour/management/GCConverterFactory.h"

#include "colour/management/GCCIEConverters.h"
#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCDeviceConverters.h"
#include "colour/management/GCException.h"
#include "colour/management/GCICCBased.h"
#include "colour/management/GCReferenceSpaces.h"
#include "foundation/GStringTables.h"
#include "platform/GSpecialFolder.h"

namespace {

using Kind = GCSpaceKind;
using Family = GCDeviceFamily;

std::unique_ptr<GCConverterFactory>& Installed() {
    static auto& factory = *new std::unique_ptr<GCConverterFactory>;
    return factory;
}

constexpr GDefaultString kMessages[] = {
    {kGCInternalError, "An internal error has occurred during color conversion"},
    {kGCNoManagement, "No Color Management support available"},
    {kGCInvalidEngine, "Invalid color conversion engine"},
    {kGCEngineNotAccessible, "The system color management could not be accessed"},
    {kGCConversionFailed, "Color conversion failed"},
    {kGCNoXYZProfile, "No XYZ ICC profile has been defined"},
    {kGCWrongInputCount, "Incorrect number of input values for color conversion"},
    {kGCWrongDecodeCount, "Incorrect number of decode values for color conversion"},
    {kGCProfileNotRead, "An ICC profile could not be read"},
    {kGCInvalidLibraryFile, "Invalid color library file"},
    {kGCEngineNotAvailable, "Color conversion was not possible because the requested CMM engine was not available."},
};

// The device family as which a space counts without profiles; false for spaces of other kinds.
bool FindFamily(const GCColorSpace& space, Family& family) {
    switch (space.GetKind()) {
        case Kind::Gray:
        case Kind::ICCBasedGray:
            return family = Family::Gray, true;
        case Kind::RGB:
        case Kind::ICCBasedRGB:
            return family = Family::RGB, true;
        case Kind::CMYK:
        case Kind::ICCBasedCMYK:
            return family = Family::CMYK, true;
        default:
            return false;
    }
}

GCConverterRef Chain(std::vector<GCConverterRef> steps, const GCColorSpace& target) {
    GCAppendConvertersFromXYZ(target, steps);
    return GCConverterRef(new GCMultiStepConverter(std::move(steps)));
}

GCConverterRef Chain(std::vector<GCConverterRef> steps) {
    return GCConverterRef(new GCMultiStepConverter(std::move(steps)));
}

template <class Space>
const Space& As(const GCColorSpace& space) {
    return static_cast<const Space&>(space);
}

GPathName DefaultProfile(const char* name) {
    return GSpecialFolder(23).Combine(name);
}

}  // namespace

void GCRegisterMessages() {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kMessages, static_cast<int32_t>(std::size(kMessages)));
}

GCConverterFactory* GCGetConverterFactory() {
    return Installed().get();
}

void GCSetConverterFactory(std::unique_ptr<GCConverterFactory> factory) {
    Installed() = std::move(factory);
}

GCConverterRef GCDefaultConverterFactory::CreateConverter(const GCConversionInfo&) {
    throw GCSimpleException(kGCEngineNotAvailable);
}

GCConverterRef GCConverterFactory::CreateUnmanagedConverter(const GCConversionInfo& info) {
    const GCColorSpace& source = info.GetSource().GetColorSpace();
    const GCColorSpace& target = info.GetDestination().GetColorSpace();
    Family family;
    if (FindFamily(source, family)) {
        return family == Family::Gray  ? GCCreateConverterFromGray(target)
               : family == Family::RGB ? GCCreateConverterFromRGB(target)
                                       : GCCreateConverterFromCMYK(target);
    }
    switch (source.GetKind()) {
        case Kind::CalGray:
            return GCCreateConverterFromCalGray(As<GCCalGray>(source), target);
        case Kind::CalRGB:
            return GCCreateConverterFromCalRGB(As<GCCalRGB>(source), target);
        case Kind::Lab:
            return GCCreateConverterFromLab(As<GCLab>(source), target);
        case Kind::ICCBasedLab:
            return GCCreateConverterFromLab(GCLab(As<GCICCBasedLab>(source)), target);
        case Kind::XYZ:
            return GCCreateConverterFromXYZ(target);
        default:
            return nullptr;
    }
}

void GCMultiStepConverter::Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                                   GFunction* blackGeneration, GArray<double>& output) {
    output = input;
    for (const GCConverterRef& step : steps_) {
        GArray<double> result;
        step->Convert(output, transfer, undercolorRemoval, blackGeneration, result);
        output = std::move(result);
    }
}

void GCAppendConvertersFromXYZ(const GCColorSpace& target, std::vector<GCConverterRef>& steps) {
    Family family;
    if (FindFamily(target, family)) {
        if (family == Family::Gray) return steps.push_back(GCXYZToCalGray(GCGetD65Gray()));
        steps.push_back(GCXYZToCalRGB(family == Family::RGB ? GCGetD65RGB() : GCGetD50RGB()));
        if (family == Family::CMYK) steps.push_back(GCCreateDeviceConverter(Family::RGB, Family::CMYK));
        return;
    }
    switch (target.GetKind()) {
        case Kind::CalGray:
            return steps.push_back(GCXYZToCalGray(As<GCCalGray>(target)));
        case Kind::CalRGB:
            return steps.push_back(GCXYZToCalRGB(As<GCCalRGB>(target)));
        case Kind::Lab:
            return steps.push_back(GCXYZToLab(As<GCLab>(target)));
        case Kind::ICCBasedLab:
            return steps.push_back(GCXYZToLab(GCLab(As<GCICCBasedLab>(target))));
        default:
            return;
    }
}

GCConverterRef GCCreateConverterFromGray(const GCColorSpace& target) {
    Family family;
    if (FindFamily(target, family)) return GCCreateDeviceConverter(Family::Gray, family);
    return Chain({GCCalGrayToXYZ(GCGetD65Gray())}, target);
}

GCConverterRef GCCreateConverterFromRGB(const GCColorSpace& target) {
    Family family;
    if (FindFamily(target, family)) return GCCreateDeviceConverter(Family::RGB, family);
    return Chain({GCCalRGBToXYZ(GCGetD65RGB())}, target);
}

GCConverterRef GCCreateConverterFromCMYK(const GCColorSpace& target) {
    Family family;
    if (FindFamily(target, family)) return GCCreateDeviceConverter(Family::CMYK, family);
    if (target.GetKind() == Kind::CalGray) {
        return Chain({GCCreateDeviceConverter(Family::CMYK, Family::Gray), GCCalGrayToXYZ(GCGetD50Gray())}, target);
    }
    return Chain({GCCreateDeviceConverter(Family::CMYK, Family::RGB), GCCalRGBToXYZ(GCGetD50RGB())}, target);
}

GCConverterRef GCCreateConverterFromXYZ(const GCColorSpace& target) {
    return Chain({}, target);
}

GCConverterRef GCCreateConverterFromCalGray(const GCCalGray& source, const GCColorSpace& target) {
    if (target.GetKind() == Kind::CalGray && source.IsEqual(As<GCCalGray>(target))) return GCIdentityConverter();
    Family family;
    if (FindFamily(target, family) && family == Family::CMYK) {
        return Chain({GCCalGrayToXYZ(source), GCXYZToCalGray(GCGetD50Gray()),
                      GCCreateDeviceConverter(Family::Gray, Family::CMYK)});
    }
    return Chain({GCCalGrayToXYZ(source)}, target);
}

GCConverterRef GCCreateConverterFromCalRGB(const GCCalRGB& source, const GCColorSpace& target) {
    if (target.GetKind() == Kind::CalRGB && source.IsEqual(As<GCCalRGB>(target))) return GCIdentityConverter();
    return Chain({GCCalRGBToXYZ(source)}, target);
}

GCConverterRef GCCreateConverterFromLab(const GCLab& source, const GCColorSpace& target) {
    switch (target.GetKind()) {
        case Kind::Lab:
            if (source.IsEqual(As<GCLab>(target))) return GCIdentityConverter();
            break;
        case Kind::ICCBasedLab:
            if (source.IsEqual(GCLab(As<GCICCBasedLab>(target)))) return GCIdentityConverter();
            break;
        case Kind::Gray:
            return GCLabToGray(source);
        case Kind::CalGray:
            return Chain({GCLabToXYZ(source), GCXYZToCalRGB(GCGetD50RGB()), GCCalRGBToXYZ(GCGetD50RGB())}, target);
        default:
            break;
    }
    return Chain({GCLabToXYZ(source)}, target);
}

GPathName GCDefaultGrayProfilePath() {
    return DefaultProfile("Generic Tessary Gray.icm");
}
GPathName GCDefaultRGBProfilePath() {
    return DefaultProfile("AdobeRGB1998.icc");
}
GPathName GCDefaultCMYKProfilePath() {
    return DefaultProfile("WAN-IFRA/ISOcoated_v2_eci.icc");
}
GPathName GCDefaultLabProfilePath() {
    return DefaultProfile("Generic Tessary Lab.icm");
}
