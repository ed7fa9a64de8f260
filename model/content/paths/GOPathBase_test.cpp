#include "model/content/paths/GOPathBase.h"

#include <gtest/gtest.h>

#include "model/content/paths/GOPath.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/GOModel.h"

namespace {

// The records of each sub-path, by their opcodes.
std::string GetSubPaths(std::initializer_list<GPathOpcode> opcodes) {
    GPathData data;
    double x = 0;
    for (GPathOpcode opcode : opcodes) {
        ++x;
        switch (opcode) {
            case GPathOpcode::MoveTo:
                data.MoveTo({x, 0});
                break;
            case GPathOpcode::Rect:
                data.AppendRectOriginSize({x, 0}, {1, 1});
                break;
            case GPathOpcode::ClosePath:
                data.ClosePath();
                break;
            default:
                data.LineTo({x, 0});
        }
    }
    const GOPath path(GOGraphicsState(), data, GMatrix());
    std::string text;
    for (int32_t i = 0; i < path.GetSubPathCount(); ++i) {
        for (GPathDataIterator record(path.GetSubPath(i)->GetPathData()); record.Next();) {
            text += "?mrlcvyh"[static_cast<int>(record.GetOpcode())];
            if (record.GetOpcode() != GPathOpcode::ClosePath) text += std::to_string(int(record.GetPoint().x));
        }
        text += ' ';
    }
    return text;
}

TEST(GOPathBaseTest, DrawingGoesOnFromAClosedSubPath) {
    using enum GPathOpcode;
    GOInitialize();
    EXPECT_EQ(GetSubPaths({MoveTo, LineTo, LineTo}), "m1l2l3 ");
    EXPECT_EQ(GetSubPaths({MoveTo, LineTo, ClosePath, LineTo}), "m1l2h m1l4 ");
    EXPECT_EQ(GetSubPaths({Rect, LineTo, MoveTo, LineTo}), "m1l2l2l1h m1l2 m3l4 ");
    EXPECT_EQ(GetSubPaths({LineTo, ClosePath, MoveTo}), "m3 ");
    GOTerminate();
}

TEST(GOPathBaseTest, BoundsReachTheOrigin) {
    GOInitialize();
    GPathData data;
    data.MoveTo({5, 6});
    data.LineTo({0, 0});
    GRect bounds;
    GOPath(GOGraphicsState(), data, GMatrix()).GetBounds(bounds, 0);
    EXPECT_EQ(bounds, (GRect{0, 0, 5, 6}));
    GOTerminate();
}

TEST(GOPathBaseTest, SubPathsComeAndGo) {
    GOInitialize();
    {
        GOPath path;
        for (int i = 0; i < 3; ++i) {
            auto subPath = std::make_unique<GOSubPath>();
            subPath->SetRect({0, 0, i + 1.0, 1});
            path.ReplaceSubPath(-1, std::move(subPath));
        }
        GRect bounds;
        path.GetBounds(bounds, 0);
        EXPECT_EQ(bounds.x1, 3);
        const std::unique_ptr<GOSubPath> removed = path.RemoveSubPath(path.GetSubPath(2));
        EXPECT_EQ(path.RemoveSubPath(removed.get()), nullptr);
        EXPECT_EQ(path.RemoveSubPathAt(2), nullptr);
        removed->LineTo({9, 9});
        path.SetMatrix({10, 0, 0, 10, 0, 0});
        path.GetBounds(bounds, 0);
        EXPECT_EQ(bounds.x1, 20);
    }
    GOTerminate();
}

}  // namespace
