#include "renderer/coverage/GprClipManager.h"

#include <gtest/gtest.h>

#include <vector>

#include "model/content/clips/GOClipPath.h"
#include "model/content/paths/GOPath.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/document/GOModel.h"

namespace {

GSharedObject<GOClipPath> MakeClip(const GRect& rect) {
    GPathData data;
    data.AppendRect(rect);
    auto clip = GMakeShared<GOClipPath>(GOPath(GOGraphicsState(), data, GMatrix()));
    clip->SetWindingRule(kNonZero);
    return clip;
}

// Long chains of clips share groups of their older members, and the manager keeps what it knows of them.
TEST(GprClipManagerTest, ClipsThatNarrowStepByStep) {
    constexpr int kSteps = 200;
    GOInitialize();
    {
        GprRasterizer rasterizer;
        GprClipManager clips(GMatrix(), {0, 0, 2 * kSteps, 10}, rasterizer);
        GOGraphicsState state;
        std::vector<GOGraphicsState> saved;
        for (int i = 0; i < kSteps; ++i) {
            state.AddClip(*MakeClip({double(i), 0, 2.0 * kSteps - i, 10}));
            saved.push_back(state);
            ASSERT_EQ(clips.GetClipMask(state.GetClipGroup())->GetBounds(), (GprPixelRect{i, 0, 2 * kSteps - i, 10}))
                << i;
        }
        for (int i : {7, 150, 8, 63, 64, 199, 0}) {
            const GprPixelRect narrowed{i, 0, 2 * kSteps - i, 10};
            EXPECT_EQ(clips.GetClipMask(saved[i].GetClipGroup())->GetBounds(), narrowed) << i;
        }
    }
    GOTerminate();
}

}  // namespace
