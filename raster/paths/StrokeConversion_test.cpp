#include "raster/paths/StrokeConversion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <random>
#include <sstream>

#include "raster/functions/Function.h"

namespace GraphicsTools {
namespace {

constexpr RessBounds kClip{0, 0, 48, 48};

Path Polyline(const std::vector<Point>& points, bool isClosed = false) {
    Path path;
    for (const Point point : points) path.GetElements().empty() ? path.MoveTo(point) : path.LineTo(point);
    if (isClosed) path.ClosePath();
    return path;
}

RessPtr Stroke(const Path& path, const StrokeStyle& style, const RessBounds& clip = kClip, double tolerance = 0.1) {
    const RessPtr region = path.ToRegion(clip, {ScanRule::Stroke, tolerance, std::make_shared<StrokeStyle>(style)});
    return region ? region->Intersect(*MakeRectRegion(clip)) : nullptr;
}

RessBounds BoundsOf(const RessPtr& region) {
    return region ? region->GetBounds() : RessBounds{};
}

// Holds a region against a definition of its points. A pixel must be in when its centre and the points around it are,
// and out when nothing near it is.
template <class Definition>
testing::AssertionResult Agrees(const RessPtr& region, Definition isInside) {
    for (int32_t y = kClip.y0; y < kClip.y1; ++y) {
        for (int32_t x = kClip.x0; x < kClip.x1; ++x) {
            const bool isIn = region && region->Contains(x, y);
            bool isExcused = isInside(Point{x + 0.5, y + 0.5}) == isIn;
            const double step = isIn ? 0.05 : 0.02;
            for (int i = 0; i < 61 * 61 && !isExcused; ++i) {
                isExcused = isInside(Point{x + 0.5 + (i % 61 - 30) * step, y + 0.5 + (i / 61 - 30) * step}) == isIn;
            }
            if (!isExcused) return testing::AssertionFailure() << x << ", " << y << (isIn ? " is in" : " is out");
        }
    }
    return testing::AssertionSuccess();
}

using Vector = std::complex<double>;

bool IsInCap(Vector p, Vector end, Vector before, const StrokeStyle& style) {
    const Vector q = (p - end) / (end - before) * std::abs(end - before) / style.halfWidth;
    if (q.real() < 0 || style.cap == LineCap::Butt) return false;
    return style.cap == LineCap::Round ? std::abs(q) <= 1 : q.real() <= 1 && std::abs(q.imag()) <= 1;
}

bool IsInJoin(Vector p, Vector before, Vector corner, Vector after, const StrokeStyle& style) {
    const Vector in = (corner - before) / std::abs(corner - before), out = (after - corner) / std::abs(after - corner);
    const Vector q = (p - corner) / style.halfWidth;
    if ((q / in).real() < 0 || (q / out).real() > 0) return false;
    if (style.join == LineJoin::Round) return std::abs(q) <= 1;
    const double toBevel = std::abs(in + out) / 2;
    if (style.join == LineJoin::Miter && toBevel * style.miterLimit >= 1) {
        return std::abs((q / in).imag()) <= 1 && std::abs((q / out).imag()) <= 1;
    }
    return (q / (in - out)).real() * std::abs(in - out) <= toBevel;
}

// In user space.
bool IsInStroke(Vector p, const std::vector<Vector>& line, bool isClosed, const StrokeStyle& style) {
    const size_t n = line.size();
    for (size_t i = 0; i + !isClosed < n; ++i) {
        const Vector from = line[i], to = line[(i + 1) % n], q = (p - from) / (to - from);
        if (q.real() >= 0 && q.real() <= 1 && std::abs(q.imag() * (to - from)) <= style.halfWidth) return true;
        if ((isClosed || i + 2 < n) && IsInJoin(p, from, to, line[(i + 2) % n], style)) return true;
    }
    return !isClosed && (IsInCap(p, line[0], line[1], style) || IsInCap(p, line[n - 1], line[n - 2], style));
}

TEST(Stroke, CoversWhatThePenSweeps) {
    std::mt19937 random(3);
    const auto between = [&](double low, double high) { return low + (high - low) * random() / random.max(); };
    const GMatrix kPens[] = {{}, {0, 2, 2, 0, 7, 9}, {1.5, 0.3, 0.9, -0.8, 0, 0}};
    for (int i = 0; i < 108; ++i) {
        const StrokeStyle style{.matrix = kPens[i % 3],
                                .halfWidth = between(1, 6),
                                .cap = static_cast<LineCap>(i / 3 % 3),
                                .join = static_cast<LineJoin>(i / 9 % 3),
                                .miterLimit = between(1, 5)};
        const auto toUser = [inverse = style.matrix.GetInverse()](Point p) {
            return Vector(inverse.Transform(p).x, inverse.Transform(p).y);
        };
        const bool isClosed = i / 27 % 2;
        std::vector<Point> points(2 + isClosed + random() % 3);
        std::vector<Vector> line;
        for (Point& point : points) line.push_back(toUser(point = {between(-8, 56), between(-8, 56)}));
        EXPECT_TRUE(Agrees(Stroke(Polyline(points, isClosed), style), [&](Point p) {
            return IsInStroke(toUser(p), line, isClosed, style);
        })) << i;
    }
}

TEST(Stroke, MitersReachAsFarAsTheirLimitAllows) {
    // From far above the clip; the tip is 5.1 half widths long.
    const Path spike = Polyline({{4, -130}, {24, -30}, {44, -130}});
    EXPECT_NEAR(BoundsOf(Stroke(spike, {.halfWidth = 10, .miterLimit = 5.2})).y1, 21, 1);
    EXPECT_FALSE(Stroke(spike, {.halfWidth = 10, .miterLimit = 5}));
    // A gentle turn under a low limit keeps its tip, 1.12 half widths long.
    const Path roof = Polyline({{-76, -50}, {24, 0}, {124, -50}});
    EXPECT_NEAR(BoundsOf(Stroke(roof, {.halfWidth = 30, .miterLimit = 1.5})).y1, 34, 1);
}

// The pen is much wider than the chords are long, and reaches in from outside the clip.
TEST(Stroke, CurvesEndAtRightAnglesToTheirTangents) {
    for (const double radius : {30.0, 56.0}) {
        for (const bool isReversed : {false, true}) {
            const double from = isReversed ? M_PI / 2 : 0;
            const CubicBezier arc = Circle{10, 10, radius}.ArcToBezier(from, M_PI / 2 - from);
            Path path;
            path.MoveTo(arc.p0);
            path.CurveTo(arc.p1, arc.p2, arc.p3);
            const double halfWidth = 0.6 * radius;
            EXPECT_TRUE(Agrees(Stroke(path, {.halfWidth = halfWidth}, kClip, 0.4), [&](Point p) {
                return p.x >= 10 && p.y >= 10 && std::abs(std::hypot(p.x - 10, p.y - 10) - radius) <= halfWidth;
            })) << radius;
        }
    }
}

TEST(Stroke, FollowsCurvesThatReturn) {
    for (const std::vector<double>& dashes : {std::vector<double>{}, {1000, 1}}) {
        Path loop, swing;
        loop.MoveTo({24, 4});
        loop.CurveTo({-16, 44}, {64, 44}, {24, 4});
        EXPECT_NEAR(BoundsOf(Stroke(loop, {.halfWidth = 1, .dashes = dashes})).y1, 35, 1);
        // Beyond both ends of its own chord.
        swing.MoveTo({24, 24});
        swing.CurveTo({84, 24}, {-36, 24}, {25, 24});
        const RessBounds bounds = BoundsOf(Stroke(swing, {.halfWidth = 1, .dashes = dashes}));
        EXPECT_GE(bounds.x1 - bounds.x0, 34);
    }
}

TEST(Stroke, ThinLinesAreAdjustedOnRequest) {
    const struct {
        double halfWidth;
        bool isAdjusted;
        LineCap cap;
        RessBounds pixels;
    } kCases[] = {
        {1, false, LineCap::Butt, {10, 19, 21, 21}},   {1, false, LineCap::Square, {9, 19, 22, 21}},
        {0.4, false, LineCap::Butt, {10, 19, 21, 21}}, {0.4, true, LineCap::Square, {10, 20, 21, 21}},
        {1, true, LineCap::Butt, {10, 19, 21, 22}},    {9, true, LineCap::Butt, {10, 11, 21, 29}},
        {0, false, LineCap::Round, {10, 20, 21, 21}},
    };
    for (const auto& c : kCases) {
        const StrokeStyle style{.halfWidth = c.halfWidth, .cap = c.cap, .adjustsThinLines = c.isAdjusted};
        EXPECT_EQ(BoundsOf(Stroke(Polyline({{10.2, 20}, {20.7, 20}}), style)), c.pixels) << &c - kCases;
    }
}

// A star of more rays than make one batch.
TEST(Stroke, HairlinesStayOnTheirPath) {
    Path star;
    RessPtr all;
    for (int i = 0; i < 250; ++i) {
        const Point from = Circle{24.3, 24.6, 8}.PointAt(i * M_PI / 125),
                    to = Circle{24, 24, 23}.PointAt(i * M_PI / 125);
        const LineSegment ray{from.x, from.y, to.x, to.y};
        const RessPtr region = Stroke(Polyline({from, to}), {.halfWidth = 0});
        ASSERT_TRUE(Agrees(region, [&](Point p) {
            const Point nearest = ray.PointAt(std::clamp(ray.ProjectionParameter(p), 0.0, 1.0));
            return std::hypot(nearest.x - p.x, nearest.y - p.y) < 0.05;
        })) << i;
        const double pixels = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
        ASSERT_NEAR(static_cast<double>(region->GetArea()), pixels + 0.5, 2) << i;
        all = Unite(all, region);
        star.MoveTo(from);
        star.LineTo(to);
    }
    EXPECT_TRUE(Stroke(star, {.halfWidth = 0})->IsEqual(*all));
}

// Subpaths as "x,y x,y | x,y ...".
std::string Print(const Path& path) {
    std::ostringstream text;
    for (const PathElement& element : path.GetElements()) {
        if (text.tellp() > 0) text << (element.kind == PathElement::MoveTo ? " | " : " ");
        text << element.x << "," << element.y;
    }
    return text.str();
}

TEST(DashPath, CutsByThePattern) {
    const Path line = Polyline({{0, 0}, {8, 0}}), square = Polyline({{0, 0}, {4, 0}, {4, 4}, {0, 4}}, true);
    const struct {
        const Path& path;
        StrokeStyle style;
        const char* dashes;
    } kCases[] = {
        {line, {.dashPhase = 4, .dashes = {3, 1}}, "0,0 3,0 | 4,0 7,0"},
        {line, {.dashPhase = -1, .dashes = {3, 2}}, "1,0 4,0 | 6,0 8,0"},
        {line, {.dashPhase = 4, .dashes = {3}}, "2,0 5,0"},
        {line, {.dashPhase = 1e18, .dashes = {4, 3}}, "0,0 3,0 | 6,0 8,0"},
        {line, {.dashes = {0, 5}}, "0,0 0,0 | 5,0 5,0"},
        {line, {.matrix = {0.002, 0, 0, 0.001, 3, 3}, .dashes = {1500}}, "0,0 3,0 | 6,0 8,0"},
        // Around corners, and into the first dash when that begins at the start.
        {square, {.dashes = {6, 4}}, "0,0 4,0 4,2 | 2,4 0,4 0,0 0.4,0"},
        {square, {.dashPhase = 6, .dashes = {5, 6}}, "4,1 4,4 2,4"},
        {square, {.dashPhase = 6, .dashes = {5, 4}}, "3,0 4,0 4,4 4,4 | 0,4 0,0"},
        // Solid.
        {line, {.dashes = {0}}, "0,0 8,0"},
        {line, {.dashes = {1e-6, 1e-6}}, "0,0 8,0"},
        {line, {.dashes = {3, -1}}, "0,0 8,0"},
        {line, {.dashes = {3, NAN}}, "0,0 8,0"},
        {line, {.matrix = {1, 2, 2, 4, 0, 0}, .dashes = {1}}, "0,0 8,0"},
    };
    for (const auto& c : kCases) EXPECT_EQ(Print(DashPath(c.path, c.style, 1)), c.dashes) << &c - kCases;
}

// Enough edges for several batches.
TEST(Stroke, KeepsEveryDashOfALongLine) {
    const RessPtr region =
        Stroke(Polyline({{0, 9.5}, {180'000, 9.5}}), {.halfWidth = 1, .dashes = {3, 3}}, {0, 0, 180'000, 20});
    std::vector<RessSpan> spans;
    region->GetRowSpans(9, spans);
    EXPECT_EQ(spans.size(), 30'000u);
}

TEST(Stroke, OutlastsWildValues) {
    const struct {
        double far;
        StrokeStyle style;
        int64_t leastArea, mostArea;
    } kCases[] = {
        {1e300, {.halfWidth = 2}, 4 * 48, 8 * 48},
        {500'000, {.halfWidth = 2, .dashes = {0.05}}, 4 * 48, 8 * 48},
        {500'000, {.halfWidth = 1e5, .cap = LineCap::Round, .dashes = {0, 5}}, 48 * 48, 48 * 48},
        {50, {.halfWidth = 1e14, .join = LineJoin::Round}, 48 * 48, 48 * 48},
        {50, {.halfWidth = INFINITY, .miterLimit = INFINITY}, 48 * 48, 48 * 48},
        {50, {.matrix = {1e100, 0, 0, 1e92, 0, 0}, .cap = LineCap::Round}, 48 * 48, 48 * 48},
        {50, {.resolutionX = NAN, .resolutionY = 0, .halfWidth = 2, .miterLimit = NAN}, 4 * 48, 8 * 48},
        {50, {.halfWidth = NAN}, 48, 2 * 48},
        {50, {.matrix = {NAN, 0, 0, 0, 0, 0}}, 48, 2 * 48},
    };
    for (const auto& [far, style, leastArea, mostArea] : kCases) {
        Path path = Polyline({{-far, -far}, {far, far}});
        path.CurveTo({3 * far, far}, {3 * far, 2 * far}, {far, 3 * far});
        const RessPtr region = Stroke(path, style, kClip, NAN);
        ASSERT_TRUE(region) << far << ", " << style.halfWidth;
        EXPECT_GE(region->GetArea(), leastArea) << far << ", " << style.halfWidth;
        EXPECT_LE(region->GetArea(), mostArea) << far << ", " << style.halfWidth;
    }
    EXPECT_THROW(Polyline({{0, 0}, {9, 9}}).ToRegion(kClip, {ScanRule::Stroke}), Exception);
}

}  // namespace
}  // namespace GraphicsTools
