#include "renderer/coverage/GprGeometry.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(GprGeometry, HandsOutlinesToTheShadings) {
    GPathData data;
    data.AppendRect({0, 0, 2, 1});
    data.MoveTo({0, 0});
    data.LineTo({1, 0});
    data.CurveTo({2, 0}, {2, 1}, {1, 1});
    data.CurveTo5({0, 1}, {0, 2});
    data.CurveTo6({0, 3}, {1, 3});
    data.ClosePath();
    GraphicsTools::Path path;
    GprPathDataToGraphicsPath({10, 0, 0, 1, 5, 0}, data, path);
    std::string text;
    for (const GraphicsTools::PathElement& element : path.GetElements()) {
        text += "mlch"[element.kind];
        if (element.kind != GraphicsTools::PathElement::ClosePath)
            text += std::to_string(std::lround(element.x)) + "," + std::to_string(std::lround(element.y));
        text += ' ';
    }
    EXPECT_EQ(text, "m5,0 l25,0 l25,1 l5,1 h m5,0 l15,0 c25,0 c25,1 c15,1 c15,1 c5,1 c5,2 c5,3 c15,3 c15,3 h ");
}

TEST(GprGeometry, TransformsWholeNumbersWithTheirInfinities) {
    const struct {
        GprPixelRect rect;
        GprIntMatrix matrix;
        GprPixelRect expected;
    } kCases[] = {
        {{2, 5, 7, 9}, {3, 0, 0, 3, 0, 0}, {6, 15, 21, 27}},
        {{2, 5, 7, 9}, {0, 1, -1, 0, 10, 1}, {1, 3, 5, 8}},
        {{2, 5, INT32_MAX, 9}, {-3, 0, 0, 3, -1, 0}, {INT32_MIN, 15, -7, 27}},
        {{2, 5, 1 << 30, 9}, {3, 0, 0, 3, -1, 0}, {5, 15, INT32_MAX, 27}},
    };
    for (auto [rect, matrix, expected] : kCases) {
        GprTransformIntRect(rect, matrix);
        EXPECT_EQ(rect, expected);
    }
    GprIntPoint point{INT32_MAX, INT32_MIN};
    GprTransformIntPoint(point, {1, 0, 1, -1, 0, 0});
    EXPECT_EQ(point.x, INT32_MAX);  // both infinities meet
    EXPECT_EQ(point.y, INT32_MAX);
}
