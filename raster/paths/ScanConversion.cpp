#include "raster/paths/ScanConversion.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <new>

#include "foundation/GGuards.h"
#include "raster/functions/Function.h"
#include "raster/paths/EdgeTable.h"
#include "raster/paths/StrokeConversion.h"

namespace GraphicsTools {

namespace {

// Shapes of so many rows are thick enough without a repair.
constexpr double kTallShape = 40;
// The repaired rule takes shapes whole, up to so many rows beyond the clip: one shape can have a million.
constexpr double kRowsBeyondClip = 1024;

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

// A flat part that lies between two rows of centres has an upper and a lower edge less than a pixel apart. This finds
// the row in its middle, for all such parts in a column. Upper edges run to the right, lower ones to the left.
std::vector<int32_t> FindThinParts(const std::vector<FixedSegment>& segments, int32_t column) {
    const int64_t centre = kFixedOne * column + kFixedOne / 2;
    std::vector<int64_t> uppers, lowers;
    for (const FixedSegment& segment : segments) {
        if (segment.from.x <= centre && centre < segment.to.x) uppers.push_back(segment.HeightAt(centre));
        if (segment.to.x <= centre && centre < segment.from.x) lowers.push_back(segment.HeightAt(centre));
    }
    std::sort(uppers.begin(), uppers.end());
    std::vector<int32_t> rows;
    for (const int64_t y : lowers) {
        const auto below = std::upper_bound(uppers.begin(), uppers.end(), y + kFixedOne / 2);
        if (below == uppers.begin() || y - below[-1] > kFixedOne) continue;
        rows.push_back(static_cast<int32_t>((below[-1] + y) >> (kFixedShift + 1)));
    }
    return rows;
}

RessPtr RepairThinParts(const std::vector<FixedSegment>& segments, int32_t firstColumn, int32_t endColumn) {
    std::map<int32_t, std::vector<RessSpan>> rows;
    for (int32_t x = firstColumn; x < endColumn; ++x) {
        GWorkBudget::SpendPixels(static_cast<int64_t>(segments.size()));
        for (const int32_t y : FindThinParts(segments, x)) {
            std::vector<RessSpan>& spans = rows[y];
            if (spans.empty() || spans.back().x1 < x) spans.push_back({x, x});
            spans.back().x1 = x + 1;
        }
    }
    RessPtr pixels;
    for (auto& [y, spans] : rows) {
        RegionBuilder row;
        row.GetSpans() = std::move(spans);
        row.FinishBand(y, y + 1);
        pixels = Unite(pixels, row.Take());
    }
    return pixels;
}

RessPtr FillPathByCentresRepaired(const Path& path, const RessBounds& clip, double tolerance) {
    const GRect& box = path.GetBox();
    const int32_t top = GToInt32(std::max(std::floor(box.y0) - 1, clip.y0 - kRowsBeyondClip));
    const int32_t bottom = GToInt32(std::min(std::ceil(box.y1) + 1, clip.y1 + kRowsBeyondClip));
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
    const RessBounds columns = PixelBounds(box);
    return Unite(region, RepairThinParts(segments, std::max(columns.x0, clip.x0), std::min(columns.x1, clip.x1)));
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
            return FillPathByCentresRepaired(path, clip, options.tolerance);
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
