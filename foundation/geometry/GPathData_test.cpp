#include "foundation/geometry/GPathData.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

// The outline in words that a person can compare.
static std::string Describe(const GPathData& path) {
    std::ostringstream text;
    auto add = [&](GPoint p) { text << " " << p.x << "," << p.y; };
    for (GPathDataIterator i(path); i.Next();) {
        text << "?MRLCVYZ"[static_cast<int>(i.GetOpcode())];
        int32_t numbers = GGetPathNumberCount(static_cast<uint8_t>(i.GetOpcode()));
        if (numbers >= 2) add(i.GetPoint());
        if (numbers >= 4) add(i.GetPoint2());
        if (numbers >= 6) add(i.GetPoint3());
        text << " ";
    }
    return text.str();
}

TEST(GPathData, PacksRecords) {
    GPathData path;
    path.MoveTo({1, 1});
    path.LineTo({5, 1});
    path.CurveTo({1, 2}, {3, 4}, {5, 6});
    path.ClosePath();
    EXPECT_EQ(path.GetBuffer().GetLength(), 84);
    EXPECT_EQ(Describe(path), "M 1,1 L 5,1 C 1,2 3,4 5,6 Z ");
    GPoint point;
    path.GetCurrentPoint(point);
    EXPECT_EQ(point, (GPoint{1, 1}));
    EXPECT_TRUE(path.IsClosed());
    path.CurveTo6({7, 7}, {8, 9});
    path.GetCurrentPoint(point);
    EXPECT_EQ(point, (GPoint{8, 9}));
    EXPECT_FALSE(path.IsClosed());
    path.AppendRect({2, 3, 10, 10});
    path.GetCurrentPoint(point);
    EXPECT_EQ(point, (GPoint{2, 3}));
    EXPECT_EQ(path.CountPoints(), 8);
}

TEST(GPathData, KeepsUnboundedRectangles) {
    GPathData path;
    path.SetRect({0, 0, INFINITY, 10});
    EXPECT_EQ(Describe(path), "R 0,0 inf,inf ");
}

TEST(GPathData, Transforms) {
    GPathData path;
    path.SetRect({1, 2, 3, 5});
    path.MoveTo({1, 0});
    path.CurveTo5({1, 2}, {3, 4});
    path.ClosePath();
    path.Transform({0, 1, -1, 0, 0, 0});
    EXPECT_EQ(Describe(path), "M -2,1 L -2,3 L -5,3 L -5,1 Z M 0,1 V -2,1 -4,3 Z ");
}

TEST(GPathData, OpensTheLastSubpath) {
    GPathData path;
    path.OpenLastSubpath();
    EXPECT_TRUE(path.IsEmpty());
    path.MoveTo({0, 0});
    path.LineTo({1, 0});
    path.ClosePath();
    path.ClosePath();
    path.OpenLastSubpath();
    EXPECT_EQ(Describe(path), "M 0,0 L 1,0 ");
    path.AppendRect({1, 2, 3, 4});
    path.ClosePath();
    path.OpenLastSubpath();
    EXPECT_EQ(Describe(path), "M 0,0 L 1,0 M 1,2 L 3,2 L 3,4 L 1,4 ");
}

TEST(GPathData, SurvivesDamagedRecords) {
    GPathData path;
    path.MoveTo({0, 0});
    path.GetBuffer().AppendByte(9);
    path.LineTo({1, 0});
    EXPECT_EQ(Describe(path), "M 0,0 ? L 1,0 ");
    path.GetBuffer().SetLength(path.GetBuffer().GetLength() - 1);
    EXPECT_EQ(Describe(path), "M 0,0 ? ");
    path.OpenLastSubpath();
    GPoint point;
    path.GetBuffer().AssignBytes("\7", 1);
    path.GetFirstPoint(point);
    path.Transform(GMatrix());
    EXPECT_TRUE(path.IsEmpty());
}
