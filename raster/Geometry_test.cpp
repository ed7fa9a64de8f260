#include "raster/Geometry.h"

#include <gtest/gtest.h>

#include <cmath>

namespace GraphicsTools {
namespace {

TEST(Geometry, ComparesWithTolerance) {
    EXPECT_TRUE(NearlyEqual(1e-6, -1e-6));
    EXPECT_FALSE(NearlyEqual(1, 1.00002));
    EXPECT_TRUE(NearlyEqual(1000, 1000.000005));
    EXPECT_FALSE(NearlyEqual(0.00001, 0.000015));
    EXPECT_NEAR(FastHypot(3, 4), 5, 1e-6);
    EXPECT_EQ(FastHypot(0, -7), 7);
}

TEST(Geometry, FindsWhereSegmentsMeet) {
    double u;
    EXPECT_EQ(SegmentsIntersect({0, 0, 10, 10}, {0, 4, 4, 0}, u), 1);
    EXPECT_DOUBLE_EQ(u, 0.2);
    EXPECT_EQ(SegmentsIntersect({0, 0, 10, 0}, {10, 0, 10, 9}, u), 1);  // a common end
    EXPECT_EQ(SegmentsIntersect({0, 0, 10, 0}, {5, 0, 15, 0}, u), 2);   // along one line
    EXPECT_EQ(SegmentsIntersect({0, 0, 10, 10}, {6, 5, 10, 1}, u), 0);
    EXPECT_EQ((LineSegment{0, 0, 1, 1}.LineParameter({5, 0, 6, 1})), kNoHit);
    const LineSegment across = PerpendicularThrough({0, 0, 2, 0}, {1, 1});
    EXPECT_EQ(across.PointAt(1), (Point{1, 3}));
}

TEST(Geometry, FindsWhereCurvesCrossLines) {
    const CubicBezier curve{{0, 0}, {30, 90}, {60, -90}, {90, 0}};
    double t[4];
    ASSERT_EQ(curve.LineCrossings({-10, 1, 100, -1}, t), 3);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(curve.PointAt(t[i]).y, (45 - curve.PointAt(t[i]).x) / 55, 0.01);
    EXPECT_TRUE(t[0] < t[1] && t[1] < t[2]);
    EXPECT_EQ(curve.LineCrossings({0, 50, 90, 51}, t), 0);

    const CubicBezier part = curve.SubCurve(0.25, 0.75);
    EXPECT_NEAR(part.PointAt(0.5).x, curve.Midpoint().x, 1e-12);
    EXPECT_NEAR(part.PointAt(0.1).y, curve.PointAt(0.3).y, 1e-12);
}

TEST(Geometry, PatchesFoldWhenTheirPointsRunBack) {
    TensorPatch patch;
    for (int i = 0; i < 16; ++i) patch.points[i] = {i % 4 * 10.0, i / 4 * 10.0};
    const Point inner = patch.points[5];
    patch.points[5] = {};
    patch.SetCoonsInterior();
    EXPECT_NEAR(patch.points[5].x, inner.x, 1e-12);
    EXPECT_NEAR(patch.points[5].y, inner.y, 1e-12);
    EXPECT_NEAR(patch.PointAt(0.25, 0.5).x, 7.5, 1e-12);
    EXPECT_FALSE(patch.IsFolded());
    patch.points[5].x = 40;
    EXPECT_TRUE(patch.IsFolded());
}

TEST(Geometry, CirclesMeetAndHaveTangents) {
    const Circle a{0, 0, 5}, b{8, 0, 5}, far{40, 0, 10};
    EXPECT_TRUE(a.Overlaps(b) && a.CrossesTwice(b) && !a.Overlaps(far));
    const auto [first, second] = a.IntersectionAngles(b);
    for (const double angle : {first, second})
        EXPECT_NEAR(b.DistanceTo({a.PointAt(angle).x, a.PointAt(angle).y, 0}), 5, 1e-9);
    // A tangent is at a right angle to the radii that it touches.
    const auto [tangent, other] = a.OuterTangentAngles(far);
    const Point p = a.PointAt(tangent), q = far.PointAt(tangent);
    EXPECT_NEAR((q.x - p.x) * std::cos(tangent) + (q.y - p.y) * std::sin(tangent), 0, 1e-9);
    EXPECT_NEAR(tangent, -other, 1e-9);
    const CubicBezier arc = Circle{0, 0, 1}.ArcToBezier(0, M_PI / 2);
    EXPECT_NEAR(arc.p1.y, 0.5523, 1e-4);
    EXPECT_NEAR(std::hypot(arc.Midpoint().x, arc.Midpoint().y), 1, 1e-3);
}

}  // namespace
}  // namespace GraphicsTools
