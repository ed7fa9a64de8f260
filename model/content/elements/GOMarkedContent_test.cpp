#include "model/content/elements/GOMarkedContent.h"

#include <gtest/gtest.h>

#include "model/content/elements/GOUnknownObject.h"
#include "model/document/GOModel.h"

namespace {

using Items = GArray<GSharedObject<GOMarkedContentProperty>>;

TEST(GOMarkedContentTest, NeighboursKeepTheirItems) {
    const auto state = GMakeShared<GOMarkedContentState>();
    state->AppendItem(new GOMarkedContentProperty("Span"));
    GOUnknownObject first, second;
    first.SetMarkedContentState(state.Get());
    second.SetMarkedContentState(state.Get());
    first.SetItems({});
    EXPECT_EQ(first.GetItems().GetCount(), 0);
    ASSERT_EQ(second.GetItems().GetCount(), 1);
    EXPECT_EQ(second.GetItems()[0]->GetTag(), "Span");
}

// Each level is a state of its own: they share what lies outside, and go without a call for each level.
TEST(GOMarkedContentTest, NestsWithoutEnd) {
    constexpr int32_t kLevels = 300'000;
    Items items;
    {
        auto state = GMakeShared<GOMarkedContentState>();
        for (int32_t i = 0; i < kLevels; ++i) {
            state = GMakeShared<GOMarkedContentState>(*state);
            state->AppendItem(new GOMarkedContentProperty(GBuffer(i)));
        }
        EXPECT_EQ(state->GetCount(), kLevels);
        items = state->GetItems();
    }
    EXPECT_EQ(items.GetFirst()->GetTag(), "0");
    EXPECT_EQ(items.GetLast()->GetTag(), GBuffer(kLevels - 1));
}

}  // namespace
