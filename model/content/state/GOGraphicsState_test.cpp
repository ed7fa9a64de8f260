#include "model/content/state/GOGraphicsState.h"

#include <gtest/gtest.h>

#include <set>

#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/clips/GOTextClippingGroup.h"
#include "model/content/paths/GOPath.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/document/GOModel.h"

namespace {

class GOGraphicsStateTest : public testing::Test {
  protected:
    GOGraphicsStateTest() { GOInitialize(); }
    ~GOGraphicsStateTest() override { GOTerminate(); }
};

TEST_F(GOGraphicsStateTest, CopiesOneSubStateOnTheFirstChange) {
    GOGraphicsState saved;
    GOGraphicsState state(saved);
    state.SetLineWidth(3);
    const GOLineState* own = state.GetLineState();
    state.SetLineWidth(4);
    EXPECT_EQ(saved.GetLineWidth(), 1);
    EXPECT_EQ(state.GetLineState(), own);
    EXPECT_EQ(state.GetTextState(), saved.GetTextState());
    EXPECT_EQ(state.GetColorState(), saved.GetColorState());
    EXPECT_EQ(state.GetMatrixState(), saved.GetMatrixState());
    EXPECT_EQ(state.GetTransparencyState(), saved.GetTransparencyState());
}

TEST_F(GOGraphicsStateTest, ElementsKeepTheirValuesWhenOneChanges) {
    const GOGraphicsState state;
    GOPath first(state, GPathData(), GMatrix()), second(state, GPathData(), GMatrix());
    first.SetFillAlpha(0.5);
    first.SetLineWidth(7);
    first.SetMatrix({2, 0, 0, 2, 0, 0});
    EXPECT_EQ(second.GetFillAlpha(), 1);
    EXPECT_EQ(second.GetLineWidth(), 1);
    EXPECT_EQ(second.GetMatrix(), GMatrix());
    EXPECT_EQ(second.GetTransparencyState(), state.GetTransparencyState());
}

TEST_F(GOGraphicsStateTest, KnowsPaintingFlagsApart) {
    GOLineState line;
    line.SetFillRule(kEvenOdd);
    line.SetFillRule(kNonZero);
    line.SetFillRule(5);
    line.SetTextFill(kNotFilled);
    line.SetStroke(true);
    EXPECT_EQ(line.GetFillRule(), kNonZero);
    EXPECT_FALSE(line.IsTextFilled());
    EXPECT_FALSE(line.IsTextStroked());
    line.SetFillRule(kNotFilled);
    EXPECT_FALSE(line.IsFilled());
    EXPECT_TRUE(line.IsStroked());
}

TEST_F(GOGraphicsStateTest, BlendModesAreNeverNone) {
    GOTransparencyState state;
    GArray<GBuffer> names{"Multiply", "Screen"};
    state.SetBlendModes(names);
    EXPECT_EQ(state.GetBlendMode(), "Multiply");
    state.GetBlendModes(names);
    EXPECT_TRUE(names == (GArray<GBuffer>{"Multiply", "Screen"}));
    state.SetBlendModes({});
    EXPECT_EQ(state.GetBlendMode(), "Compatible");
}

GSharedObject<GOClipPath> MakeClip() {
    return GMakeShared<GOClipPath>(GOPath());
}

const GOClippingGroup& AsGroup(const GOClippingObject* clip) {
    return static_cast<const GOClippingGroup&>(*clip);
}

TEST_F(GOGraphicsStateTest, ClipsBecomeAGroup) {
    GOGraphicsState state;
    const auto first = MakeClip(), second = MakeClip(), third = MakeClip();
    state.AddClip(*first);
    EXPECT_EQ(state.GetClipGroup(), first.Get());
    state.AddClip(*second);
    const GOGraphicsState saved(state);
    state.AddClip(*third);
    ASSERT_EQ(AsGroup(saved.GetClipGroup()).GetCount(), 2);
    ASSERT_EQ(AsGroup(state.GetClipGroup()).GetCount(), 3);
    EXPECT_EQ(AsGroup(state.GetClipGroup()).GetAt(0), first.Get());
    EXPECT_EQ(AsGroup(state.GetClipGroup()).GetAt(2), third.Get());

    // The members of a text group add up, so it is never appended to.
    GOGraphicsState text;
    const auto texts = GMakeShared<GOTextClippingGroup>();
    text.AddClip(*texts);
    text.AddClip(*first);
    EXPECT_EQ(texts->GetCount(), 0);
    EXPECT_EQ(AsGroup(text.GetClipGroup()).GetAt(0), texts.Get());
}

void CollectClips(const GOClippingObject* clip, std::set<const GOClippingObject*>& clips, size_t& visits) {
    if (!clip->IsKindOf(GOType::ClippingGroup)) {
        clips.insert(clip);
        return;
    }
    for (int32_t i = 0; i < AsGroup(clip).GetCount(); ++i, ++visits)
        CollectClips(AsGroup(clip).GetAt(i), clips, visits);
}

// As content does that paints under every clip before it narrows the next.
TEST_F(GOGraphicsStateTest, ClipsThatAreSharedOneByOneStaySmall) {
    constexpr size_t kCount = 20'000;
    GOGraphicsState state;
    GOGraphicsState painted;
    int64_t copied = 0;
    for (size_t i = 0; i < kCount; ++i) {
        state.AddClip(*MakeClip());
        painted = state;
        if (i > 0) copied += AsGroup(state.GetClipGroup()).GetCount();
    }
    EXPECT_LT(copied, int64_t{kCount} * 60);
    std::set<const GOClippingObject*> clips;
    size_t visits = 0;
    CollectClips(state.GetClipGroup(), clips, visits);
    EXPECT_EQ(clips.size(), kCount);
    EXPECT_LT(visits, 2 * kCount);
}

}  // namespace
