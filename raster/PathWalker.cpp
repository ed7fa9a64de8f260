#include <algorithm>
#include <cstdlib>

#include "raster/ScanConversion.h"

namespace GraphicsTools {

namespace {

constexpr int32_t kMaxSplits = 32;  // halves the longest curve down to one step of the fixed point numbers

FixedPoint ToFixed(Point p) {
    return {Nearest(p.x * kFixedOne), Nearest(p.y * kFixedOne)};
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

}  // namespace

void WalkPathFixed(const Path& path, bool closes, double tolerance, int32_t topRow, int32_t bottomRow,
                   const FixedLineSink& line) {
    const int64_t top = kFixedOne * topRow, bottom = kFixedOne * bottomRow;
    CurveWalker curves(std::max<int64_t>(1, Nearest(tolerance * kFixedOne)), line);
    const auto& elements = path.GetElements();
    FixedPoint current{}, start{};
    bool open = false;
    const auto begin = [&] {
        if (!open) start = current;
        open = true;
    };
    for (size_t i = 0; i < elements.size(); ++i) {
        const FixedPoint point = ToFixed(elements[i].GetPoint());
        switch (elements[i].kind) {
            case PathElement::MoveTo:
                if (open && closes) line(current, start);
                open = false;
                break;
            case PathElement::LineTo:
                begin();
                line(current, point);
                break;
            case PathElement::Bezier: {
                if (i + 2 >= elements.size()) return;
                begin();
                const FixedPoint p2 = ToFixed(elements[i + 1].GetPoint()), p3 = ToFixed(elements[i + 2].GetPoint());
                const auto [low, high] = std::minmax({current.y, point.y, p2.y, p3.y});
                if (high >= top && low <= bottom) {
                    curves.Walk(current, {point.x - current.x, point.y - current.y}, {p2.x - point.x, p2.y - point.y},
                                {p3.x - p2.x, p3.y - p2.y});
                }
                current = p3;
                i += 2;
                continue;
            }
            case PathElement::ClosePath:
                line(current, point);
                open = false;
                break;
        }
        current = point;
    }
    if (open && closes) line(current, start);
}

}  // namespace GraphicsTools
