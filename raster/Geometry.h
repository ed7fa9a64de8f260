#pragma once

#include <cstdint>
#include <limits>

#include "foundation/geometry/GMatrix.h"

// Curves, patches and circles as the shading engine needs them. Where there is no answer, it is kNoHit.

namespace GraphicsTools {

using Point = GPoint;

inline constexpr double kNoHit = std::numeric_limits<double>::max();

bool IsFinite(Point point);
// Within 1e-5, and for larger numbers within 1e-5 of their sum as well.
bool NearlyEqual(double a, double b);
// The length of (a, b) by three steps from the larger one.
double FastHypot(double a, double b);

struct LineSegment {
    double x0, y0, x1, y1;

    Point PointAt(double t) const { return {(1 - t) * x0 + t * x1, (1 - t) * y0 + t * y1}; }
    // Where along the segment a point lies, seen at a right angle.
    double ProjectionParameter(Point q) const;
    // Where this segment meets the endless line through the other.
    double LineParameter(const LineSegment& line) const;
};

// 1 when they cross, with the place along a; 2 when they are parallel and may touch; else 0.
int32_t SegmentsIntersect(const LineSegment& a, const LineSegment& b, double& u);
bool SegmentsCross(const LineSegment& a, const LineSegment& b);
// From q on, at a right angle to the segment.
LineSegment PerpendicularThrough(const LineSegment& segment, Point q);

struct CubicBezier {
    Point p0, p1, p2, p3;

    Point PointAt(double t) const;
    Point Midpoint() const;
    void SplitHalf(CubicBezier& first, CubicBezier& second) const;
    // The part between two parameters.
    CubicBezier SubCurve(double a, double b) const;
    bool HullOverlaps(const LineSegment& segment) const;
    double FindLineCrossing(const LineSegment& line, double start) const;
    // At most four, in increasing order.
    int32_t LineCrossings(const LineSegment& line, double (&parameters)[4]) const;
};

// Rows of control points; columns run along u, rows along v.
struct TensorPatch {
    Point points[16];

    // The inner points that make a patch with these edges a Coons patch.
    void SetCoonsInterior();
    Point PointAt(double u, double v) const;
    // Whether the patch may lie over itself.
    bool IsFolded() const;
};

// Angles run from the x axis towards y.
struct Circle {
    double x, y, r;

    Point PointAt(double angle) const;
    double DistanceTo(const Circle& other) const;
    bool Overlaps(const Circle& other) const { return r + other.r > DistanceTo(other); }
    bool CrossesTwice(const Circle& other) const;
    CubicBezier ArcToBezier(double from, double to) const;

    struct Angles {
        double first, second;
    };
    // Where the two outer common tangents touch both circles.
    Angles OuterTangentAngles(const Circle& other) const;
    // Where the circles cross, on this one.
    Angles IntersectionAngles(const Circle& other) const;
};

}  // namespace GraphicsTools
