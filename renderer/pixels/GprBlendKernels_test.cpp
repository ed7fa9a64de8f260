#include "renderer/pixels/GprBlendKernels.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::Pointwise;

namespace {

struct Case {
    const char* what;
    GprBlendMode mode;
    GprOverprintSelection selection;
    std::vector<double> backdrop, source, expected;
    int32_t spots = 0;
};

TEST(GprBlendKernels, MixesColours) {
    using Mode = GprBlendMode;
    const Case cases[] = {
        {"ink multiplies on complements",
         Mode::Multiply,
         {},
         {0.2, 0.2, 0.2, 0.2},
         {0.5, 0.5, 0.5, 0.5},
         {0.6, 0.6, 0.6, 0.6}},
        {"soft light at a dark backdrop", Mode::SoftLight, {}, {0.25}, {0.75}, {0.375}},
        {"nothing dodges black", Mode::ColorDodge, {}, {0.0}, {1.0}, {0.0}},
        {"nothing burns white", Mode::ColorBurn, {}, {1.0}, {0.0}, {1.0}},
        {"luminosity clips", Mode::Luminosity, {}, {1, 0, 0}, {0.5, 0.5, 0.5}, {1, 0.285714, 0.285714}},
        {"luminosity takes black from the source",
         Mode::Luminosity,
         {},
         {0, 0, 0, 0.3},
         {0, 0, 0, 0.7},
         {0, 0, 0, 0.7}},
        {"hue keeps black of the backdrop", Mode::Hue, {}, {0, 0, 0, 0.3}, {0, 0, 0, 0.7}, {0, 0, 0, 0.3}},
        {"gray has no hue to take on", Mode::Hue, {}, {0.2}, {0.6}, {0.2}},
        {"gray is luminosity", Mode::Luminosity, {}, {0.2}, {0.6}, {0.6}},
        {"spots do not differ", Mode::Difference, {}, {0.9, 0.8}, {0.4, 0.3}, {0.5, 0.3}, 1},
        {"overprint leaves what is zero",
         Mode::Normal,
         {1, {}, {}},
         {0.3, 0.1, 0.2, 0.4, 0.9},
         {0, 0.5, 0, 0, 0.1},
         {0.3, 0.5, 0.2, 0.4, 0.9},
         1},
        {"overprint paints what is flagged",
         Mode::Normal,
         {0, {0, 1, 0}, {1}},
         {0.3, 0.1, 0.2, 0.4},
         {0, 0.5, 0, 0.7},
         {0.3, 0.5, 0.2, 0.7},
         1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const auto channels = static_cast<int32_t>(c.backdrop.size());
        GprBlendKernels kernels(c.mode, c.selection, channels - c.spots, c.spots);
        ASSERT_TRUE(kernels.HasProcessKernel());
        const double* result = kernels.Blend(c.backdrop.data(), c.source.data());
        EXPECT_THAT(std::vector<double>(result, result + channels), Pointwise(DoubleNear(1e-5), c.expected));
    }
}

TEST(GprBlendKernels, FiveComponentsOnlyKnowNormal) {
    EXPECT_FALSE(GprBlendKernels(GprBlendMode::Multiply, {}, 5, 0).HasProcessKernel());
}

}  // namespace
