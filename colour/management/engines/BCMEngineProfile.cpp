#include "colour/management/engines/BCMEngineProfile.h"

#include <lcms2.h>

#include <algorithm>
#include <array>

#include "colour/management/engines/BCMDirectTransform.h"
#include "colour/management/engines/BCMLibrary.h"

namespace {

constexpr struct {
    uint32_t signature;
    BCMColorSpace space;
} kSpaces[] = {
    {cmsSigXYZData, BCMColorSpace::XYZ},       {cmsSigLabData, BCMColorSpace::Lab},
    {cmsSigRgbData, BCMColorSpace::RGB},       {cmsSigGrayData, BCMColorSpace::Gray},
    {cmsSigCmykData, BCMColorSpace::CMYK},     {cmsSig3colorData, BCMColorSpace::Color3},
    {cmsSig4colorData, BCMColorSpace::Color4}, {cmsSig5colorData, BCMColorSpace::Color5},
    {cmsSig6colorData, BCMColorSpace::Color6}, {cmsSig7colorData, BCMColorSpace::Color7},
    {cmsSig8colorData, BCMColorSpace::Color8},
};

BCMColorSpace SpaceOf(uint32_t signature) {
    for (const auto& entry : kSpaces) {
        if (entry.signature == signature) return entry.space;
    }
    return BCMColorSpace::Unknown;
}

BCMColorSpace WithoutLab(BCMColorSpace space) {
    return space == BCMColorSpace::Lab ? BCMColorSpace::Unknown : space;
}

std::string DefaultColorantName(BCMColorSpace space, int32_t index) {
    static constexpr std::array<const char*, 4> kXYZ{"X", "Y", "Z"}, kLab{"L", "a", "b"}, kRGB{"Red", "Green", "Blue"},
        kGray{"Gray"}, kCMYK{"Cyan", "Magenta", "Yellow", "Black"};
    static constexpr const std::array<const char*, 4>* kNames[] = {&kXYZ, &kLab, &kRGB, &kGray, &kCMYK};
    if (space > BCMColorSpace::CMYK || index < 0 || index >= BCMGetChannelCount(space)) return "INVALID";
    return (*kNames[static_cast<int32_t>(space)])[static_cast<size_t>(index)];
}

struct ColorantRules {
    const char* unreadable;
    const char* unnamed;
    bool needsKnownSpace = true;  // without a list of names
};

std::string ReadColorantName(const BCMEngineProfile& profile, uint32_t tag, BCMColorSpace space, int32_t index,
                             const ColorantRules& rules) {
    const auto signature = static_cast<cmsTagSignature>(tag);
    if (BCMCall().IsTag(profile.GetHandle(), signature)) {
        const auto* names = static_cast<const cmsNAMEDCOLORLIST*>(BCMCall().ReadTag(profile.GetHandle(), signature));
        if (!names) throw BCMException(rules.unreadable);
        char name[cmsMAX_PATH];
        const bool exists = index >= 0 && BCMCall().NamedColorInfo(names, static_cast<uint32_t>(index), name, nullptr,
                                                                   nullptr, nullptr, nullptr);
        return exists ? name : "INVALID";
    }
    const bool isKnown = space <= BCMColorSpace::CMYK || !rules.needsKnownSpace;
    if (profile.GetVersion() != 2 || !isKnown) throw BCMException(rules.unnamed);
    return DefaultColorantName(space, index);
}

ColorantRules GetRules(BCMEngineId engine, bool isDeviceLink) {
    if (engine == BCMEngineId::ColorSync) return {"could not find colourant names", "could not find colourant names"};
    return {isDeviceLink ? "name of colorants could not be found" : "numberOfColournts could not be found",
            "unable to get colorant names", !isDeviceLink};
}

}  // namespace

int32_t BCMGetChannelCount(BCMColorSpace space) {
    constexpr int32_t kCounts[] = {3, 3, 3, 1, 4, 3, 5, 4, 6, 7, 8, 0};
    return kCounts[static_cast<int32_t>(space)];
}

BCMEngineProfile::BCMEngineProfile(void* handle, const void* bytes, int32_t size, BCMEngineId engine)
    : handle_(handle),
      bytes_(static_cast<const uint8_t*>(bytes), static_cast<const uint8_t*>(bytes) + size),
      engine_(engine) {}

BCMEngineProfile::~BCMEngineProfile() {
    BCMCall().CloseProfile(handle_);
}

int32_t BCMEngineProfile::GetRenderingIntent() const {
    const uint32_t intent = BCMCall().GetHeaderRenderingIntent(handle_);
    return intent <= kBCMAbsolute ? static_cast<int32_t>(intent) : kBCMOtherIntent;
}

BCMColorSpace BCMEngineProfile::GetColorSpace() const {
    return SpaceOf(BCMCall().GetColorSpace(handle_));
}

BCMColorSpace BCMEngineProfile::GetConnectionSpace() const {
    return SpaceOf(BCMCall().GetPCS(handle_));
}

int32_t BCMEngineProfile::GetVersion() const {
    return static_cast<int32_t>(BCMCall().GetEncodedICCversion(handle_) >> 24);
}

uint32_t BCMEngineProfile::GetDeviceClass() const {
    return BCMCall().GetDeviceClass(handle_);
}

bool BCMEngineProfile::CanBeSource() const {
    if (BCMDirectTransform::CanRead(*this)) return true;
    BCMLibrary library;
    const cmsHPROFILE lab = BCMCall().CreateLab4ProfileTHR(library.GetContext(), nullptr);
    const cmsHTRANSFORM transform = BCMCall().CreateTransformTHR(
        library.GetContext(), handle_, BCMCall().FormatterForColorspaceOfProfile(handle_, 2, false), lab, TYPE_Lab_16,
        INTENT_PERCEPTUAL, cmsFLAGS_NOOPTIMIZE);
    if (transform) BCMCall().DeleteTransform(transform);
    BCMCall().CloseProfile(lab);
    return transform != nullptr;
}

std::string BCMEngineProfile::GetColorantName(int32_t index) const {
    return ReadColorantName(*this, cmsSigColorantTableTag, GetColorSpace(), index, GetRules(engine_, false));
}

BCMColorSpace BCMEngineDLProfile::GetInputColorSpace() const {
    return WithoutLab(GetColorSpace());
}

BCMColorSpace BCMEngineDLProfile::GetOutputColorSpace() const {
    return WithoutLab(GetConnectionSpace());
}

std::string BCMEngineDLProfile::GetInputColorantName(int32_t index) const {
    return ReadColorantName(*this, cmsSigColorantTableTag, GetInputColorSpace(), index, GetRules(GetEngineId(), true));
}

std::string BCMEngineDLProfile::GetOutputColorantName(int32_t index) const {
    return ReadColorantName(*this, cmsSigColorantTableOutTag, GetOutputColorSpace(), index,
                            GetRules(GetEngineId(), true));
}
