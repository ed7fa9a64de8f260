#include "raster/shadings/Shading.h"

#include <gtest/gtest.h>

#include <cmath>

#include "raster/shadings/TriangleMesh.h"

namespace GraphicsTools {
namespace {

constexpr RessBounds kClip{0, 0, 60, 60};
const std::vector<ComponentRange> kGray{{0, 1}};

FunctionPtr Identity() {
    auto f = std::make_shared<FunctionType2>();
    f->domain = {0, 1};
    f->Validate();
    return f;
}

// The gray at a pixel, or -1 where the region leaves it out.
float GrayAt(Shading& shading, const RessPtr& region, int32_t x, int32_t y) {
    if (!region || !region->Contains(x, y)) return -1;
    ColourValue colour;
    shading.Resolve(colour, y, x, x + 1);
    EXPECT_TRUE(colour.IsValid());
    EXPECT_EQ(colour.runs, std::vector<int32_t>{1});
    return colour.colours[0];
}

TEST(Shading, RunsFillTheirStretch) {
    Shading shading(kGray, GMatrix(), {-20, 0, 40, 1}, 3, 0.05f);
    shading.SetFunctions({Identity()}, 0, 1);
    ASSERT_TRUE(shading.SetAxial({-20, 0}, {40, 0}, 0, 1, false, false));
    ColourValue colour;
    for (int32_t x0 = -9; x0 < 9; ++x0) {
        for (int32_t x1 = x0 + 1; x1 < 40; ++x1) {
            shading.Resolve(colour, 0, x0, x1);
            int32_t x = x0;
            for (size_t i = 0; i < colour.runs.size(); ++i) {
                EXPECT_GT(colour.runs[i], 0);
                EXPECT_NEAR(colour.colours[i], (x + 20) / 60.0, 0.09);
                x += colour.runs[i];
            }
            ASSERT_EQ(x, x1);
        }
    }
}

TEST(Shading, ThinOutlinesKeepTheRowsTheyTouch) {
    const auto findRegion = [](double top, double bottom, const RessBounds& clip) {
        Path path;
        path.MoveTo({3, top});
        for (const Point p : {Point{9, top}, Point{9, bottom}, Point{3, bottom}}) path.LineTo(p);
        const RessPtr region = ShadingPathToRegion(path, clip);
        return region ? region->GetBounds() : RessBounds{};
    };
    EXPECT_EQ(findRegion(20.6, 20.8, kClip), (RessBounds{3, 20, 9, 21}));
    EXPECT_EQ(findRegion(12.1, 20.3, kClip), (RessBounds{3, 12, 9, 20}));
    // The same outline, seen from its last row on.
    EXPECT_EQ(findRegion(12.1, 20.3, {0, 20, 60, 60}), RessBounds{});
}

TEST(Shading, AxialEndsWhereItIsNotExtended) {
    for (const bool extend0 : {false, true}) {
        for (const bool extend1 : {false, true}) {
            Shading shading(kGray, GMatrix(), kClip, 1, 0);
            shading.SetFunctions({Identity()}, 0, 1);
            const RessPtr region = shading.SetAxial({20, 20}, {40, 40}, 0, 1, extend0, extend1);
            EXPECT_EQ(GrayAt(shading, region, 5, 10), extend0 ? 0 : -1);
            EXPECT_NEAR(GrayAt(shading, region, 30, 30), 0.5, 0.001);
            EXPECT_NEAR(GrayAt(shading, region, 45, 15), 0.5, 0.001);
            EXPECT_EQ(GrayAt(shading, region, 50, 50), extend1 ? 1 : -1);
        }
    }
    Shading point(kGray, GMatrix(), kClip, 1, 0);
    EXPECT_FALSE(point.SetAxial({5, 5}, {5, 5}, 0, 1, true, false));
}

// Tries the circles one by one, from the last to the first, until one has the point on it.
float FindGray(const Circle& first, const Circle& last, Point p, bool extend0, bool extend1) {
    constexpr double kStep = 1.0 / 16;
    double before = 0;
    for (double s = extend1 ? 50 : 1; s >= (extend0 ? -50 : 0); s -= kStep) {
        const double r = first.r + s * (last.r - first.r);
        const double x = first.x + s * (last.x - first.x), y = first.y + s * (last.y - first.y);
        const double outside = std::hypot(p.x - x, p.y - y) - r;
        if (r >= 0 && before != 0 && before * outside <= 0)
            return static_cast<float>(std::clamp(s + kStep / 2, 0.0, 1.0));
        before = r >= 0 ? outside : 0;
    }
    return -1;
}

TEST(Shading, RadialPaintsTheLastCircle) {
    const std::pair<Circle, Circle> kCircles[] = {
        {{30, 30, 0}, {30, 30, 20}},                                    // around one centre
        {{30, 30, 20}, {30, 30, 5}},      {{25, 30, 5}, {30, 30, 20}},  // one inside the other
        {{15, 30, 5}, {45, 30, 10}},      {{45, 30, 10}, {15, 30, 5}},  // apart
        {{25, 30, 12.3}, {35, 30, 12.3}},                               // crossing, of one size
        {{20.5, 30, 0}, {30.5, 30, 10}},                                // touching from inside
    };
    for (const auto& [first, last] : kCircles) {
        for (const int extend : {0, 3}) {
            Shading shading(kGray, GMatrix(), kClip, 1, 0);
            shading.SetFunctions({Identity()}, 0, 1);
            const RessPtr region = shading.SetRadial(first, last, 0, 1, extend & 1, extend & 2);
            int32_t different = 0;
            for (int32_t y = 0; y < 60; ++y) {
                for (int32_t x = 0; x < 60; ++x) {
                    const Point p{static_cast<double>(x), static_cast<double>(y)};
                    const float wanted = FindGray(first, last, p, extend & 1, extend & 2);
                    different += std::abs(GrayAt(shading, region, x, y) - wanted) > 0.07f;
                }
            }
            // Two circles that nearly touch can fall between two steps.
            EXPECT_LT(different, 40) << first.x << " " << first.r << " to " << last.x << " " << last.r << ", "
                                     << extend;
        }
    }
}

// Vertices come one by one, patches at once.
class TestMesh : public Shading::MeshSource {
  public:
    explicit TestMesh(Shading::Mesh mesh) : mesh_(std::move(mesh)) {}

    Shading::Mesh ReadPiece() override {
        const size_t i = next_++;
        if (i >= mesh_.points.size()) return {};
        if (mesh_.flags.size() == mesh_.points.size()) {
            return {{mesh_.points[i]}, {mesh_.colours[i]}, {mesh_.flags[i]}, 1};
        }
        next_ = mesh_.points.size();
        return mesh_;
    }
    void Restart() override { next_ = 0; }

  private:
    const Shading::Mesh mesh_;
    size_t next_ = 0;
};

Shading::MeshSourcePtr Vertices(std::vector<Point> points, std::vector<float> colours,
                                std::vector<uint8_t> flags = {}) {
    if (flags.empty()) flags.resize(points.size());
    return std::make_unique<TestMesh>(Shading::Mesh{std::move(points), std::move(colours), std::move(flags), 1});
}

TEST(Shading, TrianglesBlendTheirCorners) {
    Shading shading(kGray, GMatrix(), kClip, 1, 0);
    // A square of two triangles, a third on top of its middle, and one that has nothing to continue.
    const RessPtr region =
        shading.SetFreeFormMesh(Vertices({{9, 9}, {0, 0}, {40, 0}, {0, 40}, {40, 40}, {15, 15}, {25, 15}, {15, 25}},
                                         {1, 0, 1, 0, 1, 0.25f, 0.25f, 0.25f}, {1, 0, 0, 0, 1, 0, 0, 0}));
    ASSERT_TRUE(region);
    EXPECT_EQ(region->GetArea(), 1600);  // neither gaps nor edges too much
    for (int32_t x = 0; x < 40; ++x) {
        for (const int32_t y : {0, 7, 39}) EXPECT_NEAR(GrayAt(shading, region, x, y), (x + 0.5) / 40, 0.001);
    }
    EXPECT_FLOAT_EQ(GrayAt(shading, region, 17, 17), 0.25);
    EXPECT_NEAR(GrayAt(shading, region, 20, 3), 20.5 / 40, 0.001);  // back up
}

TEST(Shading, TrianglesConvertTheirColours) {
    TriangleMeshShadingResolver triangle({{{0, 0}, {60, 0}, {0, 60}}, {0.25f, 0.25f, 0.25f}, {}, 1}, {0, 1, 2});
    const auto toTwo = [](std::vector<float>& colours) { colours = {1, 0.5f, 1, 0.5f, 1, 0.5f}; };
    ASSERT_TRUE(triangle.ConvertColours(toTwo));
    float colour[2] = {};
    triangle.Resolve(10, 10, 1, 1, 2, colour);
    EXPECT_NEAR(colour[0], 1, 1e-6);
    EXPECT_NEAR(colour[1], 0.5, 1e-6);
}

TEST(Shading, LatticesAreRowsOfVertices) {
    Shading shading(kGray, {2, 0, 0, -2, 0, 60}, kClip, 1, 0);
    const RessPtr region = shading.SetLatticeMesh(
        Vertices({{0, 0}, {15, 0}, {30, 0}, {0, 30}, {15, 30}, {30, 30}, {99, 99}}, {0, 0.5, 1, 0, 0.5, 1, 0}), 3);
    ASSERT_TRUE(region);
    EXPECT_EQ(region->GetArea(), 3600);
    EXPECT_NEAR(GrayAt(shading, region, 45, 10), 45.5 / 60, 0.001);
}

// A square patch whose control points are spread evenly.
std::vector<Point> FlatPatch(double x, double y, double side) {
    const double a = side / 3, b = 2 * side / 3;
    return {{x, y},
            {x + a, y},
            {x + b, y},
            {x + side, y},
            {x + side, y + a},
            {x + side, y + b},
            {x + side, y + side},
            {x + b, y + side},
            {x + a, y + side},
            {x, y + side},
            {x, y + b},
            {x, y + a}};
}

TEST(Shading, PatchesBlendFourCorners) {
    Shading shading(kGray, GMatrix(), kClip, 1, 0);
    auto points = FlatPatch(0, 0, 30);
    // A second one goes on from the right edge.
    const auto next = FlatPatch(30, 0, 30);
    // Its first side is the shared one, downwards; the rest follows around the edge.
    for (const int i : {8, 7, 6, 5, 4, 3, 2, 1}) points.push_back(next[static_cast<size_t>(i)]);
    const RessPtr region = shading.SetCoonsPatchMesh(Vertices(points, {0, 1, 1, 0, 0, 0}, {0, 0xFD}));
    ASSERT_TRUE(region);
    EXPECT_EQ(region->GetBounds(), (RessBounds{0, 0, 60, 30}));
    EXPECT_EQ(region->GetArea(), 1800);
    for (int32_t x = 0; x < 60; ++x) {
        const double wanted = x < 30 ? (x + 0.5) / 30 : (59.5 - x) / 30;
        EXPECT_NEAR(GrayAt(shading, region, x, 11), wanted, 0.01) << x;
    }
}

TEST(Shading, MagnifiedPatchesCostWhatIsSeen) {
    for (const double zoom : {1.0, 1e3, 1e6}) {
        Shading shading(kGray, {zoom, 0, 0, zoom, 30, 30}, kClip, 1, 0);
        auto points = FlatPatch(-15, -15, 30);
        points[1].y -= 40;  // one edge bulges
        const RessPtr region = shading.SetCoonsPatchMesh(Vertices(points, {0, 1, 1, 0}, {0}));
        ASSERT_TRUE(region);
        EXPECT_NEAR(GrayAt(shading, region, 30, 30), 0.5, 0.1);
        EXPECT_EQ(region->GetBounds().x0, zoom > 1 ? 0 : 15);
    }
}

// At their finest, the first thousand of these patches take all points that a mesh may have.
TEST(Shading, ManyPatchesGetCoarserAndNoneIsLeftOut) {
    constexpr int32_t kCount = 1200, kSide = 1000;
    Shading::Mesh mesh{{}, std::vector<float>(4 * kCount, 0.5f), std::vector<uint8_t>(kCount), 1};
    for (int32_t i = 0; i < kCount; ++i) {
        auto points = FlatPatch(i * kSide, -kSide / 2, kSide);
        points[1].y -= 300, points[4].x += 300;
        mesh.points.insert(mesh.points.end(), points.begin(), points.end());
    }
    Shading shading(kGray, GMatrix(), {0, 0, kCount * kSide, 1}, 1, 0);
    const RessPtr region = shading.SetCoonsPatchMesh(std::make_unique<TestMesh>(std::move(mesh)));
    EXPECT_EQ(GrayAt(shading, region, kCount * kSide - kSide / 2, 0), 0.5);
}

TEST(Shading, TakesTheFirstOutputOfEachFunction) {
    auto wide = std::make_shared<FunctionType2>();
    wide->domain = {0, 1}, wide->c0 = wide->c1 = {0.25, 1, 1, 1};
    wide->Validate();
    Shading shading({{0, 1}, {0, 1}}, GMatrix(), kClip, 1, 0);
    shading.SetFunctions({Identity(), wide}, 0, 1);
    shading.SetAxial({0, 0}, {60, 0}, 0, 1, false, false);
    ColourValue colour;
    shading.Resolve(colour, 0, 30, 31);
    EXPECT_EQ(colour.colours, (std::vector<float>{0.5, 0.25}));
}

TEST(Shading, RefusesFunctionsThatDoNotFit) {
    Shading shading({{0, 1}, {0, 1}, {0, 1}}, GMatrix(), kClip, 1, 0);
    EXPECT_THROW(shading.SetFunctions({}, 0, 1), Exception);
    EXPECT_THROW(shading.SetFunctions({Identity()}, 0, 1), Exception);
    EXPECT_THROW(shading.SetFunctions({Identity(), Identity()}, 0, 1), Exception);
    EXPECT_NO_THROW(shading.SetFunctions({Identity(), Identity(), Identity()}, 0, 1));
    EXPECT_THROW(shading.SetFunctionBased(GMatrix(), {0, 0, 1, 1}, {Identity(), Identity(), Identity()}), Exception);
}

}  // namespace
}  // namespace GraphicsTools
