#include "renderer/inks/GprProfileCache.h"

#include <algorithm>

#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCException.h"
#include "colour/spaces/GOColorConversion.h"
#include "colour/spaces/GOColorErrors.h"
#include "renderer/painting/GprPaintSettings.h"

namespace {

// Under which families a device link is looked up.
GCColorFamily LinkFamily(GCSpaceKind kind) {
    switch (kind) {
        case GCSpaceKind::ICCBasedGray:
            return GCColorFamily::Gray;
        case GCSpaceKind::ICCBasedRGB:
            return GCColorFamily::RGB;
        case GCSpaceKind::ICCBasedCMYK:
            return GCColorFamily::CMYK;
        default:
            return kind;
    }
}

}  // namespace

const GArray<double>& GprConversion::ConvertColor(const GArray<double>& color, const GCConverter::Functions& transfer,
                                                  GFunction* undercolorRemoval, GFunction* blackGeneration) {
    const bool isPlain = transfer.IsEmpty() && !undercolorRemoval && !blackGeneration;
    if (isPlain && !result_.IsEmpty() && color == last_) return result_;
    if (color.GetCount() != inputs_) throw GOSimpleException(kGOWrongSpaceArgument);
    GArray<double> clamped = color;
    for (int32_t i = 0; i < inputs_ && 2 * i + 1 < ranges_.GetCount(); ++i) {
        clamped[i] = std::max(ranges_[2 * i], std::min(ranges_[2 * i + 1], clamped[i]));
    }
    result_.RemoveAll();
    converter_->Convert(clamped, transfer, undercolorRemoval, blackGeneration, result_);
    if (result_.GetCount() != outputs_) throw GOSimpleException(kGOWrongSpaceArgument);
    last_ = isPlain ? color : GArray<double>();
    return result_;
}

uint32_t GprProfileCache::Request::Hash() const {
    return from.Hash() + 3 * to.Hash() + 8 * static_cast<uint32_t>(intent) + managed;
}

const GprProfileCache::Side& GprProfileCache::GetSide(const GprSpaceRole& role, int32_t kind) {
    if (role.isOutput) kind = GprPaintSettings::kImage;
    std::unique_ptr<Side>& side = sides_[{role, !GCIsOtherObjectKind(kind)}];
    if (side) return *side;
    auto found = std::make_unique<Side>();
    found->space = GOCreateGCColorSpace(role.space.Get());
    if (found->space) found->profile = GOGetConversionProfile(*found->space, kind, !role.isOutput);
    side = std::move(found);
    return *side;
}

const GCICCProfile* GprProfileCache::GetProfile(const GprSpaceRole& role, int32_t kind) {
    return GetSide(role, kind).profile.Get();
}

GprConversion& GprProfileCache::GetConversion(Request request) {
    if (GCGetConverterFactory()->GetEngineType() != GCEngineType::Callback) {
        if (GCIsOtherObjectKind(request.kind)) request.kind = GprPaintSettings::kPath;
        request.fill = true;
    }
    std::unique_ptr<GprConversion>& conversion = conversions_[request];
    if (conversion) return *conversion;
    const Side& from = GetSide(request.from, request.kind);
    const Side& to = GetSide(request.to, GprPaintSettings::kImage);
    GCConverterRef converter = from.space && to.space ? CreateConverter(request, from, to) : nullptr;
    if (!converter) throw GOSimpleException(kGOWrongSpaceArgument);
    conversion = std::make_unique<GprConversion>(std::move(converter), request.from.space->GetComponentCount(),
                                                 request.to.space->GetComponentCount(), from.space->GetRanges());
    return *conversion;
}

GCConverterRef GprProfileCache::CreateConverter(const Request& request, const Side& from, const Side& to) {
    const int32_t kind = request.from.isOutput ? int32_t{GprPaintSettings::kImage} : request.kind;
    GCConversionInfo info(GCSourceObjectInfo(kind, {}, *from.space, request.fill, from.profile, request.intent),
                          *to.space, to.profile, request.intent);
    GCConverterFactory& factory = *GCGetConverterFactory();
    if (!request.managed) return factory.CreateUnmanagedConverter(info);

    const GCColorManipulation& settings = *GCGetColorManipulation();
    GCConversionKey key;
    key.SetSource(LinkFamily(from.space->GetKind()), from.profile);
    key.SetDestination(LinkFamily(to.space->GetKind()), to.profile);
    if (const auto link = settings.FindDeviceLinkForKind(key, request.kind)) {
        info.SetLinkProfile(link);
    } else {
        if (!to.profile) GOThrowMissingProfile(to.space->GetKind());
        if (!from.profile) GOThrowMissingProfile(from.space->GetKind());
    }
    info.SetBlackPointCompensation(settings.GetBlackPointCompensation());
    try {
        return factory.CreateConverter(info);
    } catch (const GCSimpleException& failure) {
        // A broken profile costs the exact colour, not the page.
        if (failure.GetCode() != kGCEngineNotAccessible) throw;
        return factory.CreateUnmanagedConverter(info);
    }
}
