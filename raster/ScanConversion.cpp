#include "raster/ScanConversion.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>

#include "foundation/GGuards.h"
#include "raster/EdgeTable.h"
#include "raster/Function.h"
#include "raster/StrokeConversion.h"

namespace GraphicsTools {

namespace {

// Shapes of so many rows are thick enough without a repair.
constexpr double kTallShape = 40;

// The pixels that an interval touches. Far out, where the fixed point numbers end, the nearest ones do.
void TouchedPixels(double low, double high, int32_t& first, int32_t& end) {
    if (low > -262144 && high < 262144) {
        first = static_cast<int32_t>(Nearest(low * kFixedOne) >> 12);
        end = static_cast<int32_t>((Nearest(high * kFixedOne) + kFixedOne - 1) >> 12);
    } else {
        first = GToInt32(std::round(low));
        end = GToInt32(std::round(high));
    }
}

RessPtr FillPath(const Path& path, bool evenOdd, const RessBounds& clip, double tolerance) {
    const GRect& box = path.GetBox();
    if (path.IsPixelRectangle()) return MakeRegion(PixelBounds(box));
    if (box.y0 >= clip.y1 || box.y1 < clip.y0) return nullptr;
    EdgeTable edges(clip.y0, clip.y1);
    WalkPathFixed(path, true, tolerance, clip.y0, clip.y1,
                  [&](FixedPoint from, FixedPoint to) { edges.AddEdge(from, to); });
    return edges.BuildRegion(evenOdd);
}

RessPtr FillPathByCentres(const Path& path, const RessBounds& clip) {
    const GRect& box = path.GetBox();
    const double top = std::max<double>(clip.y0, box.y0), bottom = std::min<double>(clip.y1, box.y1);
    if (top >= bottom) return nullptr;
    if (path.IsPixelRectangle()) {
        const auto firstCentre = [](double v) { return GToInt32(std::ceil(v - 0.5)); };
        return MakeRegion({firstCentre(box.x0), firstCentre(top), firstCentre(box.x1), firstCentre(bottom)});
    }
    EdgeTable edges(clip.y0, clip.y1);
    WalkPathFixed(path, true, 1, clip.y0, clip.y1,
                  [&](FixedPoint from, FixedPoint to) { edges.AddCentreEdge(from, to); });
    return edges.BuildCentreRegion(false);
}

struct FixedSegment {
    FixedPoint from, to;

    int64_t HeightAt(int64_t x) const {
        return from.y + Nearest(static_cast<double>(to.y - from.y) * static_cast<double>(x - from.x) /
                                static_cast<double>(to.x - from.x));
    }
};

// A flat part that lies between two rows of centres has an upper and a lower edge less than a pixel apart. Each column
// of it gets the pixel in its middle.
RessPtr RepairThinParts(RessPtr region, const std::vector<FixedSegment>& segments) {
    for (const FixedSegment& lower : segments) {
        if (lower.to.x >= lower.from.x) continue;
        for (int64_t column = (lower.to.x + 2047) >> 12; column < (lower.from.x + 2047) >> 12; ++column) {
            const int64_t centre = kFixedOne * column + kFixedOne / 2, y = lower.HeightAt(centre);
            int64_t above = std::numeric_limits<int32_t>::min();
            for (const FixedSegment& upper : segments) {
                if (upper.from.x >= upper.to.x || centre < upper.from.x || centre >= upper.to.x) continue;
                const int64_t height = upper.HeightAt(centre);
                if (height <= y + kFixedOne / 2) above = std::max(above, height);
            }
            if (y - above > kFixedOne) continue;
            const int32_t x = static_cast<int32_t>(column), row = static_cast<int32_t>((above + y) >> 13);
            if (!region->Contains(x, row)) region = region->Unite(*MakeRectRegion({x, row, x + 1, row + 1}));
        }
    }
    return region;
}

RessPtr FillPathByCentresRepaired(const Path& path, double tolerance) {
    const GRect& box = path.GetBox();
    const int32_t top = GToInt32(std::floor(box.y0)) - 1, bottom = GToInt32(std::ceil(box.y1)) + 1;
    EdgeTable edges(top, bottom);
    std::vector<FixedSegment> segments;
    double area = 0;
    WalkPathFixed(path, true, tolerance, top, bottom, [&](FixedPoint from, FixedPoint to) {
        edges.AddCentreEdge(from, to);
        area += static_cast<double>(from.x - to.x) * static_cast<double>(from.y + to.y - 2 * kFixedOne * top);
        if (3 * std::abs(to.x - from.x) >= std::abs(to.y - from.y)) segments.push_back({from, to});
    });
    RessPtr region = edges.BuildCentreRegion(true);
    if (!region || box.GetHeight() >= kTallShape) return region;
    // Lower edges run to the left from here on.
    if (area < 0) {
        for (FixedSegment& segment : segments) std::swap(segment.from, segment.to);
    }
    return RepairThinParts(region, segments);
}

[[noreturn]] void Fail() {
    throw Exception("Scan-conversion of path failed");
}

RessPtr ConvertByRule(const Path& path, const RessBounds& clip, const ScanOptions& options) {
    switch (options.rule) {
        case ScanRule::NonZero:
        case ScanRule::NonZeroAlias:
            return FillPath(path, false, clip, options.tolerance);
        case ScanRule::EvenOdd:
        case ScanRule::EvenOddAlias:
            return FillPath(path, true, clip, options.tolerance);
        case ScanRule::Stroke:
            if (!options.strokeStyle) Fail();
            return StrokeToRegion(path, clip, *options.strokeStyle, options.tolerance);
        case ScanRule::Centres:
            return FillPathByCentres(path, clip);
        case ScanRule::CentresRepaired:
            return FillPathByCentresRepaired(path, options.tolerance);
    }
    Fail();
}

}  // namespace

RessBounds PixelBounds(const GRect& box) {
    RessBounds pixels;
    TouchedPixels(box.x0, box.x1, pixels.x0, pixels.x1);
    TouchedPixels(box.y0, box.y1, pixels.y0, pixels.y1);
    return pixels;
}

RessPtr ScanConvertPath(const Path& path, const RessBounds& clip, const ScanOptions& options) {
    if (!path.GetElements().empty() && path.GetElements().front().kind != PathElement::MoveTo) Fail();
    try {
        return ConvertByRule(path, clip, options);
    } catch (const std::bad_alloc&) {
        Fail();
    }
}

}  // namespace GraphicsTools
