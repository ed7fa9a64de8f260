#pragma once

#include <cstdint>
#include <functional>

#include "raster/paths/Path.h"

namespace GraphicsTools {

// Coordinates with 12 fractional bits, held wide enough for their differences.
struct FixedPoint {
    int64_t x, y;
};
inline constexpr int32_t kFixedShift = 12;
inline constexpr int64_t kFixedOne = 1 << kFixedShift;

// The nearest integer; halves go away from zero.
constexpr int64_t Nearest(double value) {
    return static_cast<int64_t>(value > 0 ? value + 0.5 : value - 0.5);
}

constexpr FixedPoint ToFixed(Point p) {
    return {Nearest(p.x * kFixedOne), Nearest(p.y * kFixedOne)};
}

// The pixels that a box touches.
RessBounds PixelBounds(const GRect& box);

// Whoever reads a path.
class PathCallbacks {
  public:
    virtual ~PathCallbacks() = default;

    // Before the first line, curve or closing line of a subpath.
    virtual void Begin(Point start) = 0;
    virtual void Line(Point from, Point to) = 0;
    virtual void Curve(const CubicBezier& curve) = 0;
    virtual void Close(Point from, Point to) = 0;
};

// Open subpaths stay open.
void WalkPath(const Path& path, PathCallbacks& callbacks);

// Hands a curve to Line in pieces that are off by no more than the tolerance, in pixels. What lies above top or below
// bottom altogether is one piece.
void FlattenCurve(const CubicBezier& curve, double tolerance, double top, double bottom, PathCallbacks& callbacks);

using FixedLineSink = std::function<void(FixedPoint from, FixedPoint to)>;

// Hands out the lines of a path. Curves become lines that are off by no more than the tolerance, in pixels; curves that
// lie above or below the rows altogether are left out. Open subpaths are closed when `closes` is set.
void WalkPathFixed(const Path& path, bool closes, double tolerance, int32_t topRow, int32_t bottomRow,
                   const FixedLineSink& line);

// Throws Exception for a rule that can't be carried out, for a path that doesn't begin with a MoveTo, and when memory
// runs out.
RessPtr ScanConvertPath(const Path& path, const RessBounds& clip, const ScanOptions& options);

}  // namespace GraphicsTools
