// Hairlines need no edge table: each segment is a staircase of spans, and the line is their union. Segments are united
// among themselves in batches first, so that the large region is copied only once for each batch.

#include <algorithm>

#include "foundation/GGuards.h"
#include "raster/paths/RegionBuilder.h"
#include "raster/paths/ScanConversion.h"
#include "raster/paths/StrokeConversion.h"

namespace GraphicsTools {

namespace {

constexpr int32_t kSegmentsPerBatch = 100;

int32_t PixelAt(int64_t fixed) {
    return static_cast<int32_t>(fixed >> kFixedShift);
}

int32_t PixelAfter(int64_t fixed) {
    return PixelAt(fixed + kFixedOne - 1);
}

// The segment's width is shared out evenly among its rows, and each row gets at least a pixel.
RessPtr SegmentRegion(FixedPoint from, FixedPoint to, const RessBounds& clip) {
    const FixedPoint top = from.y < to.y ? from : to, bottom = from.y < to.y ? to : from;
    const int32_t left = PixelAt(std::min(from.x, to.x)), firstRow = PixelAt(top.y);
    const int32_t right = std::max(PixelAfter(std::max(from.x, to.x)), left + 1);
    const int32_t rows = std::max(PixelAfter(bottom.y) - firstRow, 1);
    const int32_t y0 = std::max(firstRow, clip.y0), y1 = std::min(firstRow + rows, clip.y1);
    if (y0 >= y1 || right <= clip.x0 || left >= clip.x1) return nullptr;
    if (rows == 1 || right - left == 1) return MakeRectRegion({left, y0, right, y1});

    GWorkBudget::SpendPixels(y1 - y0);
    const auto columnAt = [&](int32_t y) { return PixelAt(top.x + (bottom.x - top.x) * (y - firstRow) / rows); };
    RegionBuilder region;
    for (int32_t y = y0; y < y1; ++y) {
        const auto [first, last] = std::minmax({columnAt(y), columnAt(y + 1)});
        region.GetSpans().push_back({first, std::max(last, first + 1)});
        region.FinishBand(y, y + 1);
    }
    return region.Take();
}

}  // namespace

RessPtr HairlineToRegion(const Path& path, const RessBounds& clip, double tolerance) {
    RessPtr line, batch;
    int32_t count = 0;
    WalkPathFixed(path, false, tolerance, clip.y0, clip.y1, [&](FixedPoint from, FixedPoint to) {
        if (from.x == to.x && from.y == to.y) return;
        batch = Unite(batch, SegmentRegion(from, to, clip));
        if (++count < kSegmentsPerBatch) return;
        line = Unite(line, batch);
        if (line) GWorkBudget::SpendPixels(int64_t{line->GetComplexity()} * 100);
        batch = nullptr;
        count = 0;
    });
    return Unite(line, batch);
}

}  // namespace GraphicsTools
