#include "renderer/coverage/GprRasterizer.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/GGuards.h"
#include "renderer/coverage/GprMaskText.h"

namespace {

constexpr GprPixelRect kArea{0, 0, 12, 6};

GPathData Line(GPoint from, GPoint to) {
    GPathData path;
    path.MoveTo(from);
    path.LineTo(to);
    return path;
}

GprPathStorage Stored(const GPathData& path, double scale = 1) {
    GprPathStorage storage(scale);
    GprAppendPathData(path, nullptr, storage);
    return storage;
}

double AreaOf(const GprScanlines& mask) {
    double sum = 0;
    for (const auto& row : mask.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const auto& span = mask.GetSpans(row)[i];
            for (int32_t j = 0; j < span.Width(); ++j) sum += mask.GetCovers(span)[span.IsSolid() ? 0 : j];
        }
    }
    return sum / 255;
}

TEST(GprRasterizer, FillsByBothRules) {
    GPathData path;
    path.AppendRect({1, 1, 11, 5});
    path.AppendRect({3, 2, 9, 4});
    GprRasterizer rasterizer;
    GprScanlines mask;
    GprFillPath(rasterizer, Stored(path), {}, true, kArea, mask);
    EXPECT_EQ(GprMaskText(mask, kArea),
              "............\n"
              ".ffffffffff.\n"
              ".ff......ff.\n"
              ".ff......ff.\n"
              ".ffffffffff.\n"
              "............\n");
    GprFillPath(rasterizer, Stored(path), {}, false, kArea, mask);
    EXPECT_EQ(AreaOf(mask), 40);
}

// All rectangles run the same way, and their edges meet in pixels.
TEST(GprRasterizer, ThinFramesHaveTheirArea) {
    const GRect outer{1.3, 1.3, 9.7, 4.7}, hole{1.4, 1.4, 9.6, 4.6}, island{1.5, 1.5, 9.5, 4.5};
    const std::pair<std::vector<GRect>, double> cases[] = {
        {{outer, hole}, 2.32},
        {{hole, island, outer}, 26.32},
        {{outer, {1.3, 1.4, 9.7, 4.7}}, 0.84},
        {{outer, {9.8, 1.3, 10.8, 4.7}}, 31.96},
    };
    for (const auto& [rectangles, area] : cases) {
        GPathData path;
        for (const GRect& rectangle : rectangles) path.AppendRect(rectangle);
        GprScanlines mask;
        GprRasterizer rasterizer;
        GprFillPath(rasterizer, Stored(path), {}, true, kArea, mask);
        EXPECT_NEAR(AreaOf(mask), area, 0.15);
    }
}

// Under the nonzero rule, which needs the holes to run against their shapes.
TEST(GprRasterizer, PartsThatTouchLeaveNoCut) {
    using Part = std::vector<GPoint>;
    const auto box = [](double x0, double y0, double x1, double y1) {
        return Part{{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
    };
    const auto back = [](Part part) { return Part(part.rbegin(), part.rend()); };
    const Part left = box(1, 1, 5.5, 5), right = box(5.5, 1, 10, 5), hole = box(6.5, 2, 9, 4);
    const std::pair<std::vector<Part>, double> cases[] = {
        {{left, back(right)}, 36},
        {{back(left), right}, 36},
        {{left, back(box(5.499, 0.999, 10, 5))}, 36},
        {{left, back(right), hole}, 31},
        {{left, back(right), hole, back(box(6.5, 2, 7.75, 4))}, 33.5},
        {{{{1, 1}, {9, 1}, {9, 5}}, {{1, 1}, {1, 5}, {9, 5}}}, 32},
        {{left, back(box(3, 1, 7, 5))}, 14},
        {{left, back(box(3, 4, 7, 5))}, 17},
        {{left, back(left)}, 0},
        {{back(box(2, 2, 4.5, 4)), left, right}, 31},
    };
    for (const auto& [parts, area] : cases) {
        GPathData path;
        for (const Part& part : parts) {
            path.MoveTo(part[0]);
            for (size_t i = 1; i < part.size(); ++i) path.LineTo(part[i]);
            path.ClosePath();
        }
        GprScanlines mask;
        GprRasterizer rasterizer;
        GprFillPath(rasterizer, Stored(path), {}, false, kArea, mask);
        EXPECT_NEAR(AreaOf(mask), area, 0.1) << parts.size() << " parts";
    }
}

// Pictures, fills and forms are usually clipped to their own outline, which must not thin them out.
TEST(GprRasterizer, EdgesInCommonCountOnce) {
    const GRect shape{2.5, 1.25, 4.75, 3.5}, clip{2.5, 1.25, 3.5, 9};
    const GMatrix turned{0, 1, 1, 0, 0, 0};
    GprRasterizer rasterizer;
    GprScanlines a, b, common;
    GprTransformedRectangleMask(rasterizer, shape, {}, kArea, a);
    GprTransformedRectangleMask(rasterizer, {clip.y0, clip.x0, clip.y1, clip.x1}, turned, kArea, b);
    EXPECT_NEAR(AreaOf(a), 2.25 * 2.25, 0.01);
    GprScanlines::Intersect(a, b, common);
    EXPECT_NEAR(AreaOf(common), 2.25, 0.01);
    EXPECT_EQ(common.GetBounds(), (GprPixelRect{2, 1, 4, 4}));
    EXPECT_TRUE(a.IsFullRectangle({3, 2, 4, 3}));
    EXPECT_FALSE(a.IsFullRectangle({2, 2, 4, 3}));
}

TEST(GprRasterizer, DrawsDashes) {
    GprStrokeStyle style;
    style.width = 2;
    style.dashes = {3};
    style.dashPhase = -1;
    GprRasterizer rasterizer;
    GprScanlines mask;
    GprStrokePath(rasterizer, Stored(Line({0, 2}, {12, 2})), {}, style, kArea, mask);
    EXPECT_EQ(GprMaskText(mask, {0, 0, 12, 3}), "............\n.fff...fff..\n.fff...fff..\n");
}

// A line that is much shorter than wide turns back in the middle: half a disc goes round its corner, none lies behind.
TEST(GprRasterizer, RoundsCornersOutsideAlone) {
    GPathData path = Line({6, 3}, {7, 3});
    path.LineTo({6, 3.01});
    GprStrokeStyle style;
    style.width = 4;
    style.join = GprStrokeStyle::RoundJoin;
    GprRasterizer rasterizer;
    GprScanlines mask;
    GprStrokePath(rasterizer, Stored(path), {}, style, kArea, mask);
    EXPECT_NEAR(AreaOf(mask), 4 + 2 * std::numbers::pi, 0.2);
}

// What the generator leaves out must not make the pattern seem longer: these would be billions of dashes.
TEST(GprRasterizer, JudgesDashesByThoseThatAreDrawn) {
    const GWorkBudget budget(0, 0, 100'000);
    GprStrokeStyle style;
    style.dashes.assign(32, 1e-9);
    style.dashes.resize(34, 1000);
    GprRasterizer rasterizer;
    GprScanlines mask;
    GprStrokePath(rasterizer, Stored(Line({0, 2}, {12, 2})), {}, style, kArea, mask);
    EXPECT_NEAR(AreaOf(mask), 12, 0.1);
}

// A curve must look round however small its own space is.
TEST(GprRasterizer, FlattensForTheDevice) {
    constexpr double k = 0.5522847498;
    GPathData circle;
    circle.MoveTo({1, 0});
    circle.CurveTo({1, k}, {k, 1}, {0, 1});
    circle.CurveTo({-k, 1}, {-1, k}, {-1, 0});
    circle.CurveTo({-1, -k}, {-k, -1}, {0, -1});
    circle.CurveTo({k, -1}, {1, -k}, {1, 0});
    const GMatrix matrix{50, 0, 0, 50, 60, 60};
    GprScanlines mask;
    GprRasterizer rasterizer;
    GprFillPath(rasterizer, Stored(circle, GprScaleOf(matrix)), matrix, false, {0, 0, 120, 120}, mask);
    EXPECT_NEAR(AreaOf(mask), 2500 * std::numbers::pi, 15);
}

TEST(GprRasterizer, ThinLinesShow) {
    const struct { double width, pixels; } cases[] = {{0, 0.25}, {1, 0.25}, {25, 0.25}, {50, 0.5}};
    for (const auto& c : cases) {
        GprStrokeStyle style;
        style.width = c.width;
        style.leastPixels = 0.25;
        GprScanlines mask;
        const GMatrix matrix{0.01, 0, 0, 0.01, 0, 0};
        GprRasterizer rasterizer;
        GprStrokePath(rasterizer, Stored(Line({100, 250}, {1100, 250})), matrix, style, kArea, mask);
        EXPECT_NEAR(AreaOf(mask), 10 * c.pixels, 0.1) << c.width;
    }
}

TEST(GprRasterizer, EndsWhateverItIsGiven) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
    GPathData wild = Line({0, 3}, {12, 3});
    wild.CurveTo({kInfinity, 0}, {1, kNaN}, {5, 5});
    wild.CurveTo({1e300, 0}, {-1e300, 9}, {1e18, 5});
    wild.LineTo({-1e18, 5});
    const struct {
        double width;
        std::vector<double> dashes;
        double phase;
        int32_t join;
    } cases[] = {
        {1, {0}, 0, 0},       {1, {1e-6}, 0, 0}, {1, {-3, 3}, 0, 0},
        {1, {3, 2}, 1e18, 0}, {1e14, {}, 0, 1},  {kNaN, {kInfinity}, kNaN, 1},
        {1, {1e-3, 9}, 0, 1},
    };
    GprRasterizer rasterizer;
    GprScanlines mask;
    const auto start = std::chrono::steady_clock::now();
    for (const auto& c : cases) {
        GprStrokeStyle style{c.width, GprStrokeStyle::RoundCap, c.join, 10, c.dashes, c.phase};
        GprStrokePath(rasterizer, Stored(wild), {}, style, kArea, mask);
        GprStrokePath(rasterizer, Stored(wild), {kNaN, 0, 0, 1, 0, 0}, style, kArea, mask);
        EXPECT_TRUE(mask.IsEmpty());
    }
    GprFillPath(rasterizer, Stored(wild), {}, false, kArea, mask);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

}  // namespace
