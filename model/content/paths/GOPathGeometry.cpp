#include "model/content/paths/GOPathGeometry.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/geometry/GGeometry.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/paths/GOStrokeOutline.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"

// A path becomes polygons in its own coordinates: one for each sub-path, and for a stroke, one for each edge, join and
// cap. Bounds then need only their corners. A hit test asks in turn whether an edge lies in the area, whether one
// crosses its sides, and whether the area lies inside.
namespace {

enum class Inside { NonZero, EvenOdd, AnyPolygon };

double GetLargestScale(const GMatrix& matrix) {
    return std::max(std::hypot(matrix.a, matrix.b), std::hypot(matrix.c, matrix.d));
}

// How far a polygon may stray from a curve in the path's coordinates to stay within the tolerance outside.
double GetPathTolerance(const GMatrix& matrix, double tolerance) {
    const double scale = GetLargestScale(matrix);
    return scale > 0 && std::isfinite(scale) ? tolerance / scale : tolerance;
}

// Walks the records of one sub-path, which may lack the moveto that others begin with.
void FlattenSubPath(const GPathData& data, double tolerance, GOPolygon& polygon) {
    bool hasEdge = false;
    const auto start = [&] {
        if (polygon.points.empty()) polygon.points.emplace_back();
        hasEdge = true;
    };
    for (GPathDataIterator record(data); record.Next();) {
        const GPoint point = record.GetPoint();
        switch (record.GetOpcode()) {
            case GPathOpcode::MoveTo:
                polygon.points.assign(1, point);
                hasEdge = false;
                break;
            case GPathOpcode::Rect: {
                const GPoint size = record.GetRectSize();
                polygon.points = {point,
                                  {point.x + size.x, point.y},
                                  {point.x + size.x, point.y + size.y},
                                  {point.x, point.y + size.y}};
                polygon.closed = hasEdge = true;
                break;
            }
            case GPathOpcode::LineTo:
                start();
                polygon.points.push_back(point);
                break;
            case GPathOpcode::CurveTo:
                start();
                polygon.AddCurve(point, record.GetPoint2(), record.GetPoint3(), tolerance);
                break;
            case GPathOpcode::CurveTo5:
                start();
                polygon.AddCurve(polygon.points.back(), point, record.GetPoint2(), tolerance);
                break;
            case GPathOpcode::CurveTo6:
                start();
                polygon.AddCurve(point, record.GetPoint2(), record.GetPoint2(), tolerance);
                break;
            case GPathOpcode::ClosePath:
                // A point that is closed is a dot where caps are round.
                if (!hasEdge && !polygon.points.empty()) polygon.points.push_back(polygon.points.back());
                polygon.closed = polygon.points.size() > 1;
                break;
            case GPathOpcode::None:
                break;
        }
    }
}

GOPolygons FlattenPath(const GOPath& path, double tolerance) {
    GOPolygons polygons;
    for (int32_t i = 0; i < path.GetSubPathCount(); ++i) {
        GOPolygon polygon;
        FlattenSubPath(path.GetSubPath(i)->GetPathData(), tolerance, polygon);
        if (!polygon.points.empty()) polygons.push_back(std::move(polygon));
    }
    return polygons;
}

GOPolygons StrokePath(const GOPath& path, const GOPolygons& polygons, double tolerance) {
    const GOLineState& line = *path.GetLineState();
    return GOMakeStrokeOutline(polygons, line, tolerance);
}

bool Straddles(double a, double b, double y) {
    return (a >= y) != (b >= y);
}

// Crossings of a ray from the point to the right: their number, and their sum by direction.
struct Crossings {
    int32_t count = 0;
    int32_t winding = 0;
};

Crossings CountCrossings(const GOPolygon& polygon, const GPoint& point) {
    Crossings crossings;
    GPoint from = polygon.points.back();
    for (const GPoint& to : polygon.points) {
        if (Straddles(from.y, to.y, point.y)) {
            const double x = from.x + (point.y - from.y) * (to.x - from.x) / (to.y - from.y);
            if (x >= point.x) {
                ++crossings.count;
                crossings.winding += to.y >= point.y ? 1 : -1;
            }
        }
        from = to;
    }
    return crossings;
}

bool IsInside(const GPoint& point, const GOPolygons& polygons, Inside rule) {
    Crossings total;
    for (const GOPolygon& polygon : polygons) {
        const Crossings crossings = CountCrossings(polygon, point);
        if (rule == Inside::AnyPolygon && crossings.count % 2 != 0) return true;
        total.count += crossings.count;
        total.winding += crossings.winding;
    }
    return rule == Inside::EvenOdd ? total.count % 2 != 0 : rule == Inside::NonZero && total.winding != 0;
}

bool SegmentsMeet(const GPoint& a, const GPoint& b, const GPoint& c, const GPoint& d) {
    if (std::max(a.x, b.x) < std::min(c.x, d.x) || std::max(c.x, d.x) < std::min(a.x, b.x) ||
        std::max(a.y, b.y) < std::min(c.y, d.y) || std::max(c.y, d.y) < std::min(a.y, b.y)) {
        return false;
    }
    const auto side = [](const GPoint& from, const GPoint& to, const GPoint& point) {
        return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
    };
    return side(a, b, c) * side(a, b, d) <= 0 && side(c, d, a) * side(c, d, b) <= 0;
}

template <class Test>
bool AnyEdge(const GOPolygon& polygon, Test&& test) {
    const GPoint* from = &polygon.points.back();
    for (const GPoint& to : polygon.points) {
        if (test(*from, to)) return true;
        from = &to;
    }
    return false;
}

// The area lies in the content's space, the polygons in that of the path.
bool HitTestPolygons(const GOQuadrilateral& area, const GMatrix& matrix, const GOPolygons& polygons, Inside rule) {
    GOQuadrilateral local = area;
    local.Transform(matrix.GetInverse());
    for (const GOPolygon& polygon : polygons) {
        const bool touches = AnyEdge(polygon, [&](const GPoint& from, const GPoint& to) {
            const GPoint a = matrix.Transform(from), b = matrix.Transform(to);
            if (area.ContainsRect({std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)})) {
                return true;
            }
            for (int i = 0; i < 4; ++i) {
                if (SegmentsMeet(local[i], local[(i + 1) % 4], from, to)) return true;
            }
            return false;
        });
        if (touches) return true;
    }
    return IsInside(local[0], polygons, rule);
}

}  // namespace

GRect GOPathGeometry::PaintedBounds(const GOPath& path) {
    constexpr double kFlatness = 1;
    const GMatrix& matrix = path.GetMatrix();
    const double tolerance = GetPathTolerance(matrix, kFlatness);
    GOPolygons polygons = FlattenPath(path, tolerance);
    if (path.IsStroked()) polygons = StrokePath(path, polygons, tolerance);
    GRect bounds;
    for (const GOPolygon& polygon : polygons) {
        for (const GPoint& point : polygon.points) GOAddPoint(bounds, matrix.Transform(point));
    }
    return bounds;
}

bool GOPathGeometry::HitTestPath(const GOQuadrilateral& area, const GOPath& path, double tolerance) {
    const GMatrix& matrix = path.GetMatrix();
    tolerance = GetPathTolerance(matrix, tolerance);
    const GOPolygons polygons = FlattenPath(path, tolerance);
    if (path.IsFilled()) {
        const Inside rule = path.GetFillRule() == kEvenOdd ? Inside::EvenOdd : Inside::NonZero;
        if (HitTestPolygons(area, matrix, polygons, rule)) return true;
    }
    return path.IsStroked() && HitTestPolygons(area, matrix, StrokePath(path, polygons, tolerance), Inside::AnyPolygon);
}
