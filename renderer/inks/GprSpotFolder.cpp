#include "renderer/inks/GprSpotFolder.h"

#include <algorithm>

#include "colour/spaces/GOColorConversion.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GOColorSpaceHelpers.h"
#include "colour/spaces/GOSpecialColorSpace.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "renderer/GprDamage.h"

namespace {

// The tint transform of a space with a colorant "None" says nothing about the others by themselves.
GOColorSpaceResource* FindOwnSpace(const GprSpotColorant& spot) try {
    if (!GOColorSpaceHasNoneColorant(*spot.space)) return nullptr;
    return static_cast<GOSpecialColorSpace&>(*spot.space).GetColorantSpace(GBuffer(std::string_view(spot.name)));
} catch (const GException& failure) {
    GprReportDamage(failure);
    return nullptr;
}

}  // namespace

GprSpotFolder::GprSpotFolder(const GprColorantMap& colorants, const GSharedObject<GOColorSpaceResource>& space)
    : space_(space), processCount_(static_cast<size_t>(space->GetComponentCount())) {
    for (const GprSpotColorant& spot : colorants.GetSpots()) {
        const GSharedObject<GOColorSpaceResource> own(FindOwnSpace(spot));
        spots_.push_back(own ? Spot{own, 0} : Spot{spot.space, spot.index});
    }
}

void GprSpotFolder::FoldSpotChannels(const std::vector<double>& samples, std::vector<double>& folded) {
    const size_t channels = processCount_ + spots_.size();
    folded.clear();
    folded.reserve(samples.size() / channels * processCount_);
    for (size_t i = 0; i + channels <= samples.size(); i += channels) {
        const double* pixel = samples.data() + i;
        const double* spots = pixel + processCount_;
        if (std::all_of(spots, spots + spots_.size(), [](double value) { return value == 0; })) {
            folded.insert(folded.end(), pixel, spots);
            continue;
        }
        if (!std::equal(lastPixel_.begin(), lastPixel_.end(), pixel, pixel + channels)) FoldPixel(pixel);
        folded.insert(folded.end(), lastResult_.begin(), lastResult_.end());
    }
}

void GprSpotFolder::FoldPixel(const double* pixel) {
    lastPixel_.assign(pixel, pixel + processCount_ + spots_.size());
    lastResult_.assign(pixel, pixel + processCount_);
    GArray<double> process;
    process.AppendRange(pixel, static_cast<int32_t>(processCount_));
    GOColorNValue xyz(3);
    if (!GOConvertColorToXYZ(GOColor(space_.Get(), std::make_unique<GOColorNValue>(process)), xyz)) return;
    GArray<double> light = xyz.GetComponents();
    for (size_t i = 0; i < spots_.size(); ++i) {
        const double value = pixel[processCount_ + i];
        if (value == 0) continue;
        const XYZ tint = TintOf(spots_[i], value);
        light[0] *= tint.x, light[1] *= tint.y, light[2] *= tint.z;
    }
    const auto result = GOConvertXYZToColor(GOColorNValue(light), *space_);
    if (!result || result->GetComponentCount() != static_cast<int32_t>(processCount_)) return;
    lastResult_.assign(result->GetComponents().begin(), result->GetComponents().end());
}

// An ink whose tint can't be worked out is a gray as dark as there is ink.
GprSpotFolder::XYZ GprSpotFolder::TintOf(Spot& spot, double value) {
    try {
        if (!spot.isDamaged) return ResolveTint(spot, value);
    } catch (const GException& failure) {
        // A picture whose work is used up is still finished.
        if (!GWorkBudget::IsSpent()) GprReportDamage(failure);
        spot.isDamaged = true;
    }
    const double light = (1 - value) * (1 - value);
    return {light, light, light};
}

GprSpotFolder::XYZ GprSpotFolder::ResolveTint(const Spot& spot, double value) {
    auto tints = std::make_unique<GOColorNValue>(spot.space->GetComponentCount());
    GArray<double> components = tints->GetComponents();
    components[spot.index] = value;
    tints->SetComponents(components);
    const auto base = GOColor(spot.space.Get(), std::move(tints)).ResolveToBase();
    GOColorNValue xyz(3);
    if (!base || !GOConvertColorToXYZ(*base, xyz)) throw GOSimpleException(kGOWrongSpaceArgument);
    const GArray<double>& c = xyz.GetComponents();
    return {c[0], c[1], c[2]};
}
