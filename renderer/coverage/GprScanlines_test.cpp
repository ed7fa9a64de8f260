#include "renderer/coverage/GprScanlines.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr GprPixelRect kArea{-4, -3, 21, 9};

// The same set operation on plain arrays, to hold the spans against.
struct Plain {
    std::vector<int> covers = std::vector<int>(static_cast<size_t>(kArea.Width() * kArea.Height()));

    int& At(int32_t x, int32_t y) { return covers[static_cast<size_t>((y - kArea.y0) * kArea.Width() + x - kArea.x0)]; }
    explicit Plain(const GprScanlines& mask) {
        for (const auto& row : mask.GetRows()) {
            for (uint32_t i = 0; i < row.count; ++i) {
                const auto& span = mask.GetSpans(row)[i];
                for (int32_t x = span.x; x < span.End(); ++x) {
                    At(x, row.y) = mask.GetCovers(span)[span.IsSolid() ? 0 : x - span.x];
                }
            }
        }
    }
};

GprScanlines RandomMask(std::mt19937& random) {
    GprScanlines mask;
    GprScanline writer(mask);
    const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    for (int32_t y = kArea.y0; y < kArea.y1; ++y) {
        if (below(4) == 0) continue;
        for (int32_t x = kArea.x0 + below(5); x < kArea.x1;) {
            const int32_t length = std::min(1 + below(4), kArea.x1 - x);
            const unsigned cover = below(3) ? 255 : static_cast<unsigned>(1 + below(254));
            if (below(2)) {
                writer.add_span(x, length, cover);
            } else {
                for (int32_t i = 0; i < length; ++i) writer.add_cell(x + i, static_cast<unsigned>(below(256)));
            }
            x += length + below(4);
        }
        writer.finalize(y);
    }
    mask.UpdateBounds();
    return mask;
}

int Scaled(int product) {
    return product == 65025 ? 255 : product >> 8;
}

TEST(GprScanlines, SetOperationsAgreeWithPixels) {
    std::mt19937 random(7);
    for (int round = 0; round < 300; ++round) {
        const GprScanlines a = RandomMask(random), b = RandomMask(random);
        GprScanlines united, common, rest;
        GprScanlines::Unite(a, b, united);
        GprScanlines::Intersect(a, b, common);
        GprScanlines::Subtract(a, b, rest);
        const Plain pa(a), pb(b), pu(united), pc(common), pr(rest);
        for (size_t i = 0; i < pa.covers.size(); ++i) {
            const int ca = pa.covers[i], cb = pb.covers[i];
            // Where one side is all or nothing, a single pixel may lose one level that a solid span keeps.
            const int slack = ca % 255 == 0 || cb % 255 == 0 ? 1 : 0;
            ASSERT_NEAR(pu.covers[i], Scaled(65025 - (255 - ca) * (255 - cb)), slack);
            ASSERT_NEAR(pc.covers[i], Scaled(ca * cb), slack);
            ASSERT_NEAR(pr.covers[i], Scaled(ca * (255 - cb)), slack);
        }
    }
}

TEST(GprScanlines, ChangesResolution) {
    GprScanlines mask;
    GprRectangleMask({-3, 0, 1, 3}, {-3, 0, 1, 3}, mask);
    mask.Downsample(3);
    Plain small(mask);
    EXPECT_EQ(mask.GetBounds(), (GprPixelRect{-1, 0, 1, 1}));
    EXPECT_EQ(small.At(-1, 0), 255);
    EXPECT_EQ(small.At(0, 0), 85);

    GprScanlines large;
    GprScanlines::Upsample(mask, 3, 0, 1, large);
    EXPECT_EQ(large.GetBounds(), (GprPixelRect{-3, 0, 3, 3}));
    EXPECT_EQ(Plain(large).At(2, 2), 85);
}

}  // namespace
