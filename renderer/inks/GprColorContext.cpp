#include "renderer/inks/GprColorContext.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorConversion.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GOSpecialColorSpace.h"
#include "colour/spaces/functions/GOFunction.h"
#include "renderer/GprDamage.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/inks/GprProfileCache.h"
#include "renderer/pixels/GprPixelRow.h"

namespace {

using Space = GSharedObject<GOColorSpaceResource>;

GCConverter::Functions TransferOf(const GprPaintSettings& settings) {
    GCConverter::Functions functions;
    for (const auto& function : settings.transfer) functions.Append(function.Get());
    return functions;
}

// Device colours that are plainly neutral stay so, whatever the profiles say.
bool IsNeutral(GOColorSpaceType type, const GArray<double>& color) {
    switch (type) {
        case GOColorSpaceType::DeviceGray:
            return true;
        case GOColorSpaceType::DeviceRGB:
            return color[0] == color[1] && color[1] == color[2];
        case GOColorSpaceType::DeviceCMYK:
            return color[0] == 0 && color[1] == 0 && color[2] == 0;
        default:
            return false;
    }
}

// The space in which the alternate colours of inks are expressed.
Space AlternateOf(Space space) {
    while (GprHoldsInks(*space) || space->GetType() == GOColorSpaceType::Indexed) space = space->GetProcessSpace();
    return space;
}

// Colours that don't fit the alternate space are 0 in all components. An image has thousands, and the short way that
// nearly all take makes no objects.
void FindAlternateColor(GOSpecialColorSpace& space, const Space& alternate, const GArray<double>& tints,
                        GArray<double>& color) {
    color.SetCount(0);
    GOFunction* const transform = space.GetTintTransform();
    if (transform && space.GetAlternateSpace() == alternate.Get()) {
        transform->Evaluate(tints, color);
        if (color.GetCount() != alternate->GetComponentCount()) color.SetCount(0);
    } else if (const auto base = GOColor(&space, std::make_unique<GOColorNValue>(tints)).ResolveToBase()) {
        if (base->GetValue()) base->GetValue()->GetComponents(color);
    }
    color.SetCount(alternate->GetComponentCount());
}

// Replaces the inks of a row by their alternate colours. Neighbours are often equal.
void ReplaceInks(GprPixelRow& row) {
    const Space alternate = AlternateOf(row.space);
    const auto inks = static_cast<size_t>(row.processCount), spots = static_cast<size_t>(row.spotCount);
    const auto count = static_cast<size_t>(alternate->GetComponentCount());
    std::vector<double> samples;
    samples.reserve((count + spots) * row.Width());
    GArray<double> tints, color;
    tints.SetCount(row.processCount);
    for (size_t i = 0; i < row.samples.size(); i += inks + spots) {
        const double* const pixel = row.samples.data() + i;
        if (i == 0 || !std::equal(tints.begin(), tints.end(), pixel)) {
            std::copy_n(pixel, inks, tints.begin());
            FindAlternateColor(static_cast<GOSpecialColorSpace&>(*row.space), alternate, tints, color);
        }
        samples.insert(samples.end(), color.begin(), color.end());
        samples.insert(samples.end(), row.samples.begin() + static_cast<std::ptrdiff_t>(i + inks),
                       row.samples.begin() + static_cast<std::ptrdiff_t>(i + inks + spots));
    }
    row.samples = std::move(samples);
    row.space = alternate;
    row.isOutputSpace = false;
    row.processCount = static_cast<int32_t>(count);
}

// Puts the channels of each pixel side by side again.
void Interleave(GprPixelRow& row, const double* process, const double* spots) {
    const auto processCount = static_cast<size_t>(row.processCount), spotCount = static_cast<size_t>(row.spotCount);
    if (spotCount == 0) return row.samples.assign(process, process + processCount * row.Width());
    row.samples.resize(row.Channels() * row.Width());
    double* out = row.samples.data();
    for (size_t i = 0; i < row.Width(); ++i) {
        out = std::copy_n(process + i * processCount, processCount, out);
        out = std::copy_n(spots + i * spotCount, spotCount, out);
    }
}

}  // namespace

GprColorContext GprColorContext::Plain() const {
    GprColorContext plain = *this;
    plain.backdrop = nullptr;
    plain.knockout = false;
    return plain;
}

GprColorContext GprColorContext::Over(const GprRaster& raster) const {
    GprColorContext over = Plain();
    over.backdrop = &raster;
    return over;
}

const GCICCProfile* GprColorContext::GetProfile(const Space& of, bool isOutput, int32_t kind) const {
    return profiles->GetProfile({of, isOutput}, kind);
}

bool GprColorContext::SameProfile(const Space& from, bool fromOutputSpace, int32_t kind) const {
    const GOColorSpaceType type = from->GetType();
    if (GprHoldsInks(*from) || type == GOColorSpaceType::Indexed || type == GOColorSpaceType::Lab) return false;
    // All calibrated spaces pass through the one XYZ profile.
    if (type == GOColorSpaceType::CalGray || type == GOColorSpaceType::CalRGB) return from == space;
    if (from->GetComponentCount() != space->GetComponentCount()) return false;
    const GCICCProfile* theirs = GetProfile(from, fromOutputSpace, kind);
    const GCICCProfile* ours = GetProfile(space, isOutputSpace, GprPaintSettings::kImage);
    return theirs && ours && GCICCProfile::IsSameProfile(theirs, ours);
}

GprPaintColor GprColorContext::ConvertPaintColor(const GOColorValue& value, const Space& from, bool fromOutputSpace,
                                                 const GprPaintSettings& settings) const {
    if (colorants->KeepsInks(from)) {
        GprProcessTarget used;
        GprPaintColor split = from->GetType() == GOColorSpaceType::Separation
                                  ? colorants->SplitSeparationValue(value, from, {space, isOutputSpace}, used)
                                  : colorants->SplitDeviceNValue(value, from, {space, isOutputSpace}, used);
        GArray<double> process;
        process.AppendRange(split.process.data(), static_cast<int32_t>(split.process.size()));
        split.process = ConvertPaintColor(GOColorNValue(process), used.space, used.isOutputSpace, settings).process;
        return split;
    }
    if (const bool isIndexed = from->GetType() == GOColorSpaceType::Indexed; isIndexed || GprHoldsInks(*from)) {
        // The colours of a palette may be inks that are kept; an alternate colour never is.
        const auto base = isIndexed ? from->ToBaseColor(value) : from->ToBaseColorResolved(value);
        if (!base || !base->GetValue()) throw GOSimpleException(kGOWrongSpaceArgument);
        return ConvertPaintColor(*base->GetValue(), Space(base->GetColorSpace()), false, settings);
    }

    GArray<double> color;
    value.GetComponents(color);
    GprPaintColor result;
    result.spots.assign(static_cast<size_t>(colorants->GetSpotCount()), 0);
    const bool isSame = SameProfile(from, fromOutputSpace, settings.kind);
    if (isSame && settings.transfer.empty() && color.GetCount() == space->GetComponentCount()) {
        result.process.assign(color.begin(), color.end());
        return result;
    }
    const bool managed =
        !isSame && settings.managed && (GOIsCIEBasedSpace(space->GetType()) || !IsNeutral(from->GetType(), color));
    GprConversion& conversion = profiles->GetConversion(
        {{from, fromOutputSpace}, {space, isOutputSpace}, settings.kind, settings.fill, settings.intent, managed});
    const GArray<double>& converted = conversion.ConvertColor(
        color, TransferOf(settings), settings.undercolorRemoval.Get(), settings.blackGeneration.Get());
    result.process.assign(converted.begin(), converted.end());
    return result;
}

GSharedObject<GCConverter> GprColorContext::CreateConverter(const Space& from, bool fromOutputSpace,
                                                            const GprPaintSettings& settings) const {
    GprProcessTarget source{from, fromOutputSpace};
    if (colorants->KeepsInks(from)) {
        std::vector<uint8_t> process, spots;
        colorants->SpotMasks(from, {space, isOutputSpace}, process, spots, source);
    } else if (GprHoldsInks(*from)) {
        source = {AlternateOf(from), false};
    }
    const bool isSame = SameProfile(source.space, source.isOutputSpace, settings.kind);
    if (isSame && settings.transfer.empty()) return nullptr;
    const bool managed = !isSame && settings.managed && source.space->GetType() != GOColorSpaceType::DeviceGray;
    return profiles
        ->GetConversion({{source.space, source.isOutputSpace},
                         {space, isOutputSpace},
                         settings.kind,
                         settings.fill,
                         settings.intent,
                         managed})
        .GetConverter();
}

void GprColorContext::ConvertRow(GprPixelRow& row, const GprPaintSettings& settings, GCConverter* converter) const {
    const bool holdsInks = GprHoldsInks(*row.space);
    if (!holdsInks && !converter) return;
    std::vector<double> process, spots;
    if (holdsInks && !colorants->KeepsInks(row.space)) ReplaceInks(row);
    const auto inputs = static_cast<size_t>(row.processCount), channels = row.Channels();
    if (inputs == channels) process.swap(row.samples);
    for (size_t i = 0; i < row.samples.size(); i += channels) {
        const double* pixel = row.samples.data() + i;
        process.insert(process.end(), pixel, pixel + inputs);
        spots.insert(spots.end(), pixel + inputs, pixel + channels);
    }
    if (GprHoldsInks(*row.space)) {
        const std::vector<double> inks = std::move(process);
        GprProcessTarget used;
        colorants->SplitSamples(inks, row.space, {space, isOutputSpace}, process, spots, used);
        row.space = used.space;
        row.isOutputSpace = used.isOutputSpace;
        row.processCount = used.space->GetComponentCount();
        row.spotCount = colorants->GetSpotCount();
    }
    if (!converter) return Interleave(row, process.data(), spots.data());

    GArray<double> input, output;
    input.AppendRange(process.data(), static_cast<int32_t>(process.size()));
    converter->Convert(input, TransferOf(settings), settings.undercolorRemoval.Get(), settings.blackGeneration.Get(),
                       output);
    row.space = space;
    row.colorants = colorants;
    row.isOutputSpace = isOutputSpace;
    row.processCount = space->GetComponentCount();
    if (output.GetCount() != static_cast<int64_t>(row.Width()) * row.processCount) {
        throw GOSimpleException(kGOWrongSpaceArgument);
    }
    Interleave(row, output.GetData(), spots.data());
}

Space GprPatternBaseSpace(const Space& space) {
    Space base = space;
    while (base->GetType() == GOColorSpaceType::UncoloredTilingPattern ||
           base->GetType() == GOColorSpaceType::ShadingPattern) {
        base = Space(base->GetBaseSpace());
        if (!base) throw GOSimpleException(kGOWrongSpaceArgument);
    }
    return base->GetType() == GOColorSpaceType::Indexed ? Space(base->GetBaseSpace()) : base;
}

bool GprCanBlendIn(GOColorSpaceResource* space) try {
    if (!space || !space->IsUniform()) return false;
    if (GOIsDeviceSpace(space->GetType())) return true;
    const auto engines = GOIsCIEBasedSpace(space->GetType()) ? GOCreateGCColorSpace(space) : nullptr;
    if (!engines || engines->GetKind() == GCSpaceKind::ICCBasedLab) return false;
    GODecodeRanges ranges;
    space->GetDefaultDecode(ranges);
    return std::all_of(ranges.begin(), ranges.end(), [](const auto& range) { return range == std::pair(0.0, 1.0); });
} catch (const GException& failure) {
    GprPassOnUnlessDamage(failure);
    return false;
}
