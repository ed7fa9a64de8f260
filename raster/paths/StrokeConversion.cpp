#include "raster/paths/StrokeConversion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/GGuards.h"
#include "raster/paths/RasPath.h"
#include "raster/paths/StrokePath.h"

namespace GraphicsTools {

namespace {

using Private::RasPath;
using Private::StrokePath;
using std::numbers::sqrt2;

// Half widths in pixels.
constexpr double kWidestHairline = 0.45;
constexpr double kWidestAdjustedLine = 8;

// A pen that is so much longer than broad leaves its inverse too few digits.
constexpr double kFlattestPen = 1e9;

bool IsPenWithin(const StrokeStyle& style, double pixels) {
    const auto fits = [&](double x, double y) {
        x = std::abs(x) * style.halfWidth, y = std::abs(y) * style.halfWidth;
        return x <= pixels && y <= pixels && x + y <= pixels * sqrt2;
    };
    return fits(style.matrix.a, style.matrix.b) && fits(style.matrix.c, style.matrix.d);
}

// With this half width the pen covers all of the clip from any point of the path. More would only cost time and digits.
double GetWidestPen(const GRect& box, const RessBounds& clip, const GMatrix& matrix) {
    const double width = std::max<double>(box.x1, clip.x1) - std::min<double>(box.x0, clip.x0) + 2;
    const double height = std::max<double>(box.y1, clip.y1) - std::min<double>(box.y0, clip.y0) + 2;
    const GMatrix inverse = matrix.GetInverse();
    const Point falling = inverse.TransformVector({width, height}), rising = inverse.TransformVector({width, -height});
    return std::max(std::hypot(falling.x, falling.y), std::hypot(rising.x, rising.y));
}

// The middle of the half pixel that holds a value.
Point Snap(Point p) {
    return {std::floor(2 * p.x) / 2 + 0.25, std::floor(2 * p.y) / 2 + 0.25};
}

// A control point that is level with its end of the curve stays so.
Point SnapControl(Point control, Point end) {
    return {control.x == end.x ? Snap(end).x : control.x, control.y == end.y ? Snap(end).y : control.y};
}

class Snapper : public PathCallbacks {
  public:
    void Begin(Point start) override { snapped.MoveTo(Snap(start)); }
    void Line(Point, Point to) override { snapped.LineTo(Snap(to)); }
    void Curve(const CubicBezier& c) override {
        snapped.CurveTo(SnapControl(c.p1, c.p0), SnapControl(c.p2, c.p3), Snap(c.p3));
    }
    void Close(Point, Point) override { snapped.ClosePath(); }

    Path snapped;
};

// Curves are flattened only between two rows; beyond them no part of their stroke is seen.
class StrokeFeeder : public PathCallbacks {
  public:
    StrokeFeeder(StrokePath& stroker, double tolerance, double top, double bottom)
        : stroker_(stroker), tolerance_(tolerance), top_(top), bottom_(bottom) {}

    void Begin(Point start) override { stroker_.MoveTo(start.x, start.y); }
    void Line(Point, Point to) override { stroker_.LineTo(to.x, to.y); }
    void Curve(const CubicBezier& curve) override {
        stroker_.BeginCurve(curve);
        FlattenCurve(curve, tolerance_, top_, bottom_, *this);
        stroker_.EndCurve();
    }
    void Close(Point, Point) override { stroker_.ClosePath(); }

  private:
    StrokePath& stroker_;
    const double tolerance_, top_, bottom_;
};

// A single level or upright line under a round pen, with square ends.
bool IsRectangle(const Path& path, const StrokeStyle& style) {
    const GMatrix& m = style.matrix;
    const bool isUpright = m.b == 0 && m.c == 0 && std::abs(m.a) == std::abs(m.d);
    const bool isTurned = m.a == 0 && m.d == 0 && std::abs(m.b) == std::abs(m.c);
    const auto& elements = path.GetElements();
    if ((!isUpright && !isTurned) || elements.size() != 2 || style.cap == LineCap::Round) return false;
    return (elements[0].x == elements[1].x) != (elements[0].y == elements[1].y);
}

RessPtr StrokeRectangle(Point from, Point to, const StrokeStyle& style) {
    const GRect line{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x), std::max(from.y, to.y)};
    const double across = style.halfWidth * std::abs(style.matrix.a + style.matrix.b);
    const double along = style.cap == LineCap::Square ? across : 0;
    const double dx = line.y0 == line.y1 ? along : across, dy = line.y0 == line.y1 ? across : along;
    return MakeRegion(PixelBounds({line.x0 - dx, line.y0 - dy, line.x1 + dx, line.y1 + dy}));
}

// How many rows the stroke may reach beyond its path: by the corner of a square cap, or by a miter.
double GetReach(const StrokeStyle& style) {
    const double factor = style.join == LineJoin::Miter ? std::max(sqrt2, std::abs(style.miterLimit)) : sqrt2;
    return factor * style.halfWidth * std::hypot(style.matrix.b, style.matrix.d) + 1;
}

RessPtr StrokeOutline(const Path& path, const RessBounds& clip, const StrokeStyle& style, double tolerance) {
    const GRect& box = path.GetBox();
    const double top = clip.y0 - GetReach(style), bottom = clip.y1 + GetReach(style);
    if (box.y1 <= top || box.y0 >= bottom) return nullptr;
    if (IsRectangle(path, style))
        return StrokeRectangle(path.GetElements()[0].GetPoint(), path.GetElements()[1].GetPoint(), style);

    // Edges are a little off in the row where they are cut.
    EdgeTable edges(clip.y0 - 1, clip.y1 + 1);
    RasPath filler(edges);
    StrokePath stroker(style.matrix, style.resolutionX, style.resolutionY, style.halfWidth, style.cap, style.join,
                       style.miterLimit, filler);
    StrokeFeeder feeder(stroker, tolerance, top, bottom);
    WalkPath(path, feeder);
    stroker.Finish();
    filler.Finish();
    return filler.GetRegion();
}

RessPtr StrokeDashed(const Path& path, const RessBounds& clip, const StrokeStyle& style, double tolerance) {
    if (style.dashes.empty()) return StrokeOutline(path, clip, style, tolerance);
    return StrokeOutline(DashPath(path, style, tolerance), clip, style, tolerance);
}

RessPtr StrokeHairline(const Path& path, const RessBounds& clip, const StrokeStyle& style, double tolerance) {
    if (style.dashes.empty()) return HairlineToRegion(path, clip, tolerance);
    return HairlineToRegion(DashPath(path, style, tolerance), clip, tolerance);
}

}  // namespace

bool StrokeStyle::HasPen() const {
    const GMatrix& m = matrix;
    const double determinant = std::abs(m.a * m.d - m.c * m.b);
    return std::isnormal(determinant) && determinant * kFlattestPen > m.a * m.a + m.b * m.b + m.c * m.c + m.d * m.d;
}

RessPtr StrokeToRegion(const Path& path, const RessBounds& clip, const StrokeStyle& style, double tolerance) {
    constexpr auto kRange = static_cast<int32_t>(Path::kRange);
    const RessBounds area{std::max(clip.x0, -kRange), std::max(clip.y0, -kRange), std::min(clip.x1, kRange),
                          std::min(clip.y1, kRange)};
    if (area.y0 >= area.y1) return nullptr;

    StrokeStyle pen = style;
    pen.matrix.e = pen.matrix.f = 0;
    if (!(pen.halfWidth > 0) || !pen.HasPen() || (pen.adjustsThinLines && IsPenWithin(pen, kWidestHairline))) {
        pen.halfWidth = 0;
        return StrokeHairline(path, area, pen, tolerance);
    }
    const bool isAdjusted = pen.adjustsThinLines && IsPenWithin(pen, kWidestAdjustedLine);
    pen.halfWidth = std::min(pen.halfWidth, GetWidestPen(path.GetBox(), area, pen.matrix));
    if (!isAdjusted) return StrokeDashed(path, area, pen, tolerance);
    Snapper snapper;
    WalkPath(path, snapper);
    return StrokeDashed(snapper.snapped, area, pen, tolerance);
}

}  // namespace GraphicsTools
