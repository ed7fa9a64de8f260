#include "raster/paths/Path.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "raster/paths/ScanConversion.h"

namespace GraphicsTools {

namespace {

// Nothing that far out can be told from its neighbours, and sums of such numbers still have all their digits.
constexpr double kFarthest = 50'000'000;

bool SameRow(double a, double b) {
    return std::floor(a) == std::floor(b);
}
bool SameEdge(double a, double b) {
    return std::ceil(a) == std::ceil(b);
}

}  // namespace

void Path::Extend(Point point) {
    if (box_.x0 > point.x) {
        box_.x0 = point.x;
    } else if (point.x > box_.x1) {
        box_.x1 = point.x;
    }
    if (box_.y0 > point.y) {
        box_.y0 = point.y;
    } else if (point.y > box_.y1) {
        box_.y1 = point.y;
    }
}

void Path::MoveTo(Point point) {
    if (!IsFinite(point)) return;
    start_ = {std::clamp(point.x, -kFarthest, kFarthest), std::clamp(point.y, -kFarthest, kFarthest)};
    if (elements_.empty() || elements_.back().kind != PathElement::MoveTo) elements_.emplace_back();
    elements_.back() = {PathElement::MoveTo, start_.x, start_.y};
}

bool Path::Add(PathElement::Kind kind, Point point) {
    if (!IsFinite(point)) return false;
    if (elements_.empty()) MoveTo(point);
    point = {std::clamp(point.x, -kFarthest, kFarthest), std::clamp(point.y, -kFarthest, kFarthest)};
    if (elements_.back().kind == PathElement::MoveTo) {
        if (elements_.size() == 1) box_ = {start_.x, start_.y, start_.x, start_.y};
        Extend(start_);
    }
    elements_.push_back({kind, point.x, point.y});
    Extend(point);
    return true;
}

void Path::LineTo(Point point) {
    Add(PathElement::LineTo, point);
}

void Path::CurveTo(Point control1, Point control2, Point end) {
    if (!IsFinite(control1) || !IsFinite(control2) || !IsFinite(end)) return;
    for (const Point point : {control1, control2, end}) Add(PathElement::Bezier, point);
}

void Path::CurveTo(Point control2, Point end) {
    CurveTo(elements_.empty() ? control2 : elements_.back().GetPoint(), control2, end);
}

void Path::ClosePath() {
    if (elements_.empty() || elements_.back().kind == PathElement::ClosePath) return;
    if (elements_.back().kind == PathElement::MoveTo) {
        Extend(start_);
        Extend({start_.x + 0.1, start_.y + 0.1});
    }
    elements_.push_back({PathElement::ClosePath, start_.x, start_.y});
}

void Path::Translate(double dx, double dy) {
    for (PathElement& element : elements_) element.x += dx, element.y += dy;
    start_ = {start_.x + dx, start_.y + dy};
    box_ = {box_.x0 + dx, box_.y0 + dy, box_.x1 + dx, box_.y1 + dy};
}

bool Path::ExceedsRange() const {
    return box_.x0 < -kRange || box_.x1 > kRange || box_.y0 < -kRange || box_.y1 > kRange;
}

bool Path::FitsRange() const {
    return box_.GetWidth() < kRange && box_.GetHeight() < kRange;
}

bool Path::IsPixelRectangle() const {
    const size_t count = elements_.size();
    if (count < 4 || count > 6 || elements_[0].kind != PathElement::MoveTo) return false;
    if (!std::all_of(&elements_[1], &elements_[4], [](const auto& e) { return e.kind == PathElement::LineTo; })) {
        return false;
    }
    const Point p[] = {elements_[0].GetPoint(), elements_[1].GetPoint(), elements_[2].GetPoint(),
                       elements_[3].GetPoint()};
    const bool backToStart = count > 4 && elements_[4].kind == PathElement::LineTo;
    if (backToStart && !(elements_[4].GetPoint() == p[0])) return false;
    if (count == 5 && !backToStart && elements_[4].kind != PathElement::ClosePath) return false;
    if (count == 6 && (!backToStart || elements_[5].kind != PathElement::ClosePath)) return false;

    if (std::abs(p[1].x - p[0].x) <= std::abs(p[1].y - p[0].y)) {
        const bool rows = p[1].y <= p[0].y ? SameRow(p[1].y, p[2].y) && SameEdge(p[0].y, p[3].y)
                                           : SameRow(p[0].y, p[3].y) && SameEdge(p[1].y, p[2].y);
        return rows && (p[2].x <= p[1].x ? SameRow(p[2].x, p[3].x) && SameEdge(p[0].x, p[1].x)
                                         : SameRow(p[0].x, p[1].x) && SameEdge(p[2].x, p[3].x));
    }
    const bool columns = p[1].x <= p[0].x ? SameRow(p[1].x, p[2].x) && SameEdge(p[0].x, p[3].x)
                                          : SameRow(p[0].x, p[3].x) && SameEdge(p[1].x, p[2].x);
    return columns && (p[1].y < p[2].y ? SameRow(p[0].y, p[1].y) && SameEdge(p[2].y, p[3].y)
                                       : SameRow(p[2].y, p[3].y) && SameEdge(p[0].y, p[1].y));
}

RessPtr Path::ToRegion(const RessBounds& clip, const ScanOptions& options) const {
    if (!ExceedsRange()) return ScanConvertPath(*this, clip, options);
    Path moved = *this;
    const int32_t dx = FitsRange() ? static_cast<int32_t>(box_.x0) : 0;
    const int32_t dy = FitsRange() ? static_cast<int32_t>(box_.y0) : 0;
    moved.Translate(-dx, -dy);
    moved.ClipToRange(options.rule == ScanRule::Stroke);
    const RessBounds movedClip{GToInt32(int64_t{clip.x0} - dx), GToInt32(int64_t{clip.y0} - dy),
                               GToInt32(int64_t{clip.x1} - dx), GToInt32(int64_t{clip.y1} - dy)};
    RessPtr region = ScanConvertPath(moved, movedClip, options);
    if (region) region->Translate(dx, dy);
    return region;
}

}  // namespace GraphicsTools
