#pragma once

#include <cmath>
#include <cstdint>

#include "foundation/geometry/GMatrix.h"

template <class T>
class GArray;

// How callers of GIsClose compare unless they know better. Code that needs another comparison for a while opens a
// GToleranceScope.
inline constinit thread_local double GDefaultTolerance = 1.6e-5;
inline constinit thread_local bool GDefaultToleranceIsRelative = false;

class GToleranceScope {
  public:
    GToleranceScope(double tolerance, bool relative)
        : tolerance_(GDefaultTolerance), relative_(GDefaultToleranceIsRelative) {
        GDefaultTolerance = tolerance;
        GDefaultToleranceIsRelative = relative;
    }
    ~GToleranceScope() {
        GDefaultTolerance = tolerance_;
        GDefaultToleranceIsRelative = relative_;
    }
    GToleranceScope(const GToleranceScope&) = delete;
    GToleranceScope& operator=(const GToleranceScope&) = delete;

  private:
    double tolerance_;
    bool relative_;
};

// Whether a and b differ by at most the tolerance, or with relative by at most that part of the larger one. What can't
// be compared (NaN) is close.
inline bool GIsClose(double a, double b, double tolerance, bool relative) {
    double difference = std::fabs(a - b);
    if (!(difference > tolerance)) return true;
    return relative && tolerance >= difference / std::fmax(std::fabs(a), std::fabs(b));
}
inline bool GIsClose(double a, double b) {
    return GIsClose(a, b, GDefaultTolerance, GDefaultToleranceIsRelative);
}
// Of three pairs that are not all within the tolerance, each must pass the relative comparison.
bool GIsClose3(double a1, double a2, double a3, double b1, double b2, double b3, double tolerance, bool relative);

// The crossing of the lines through two segments: 0 on both, 1 outside of one, 2 parallel, 3 on one line. The point is
// written for 0 and 1.
int32_t GIntersectSegments(double x1, double y1, double x2, double y2, double x3, double y3, double x4, double y4,
                           double& x, double& y);
// By non-zero winding.
bool GIsPointInPolygon(double x, double y, const GPoint* polygon, int32_t count);
bool GPolylineIntersectsRect(const GPoint* polyline, int32_t count, double left, double bottom, double right,
                             double top);
// x0, y0; x1, y0; x1, y1; x0, y1.
void GGetRectCorners(double x0, double y0, double x1, double y1, GArray<GPoint>& corners);

GPoint GBezierDerivative(double t, GPoint p0, GPoint p1, GPoint p2, GPoint p3);
GRect GBezierBounds(GPoint p0, GPoint p1, GPoint p2, GPoint p3);

// Real roots of a t^2 + b t + c and a x^3 + b x^2 + c x + d. Both answer the number of roots, -1 when everything is
// one; only that many are written.
int32_t GSolveQuadratic(double a, double b, double c, double& r1, double& r2);
int32_t GSolveCubic(double a, double b, double c, double d, double& r1, double& r2, double& r3);
