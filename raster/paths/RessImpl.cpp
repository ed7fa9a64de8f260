#include "raster/paths/RessImpl.h"

#include <algorithm>
#include <limits>

namespace GraphicsTools {

RessPtr MakeRectRegion(const RessBounds& rectangle) {
    return RessPtr(new Private::RessImpl_Rect(rectangle));
}

RessPtr MakeRegion(const RessBounds& rectangle) {
    return rectangle.x0 < rectangle.x1 && rectangle.y0 < rectangle.y1 ? MakeRectRegion(rectangle) : nullptr;
}

RessPtr Unite(const RessPtr& a, const RessPtr& b) {
    return !a ? b : !b ? a : a->Unite(*b);
}

namespace Private {

bool RessImpl_Rect::IsEqual(const RessImpl& other) const {
    return dynamic_cast<const RessImpl_Rect*>(&other) && bounds_ == other.GetBounds();
}

void RessImpl_Rect::GetRowSpans(int32_t y, std::vector<RessSpan>& out) const {
    if (y >= bounds_.y0 && y < bounds_.y1) out.push_back({bounds_.x0, bounds_.x1});
}

bool RessImpl_Rect::Contains(int32_t x, int32_t y) const {
    return x >= bounds_.x0 && x < bounds_.x1 && y >= bounds_.y0 && y < bounds_.y1;
}

int64_t RessImpl_Rect::GetArea() const {
    return (int64_t{bounds_.x1} - bounds_.x0) * (int64_t{bounds_.y1} - bounds_.y0);
}

void RessImpl_Rect::Translate(int32_t dx, int32_t dy) {
    bounds_ = {bounds_.x0 + dx, bounds_.y0 + dy, bounds_.x1 + dx, bounds_.y1 + dy};
}

RessImpl_MRess::RessImpl_MRess(std::vector<RessRow> rows, std::vector<RessSpan> spans)
    : rows_(std::move(rows)), spans_(std::move(spans)) {
    UpdateBounds();
}

RessImpl_MRess::RessImpl_MRess(const RessImpl_Rect& rectangle) {
    bounds_ = rectangle.GetBounds();
    rows_ = {{bounds_.y0, 0}, {bounds_.y1, 1}};
    spans_ = {{bounds_.x0, bounds_.x1}};
}

void RessImpl_MRess::UpdateBounds() {
    bounds_ = {};
    if (rows_.empty()) return;
    int32_t left = std::numeric_limits<int32_t>::max(), right = std::numeric_limits<int32_t>::min();
    for (const RessSpan& span : spans_) left = std::min(left, span.x0), right = std::max(right, span.x1);
    if (spans_.empty()) left = right = 0;
    bounds_ = {left, rows_.front().y, right, rows_.back().y};
}

bool RessImpl_MRess::IsEqual(const RessImpl& other) const {
    const auto* bands = dynamic_cast<const RessImpl_MRess*>(&other);
    return bands && bounds_ == bands->bounds_ && rows_ == bands->rows_ && spans_ == bands->spans_;
}

const RessSpan* RessImpl_MRess::SpansAt(int32_t y, const RessSpan*& end) const {
    end = nullptr;
    if (rows_.empty() || y < bounds_.y0 || y >= bounds_.y1) return nullptr;
    const auto below = std::upper_bound(rows_.begin(), rows_.end(), y,
                                        [](int32_t value, const RessRow& row) { return value < row.y; });
    end = spans_.data() + below->firstSpan;
    return spans_.data() + (below - 1)->firstSpan;
}

void RessImpl_MRess::GetRowSpans(int32_t y, std::vector<RessSpan>& out) const {
    const RessSpan* end;
    const RessSpan* first = SpansAt(y, end);
    out.insert(out.end(), first, end);
}

bool RessImpl_MRess::Contains(int32_t x, int32_t y) const {
    const RessSpan* end;
    const RessSpan* first = SpansAt(y, end);
    return std::any_of(first, end, [x](const RessSpan& span) { return x >= span.x0 && x < span.x1; });
}

int64_t RessImpl_MRess::GetArea() const {
    int64_t area = 0;
    for (size_t band = 0; band + 1 < rows_.size(); ++band) {
        int64_t width = 0;
        for (const RessSpan* span = SpansOf(band); span != SpansOf(band + 1); ++span) {
            width += int64_t{span->x1} - span->x0;
        }
        area += width * (int64_t{rows_[band + 1].y} - rows_[band].y);
    }
    return area;
}

void RessImpl_MRess::Translate(int32_t dx, int32_t dy) {
    for (RessSpan& span : spans_) span.x0 += dx, span.x1 += dx;
    for (RessRow& row : rows_) row.y += dy;
    bounds_ = {bounds_.x0 + dx, bounds_.y0 + dy, bounds_.x1 + dx, bounds_.y1 + dy};
}

void RessImpl_MRess::CloseGapsInRows() {
    size_t written = 0;
    for (size_t band = 0; band + 1 < rows_.size(); ++band) {
        const size_t first = static_cast<size_t>(rows_[band].firstSpan);
        const size_t end = static_cast<size_t>(rows_[band + 1].firstSpan);
        rows_[band].firstSpan = static_cast<int32_t>(written);
        for (size_t i = first; i < end; ++i) {
            const RessSpan span = spans_[i];
            if (i > first && span.x0 - spans_[written - 1].x1 < 2) {
                spans_[written - 1].x1 = span.x1;
            } else {
                spans_[written++] = span;
            }
        }
    }
    if (!rows_.empty()) rows_.back().firstSpan = static_cast<int32_t>(written);
    spans_.resize(written);
}

void RessImpl_MRess::CloseGaps() {
    CloseGapsInRows();
    if (rows_.size() < 4) return;

    // Neighbours are compared as they stood before this pass.
    const std::vector<RessRow> rows = rows_;
    const std::vector<RessSpan> spans = spans_;
    const auto covers = [&](size_t band, int32_t left, int32_t right) {
        return std::any_of(spans.begin() + rows[band].firstSpan, spans.begin() + rows[band + 1].firstSpan,
                           [&](const RessSpan& span) { return span.x0 <= left && span.x1 >= right; });
    };
    spans_.clear();
    for (size_t band = 0; band + 1 < rows.size(); ++band) {
        const auto first = spans.begin() + rows[band].firstSpan, end = spans.begin() + rows[band + 1].firstSpan;
        rows_[band].firstSpan = static_cast<int32_t>(spans_.size());
        const bool inside = band > 0 && band + 2 < rows.size();
        if (!inside || rows[band + 1].y - rows[band].y != 1) {
            spans_.insert(spans_.end(), first, end);
            continue;
        }
        for (auto span = first; span != end; ++span) {
            if (span != first && covers(band - 1, (span - 1)->x1, span->x0) &&
                covers(band + 1, (span - 1)->x1, span->x0)) {
                spans_.back().x1 = span->x1;
            } else {
                spans_.push_back(*span);
            }
        }
    }
    rows_.back().firstSpan = static_cast<int32_t>(spans_.size());
}

}  // namespace Private
}  // namespace GraphicsTools
