#include "model/content/paths/GOPathGeometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/document/GOModel.h"

namespace {

class GOPathGeometryTest : public testing::Test {
  protected:
    GOPathGeometryTest() { GOInitialize(); }
    ~GOPathGeometryTest() override { GOTerminate(); }

    static GPathData MakeLine(std::initializer_list<GPoint> points) {
        GPathData data;
        data.MoveTo(*points.begin());
        for (const GPoint* point = points.begin() + 1; point != points.end(); ++point) data.LineTo(*point);
        return data;
    }
    // Half a unit wide around the point.
    static bool IsHit(const GOPath& path, double x, double y) {
        return path.IntersectsQuadrilateral(GOQuadrilateral({x - 0.25, y - 0.25, x + 0.25, y + 0.25}));
    }
    static GRect GetBounds(const GOPath& path) {
        GRect bounds;
        path.GetBounds(bounds, kContentSpace);
        return bounds;
    }
};

TEST_F(GOPathGeometryTest, HitsLinesByCapsAndJoins) {
    const auto draw = [](const GPathData& data, int32_t cap, int32_t join, double miterLimit = 10) {
        auto path = std::make_unique<GOPath>(GOGraphicsState(), data, GMatrix());
        path->SetStroked(true);
        path->SetLineWidth(10);
        path->SetLineCap(cap);
        path->SetLineJoin(join);
        path->SetMiterLimit(miterLimit);
        return path;
    };
    const GPathData line = MakeLine({{0, 0}, {100, 0}}), corner = MakeLine({{0, 0}, {100, 0}, {100, 100}});
    const auto butt = draw(line, 0, 0), round = draw(line, 1, 0), square = draw(line, 2, 0);
    EXPECT_TRUE(IsHit(*butt, 50, 4));
    EXPECT_FALSE(IsHit(*butt, 50, 6));
    EXPECT_FALSE(IsHit(*butt, -3, 0));
    EXPECT_TRUE(IsHit(*round, -3, 1));
    EXPECT_FALSE(IsHit(*round, -4, 4));
    EXPECT_TRUE(IsHit(*square, -4, 4));
    EXPECT_TRUE(IsHit(*draw(corner, 0, kMiterJoin), 104, -4));
    EXPECT_FALSE(IsHit(*draw(corner, 0, kMiterJoin, 1), 104, -4));
    EXPECT_FALSE(IsHit(*draw(corner, 0, kBevelJoin), 104, -4));
    EXPECT_TRUE(IsHit(*draw(corner, 0, kBevelJoin), 102, -2));
    EXPECT_TRUE(IsHit(*draw(corner, 0, kRoundJoin), 103, -3));
    EXPECT_FALSE(IsHit(*draw(corner, 0, kRoundJoin), 104, -4.2));

    GPathData dot = MakeLine({{5, 5}});
    dot.ClosePath();
    EXPECT_TRUE(IsHit(*draw(dot, kRoundCap, 0), 8, 5));
    EXPECT_FALSE(IsHit(*draw(dot, kButtCap, 0), 8, 5));
}

TEST_F(GOPathGeometryTest, HitsTheInsideByTheFillRule) {
    GPathData ring;
    ring.AppendRect({0, 0, 100, 100});
    ring.AppendRect({25, 25, 75, 75});
    GOPath path(GOGraphicsState(), ring, GMatrix());
    path.SetFillRule(kEvenOdd);
    EXPECT_TRUE(IsHit(path, 10, 50));
    EXPECT_FALSE(IsHit(path, 50, 50));
    path.SetFillRule(kNonZero);
    EXPECT_TRUE(IsHit(path, 50, 50));
    EXPECT_FALSE(IsHit(path, 110, 50));
    EXPECT_TRUE(path.IntersectsQuadrilateral(GOQuadrilateral({-10, -10, 110, 110})));
    // What isn't painted has an outline all the same.
    path.SetFillRule(kNotFilled);
    EXPECT_FALSE(IsHit(path, 10, 50));
    EXPECT_TRUE(IsHit(path, 25, 50));
    EXPECT_FALSE(path.IsStroked());
}

TEST_F(GOPathGeometryTest, BoundsHoldWhatIsPainted) {
    GPathData curve;
    curve.MoveTo({5, 0});
    curve.CurveTo({5, 10}, {15, 10}, {15, 0});
    GOPath path(GOGraphicsState(), curve, {2, 0, 0, 2, 0, 0});
    path.SetFillRule(kNonZero);
    EXPECT_EQ(GetBounds(path), (GRect{10, 0, 30, 15}));
    path.SetStroked(true);
    path.SetLineWidth(4);
    const GRect stroked = GetBounds(path);
    EXPECT_NEAR(stroked.x0, 8, 0.1);
    EXPECT_NEAR(stroked.y1, 17, 0.5);
    path.SetMatrix({0.5, 0, 0, 0.5, 100, 0});
    EXPECT_NEAR(GetBounds(path).x0, 104, 0.1);
}

TEST_F(GOPathGeometryTest, CutsDashes) {
    GOPath path(GOGraphicsState(), MakeLine({{0, 0}, {100, 0}}), GMatrix());
    path.SetStroked(true);
    path.SetLineWidth(2);
    const struct {
        GArray<double> lengths;
        double phase;
        const char* seen;  // around 5, 15, 25, 35
    } cases[] = {
        {{10}, 0, "x-x-"},     {{10}, 10, "-x-x"},        {{10}, 1e12, "x-x-"},      {{10}, -10, "-x-x"},
        {{20, 10}, 0, "xx-x"}, {{10, 10, 10}, 0, "x-x-"}, {{0, 10}, 5, "xxxx"},      {{0, 0}, 0, "xxxx"},
        {{0}, 0, "xxxx"},      {{-3, 3}, 0, "xxxx"},      {{1e-9, 1e-9}, 0, "xxxx"},
    };
    for (const auto& c : cases) {
        path.SetDash(c.lengths, c.phase);
        std::string seen;
        for (double x : {5, 15, 25, 35}) seen += IsHit(path, x, 0) ? 'x' : '-';
        EXPECT_EQ(seen, c.seen) << c.lengths[0] << " from " << c.phase;
    }
}

TEST_F(GOPathGeometryTest, BearsNumbersThatNobodyDraws) {
    for (double huge : {1e30, 1e300, HUGE_VAL, std::nan("")}) {
        GPathData data = MakeLine({{0, 0}, {huge, 0}});
        data.CurveTo({huge, huge}, {0, huge}, {-huge, 1});
        GOPath path(GOGraphicsState(), data, GMatrix());
        path.SetStroked(true);
        path.SetDash({3, 1}, 0);
        path.SetLineCap(kRoundCap);
        GetBounds(path);
        IsHit(path, 5, 5);
    }
}

}  // namespace
