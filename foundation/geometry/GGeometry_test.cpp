#include "foundation/geometry/GGeometry.h"

#include <gtest/gtest.h>

#include "foundation/containers/GArray.h"

static void ExpectNear(const GRect& a, const GRect& b) {
    EXPECT_TRUE(GIsClose(a.x0, b.x0) && GIsClose(a.y0, b.y0) && GIsClose(a.x1, b.x1) && GIsClose(a.y1, b.y1))
        << a.x0 << " " << a.y0 << " " << a.x1 << " " << a.y1;
}

static GRect Transform(GRect rect, const GMatrix& matrix) {
    rect.Transform(matrix);
    return rect;
}

TEST(GGeometry, TransformsRectanglesToTheirBounds) {
    const GMatrix turn = {0, 1, -1, 0, 5, 0};
    const double inf = INFINITY;
    EXPECT_EQ(Transform({1, 2, 3, 5}, turn), (GRect{0, 1, 3, 3}));
    EXPECT_EQ(Transform({3, 5, 1, 2}, {2, 0, 0, 1, 0, 0}), (GRect{2, 2, 6, 5}));
    EXPECT_EQ(Transform({-inf, -inf, inf, inf}, turn), (GRect{-inf, -inf, inf, inf}));
    EXPECT_EQ(Transform({0, -inf, 2, inf}, turn), (GRect{-inf, 0, inf, 2}));
    EXPECT_EQ(Transform({-inf, -inf, inf, inf}, {1, 1, -1, 1, 0, 0}), (GRect{-inf, -inf, inf, inf}));
    GRect widened = Transform({1, 1, 1, 1}, GMatrix());
    EXPECT_NEAR(widened.GetWidth(), 3.2e-8, 1e-12);
}

TEST(GGeometry, InvertsMatrices) {
    EXPECT_EQ((GMatrix{2, 0, 0, 4, 10, 20}).GetInverse(), (GMatrix{0.5, 0, 0, 0.25, -5, -5}));
    GMatrix skewed = {1, 2, -3, 4, 5, 6};
    GMatrix product = skewed * skewed.GetInverse();
    ExpectNear({product.a, product.b, product.c, product.d}, {1, 0, 0, 1});
    ExpectNear({product.e, product.f, 0, 0}, {0, 0, 0, 0});
    EXPECT_EQ((GMatrix{1, 2, 2, 4, 7, 7}).GetInverse(), GMatrix());
    EXPECT_EQ((GMatrix{1e-31, 0, 0, 1, 0, 0}).GetInverse(), GMatrix());
    GMatrix moved = GMatrix{1, 0, 0, 1, 3, 0} * GMatrix{2, 0, 0, 2, 0, 0};
    EXPECT_EQ(moved.Transform({1, 1}), (GPoint{8, 2}));
}

TEST(GGeometry, KeepsTheAnchorOfARectangle) {
    const GMatrix turn = {0, 1, -1, 0, 100, 100};
    const GRect rect = {1, 2, 3, 8};
    EXPECT_EQ(Transform(rect, turn.KeepRectAnchor(rect, 0)), (GRect{-1, 4, 5, 6}));
    EXPECT_EQ(Transform(rect, turn.KeepRectAnchor(rect, 1)), (GRect{1, 2, 7, 4}));
    EXPECT_EQ(Transform(rect, turn.KeepRectAnchor(rect, 7)), (GRect{-3, 4, 3, 6}));
}

TEST(GGeometry, ComparesWithinATolerance) {
    EXPECT_TRUE(GIsClose(1, 1 + 1e-5));
    EXPECT_FALSE(GIsClose(1000, 1000.01));
    EXPECT_TRUE(GIsClose(1000, 1000.01, 1.6e-5, true));
    EXPECT_TRUE(GIsClose(NAN, 1));
    GToleranceScope exact(0, false);
    EXPECT_FALSE(GIsClose(1, 1 + 1e-5));
    EXPECT_TRUE(GIsClose3(1000, 1, 1, 1000.01, 1, 1, 1.6e-5, true));
    EXPECT_FALSE(GIsClose3(1000, 0, 1, 1000.01, 1e-6, 1, 1.6e-5, true));
}

TEST(GGeometry, IntersectsSegments) {
    const struct {
        double s[8];
        int32_t result;
        GPoint point;
    } kCases[] = {
        {{0, 0, 2, 2, 0, 2, 2, 0}, 0, {1, 1}},
        {{0, 0, 1, 1, 3, 0, 2, 1}, 1, {1.5, 1.5}},
        {{0, 0, 1, 1, 0, 1, 1, 2}, 2, {-1, -1}},
        {{0, 0, 1, 1, 2, 2, 3, 3}, 3, {-1, -1}},
    };
    for (const auto& c : kCases) {
        GPoint point = {-1, -1};
        const double* s = c.s;
        EXPECT_EQ(GIntersectSegments(s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7], point.x, point.y), c.result);
        EXPECT_EQ(point, c.point);
    }
}

TEST(GGeometry, FindsPointsAndLinesInsideShapes) {
    const GPoint square[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const GPoint clockwise[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    const GPoint slanted[] = {{0, 0}, {4, 0}, {0, 4}};
    for (const GPoint* polygon : {square, clockwise}) {
        EXPECT_TRUE(GIsPointInPolygon(0.5, 0.5, polygon, 4));
        EXPECT_TRUE(GIsPointInPolygon(1, 0.5, polygon, 4));
        EXPECT_FALSE(GIsPointInPolygon(0, 0.5, polygon, 4));
        EXPECT_FALSE(GIsPointInPolygon(0.5, 1.5, polygon, 4));
    }
    EXPECT_TRUE(GIsPointInPolygon(1, 2, slanted, 3));
    EXPECT_FALSE(GIsPointInPolygon(3, 2, slanted, 3));
    EXPECT_FALSE(GIsPointInPolygon(0, 0, nullptr, 0));

    const GPoint through[] = {{-1, 0.5}, {2, 0.7}};
    const GPoint past[] = {{-1, 0.5}, {0.5, 2.5}, {3, 3}};
    EXPECT_TRUE(GPolylineIntersectsRect(through, 2, 0, 0, 1, 1));
    EXPECT_FALSE(GPolylineIntersectsRect(past, 3, 0, 0, 1, 1));
    EXPECT_FALSE(GPolylineIntersectsRect(square, 1, 0, 0, 1, 1));
}

TEST(GGeometry, SolvesEquations) {
    double r[3];
    EXPECT_EQ(GSolveQuadratic(0, 0, 0, r[0], r[1]), -1);
    EXPECT_EQ(GSolveQuadratic(1, -2, 1, r[0], r[1]), 2);
    EXPECT_EQ(r[0] + r[1], 2);
    for (const double sign : {1, -1}) {
        EXPECT_EQ(GSolveQuadratic(1e-15, 2 * sign, -1, r[0], r[1]), 2);
        EXPECT_NEAR(sign > 0 ? r[0] : r[1], 0.5 * sign, 1e-9);
    }
    const struct {
        double a, b, c, d;
        GArray<double> roots;
    } kCases[] = {
        {1, -6, 11, -6, {3, 1, 2}}, {2, 0, 0, -16, {2}},   {1, -4, 5, -2, {2, 1, 1}}, {1, -3, 2, 0, {0, 2, 1}},
        {1, 5, 0, 0, {0, 0, -5}},   {0, 1, -3, 2, {2, 1}}, {0, 0, 2, -3, {1.5}},      {1, 0, 1, 0, {0}},
    };
    for (const auto& c : kCases) {
        ASSERT_EQ(GSolveCubic(c.a, c.b, c.c, c.d, r[0], r[1], r[2]), c.roots.GetCount());
        for (int32_t i = 0; i < c.roots.GetCount(); ++i) EXPECT_NEAR(r[i], c.roots[i], 1e-6) << c.a << " " << c.b;
    }
}

TEST(GGeometry, BoundsCurves) {
    const GPoint p[] = {{0, 0}, {-1, 4}, {5, 4}, {4, 0}};
    GRect bounds = GBezierBounds(p[0], p[1], p[2], p[3]);
    GRect walked = {0, 0, 0, 0};
    GPoint at = p[0];
    for (int i = 0; i < 100000; ++i) {
        GPoint slope = GBezierDerivative((i + 0.5) / 100000, p[0], p[1], p[2], p[3]);
        at = {at.x + slope.x / 100000, at.y + slope.y / 100000};
        walked = {std::fmin(walked.x0, at.x), std::fmin(walked.y0, at.y), std::fmax(walked.x1, at.x),
                  std::fmax(walked.y1, at.y)};
    }
    ExpectNear(bounds, walked);
    EXPECT_LT(bounds.x0, 0);
}
