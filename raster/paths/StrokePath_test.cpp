#include "raster/paths/StrokePath.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "foundation/text/GString.h"
#include "raster/functions/Function.h"

namespace GraphicsTools::Private {
namespace {

struct Recorder : SimplePathInterface {
    void MoveTo(double x, double y) override { polygons.push_back({{x, y}}); }
    void LineTo(double x, double y) override { polygons.back().push_back({x, y}); }
    void CurveTo(Point, Point, Point) override { ADD_FAILURE(); }
    void ClosePath() override {}
    void Finish() override {}

    std::vector<std::vector<Point>> polygons;
};

// With a radius of 10, a half turn takes 7 steps.
TEST(StrokePath, EmitsOnePolygonForEachPiece) {
    using enum LineJoin;
    const struct {
        const char* name;
        std::vector<Point> points;
        bool isClosed;
        LineCap cap;
        LineJoin join;
        std::vector<size_t> corners;
    } kCases[] = {
        {"butt", {{50, 0}}, false, LineCap::Butt, Miter, {4}},
        {"square", {{50, 0}}, false, LineCap::Square, Miter, {4, 4, 4}},
        {"round", {{50, 0}}, false, LineCap::Round, Miter, {4, 8, 8}},
        {"dot", {{0, 1e-4}}, false, LineCap::Round, Miter, {14}},
        {"no dot", {{0, 0}}, false, LineCap::Square, Round, {}},
        {"only a move", {}, false, LineCap::Round, Round, {}},
        {"closed point", {}, true, LineCap::Butt, Round, {14}},
        {"closed point, mitred", {}, true, LineCap::Round, Miter, {}},
        {"right angle", {{50, 0}, {50, 0}, {50, 50}}, false, LineCap::Butt, Miter, {4, 4, 4}},
        {"five degrees", {{50, 0}, {150, 8.75}}, false, LineCap::Butt, Miter, {4, 3, 4}},
        {"back, round", {{50, 0}, {20, 0}}, false, LineCap::Butt, Round, {4, 9, 4}},
        {"back, mitred", {{50, 0}, {20, 0}}, false, LineCap::Butt, Miter, {4, 4}},
        {"triangle", {{50, 0}, {0, 50}}, true, LineCap::Round, Bevel, {4, 3, 4, 3, 4, 3}},
        {"closed line", {{50, 0}}, true, LineCap::Round, Bevel, {4, 8, 8}},
    };
    for (const auto& c : kCases) {
        Recorder sink;
        StrokePath stroker({}, 72, 72, 10, c.cap, c.join, 10, sink);
        stroker.MoveTo(0, 0);
        for (const Point p : c.points) stroker.LineTo(p.x, p.y);
        if (c.isClosed) stroker.ClosePath();
        stroker.Finish();
        std::vector<size_t> corners;
        for (const auto& polygon : sink.polygons) corners.push_back(polygon.size());
        EXPECT_EQ(corners, c.corners) << c.name;
    }
}

TEST(StrokePath, RefusesCallsOutOfOrder) {
    Recorder sink;
    StrokePath stroker({}, 72, 72, 1, LineCap::Butt, LineJoin::Miter, 10, sink);
    const auto complaint = [](const std::function<void()>& call) {
        try {
            call();
        } catch (const Exception& failure) {
            return failure.GetMessageText();
        }
        return GString();
    };
    EXPECT_EQ(complaint([&] { stroker.LineTo(1, 1); }), GString("Illegal lineto in StrokePath::Lineto()"));
    stroker.MoveTo(0, 0);
    EXPECT_EQ(complaint([&] { stroker.CurveTo({}, {}, {}); }), GString("Unflattened path escaped into StrokePath"));
    stroker.Finish();
    EXPECT_EQ(complaint([&] { stroker.ClosePath(); }), GString("Illegal closepath in StrokePath::Closepath()"));
    EXPECT_EQ(complaint([&] { stroker.EndCurve(); }), GString("Illegal lineto in StrokePath::Lineto()"));
    EXPECT_TRUE(sink.polygons.empty());
}

}  // namespace
}  // namespace GraphicsTools::Private
