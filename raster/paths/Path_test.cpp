#include "raster/paths/Path.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "raster/functions/Function.h"

namespace GraphicsTools {
namespace {

constexpr RessBounds kClip{0, 0, 40, 40};

Path Polygon(std::initializer_list<Point> points) {
    Path path;
    for (const Point point : points) path.GetElements().empty() ? path.MoveTo(point) : path.LineTo(point);
    path.ClosePath();
    return path;
}

RessBounds BoundsOf(const RessPtr& region) {
    return region ? region->GetBounds() : RessBounds{};
}

int32_t WindingAt(const std::vector<Point>& corners, double x, double y) {
    int32_t winding = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point a = corners[i], b = corners[(i + 1) % corners.size()];
        if ((a.y <= y) == (b.y <= y)) continue;
        if (a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x) < x) winding += a.y < b.y ? 1 : -1;
    }
    return winding;
}

double DistanceTo(const std::vector<Point>& corners, double x, double y) {
    double nearest = 1e9;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point a = corners[i], b = corners[(i + 1) % corners.size()];
        const LineSegment edge{a.x, a.y, b.x, b.y};
        const Point at = edge.PointAt(std::clamp(edge.ProjectionParameter({x, y}), 0.0, 1.0));
        nearest = std::min(nearest, std::hypot(at.x - x, at.y - y));
    }
    return nearest;
}

// Polygons that cross themselves, against the definition. Pixels whose centres lie on an edge may go either way. The
// touch rules mark what edges pass besides.
TEST(Path, FillsWhatLiesInside) {
    std::mt19937 random(2);
    std::uniform_real_distribution<double> place(-10, 50);
    for (int i = 0; i < 1000; ++i) {
        std::vector<Point> corners(3 + random() % 6);
        Path path;
        for (Point& corner : corners) {
            corner = {place(random), place(random)};
            path.GetElements().empty() ? path.MoveTo(corner) : path.LineTo(corner);
        }
        const RessPtr centres = path.ToRegion(kClip, {ScanRule::Centres});
        const RessPtr touched = path.ToRegion(kClip, {ScanRule::NonZero});
        const RessPtr evenOdd = path.ToRegion(kClip, {ScanRule::EvenOdd});
        for (int32_t y = 0; y < kClip.y1; ++y) {
            for (int32_t x = 0; x < kClip.x1; ++x) {
                const double distance = DistanceTo(corners, x + 0.5, y + 0.5);
                if (distance < 0.01) continue;
                const int32_t winding = WindingAt(corners, x + 0.5, y + 0.5);
                ASSERT_EQ(centres && centres->Contains(x, y), winding != 0) << i << ": " << x << ", " << y;
                if (distance < 1.5) continue;
                ASSERT_EQ(touched && touched->Contains(x, y), winding != 0) << i << ": " << x << ", " << y;
                ASSERT_EQ(evenOdd && evenOdd->Contains(x, y), winding % 2 != 0) << i << ": " << x << ", " << y;
            }
        }
    }
}

TEST(Path, ThinShapesStayUnderTheTouchRule) {
    const Path sliver = Polygon({{3.1, 2}, {3.2, 2}, {9.2, 30}, {9.1, 30}});
    EXPECT_FALSE(Polygon({{3.1, 2.6}, {3.2, 2.7}, {9, 2.9}}).ToRegion(kClip, {ScanRule::Centres}));
    const RessPtr region = sliver.ToRegion(kClip, {ScanRule::NonZero});
    for (int32_t y = 2; y < 30; ++y) {
        std::vector<RessSpan> spans;
        region->GetRowSpans(y, spans);
        ASSERT_EQ(spans.size(), 1u);
        EXPECT_NEAR(spans[0].x0, 3.1 + (y - 1.5) * 6 / 28, 1);
    }
}

using Spans = std::vector<RessSpan>;

Spans RowOf(const RessPtr& region, int32_t y) {
    Spans spans;
    if (region) region->GetRowSpans(y, spans);
    return spans;
}

TEST(Path, SlantedSidesGoOnInTheLastRow) {
    const Path slanted = Polygon({{2, 2}, {12, 2}, {36, 34}, {26, 34}});
    for (int32_t end = 4; end <= 34; ++end) {
        const Spans row = RowOf(slanted.ToRegion({0, 0, 40, end}, {ScanRule::NonZero}), end - 1);
        ASSERT_EQ(row.size(), 1u);
        const double left = 2 + (end - 2.5) * 0.75;
        EXPECT_EQ(row[0], (RessSpan{static_cast<int32_t>(left), static_cast<int32_t>(left + 10) + 1})) << end;
    }
}

TEST(Path, RepairWidensSliversThatStandAlone) {
    const struct {
        std::vector<std::pair<double, double>> stems;
        Spans row;
    } kCases[] = {
        {{{3.1, 3.2}}, {{3, 4}}},
        {{{3.1, 3.2}, {3.3, 3.4}}, {{3, 4}}},
        {{{3.1, 3.2}, {5.1, 5.2}}, {{3, 4}, {5, 6}}},
        {{{1, 3}, {3.1, 3.2}}, {{1, 3}}},
        {{{3.1, 3.2}, {4.1, 7}, {5, 6}}, {{3, 7}}},
    };
    for (const auto& [stems, row] : kCases) {
        Path path;
        for (const auto& [left, right] : stems) {
            path.MoveTo({left, 0});
            for (const Point p : {Point{right, 0}, Point{right, 9}, Point{left, 9}}) path.LineTo(p);
        }
        EXPECT_EQ(RowOf(path.ToRegion(kClip, {ScanRule::CentresRepaired}), 4), row) << stems.back().first;
    }
}

TEST(Path, RepairFindsBarsBetweenRowsOfSmallShapes) {
    for (const double side : {1, -1}) {
        for (const auto& [height, end] : {std::pair{30.0, 20}, {40.0, 4}}) {
            // Mirrored, the outline turns the other way.
            const auto at = [&](double x, double y) { return Point{x, side * y}; };
            const Path shape = Polygon({at(2, 0), at(4, 0), at(4, 12.55), at(20, 12.55), at(20, 12.95), at(4, 12.95),
                                        at(4, height), at(2, height)});
            const RessPtr region = shape.ToRegion({0, -40, 40, 40}, {ScanRule::CentresRepaired});
            EXPECT_EQ(RowOf(region, side > 0 ? 12 : -13), (Spans{{2, end}}));
            EXPECT_EQ(region->GetArea(), 2 * height + end - 4);
        }
    }
}

TEST(Path, RepairLeavesOutOnlyRowsFarFromTheClip) {
    const RessPtr region = Polygon({{0, -9}, {30, 500'000}, {9, -9}}).ToRegion(kClip, {ScanRule::CentresRepaired});
    EXPECT_EQ(BoundsOf(region).y0, -9);
    EXPECT_LT(BoundsOf(region).y1, 5000);
}

TEST(Path, RectanglesAreRectangles) {
    const Path inner = Polygon({{1.2, 1.2}, {4.8, 1.2}, {4.8, 4.8}, {1.2, 4.8}});
    EXPECT_EQ(BoundsOf(inner.ToRegion({0, 0, 1, 1}, {ScanRule::NonZero})), (RessBounds{1, 1, 5, 5}));
    const Path path = Polygon({{1.4, 2.4}, {4.6, 2.4}, {4.6, 5.6}, {1.4, 5.6}});
    EXPECT_EQ(BoundsOf(path.ToRegion(kClip, {ScanRule::Centres})), (RessBounds{1, 2, 5, 6}));
    EXPECT_FALSE(Polygon({{1.6, 2.6}, {1.9, 2.6}, {1.9, 2.9}, {1.6, 2.9}}).ToRegion(kClip, {ScanRule::Centres}));
}

TEST(Path, FlattensCurves) {
    Path path;
    const Circle circle{20, 20, 15};
    path.MoveTo(circle.PointAt(0));
    for (int i = 0; i < 4; ++i) {
        const auto arc = circle.ArcToBezier(i * M_PI / 2, (i + 1) * M_PI / 2);
        path.CurveTo(arc.p1, arc.p2, arc.p3);
    }
    EXPECT_NEAR(static_cast<double>(path.ToRegion(kClip, {ScanRule::Centres})->GetArea()), M_PI * 225, 30);
    EXPECT_NEAR(static_cast<double>(path.ToRegion(kClip, {ScanRule::NonZero, 0.2})->GetArea()), M_PI * 225, 50);
}

TEST(Path, ReachesFarBeyondTheRange) {
    // As it is, moved back into the range, and cut.
    for (const double far : {400'000.0, 600'000.0, 40'000'000.0, 1e300}) {
        const Path path = Polygon({{-far, 20}, {20, 0}, {far, 20}, {20, 40}});
        const RessPtr region = path.ToRegion(kClip, {ScanRule::Centres});
        ASSERT_TRUE(region);
        EXPECT_TRUE(region->Contains(39, 20) && region->Contains(0, 20)) << far;
    }
    const Path away = Polygon({{-600'000.7, 1}, {-599'990.2, 1}, {-599'990.2, 9}, {-599'995, 9}});
    EXPECT_EQ(BoundsOf(away.ToRegion({-700'000, 0, 0, 40}, {ScanRule::NonZero})).x0, -600'001);

    Path path;
    path.MoveTo({NAN, 0});
    path.LineTo({INFINITY, 5});
    path.CurveTo({0, 0}, {-INFINITY, 1}, {9, 9});
    EXPECT_FALSE(path.ToRegion(kClip, {}));
}

TEST(Path, TallEdgesDoNotDrift) {
    const Path wedge = Polygon({{0, 0}, {12, 100'000}, {-9, 100'000}});
    for (const ScanRule rule : {ScanRule::NonZero, ScanRule::NonZeroAlias, ScanRule::EvenOddAlias, ScanRule::Centres}) {
        const Spans row = RowOf(wedge.ToRegion({-20, 0, 20, 100'000}, {rule}), 99'990);
        ASSERT_EQ(row.size(), 1u);
        EXPECT_NEAR(row[0].x0, -9, 1);
        EXPECT_NEAR(row[0].x1, 12, 1);
    }
}

TEST(Path, IsCutAtTheRange) {
    using Elements = std::vector<PathElement>;
    constexpr double kEdge = -Path::kRange;
    Path shape = Polygon({{-600'000, 0}, {0, 0}, {0, 100}, {-600'000, 100}});
    shape.ClipToRange(false);
    EXPECT_EQ(shape.GetElements(), (Elements{{PathElement::MoveTo, kEdge, 0},
                                             {PathElement::LineTo, 0, 0},
                                             {PathElement::LineTo, 0, 100},
                                             {PathElement::LineTo, kEdge, 100},
                                             {PathElement::ClosePath, kEdge, 0}}));
    Path line;
    line.MoveTo({-600'000, 5});
    line.LineTo({10, 5});
    line.ClipToRange(true);
    EXPECT_EQ(line.GetElements(), (Elements{{PathElement::MoveTo, kEdge, 5}, {PathElement::LineTo, 10, 5}}));
    // The side that closed a line stays.
    Path triangle = Polygon({{0, 0}, {-600'000, 0}, {0, 100}});
    triangle.ClipToRange(true);
    EXPECT_EQ(triangle.GetElements().back(), (PathElement{PathElement::LineTo, 0, 0}));
    // A subpath that is gone leaves nothing in the box.
    Path square = Polygon({{1, 1}, {5, 1}, {5, 5}, {1, 5}});
    square.MoveTo({-600'000, 0});
    square.LineTo({-700'000, 30});
    EXPECT_EQ(BoundsOf(square.ToRegion(kClip, {})), (RessBounds{1, 1, 5, 5}));

    Path curve;
    curve.MoveTo({0, 0});
    curve.CurveTo({-1'000'000, 0}, {-1'000'000, 100}, {0, 100});
    curve.ClipToRange(false);
    for (const PathElement& element : curve.GetElements()) EXPECT_GE(element.x, kEdge - 1);
    EXPECT_EQ(curve.GetElements().size(), 9u);
}

TEST(Path, RefusesUnknownRules) {
    EXPECT_THROW(Polygon({{0, 0}, {1, 5}, {9, 9}}).ToRegion(kClip, {static_cast<ScanRule>(7)}), Exception);
}

}  // namespace
}  // namespace GraphicsTools
