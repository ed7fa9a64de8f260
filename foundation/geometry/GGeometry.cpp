#include "foundation/geometry/GGeometry.h"

#include <algorithm>
#include <numbers>

#include "foundation/containers/GArray.h"

static bool IsRelativelyClose(double a, double b, double tolerance) {
    return tolerance >= std::fabs(a - b) / std::fmax(std::fabs(a), std::fabs(b));
}

bool GIsClose3(double a1, double a2, double a3, double b1, double b2, double b3, double tolerance, bool relative) {
    if (GIsClose(a1, b1, tolerance, false) && GIsClose(a2, b2, tolerance, false) &&
        GIsClose(a3, b3, tolerance, false)) {
        return true;
    }
    return relative && IsRelativelyClose(a1, b1, tolerance) && IsRelativelyClose(a2, b2, tolerance) &&
           IsRelativelyClose(a3, b3, tolerance);
}

int32_t GIntersectSegments(double x1, double y1, double x2, double y2, double x3, double y3, double x4, double y4,
                           double& x, double& y) {
    double dx = x2 - x1;
    double dy = y2 - y1;
    double denominator = (y4 - y3) * dx - (x4 - x3) * dy;
    double first = (y1 - y3) * (x4 - x3) - (x1 - x3) * (y4 - y3);
    double second = dx * (y1 - y3) - dy * (x1 - x3);
    if (denominator == 0) return first == 0 && second == 0 ? 3 : 2;
    first /= denominator;
    second /= denominator;
    x = x1 + dx * first;
    y = y1 + dy * first;
    return first >= 0 && first <= 1 && second >= 0 && second <= 1 ? 0 : 1;
}

bool GIsPointInPolygon(double x, double y, const GPoint* polygon, int32_t count) {
    int32_t winding = 0;
    for (int32_t i = 0; i < count; ++i) {
        GPoint p = polygon[i > 0 ? i - 1 : count - 1];
        GPoint q = polygon[i];
        bool fromAbove = y <= p.y;
        if (fromAbove == (y <= q.y)) continue;
        bool counts = x <= p.x && x <= q.x;
        if (!counts && (x <= p.x || x <= q.x)) counts = x <= q.x - (q.y - y) * (p.x - q.x) / (p.y - q.y);
        if (counts) winding += fromAbove ? -1 : 1;
    }
    return winding != 0;
}

// Cohen and Sutherland's clipping, which stops at the first piece that stays.
bool GPolylineIntersectsRect(const GPoint* polyline, int32_t count, double left, double bottom, double right,
                             double top) {
    enum { kLeft = 1, kRight = 2, kBottom = 4, kTop = 8 };
    auto getSides = [&](GPoint p) {
        return (p.x < left ? kLeft : p.x > right ? kRight : 0) | (p.y < bottom ? kBottom : p.y > top ? kTop : 0);
    };
    for (int32_t i = 1; i < count; ++i) {
        GPoint p = polyline[i - 1];
        GPoint q = polyline[i];
        // Each step takes one side away; rounding may give one back, but never for more than the four sides.
        for (int32_t step = 0; step < 8 && (getSides(p) & getSides(q)) == 0; ++step) {
            int32_t sides = getSides(p);
            if (sides == 0 || getSides(q) == 0) return true;
            if (sides & (kLeft | kRight)) {
                double edge = sides & kLeft ? left : right;
                p = {edge, p.y + (q.y - p.y) * (edge - p.x) / (q.x - p.x)};
            } else {
                double edge = sides & kTop ? top : bottom;
                p = {p.x + (q.x - p.x) * (edge - p.y) / (q.y - p.y), edge};
            }
        }
    }
    return false;
}

void GGetRectCorners(double x0, double y0, double x1, double y1, GArray<GPoint>& corners) {
    corners = {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
}

static double GetDerivative(double t, double p0, double p1, double p2, double p3) {
    return 3 * (-(1 - t) * (1 - t) * p0 + (3 * t * t - 4 * t + 1) * p1 + (2 * t - 3 * t * t) * p2 + t * t * p3);
}

GPoint GBezierDerivative(double t, GPoint p0, GPoint p1, GPoint p2, GPoint p3) {
    return {GetDerivative(t, p0.x, p1.x, p2.x, p3.x), GetDerivative(t, p0.y, p1.y, p2.y, p3.y)};
}

// Widens an interval that holds both ends of a curve by its extremes between them.
static void AddExtremes(double p0, double p1, double p2, double p3, double& low, double& high) {
    double roots[2];
    int32_t count = GSolveQuadratic(3 * (p1 - p2) + p3 - p0, 2 * (p0 - 2 * p1 + p2), p1 - p0, roots[0], roots[1]);
    for (int32_t i = 0; i < count; ++i) {
        double t = roots[i];
        if (!(t >= 0 && t <= 1)) continue;
        double u = 1 - t;
        double value = u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
        low = std::min(low, value);
        high = std::max(high, value);
    }
}

GRect GBezierBounds(GPoint p0, GPoint p1, GPoint p2, GPoint p3) {
    GRect bounds = {std::min(p0.x, p3.x), std::min(p0.y, p3.y), std::max(p0.x, p3.x), std::max(p0.y, p3.y)};
    AddExtremes(p0.x, p1.x, p2.x, p3.x, bounds.x0, bounds.x1);
    AddExtremes(p0.y, p1.y, p2.y, p3.y, bounds.y0, bounds.y1);
    return bounds;
}

int32_t GSolveQuadratic(double a, double b, double c, double& r1, double& r2) {
    if (a == 0) {
        if (b == 0) return c == 0 ? -1 : 0;
        r1 = -c / b;
        return 1;
    }
    if (c == 0) {
        r1 = 0;
        r2 = -b / a;
        return 2;
    }
    double discriminant = b * b - 4 * a * c;
    if (discriminant < 0) return 0;
    double root = std::sqrt(discriminant);
    r1 = (root - b) / (2 * a);
    r2 = (-b - root) / (2 * a);
    // Where a is next to nothing, one of the differences is nothing but rounding.
    if (b > 0) r1 = -2 * c / (b + root);
    if (b < 0) r2 = 2 * c / (root - b);
    return 2;
}

// y^3 + p y + q, by Cardano; the roots are then moved by shift.
static int32_t SolveDepressedCubic(double p, double q, double shift, double& r1, double& r2, double& r3) {
    double h = q * q / 4 + p * p * p / 27;
    if (h < 0) {
        double angle = std::acos(std::clamp(-q / 2 * std::sqrt(-27 / (p * p * p)), -1.0, 1.0)) / 3;
        double size = 2 * std::sqrt(-p / 3);
        constexpr double kThird = 2 * std::numbers::pi / 3;
        r1 = size * std::cos(angle) - shift;
        r2 = size * std::cos(angle + kThird) - shift;
        r3 = size * std::cos(angle + 2 * kThird) - shift;
        return 3;
    }
    if (h == 0) {
        double u = std::cbrt(-q / 2);
        r1 = 2 * u - shift;
        r2 = r3 = -u - shift;
        return 3;
    }
    double s = std::sqrt(q * q + 4 * p * p * p / 27);
    r1 = std::cbrt((-q - s) / 2) + std::cbrt((s - q) / 2) - shift;
    return 1;
}

int32_t GSolveCubic(double a, double b, double c, double d, double& r1, double& r2, double& r3) {
    if (a == 0) return GSolveQuadratic(b, c, d, r1, r2);
    if (d == 0) {
        r1 = 0;
        if (c == 0) {
            r2 = 0;
            r3 = -b / a;
            return 3;
        }
        return 1 + GSolveQuadratic(a, b, c, r2, r3);
    }
    double q = d / a - b * c / (3 * a * a) + 2 * b * b * b / (27 * a * a * a);
    double p = c / a - b * b / (3 * a * a);
    return SolveDepressedCubic(p, q, b / (3 * a), r1, r2, r3);
}
