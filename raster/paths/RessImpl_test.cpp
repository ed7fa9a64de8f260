#include "raster/paths/RessImpl.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace GraphicsTools {
namespace {

using Private::RessImpl_MRess;

constexpr int32_t kSide = 12;

// A region as a plain picture.
using Bitmap = std::vector<bool>;

Bitmap Draw(const RessPtr& region) {
    Bitmap picture(kSide * kSide);
    if (!region) return picture;
    for (int32_t y = 0; y < kSide; ++y) {
        std::vector<RessSpan> spans;
        region->GetRowSpans(y, spans);
        for (const RessSpan& span : spans) {
            for (int32_t x = span.x0; x < span.x1; ++x) picture[static_cast<size_t>(y * kSide + x)] = true;
        }
    }
    for (int32_t y = 0; y < kSide; ++y) {
        for (int32_t x = 0; x < kSide; ++x) {
            EXPECT_EQ(region->Contains(x, y), picture[static_cast<size_t>(y * kSide + x)]);
        }
    }
    EXPECT_EQ(region->GetArea(), std::count(picture.begin(), picture.end(), true));
    return picture;
}

// Overlapping rectangles, put together by the operation under test.
RessPtr RandomRegion(std::mt19937& random) {
    const auto below = [&](int32_t n) { return static_cast<int32_t>(random() % static_cast<unsigned>(n)); };
    RessPtr region;
    for (int32_t i = below(4) + 1; i > 0; --i) {
        const int32_t x = below(kSide - 1), y = below(kSide - 1);
        const auto part = MakeRectRegion({x, y, x + 1 + below(kSide - x), y + 1 + below(kSide - y)});
        region = region ? region->Unite(*part) : part;
    }
    return region;
}

// Bands are merged, none is empty at the ends, and one span alone is a rectangle.
void ExpectShortestForm(const RessPtr& region) {
    const auto* bands = dynamic_cast<const RessImpl_MRess*>(region.Get());
    if (!bands) return;
    EXPECT_GT(bands->GetSpans().size(), 1u);
    const auto& rows = bands->GetRows();
    const auto spansOf = [&](size_t i) {
        return std::vector<RessSpan>(bands->GetSpans().begin() + rows[i].firstSpan,
                                     bands->GetSpans().begin() + rows[i + 1].firstSpan);
    };
    EXPECT_FALSE(spansOf(0).empty());
    EXPECT_FALSE(spansOf(rows.size() - 2).empty());
    for (size_t i = 1; i + 1 < rows.size(); ++i) EXPECT_NE(spansOf(i), spansOf(i - 1));
}

TEST(RessImpl, OperationsAreThoseOfSets) {
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) {
        const RessPtr a = RandomRegion(random), b = RandomRegion(random);
        const Bitmap left = Draw(a), right = Draw(b);
        const auto expect = [&](const RessPtr& result, auto rule) {
            Bitmap wanted(left.size());
            for (size_t k = 0; k < wanted.size(); ++k) wanted[k] = rule(left[k], right[k]);
            EXPECT_EQ(Draw(result), wanted);
            ExpectShortestForm(result);
            return std::find(wanted.begin(), wanted.end(), true) != wanted.end();
        };
        expect(a->Unite(*b), [](bool p, bool q) { return p || q; });
        expect(a->Subtract(*b, false), [](bool p, bool q) { return p && !q; });
        expect(a->ExclusiveOr(*b), [](bool p, bool q) { return p != q; });
        EXPECT_EQ(a->Intersects(*b), expect(a->Intersect(*b), [](bool p, bool q) { return p && q; }));
        ASSERT_FALSE(HasFailure()) << "pair " << i;
    }
}

TEST(RessImpl, ResultsAreSharedOrSmallWherePossible) {
    const auto box = MakeRectRegion({0, 0, 10, 10});
    EXPECT_FALSE(box->Intersect(*MakeRectRegion({10, 0, 20, 10})));
    EXPECT_FALSE(box->Subtract(*box, false));
    EXPECT_TRUE(box->Unite(*MakeRectRegion({10, 0, 20, 10}))->IsEqual(*MakeRectRegion({0, 0, 20, 10})));

    const auto ring = box->Subtract(*MakeRectRegion({2, 2, 8, 8}), false);
    EXPECT_EQ(dynamic_cast<const RessImpl_MRess&>(*ring).GetRows().size(), 4u);
    EXPECT_EQ(ring->Intersect(*box), ring);
    EXPECT_EQ(ring->Unite(*box), box);
    // Without what lies above the hole.
    EXPECT_EQ(box->Subtract(*MakeRectRegion({2, 2, 8, 8}), true)->GetBounds(), (RessBounds{0, 2, 10, 10}));
}

TEST(RessImpl, CloseGapsOnlyClosesHairlines) {
    const auto close = [](std::vector<RessRow> rows, std::vector<RessSpan> spans) {
        RessImpl_MRess region(std::move(rows), std::move(spans));
        region.CloseGaps();
        return region.GetSpans();
    };
    using Spans = std::vector<RessSpan>;
    EXPECT_EQ(close({{0, 0}, {4, 2}}, {{0, 5}, {6, 9}}), (Spans{{0, 9}}));
    EXPECT_EQ(close({{0, 0}, {4, 2}}, {{0, 5}, {7, 9}}), (Spans{{0, 5}, {7, 9}}));
    EXPECT_EQ(close({{0, 0}, {4, 1}, {5, 3}, {9, 4}}, {{0, 9}, {0, 5}, {8, 9}, {0, 9}}),
              (Spans{{0, 9}, {0, 9}, {0, 9}}));
    EXPECT_EQ(close({{0, 0}, {4, 2}, {5, 4}, {9, 5}}, {{0, 4}, {9, 12}, {0, 5}, {8, 9}, {0, 9}}),
              (Spans{{0, 4}, {9, 12}, {0, 5}, {8, 9}, {0, 9}}));
    // Two tips that begin in the same row.
    EXPECT_EQ(close({{0, 0}, {4, 1}, {5, 3}, {9, 4}}, {{0, 2}, {0, 2}, {8, 9}, {0, 9}}),
              (Spans{{0, 2}, {0, 2}, {8, 9}, {0, 9}}));
}

}  // namespace
}  // namespace GraphicsTools
