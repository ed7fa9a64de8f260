#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "raster/paths/ScanConversion.h"

namespace GraphicsTools {

namespace {

constexpr int32_t kMaxSplits = 32;  // halves the longest curve down to one step of the fixed point numbers

// Below this, rounding keeps the pieces of a curve from ever being flat.
constexpr double kFinestTolerance = 0.01;

double UsableTolerance(double tolerance) {
    return tolerance > kFinestTolerance ? std::min(tolerance, Path::kRange) : kFinestTolerance;
}

// Whether both inner control points stand close to the chord: measured across its main direction, and beyond its ends.
bool RunsAlongChord(const CubicBezier& curve, double tolerance) {
    const bool isLevel = std::abs(curve.p3.x - curve.p0.x) > std::abs(curve.p3.y - curve.p0.y);
    const auto u = isLevel ? &Point::x : &Point::y, v = isLevel ? &Point::y : &Point::x;
    const double length = curve.p3.*u - curve.p0.*u, slope = length == 0 ? 0 : (curve.p3.*v - curve.p0.*v) / length;
    const auto isClose = [&](Point p) {
        const double along = p.*u - curve.p0.*u, across = p.*v - curve.p0.*v - along * slope;
        return std::abs(across) < tolerance && std::abs(along - length / 2) < std::abs(length) / 2 + tolerance;
    };
    return isClose(curve.p1) && isClose(curve.p2);
}

void Subdivide(const CubicBezier& curve, double tolerance, double top, double bottom, PathCallbacks& callbacks,
               int32_t depth) {
    const auto [low, high] = std::minmax({curve.p0.y, curve.p1.y, curve.p2.y, curve.p3.y});
    if (high < top || low > bottom || depth == kMaxSplits || RunsAlongChord(curve, tolerance)) {
        return callbacks.Line(curve.p0, curve.p3);
    }
    CubicBezier halves[2];
    curve.SplitHalf(halves[0], halves[1]);
    for (const CubicBezier& half : halves) Subdivide(half, tolerance, top, bottom, callbacks, depth + 1);
}

// Splits a curve until each part runs along its chord. The curve is held as its start and the steps from one control
// point to the next.
class CurveWalker {
  public:
    CurveWalker(int64_t tolerance, const FixedLineSink& line) : tolerance_(tolerance), line_(line) {}

    void Walk(FixedPoint start, FixedPoint d1, FixedPoint d2, FixedPoint d3, int32_t depth = 0) {
        const FixedPoint chord{d1.x + d2.x + d3.x, d1.y + d2.y + d3.y};
        const bool steep = std::abs(chord.y) >= std::abs(chord.x);
        const bool isFlat = steep ? IsFlat(chord.y, chord.x, d1.y, d1.x, d2.y, d2.x, d3.y, d3.x, depth)
                                  : IsFlat(chord.x, chord.y, d1.x, d1.y, d2.x, d2.y, d3.x, d3.y, depth);
        if (isFlat || depth == kMaxSplits) return line_(start, {start.x + chord.x, start.y + chord.y});

        const FixedPoint left1{d1.x >> 1, d1.y >> 1}, left2{(d1.x + d2.x) >> 2, (d1.y + d2.y) >> 2};
        const FixedPoint left3{(d2.x + ((d1.x + d3.x) >> 1)) >> 2, (d2.y + ((d1.y + d3.y) >> 1)) >> 2};
        const FixedPoint half{left1.x + left2.x + left3.x, left1.y + left2.y + left3.y};
        Walk(start, left1, left2, left3, depth + 1);
        // The last step takes what rounding left over, so that the curve ends where it should.
        const FixedPoint right2{(d2.x + d3.x) >> 2, (d2.y + d3.y) >> 2};
        const FixedPoint right3{chord.x - half.x - left3.x - right2.x, chord.y - half.y - left3.y - right2.y};
        Walk({start.x + half.x, start.y + half.y}, left3, right2, right3, depth + 1);
    }

  private:
    // u runs along the chord's main direction, v across. The inner control points must stand close to the chord, and
    // the outer steps must not run back along it.
    bool IsFlat(int64_t cu, int64_t cv, int64_t u1, int64_t v1, int64_t u2, int64_t v2, int64_t u3, int64_t v3,
                int32_t depth) const {
        int64_t r = v1, t = v3;
        if (cv != 0) {
            const double slope = static_cast<double>(cv) / static_cast<double>(cu);
            r = v1 - static_cast<int64_t>(static_cast<double>(u1) * slope);
            t = r + v2 - static_cast<int64_t>(static_cast<double>(u2) * slope);
        } else if (std::abs(cu) <= 1 && depth > 0) {
            return true;
        }
        const int64_t back = cu > 0 ? -1 : 1;
        return std::max(std::abs(r), back * u1) < tolerance_ && std::max(std::abs(t), back * u3) < tolerance_;
    }

    const int64_t tolerance_;
    const FixedLineSink& line_;
};

class FixedWalker : public PathCallbacks {
  public:
    FixedWalker(bool closes, double tolerance, int32_t topRow, int32_t bottomRow, const FixedLineSink& line)
        : closes_(closes),
          top_(kFixedOne * topRow),
          bottom_(kFixedOne * bottomRow),
          line_(line),
          curves_(Nearest(UsableTolerance(tolerance) * kFixedOne), line) {}

    void Begin(Point start) override {
        EndSubpath();
        start_ = current_ = ToFixed(start);
        isOpen_ = true;
    }
    void Line(Point, Point to) override {
        const FixedPoint from = std::exchange(current_, ToFixed(to));
        line_(from, current_);
    }
    void Curve(const CubicBezier& curve) override {
        const FixedPoint p0 = current_, p1 = ToFixed(curve.p1), p2 = ToFixed(curve.p2), p3 = ToFixed(curve.p3);
        current_ = p3;
        const auto [low, high] = std::minmax({p0.y, p1.y, p2.y, p3.y});
        if (high < top_ || low > bottom_) return;
        curves_.Walk(p0, {p1.x - p0.x, p1.y - p0.y}, {p2.x - p1.x, p2.y - p1.y}, {p3.x - p2.x, p3.y - p2.y});
    }
    void Close(Point from, Point to) override {
        Line(from, to);
        isOpen_ = false;
    }
    void EndSubpath() {
        if (isOpen_ && closes_) line_(current_, start_);
    }

  private:
    const bool closes_;
    const int64_t top_, bottom_;
    const FixedLineSink& line_;
    CurveWalker curves_;
    FixedPoint start_{}, current_{};
    bool isOpen_ = false;
};

}  // namespace

void WalkPath(const Path& path, PathCallbacks& callbacks) {
    const auto& elements = path.GetElements();
    Point current;
    bool isOpen = false;
    for (size_t i = 0; i < elements.size(); ++i) {
        const PathElement::Kind kind = elements[i].kind;
        if (kind != PathElement::MoveTo && !isOpen) callbacks.Begin(current);
        isOpen = kind == PathElement::LineTo || kind == PathElement::Bezier;
        if (kind == PathElement::LineTo) {
            callbacks.Line(current, elements[i].GetPoint());
        } else if (kind == PathElement::ClosePath) {
            callbacks.Close(current, elements[i].GetPoint());
        } else if (kind == PathElement::Bezier) {
            callbacks.Curve({current, elements[i].GetPoint(), elements[i + 1].GetPoint(), elements[i + 2].GetPoint()});
            i += 2;
        }
        current = elements[i].GetPoint();
    }
}

void FlattenCurve(const CubicBezier& curve, double tolerance, double top, double bottom, PathCallbacks& callbacks) {
    Subdivide(curve, UsableTolerance(tolerance), top, bottom, callbacks, 0);
}

void WalkPathFixed(const Path& path, bool closes, double tolerance, int32_t topRow, int32_t bottomRow,
                   const FixedLineSink& line) {
    FixedWalker walker(closes, tolerance, topRow, bottomRow, line);
    WalkPath(path, walker);
    walker.EndSubpath();
}

}  // namespace GraphicsTools
