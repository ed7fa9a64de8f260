#include "raster/paths/RasPath.h"

#include <algorithm>
#include <cmath>

namespace GraphicsTools::Private {

namespace {

constexpr size_t kEdgesPerBatch = 65536;

// A little beyond all pixels that are looked at.
constexpr double kBorder = Path::kRange + 100;

FixedPoint ToBorder(Point p) {
    return ToFixed({std::clamp(p.x, -kBorder, kBorder), std::clamp(p.y, -kBorder, kBorder)});
}

}  // namespace

void RasPath::MoveTo(double x, double y) {
    if (IsFinite({x, y})) start_ = current_ = {x, y};
}

void RasPath::LineTo(double x, double y) {
    if (!IsFinite({x, y})) return;
    AddLine(current_, {x, y});
    current_ = {x, y};
}

void RasPath::ClosePath() {
    LineTo(start_.x, start_.y);
    if (edges_.GetEdgeCount() >= kEdgesPerBatch) Finish();
}

void RasPath::Finish() {
    region_ = Unite(region_, edges_.BuildRegion(false));
}

// A wide pen or a long miter can leave the range although the path doesn't. What lies beyond the border is led along
// it, which changes nothing within.
void RasPath::AddLine(Point from, Point to) {
    for (const auto axis : {&Point::x, &Point::y}) {
        for (const double limit : {-kBorder, kBorder}) {
            if (std::min(from.*axis, to.*axis) >= limit || std::max(from.*axis, to.*axis) <= limit) continue;
            const double t = (limit - from.*axis) / (to.*axis - from.*axis);
            Point crossing{std::lerp(from.x, to.x, t), std::lerp(from.y, to.y, t)};
            crossing.*axis = limit;
            AddLine(from, crossing);
            return AddLine(crossing, to);
        }
    }
    edges_.AddEdge(ToBorder(from), ToBorder(to));
}

}  // namespace GraphicsTools::Private
