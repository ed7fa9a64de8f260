#pragma once

#include <cstdint>
#include <functional>

#include "raster/Path.h"

namespace GraphicsTools {

// Coordinates with 12 fractional bits, held wide enough for their differences.
struct FixedPoint {
    int64_t x, y;
};
inline constexpr int64_t kFixedOne = 4096;

// The nearest integer; halves go away from zero.
constexpr int64_t Nearest(double value) {
    return static_cast<int64_t>(value > 0 ? value + 0.5 : value - 0.5);
}

using FixedLineSink = std::function<void(FixedPoint from, FixedPoint to)>;

// Hands out the lines of a path. Curves become lines that are off by no more than the tolerance, in pixels; curves that
// lie above or below the rows altogether are left out. Open subpaths are closed when `closes` is set.
void WalkPathFixed(const Path& path, bool closes, double tolerance, int32_t topRow, int32_t bottomRow,
                   const FixedLineSink& line);

// Throws Exception for a rule that can't be carried out, and for a path that doesn't begin with a MoveTo.
RessPtr ScanConvertPath(const Path& path, const RessBounds& clip, const ScanOptions& options);

}  // namespace GraphicsTools
