#include "raster/Geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace GraphicsTools {

namespace {

constexpr double kTolerance = 1e-5;

Point Mix(Point a, Point b, double t) {
    return {(1 - t) * a.x + t * b.x, (1 - t) * a.y + t * b.y};
}

double Cross(Point a, Point b) {
    return a.x * b.y - a.y * b.x;
}

// asin, for arguments that rounding may have put beyond 1.
double ArcSine(double value) {
    return std::asin(std::clamp(value, -1.0, 1.0));
}

double DirectionTo(const Circle& from, const Circle& to, double distance) {
    const double angle = ArcSine((to.y - from.y) / distance);
    return to.x < from.x ? std::numbers::pi - angle : angle;
}

}  // namespace

bool IsFinite(Point point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

bool NearlyEqual(double a, double b) {
    const double difference = std::abs(a - b);
    if (!(difference <= kTolerance)) return false;
    if (std::abs(a) < kTolerance && std::abs(b) < kTolerance) return true;
    return difference / (std::abs(a) + std::abs(b)) < kTolerance;
}

double FastHypot(double a, double b) {
    a = std::abs(a), b = std::abs(b);
    if (a == 0 || b == 0) return a + b;
    const double square = a * a + b * b;
    double root = std::max(a, b);
    for (int i = 0; i < 3; ++i) root = (root + square / root) / 2;
    return root;
}

double LineSegment::ProjectionParameter(Point q) const {
    const double dx = x1 - x0, dy = y1 - y0;
    if (dx == 0) return (q.y - y0) / dy;
    if (dy == 0) return (q.x - x0) / dx;
    return ((q.x - x0) * dx + (q.y - y0) * dy) / (dx * dx + dy * dy);
}

double LineSegment::LineParameter(const LineSegment& line) const {
    const double dx = line.x0 - line.x1, dy = line.y0 - line.y1;
    const double denominator = (y1 - y0) * dx - (x1 - x0) * dy;
    if (denominator == 0) return kNoHit;
    return (dy * (x0 - line.x0) - dx * (y0 - line.y0)) / denominator;
}

int32_t SegmentsIntersect(const LineSegment& a, const LineSegment& b, double& u) {
    const auto apart = [](double a0, double a1, double b0, double b1) {
        return std::max(a0, a1) < std::min(b0, b1) || std::max(b0, b1) < std::min(a0, a1);
    };
    if (apart(a.x0, a.x1, b.x0, b.x1) || apart(a.y0, a.y1, b.y0, b.y1)) return 0;
    const Point along{a.x1 - a.x0, a.y1 - a.y0}, other{b.x1 - b.x0, b.y1 - b.y0}, between{b.x0 - a.x0, b.y0 - a.y0};
    const double denominator = Cross(along, other);
    if (denominator == 0) return 2;
    const double onA = Cross(between, other) / denominator, onB = Cross(between, along) / denominator;
    if (!(onA >= 0 && onA <= 1 && onB >= 0 && onB <= 1)) return 0;
    u = onA;
    return 1;
}

bool SegmentsCross(const LineSegment& a, const LineSegment& b) {
    double u;
    return SegmentsIntersect(a, b, u) == 1;
}

LineSegment PerpendicularThrough(const LineSegment& segment, Point q) {
    return {q.x, q.y, q.x + segment.y0 - segment.y1, q.y + segment.x1 - segment.x0};
}

Point CubicBezier::PointAt(double t) const {
    const double s = 1 - t;
    const double w0 = s * s * s, w1 = 3 * t * s * s, w2 = 3 * t * t * s, w3 = t * t * t;
    return {w0 * p0.x + w1 * p1.x + w2 * p2.x + w3 * p3.x, w0 * p0.y + w1 * p1.y + w2 * p2.y + w3 * p3.y};
}

Point CubicBezier::Midpoint() const {
    return {(p0.x + p3.x) * 0.125 + (p1.x + p2.x) * 0.375, (p0.y + p3.y) * 0.125 + (p1.y + p2.y) * 0.375};
}

void CubicBezier::SplitHalf(CubicBezier& first, CubicBezier& second) const {
    const Point a = Mix(p0, p1, 0.5), b = Mix(p1, p2, 0.5), c = Mix(p2, p3, 0.5);
    const Point ab = Mix(a, b, 0.5), bc = Mix(b, c, 0.5), middle = Mix(ab, bc, 0.5);
    const Point start = p0, end = p3;
    first = {start, a, ab, middle};
    second = {middle, bc, c, end};
}

CubicBezier CubicBezier::SubCurve(double a, double b) const {
    const auto blossom = [this](double r, double s, double t) {
        const Point u = Mix(p0, p1, r), v = Mix(p1, p2, r), w = Mix(p2, p3, r);
        return Mix(Mix(u, v, s), Mix(v, w, s), t);
    };
    return {blossom(a, a, a), blossom(a, a, b), blossom(a, b, b), blossom(b, b, b)};
}

bool CubicBezier::HullOverlaps(const LineSegment& segment) const {
    const auto [left, right] = std::minmax({p0.x, p1.x, p2.x, p3.x});
    const auto [top, bottom] = std::minmax({p0.y, p1.y, p2.y, p3.y});
    return left < std::max(segment.x0, segment.x1) && std::min(segment.x0, segment.x1) < right &&
           top < std::max(segment.y0, segment.y1) && std::min(segment.y0, segment.y1) < bottom;
}

// Newton's method: the tangent's crossing with the line gives the next parameter. It may overshoot an end once, so that
// a crossing right there is found.
double CubicBezier::FindLineCrossing(const LineSegment& line, double start) const {
    double t = start;
    bool hasOvershot = false;
    for (int i = 0; i < 11; ++i) {
        const Point at = PointAt(t);
        const double s = 1 - t;
        const auto slope = [&](double a, double b, double c, double d) {
            return s * s * (b - a) + 2 * s * t * (c - b) + t * t * (d - c);
        };
        const LineSegment tangent{at.x, at.y, at.x + slope(p0.x, p1.x, p2.x, p3.x),
                                  at.y + slope(p0.y, p1.y, p2.y, p3.y)};
        const double step = tangent.LineParameter(line);
        if (NearlyEqual(step, 0)) return t;
        t += std::clamp(step, -1.0, 1.0) / 3;
        if (t >= 0 && t <= 1) continue;
        if (hasOvershot) return kNoHit;
        hasOvershot = true;
        t = std::clamp(t, 0.0, 1.0);
    }
    return kNoHit;
}

int32_t CubicBezier::LineCrossings(const LineSegment& line, double (&parameters)[4]) const {
    if (!HullOverlaps(line)) return 0;
    CubicBezier halves[2];
    SplitHalf(halves[0], halves[1]);
    int32_t count = 0;
    for (int half = 0; half < 2; ++half) {
        if (!halves[half].HullOverlaps(line)) continue;
        const auto [first, second] =
            std::minmax({halves[half].FindLineCrossing(line, 1.0 / 3), halves[half].FindLineCrossing(line, 2.0 / 3)});
        for (const double found : {first, second}) {
            const double t = found / 2 + half * 0.5;
            if (found != kNoHit && (count == 0 || !NearlyEqual(parameters[count - 1], t))) parameters[count++] = t;
        }
    }
    return count;
}

void TensorPatch::SetCoonsInterior() {
    // Seen from each corner alike: the corner, its neighbours, the ends of its two edges, the points across.
    const auto inner = [this](int corner, int row, int column) {
        const auto at = [&](int i, int j) { return points[corner + i * row + j * column]; };
        const auto mix = [](double p00, double p01, double p10, double p03, double p30, double p31, double p13,
                            double p33) {
            return -4.0 / 9 * p00 + 2.0 / 3 * (p01 + p10) - 2.0 / 9 * (p03 + p30) + 1.0 / 3 * (p31 + p13) -
                   1.0 / 9 * p33;
        };
        const Point p[] = {at(0, 0), at(0, 1), at(1, 0), at(0, 3), at(3, 0), at(3, 1), at(1, 3), at(3, 3)};
        return Point{mix(p[0].x, p[1].x, p[2].x, p[3].x, p[4].x, p[5].x, p[6].x, p[7].x),
                     mix(p[0].y, p[1].y, p[2].y, p[3].y, p[4].y, p[5].y, p[6].y, p[7].y)};
    };
    points[5] = inner(0, 4, 1);
    points[6] = inner(3, 4, -1);
    points[9] = inner(12, -4, 1);
    points[10] = inner(15, -4, -1);
}

Point TensorPatch::PointAt(double u, double v) const {
    const auto row = [this](int i) {
        return CubicBezier{points[4 * i], points[4 * i + 1], points[4 * i + 2], points[4 * i + 3]};
    };
    return CubicBezier{row(0).PointAt(u), row(1).PointAt(u), row(2).PointAt(u), row(3).PointAt(u)}.PointAt(v);
}

bool TensorPatch::IsFolded() const {
    const auto chord = [this](int from, int to) {
        return LineSegment{points[from].x, points[from].y, points[to].x, points[to].y};
    };
    for (int i = 0; i < 3; ++i) {
        if (SegmentsCross(chord(4 * i, 4 * i + 3), chord(4 * i + 4, 4 * i + 7))) return true;
    }
    for (int i = 0; i < 3; ++i) {
        if (SegmentsCross(chord(i, 12 + i), chord(i + 1, 13 + i))) return true;
    }
    const auto runsBack = [&](int first, int step) {
        const LineSegment line = chord(first, first + 3 * step);
        const double s1 = line.ProjectionParameter(points[first + step]);
        const double s2 = line.ProjectionParameter(points[first + 2 * step]);
        return !(0 < s1 && s1 < s2 && s2 < 1);
    };
    return runsBack(4, 1) || runsBack(8, 1) || runsBack(1, 4) || runsBack(2, 4);
}

Point Circle::PointAt(double angle) const {
    return {x + r * std::cos(angle), y + r * std::sin(angle)};
}

double Circle::DistanceTo(const Circle& other) const {
    return std::hypot(other.x - x, other.y - y);
}

bool Circle::CrossesTwice(const Circle& other) const {
    const double distance = DistanceTo(other);
    return r + other.r > distance && distance > std::abs(r - other.r);
}

CubicBezier Circle::ArcToBezier(double from, double to) const {
    const Point start = PointAt(from), end = PointAt(to);
    const double handle = start == end ? 0 : 4 * r / 3 * std::tan((to - from) / 4);
    return {start,
            {start.x - handle * std::sin(from), start.y + handle * std::cos(from)},
            {end.x + handle * std::sin(to), end.y - handle * std::cos(to)},
            end};
}

Circle::Angles Circle::OuterTangentAngles(const Circle& other) const {
    const double distance = DistanceTo(other);
    if (distance == 0) return {0, 0};
    const double towards = DirectionTo(*this, other, distance);
    const double aside = ArcSine((other.r - r) / distance) + std::numbers::pi / 2;
    return {towards + aside, towards - aside};
}

Circle::Angles Circle::IntersectionAngles(const Circle& other) const {
    const double distance = DistanceTo(other);
    if (distance > r + other.r) return {0, 0};
    const double towards = distance == 0 ? 0 : DirectionTo(*this, other, distance);
    const double across = (distance * distance + r * r - other.r * other.r) / (2 * distance) / r;
    const double aside = std::numbers::pi / 2 - ArcSine(across);
    return {towards - aside, towards + aside};
}

}  // namespace GraphicsTools
