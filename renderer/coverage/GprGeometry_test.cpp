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
