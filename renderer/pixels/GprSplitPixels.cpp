#include "renderer/pixels/GprSplitPixels.h"

#include <algorithm>
#include <bit>

#include "foundation/GLimits.h"
#include "renderer/coverage/GprScanlines.h"

namespace {

constexpr int kPlaces = 8;  // each way
constexpr double kRounding = 1e-6;

// Edges often fall on the centre of a place, and the same edge of two boxes is rounded apart.
int CountPlacesBefore(double edge) {
    return static_cast<int>(edge * kPlaces + 0.5 + 1e-4);
}

// Those whose centres lie in the box. Boxes that abut share none.
uint64_t GetPlaces(const GRect& box) {
    const int firstRow = CountPlacesBefore(box.y0), rows = CountPlacesBefore(box.y1) - firstRow;
    if (rows == 0) return 0;
    const uint64_t row = (uint64_t{1} << CountPlacesBefore(box.x1)) - (uint64_t{1} << CountPlacesBefore(box.x0));
    return (row * 0x0101010101010101 >> kPlaces * (kPlaces - rows)) << kPlaces * firstRow;
}

double GetArea(const GRect& box) {
    return box.GetWidth() * box.GetHeight();
}

}  // namespace

GprSplitPixels::Split* GprSplitPixels::GetSplit(size_t index, const GprPixel& whole) {
    if (numbers_.empty()) numbers_.resize(pixels_);
    uint32_t& number = numbers_[index];
    if (number) return &splits_[number - 1];
    if (!unused_.empty()) {
        number = unused_.back();
        unused_.pop_back();
    } else if (parts_.size() < kMaxSplitPixelSamples + pixels_ * (channels_ + 2)) {
        parts_.resize(parts_.size() + 2 * (channels_ + 2));
        splits_.emplace_back();
        number = static_cast<uint32_t>(splits_.size());
    } else {
        return nullptr;
    }
    Split& split = splits_[number - 1] = {};
    Copy(whole, GetPart(split, 1));
    return &split;
}

GprPixel GprSplitPixels::GetPart(const Split& split, size_t part) {
    double* color = &parts_[(2 * static_cast<size_t>(&split - splits_.data()) + part) * (channels_ + 2)];
    return {color, color + channels_, color + channels_ + 1};
}

double GprSplitPixels::Widen(Split& split, const GRect& box) {
    const double before = split.area;
    const uint64_t added = GetPlaces(box), shared = split.places & added;
    split.hull = GprUniteEdges(split.hull, box);
    split.places |= added;
    double area = std::min(before + GetArea(box), GetArea(split.hull));
    // Without a gap the hull is nearer to the truth than the count of places.
    if (shared && split.places != GetPlaces(split.hull)) {
        area = shared == added ? before : std::min(area, std::popcount(split.places) / double{kPlaces * kPlaces});
    }
    split.area = area > 1 - kRounding ? 1 : std::max({area, before, GetArea(box)});
    return split.area - before;
}

void GprSplitPixels::Copy(const GprPixel& from, const GprPixel& to) const {
    for (size_t j = 0; j < channels_; ++j) to.color[j] = from.color[j];
    *to.shape = *from.shape;
    *to.opacity = *from.opacity;
}

// Shape and alpha are means by area; a colour counts as much as it shows. The result may be one of the two.
void GprSplitPixels::Mix(const GprPixel& a, double areaOfA, const GprPixel& b, double areaOfB, double backdropAlpha,
                         const GprPixel& out) const {
    if (areaOfA == 0 || areaOfB == 0) return Copy(areaOfA == 0 ? b : a, out);
    const double alphaOfA = *a.shape * *a.opacity, alphaOfB = *b.shape * *b.opacity;
    const double ofA = areaOfA * (alphaOfA + (1 - alphaOfA) * backdropAlpha);
    const double ofB = areaOfB * (alphaOfB + (1 - alphaOfB) * backdropAlpha);
    const double share = ofB > 0 ? ofB / (ofA + ofB) : 0;
    if (mixer_.IsNeeded() && alphaOfA == 1 && alphaOfB == 1) {
        mixer_.Mix(a.color, b.color, share, out.color);
    } else {
        for (size_t j = 0; j < channels_; ++j) out.color[j] = a.color[j] + share * (b.color[j] - a.color[j]);
    }
    const double shape = areaOfA * *a.shape + areaOfB * *b.shape;
    *out.opacity = shape > 0 ? (areaOfA * alphaOfA + areaOfB * alphaOfB) / shape : 0;
    *out.shape = shape / (areaOfA + areaOfB);
}
