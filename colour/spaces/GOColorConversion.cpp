#include "colour/spaces/GOColorConversion.h"

#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCICCBased.h"
#include "colour/spaces/GOCalibratedColorSpace.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/functions/GOFunction.h"
#include "foundation/GGuards.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GAName.h"
#include "visitors/GOVOutputIntentCache.h"

namespace {

// Conversions by way of XYZ are made for paths, with the content's own intent.
constexpr int32_t kPathKind = 1;
constexpr int32_t kOwnIntent = 0;

constexpr double kD50[] = {0.9642, 1, 0.82491};

std::unique_ptr<GCColorSpace> CreateDeviceSpace(int32_t components) {
    switch (components) {
        case 1:
            return std::make_unique<GCDeviceGray>();
        case 3:
            return std::make_unique<GCDeviceRGB>();
        case 4:
            return std::make_unique<GCDeviceCMYK>();
        default:
            return nullptr;
    }
}

GSharedObject<GCICCProfile> GetOutputIntentProfile() {
    const GODocument* document = GOProcessingContext::GetCurrentDocument();
    if (!document) document = GODocument::GetDefault();
    if (!document) return nullptr;
    return GOVOutputIntentCache::GetInstance().GetOutputIntentProfile(document->GetGADoc());
}

bool Convert(GCConversionInfo& conversion, bool managed) {
    return managed ? conversion.ConvertManaged() : conversion.ConvertUnmanaged();
}

// What is converted in a colour's place: process inks have a colour without their tint transform, all others the one
// that they end in. Null when there is none.
std::unique_ptr<GOColor> FindSource(const GOColor& color) {
    if (!color.HasColorSpace() || !color.GetValue()) return nullptr;
    auto source = color.ToDeviceCMYK();
    if (!source) source = color.ResolveToBase();
    return source && source->GetValue() ? std::move(source) : nullptr;
}

// The space of the result: for the colour of an uncoloured pattern, the same pattern over the target.
GSharedObject<GOColorSpaceResource> PlaceInPattern(const GOColor& color, GOColorSpaceResource& target) {
    GOColorSpaceResource* own = color.GetColorSpace();
    if (own->GetType() != GOColorSpaceType::UncoloredTilingPattern) return &target;
    const GAArray pair = own->GetPDFObject().ToArray();
    const GADoc doc = pair.GetDoc();
    const GAUndoSuspender suspender(doc);
    const GAArray copy(doc, GAStorage::Direct);
    copy.Append(GAName(doc, GNameKey("UncoloredPattern"), GAStorage::Direct));
    copy.Append(pair.Get(1));
    copy.Append(GOObjectFactory::Get()->CreatePatternSpace(doc, target)->GetPDFObject());
    return GOObjectFactory::Get()->GetColorSpace(copy);
}

std::unique_ptr<GOColor> MakeResult(const GOColor& color, GOColorSpaceResource& target,
                                    std::unique_ptr<GOColorValue> value) {
    value = target.AdoptValue(std::move(value));
    if (!value) return nullptr;
    return std::make_unique<GOColor>(PlaceInPattern(color, target).Get(), std::move(value));
}

bool IsOneInk(const GOColorSpaceResource& space) {
    return space.GetType() == GOColorSpaceType::Separation ||
           (space.GetType() == GOColorSpaceType::DeviceN && space.GetComponentCount() == 1);
}

// An ink shows how dark the colour is.
std::unique_ptr<GOColor> GOConvertColorToSpot(const GOColor& color, GOColorSpaceResource& ink,
                                              const GOConversionSettings& settings) {
    if (color.HasColorSpace() && ink.IsSameSpace(*color.GetColorSpace())) return std::make_unique<GOColor>(color);
    const auto source = FindSource(color);
    const auto gray = source ? GOConvertColor(*source, *GOObjectFactory::Get()->GetDeviceGray(), settings) : nullptr;
    if (!gray) return nullptr;
    const double level = static_cast<const GOTintValue*>(gray->GetValue())->GetTint();
    return MakeResult(color, ink, std::make_unique<GOColorNValue>(GArray<double>{1 - level}));
}

// Between XYZ relative to its own white and relative to D50.
void ScaleXYZ(GArray<double>& xyz, bool toD50) {
    for (int32_t i = 0; i < 3; ++i) {
        const double scaled = toD50 ? xyz[i] * kD50[i] : xyz[i] / kD50[i];
        xyz[i] = GClamp(scaled, 0, GCXYZ::kMaximum);
    }
}

void RequireProfile(const GCObjectInfo& side) {
    if (!side.GetProfile()) GOThrowMissingProfile(side.GetColorSpace().GetKind());
}

bool ConvertByXYZ(GCConversionInfo& conversion, const GCObjectInfo& colorSide) {
    const bool managed = GCGetColorManipulation()->IsEnabled(true);
    if (managed) RequireProfile(colorSide);
    return Convert(conversion, managed);
}

}  // namespace

void GOThrowMissingProfile(GCSpaceKind kind) {
    switch (kind) {
        case GCSpaceKind::Gray:
            throw GOSimpleException(kGONoGrayProfile);
        case GCSpaceKind::RGB:
            throw GOSimpleException(kGONoRGBProfile);
        case GCSpaceKind::CMYK:
            throw GOSimpleException(kGONoCMYKProfile);
        case GCSpaceKind::Lab:
            throw GOSimpleException(kGONoLabProfile);
        default:
            throw GOSimpleException(kGOWrongSpaceArgument);
    }
}

bool GOIsMissingProfile(const GException& failure) {
    return failure.GetCode() >= kGONoGrayProfile && failure.GetCode() <= kGONoLabProfile;
}

std::unique_ptr<GCColorSpace> GOCreateGCColorSpace(const GOColorSpaceResource* space) {
    if (!space) return nullptr;
    switch (space->GetType()) {
        case GOColorSpaceType::DeviceGray:
        case GOColorSpaceType::DeviceRGB:
        case GOColorSpaceType::DeviceCMYK:
            return CreateDeviceSpace(space->GetComponentCount());
        case GOColorSpaceType::CalGray:
        case GOColorSpaceType::CalRGB:
        case GOColorSpaceType::Lab:
        case GOColorSpaceType::ICCBased: {
            const GCColorSpace* own = static_cast<const GOCalibratedColorSpace*>(space)->GetConversionSpace();
            return own ? own->Clone() : CreateDeviceSpace(space->GetComponentCount());
        }
        default:
            return nullptr;
    }
}

GSharedObject<GCICCProfile> GOGetConversionProfile(const GCColorSpace& space, int32_t objectKind, bool isSource,
                                                   GCConversionKey* key) {
    const GCSpaceKind kind = space.GetKind();
    const GCColorManipulation& settings = *GCGetColorManipulation();
    GSharedObject<GCICCProfile> profile, own;
    if (space.IsICCBased()) {
        profile = own = static_cast<const GCICCBased&>(space).GetProfile();
    } else {
        profile = settings.GetDefaultProfileForKind(kind, isSource, objectKind);
        const bool isOther = GCIsOtherObjectKind(objectKind);
        const GCSwitch overrides = isSource ? settings.GetOverrideSource(isOther) : settings.GetOverrideTarget(isOther);
        if (overrides == GCSwitch::On && settings.IsEnabledForKind(objectKind)) {
            const auto intended = GetOutputIntentProfile();
            if (intended && intended->GetColorFamily() == kind) profile = intended;
        }
    }
    if (key && isSource) key->SetSource(kind, own);
    if (key && !isSource) key->SetDestination(kind, own);
    return profile;
}

GCConversionInfo GOPrepareConversion(const GCColorSpace& from, const GCColorSpace& to,
                                     const GOConversionSettings& settings, GOConversionSide missedFirst) {
    GCConversionKey key;
    GCSourceObjectInfo source(settings.objectKind, {}, from, settings.fill,
                              GOGetConversionProfile(from, settings.objectKind, true, &key), settings.intent);
    GCConverter::Functions transfer;
    for (GOFunction* function : settings.transfer) transfer.Append(function);
    source.SetTransferFunctions(transfer);
    source.SetBlackGeneration(settings.blackGeneration);
    source.SetUndercolorRemoval(settings.undercolorRemoval);
    GCConversionInfo conversion(source, to, GOGetConversionProfile(to, settings.objectKind, false, &key),
                                settings.intent);
    if (!settings.managed) return conversion;

    const GCColorManipulation& manipulation = *GCGetColorManipulation();
    if (auto link = manipulation.FindDeviceLinkForKind(key, settings.objectKind)) {
        conversion.SetLinkProfile(link);
    } else {
        if (missedFirst == GOConversionSide::Source) RequireProfile(conversion.GetSource());
        RequireProfile(conversion.GetDestination());
        RequireProfile(conversion.GetSource());
    }
    conversion.SetBlackPointCompensation(manipulation.GetBlackPointCompensation());
    return conversion;
}

std::unique_ptr<GOColor> GOConvertColor(const GOColor& color, GOColorSpaceResource& target,
                                        const GOConversionSettings& settings) {
    if (IsOneInk(target)) return GOConvertColorToSpot(color, target, settings);
    const auto to = GOCreateGCColorSpace(&target);
    if (!to) return nullptr;
    const auto source = FindSource(color);
    const auto from = source ? GOCreateGCColorSpace(source->GetColorSpace()) : nullptr;
    if (!from) return nullptr;
    GCConversionInfo conversion = GOPrepareConversion(*from, *to, settings);
    GArray<double> components;
    source->GetValue()->GetComponents(components);
    conversion.GetSource().SetComponents(components);
    Convert(conversion, settings.managed);
    return MakeResult(color, target, std::make_unique<GOColorNValue>(conversion.GetDestination().GetComponents()));
}

std::unique_ptr<GOColorNValue> GOConvertXYZToColor(const GOColorValue& xyz, GOColorSpaceResource& target) {
    const auto to = GOCreateGCColorSpace(&target);
    GArray<double> components;
    xyz.GetComponents(components);
    if (!to || components.GetCount() != 3) return nullptr;
    ScaleXYZ(components, true);
    const GCSourceObjectInfo source(kPathKind, components, GCXYZ(), true, nullptr, kOwnIntent);
    GCConversionInfo conversion(source, *to, GOGetConversionProfile(*to, kPathKind, false), kOwnIntent);
    if (!ConvertByXYZ(conversion, conversion.GetDestination())) return nullptr;
    return std::make_unique<GOColorNValue>(conversion.GetDestination().GetComponents());
}

bool GOConvertColorToXYZ(const GOColor& color, GOColorNValue& xyz) {
    const auto from = GOCreateGCColorSpace(color.GetColorSpace());
    if (!from || !color.GetValue()) return false;
    GArray<double> components;
    color.GetValue()->GetComponents(components);
    const GCSourceObjectInfo source(kPathKind, components, *from, true, GOGetConversionProfile(*from, kPathKind, true),
                                    kOwnIntent);
    GCConversionInfo conversion(source, GCXYZ(), nullptr, kOwnIntent);
    if (!ConvertByXYZ(conversion, conversion.GetSource())) return false;
    GArray<double> result = conversion.GetDestination().GetComponents();
    if (result.GetCount() != 3) return false;
    ScaleXYZ(result, false);
    xyz.SetComponents(result);
    return true;
}
