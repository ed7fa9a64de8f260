#include "colour/management/GCConverterFactory.h"

#include "colour/management/GCCIEConverters.h"
#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCDeviceConverters.h"
#include "colour/management/GCException.h"
#include "colour/management/GCICCBased.h"
#include "colour/management/GCReferenceSpaces.h"
#include "foundation/messages/GStringTables.h"
#include "platform/files/GSpecialFolder.h"

namespace {

using Kind = GCSpaceKind;
// As which device space a space counts without profiles.
enum class Family { None, Gray, RGB, CMYK };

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

Family FamilyOf(const GCColorSpace& space) {
    switch (space.GetKind()) {
        case Kind::Gray:
        case Kind::ICCBasedGray:
            return Family::Gray;
        case Kind::RGB:
        case Kind::ICCBasedRGB:
            return Family::RGB;
        case Kind::CMYK:
        case Kind::ICCBasedCMYK:
            return Family::CMYK;
        default:
            return Family::None;
    }
}

// The converter to the target's family; null when it has none.
template <class ToGray, class ToRGB, class ToCMYK>
GCConverterRef CreateForFamily(const GCColorSpace& target) {
    switch (FamilyOf(target)) {
        case Family::Gray:
            return GMakeShared<ToGray>();
        case Family::RGB:
            return GMakeShared<ToRGB>();
        case Family::CMYK:
            return GMakeShared<ToCMYK>();
        default:
            return nullptr;
    }
}

GCConverterRef Chain(std::vector<GCConverterRef> steps) {
    return GMakeShared<GCMultiStepConverter>(std::move(steps));
}

GCConverterRef Chain(std::vector<GCConverterRef> steps, const GCColorSpace& target) {
    GCAppendConvertersFromXYZ(target, steps);
    return Chain(std::move(steps));
}

template <class Space>
const Space& As(const GCColorSpace& space) {
    return static_cast<const Space&>(space);
}

GPathName DefaultProfile(const char* name) {
    return GSpecialFolder(kFolderICCProfiles).Combine(name);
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
    switch (source.GetKind()) {
        case Kind::Gray:
        case Kind::ICCBasedGray:
            return GCCreateConverterFromGray(target);
        case Kind::RGB:
        case Kind::ICCBasedRGB:
            return GCCreateConverterFromRGB(target);
        case Kind::CMYK:
        case Kind::ICCBasedCMYK:
            return GCCreateConverterFromCMYK(target);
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

// Transfer functions, undercolour removal and black generation are those of the source: they end with the first step.
void GCMultiStepConverter::Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                                   GFunction* blackGeneration, GArray<double>& output) {
    output = input;
    for (size_t i = 0; i < steps_.size(); ++i) {
        GArray<double> result;
        if (i == 0) {
            steps_[i]->Convert(output, transfer, undercolorRemoval, blackGeneration, result);
        } else {
            steps_[i]->Convert(output, {}, nullptr, nullptr, result);
        }
        output = std::move(result);
    }
}

void GCAppendConvertersFromXYZ(const GCColorSpace& target, std::vector<GCConverterRef>& steps) {
    switch (target.GetKind()) {
        case Kind::Gray:
        case Kind::ICCBasedGray:
            return steps.push_back(GMakeShared<GCXYZToCalGray>(GCGetD65Gray()));
        case Kind::RGB:
        case Kind::ICCBasedRGB:
            return steps.push_back(GMakeShared<GCXYZToCalRGB>(GCGetD65RGB()));
        case Kind::CMYK:
        case Kind::ICCBasedCMYK:
            steps.push_back(GMakeShared<GCXYZToCalRGB>(GCGetD50RGB()));
            return steps.push_back(GMakeShared<GCRGBToCMYK>());
        case Kind::CalGray:
            return steps.push_back(GMakeShared<GCXYZToCalGray>(As<GCCalGray>(target)));
        case Kind::CalRGB:
            return steps.push_back(GMakeShared<GCXYZToCalRGB>(As<GCCalRGB>(target)));
        case Kind::Lab:
            return steps.push_back(GMakeShared<GCXYZToLab>(As<GCLab>(target)));
        case Kind::ICCBasedLab:
            return steps.push_back(GMakeShared<GCXYZToLab>(GCLab(As<GCICCBasedLab>(target))));
        default:
            return;
    }
}

GCConverterRef GCCreateConverterFromGray(const GCColorSpace& target) {
    if (auto direct = CreateForFamily<GCGrayToGray, GCGrayToRGB, GCGrayToCMYK>(target)) return direct;
    return Chain({GMakeShared<GCCalGrayToXYZ>(GCGetD65Gray())}, target);
}

GCConverterRef GCCreateConverterFromRGB(const GCColorSpace& target) {
    if (auto direct = CreateForFamily<GCRGBToGray, GCRGBToRGB, GCRGBToCMYK>(target)) return direct;
    return Chain({GMakeShared<GCCalRGBToXYZ>(GCGetD65RGB())}, target);
}

GCConverterRef GCCreateConverterFromCMYK(const GCColorSpace& target) {
    if (auto direct = CreateForFamily<GCCMYKToGray, GCCMYKToRGB, GCCMYKToCMYK>(target)) return direct;
    if (target.GetKind() == Kind::CalGray) {
        return Chain({GMakeShared<GCCMYKToGray>(), GMakeShared<GCCalGrayToXYZ>(GCGetD50Gray())}, target);
    }
    return Chain({GMakeShared<GCCMYKToRGB>(), GMakeShared<GCCalRGBToXYZ>(GCGetD50RGB())}, target);
}

GCConverterRef GCCreateConverterFromXYZ(const GCColorSpace& target) {
    return Chain({}, target);
}

GCConverterRef GCCreateConverterFromCalGray(const GCCalGray& source, const GCColorSpace& target) {
    if (target.GetKind() == Kind::CalGray && source.IsEqual(As<GCCalGray>(target))) {
        return GMakeShared<GCCalGrayIdentity>();
    }
    const auto toXYZ = GMakeShared<GCCalGrayToXYZ>(source);
    if (FamilyOf(target) != Family::CMYK) return Chain({toXYZ}, target);
    return Chain({toXYZ, GMakeShared<GCXYZToCalGray>(GCGetD50Gray()), GMakeShared<GCGrayToCMYK>()});
}

GCConverterRef GCCreateConverterFromCalRGB(const GCCalRGB& source, const GCColorSpace& target) {
    if (target.GetKind() == Kind::CalRGB && source.IsEqual(As<GCCalRGB>(target))) {
        return GMakeShared<GCCalRGBIdentity>();
    }
    return Chain({GMakeShared<GCCalRGBToXYZ>(source)}, target);
}

GCConverterRef GCCreateConverterFromLab(const GCLab& source, const GCColorSpace& target) {
    const auto toXYZ = GMakeShared<GCLabToXYZ>(source);
    switch (target.GetKind()) {
        case Kind::Lab:
            if (source.IsEqual(As<GCLab>(target))) return GMakeShared<GCLabIdentity>();
            break;
        case Kind::ICCBasedLab:
            if (source.IsEqual(GCLab(As<GCICCBasedLab>(target)))) return GMakeShared<GCLabIdentity>();
            break;
        case Kind::Gray:
            return GMakeShared<GCLabToGray>(source);
        case Kind::CalGray:
            return Chain({toXYZ, GMakeShared<GCXYZToCalRGB>(GCGetD50RGB()), GMakeShared<GCCalRGBToXYZ>(GCGetD50RGB())},
                         target);
        default:
            break;
    }
    return Chain({toXYZ}, target);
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
