#include "foundation/GGuards.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"

TEST(GGuards, SaturatesNumbers) {
    EXPECT_EQ(GToInt32(1e300), INT32_MAX);
    EXPECT_EQ(GToInt32(-INFINITY), INT32_MIN);
    EXPECT_EQ(GToInt32(-2147483648.9), INT32_MIN);
    EXPECT_EQ(GToInt32(2147483646.9), INT32_MAX - 1);
    EXPECT_EQ(GToInt32(NAN), 0);
    EXPECT_EQ(GToInt32(INT64_MIN), INT32_MIN);
}

TEST(GGuards, KnowsTheSizeOfHonestRows) {
    EXPECT_EQ(GRowSize(3, 3, 1), 2);
    EXPECT_EQ(GRowSize(kMaxImageSide, 32, 16), kMaxImageSide * 64);
    const int64_t kBad[][3] = {{0, 1, 8},
                               {1, 0, 8},
                               {1, 1, 0},
                               {-5, 1, 8},
                               {INT32_MAX, 1, 8},
                               {INT64_MAX, INT64_MAX, 32},
                               {1 << 20, 1 << 20, 8},
                               {1, 1, INT64_MAX}};
    for (const auto& row : kBad) EXPECT_THROW(GRowSize(row[0], row[1], row[2]), GSimpleException) << row[0];
}

TEST(GGuards, EndsChainsAndRecursion) {
    GVisitedSet<int32_t> visited;
    EXPECT_TRUE(visited.Add(5));
    EXPECT_TRUE(visited.Add(0));
    EXPECT_FALSE(visited.Add(5));

    int32_t depth = 0;
    int32_t deepest = 0;
    auto recurse = [&](auto& self) -> void {
        GDepthGuard guard(depth, 3);
        if (!guard) return;
        deepest = depth;
        self(self);
        self(self);
    };
    recurse(recurse);
    EXPECT_EQ(deepest, 3);
    EXPECT_EQ(depth, 0);
}

TEST(GGuards, ASpentBudgetStaysSpent) {
    GWorkBudget::SpendPixels(INT64_MAX);
    {
        GWorkBudget budget(2, 100, 100);
        GWorkBudget::SpendOperations(2);
        EXPECT_FALSE(GWorkBudget::IsSpent());
        for (int i = 0; i < 2; ++i) EXPECT_THROW(GWorkBudget::SpendOperations(), GSimpleException);
        EXPECT_NO_THROW(GWorkBudget::SpendDecodedBytes(100));
        EXPECT_TRUE(GWorkBudget::IsSpent());
    }
    EXPECT_FALSE(GWorkBudget::IsSpent());
}
