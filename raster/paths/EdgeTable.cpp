#include "raster/paths/EdgeTable.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "foundation/GGuards.h"

namespace GraphicsTools {

namespace {

constexpr int64_t kFraction = kFixedOne - 1;
// Half a pixel, but a little less, so that an x right on a centre still counts as before it.
constexpr int64_t kBias = 2047;
// Steeper than this, x can't be followed from row to row.
constexpr double kMaxSlope = 500000;

// The step from row to row is rounded. Over so many rows that adds up to half a pixel, and taller edges are divided.
constexpr int64_t kMaxEdgeRows = 4096;

double ToDouble(int64_t value) {
    return static_cast<double>(value);
}

// The x of a line at y.
int64_t CrossingAt(int64_t y, FixedPoint top, FixedPoint bottom) {
    return top.x + Nearest(ToDouble(bottom.x - top.x) * ToDouble(y - top.y) / ToDouble(bottom.y - top.y));
}

}  // namespace

void EdgeTable::AddEdge(FixedPoint from, FixedPoint to) {
    const bool down = from.y < to.y;
    FixedPoint top = down ? from : to, bottom = down ? to : from;
    if (top.y == bottom.y && (top.y & kFraction) == 0) return;
    if (top.y >= bottom_ || bottom.y <= top_) return;

    const double slope = top.y == bottom.y ? 0 : ToDouble(bottom.x - top.x) / ToDouble(bottom.y - top.y);
    const FixedPoint wholeTop = top, wholeBottom = bottom;
    const bool isCut = bottom.y > bottom_;
    if (top.y < top_) top = {CrossingAt(top_, wholeTop, wholeBottom), top_};
    if (isCut) bottom = {CrossingAt(bottom_, wholeTop, wholeBottom), bottom_};
    if (bottom.y - top.y > kMaxEdgeRows * kFixedOne) {
        const int64_t y = ((top.y + bottom.y) / 2) & ~kFraction;
        const FixedPoint middle{CrossingAt(y, wholeTop, wholeBottom), y};
        AddEdge(from, middle);
        return AddEdge(middle, to);
    }

    const int32_t firstRow = static_cast<int32_t>(top.y >> kFixedShift);
    const int32_t lastRow = static_cast<int32_t>((bottom.y - 1) >> kFixedShift);
    const bool lastIsFull = (bottom.y & kFraction) == 0;
    Edge edge{firstRow, 2 * (lastRow - firstRow) + lastIsFull, 0,         0, 0,
              0,        static_cast<int8_t>(down ? 1 : -1),    Kind::Flat};
    const int64_t step = Nearest(kFixedOne * slope);
    const double toNextRow = ToDouble(kFixedOne - (top.y & kFraction));
    if (firstRow == lastRow || std::abs(slope) >= kMaxSlope) {
        edge.xa = std::min(top.x, bottom.x) + kBias;
        edge.xb = std::max(top.x, bottom.x) + kBias;
    } else if (std::abs(step) > kFixedOne) {
        const int64_t next = top.x + kBias + Nearest(toNextRow * slope);
        edge.xa = std::min(top.x + kBias, next);
        edge.xb = std::max(top.x + kBias, next);
        edge.step = step;
        edge.lastStep = isCut || lastIsFull ? step : Nearest(ToDouble(bottom.y & kFraction) * slope);
    } else if (step == 0) {
        edge.kind = Kind::Vertical;
        edge.xa = edge.xb = top.x;
    } else {
        edge.kind = Kind::NewSteep;
        const int64_t next = top.x + Nearest(toNextRow * slope), half = step / 2;
        edge.step = step;
        edge.lastStep = lastIsFull ? step : Nearest(ToDouble((bottom.y & kFraction) >> 1) * slope);
        edge.xa = (top.y & kFraction) < kFixedOne / 2 ? next - half : top.x;
        const bool endsEarly = lastRow - firstRow == 1 && !lastIsFull && (bottom.y & kFraction) < kFixedOne / 2;
        edge.xb = endsEarly ? next + edge.lastStep : next + step - half;
    }
    edges_.push_back(edge);
}

void EdgeTable::AddCentreEdge(FixedPoint from, FixedPoint to) {
    const bool down = from.y < to.y;
    const FixedPoint top = down ? from : to, bottom = down ? to : from;
    // Rows whose centres lie between the ends.
    const int64_t first = std::max((top.y + kBias) >> kFixedShift, top_ >> kFixedShift);
    const int64_t end = std::min((bottom.y + kBias) >> kFixedShift, bottom_ >> kFixedShift);
    if (first >= end) return;
    const double slope = ToDouble(bottom.x - top.x) / ToDouble(bottom.y - top.y);
    for (int64_t row = first; row < end; row += kMaxEdgeRows) {
        const double toCentre = ToDouble(kFixedOne * row + kFixedOne / 2 - top.y);
        const int64_t x = top.x + kBias + Nearest(slope * toCentre);
        edges_.push_back({static_cast<int32_t>(row), static_cast<int32_t>(std::min(end - row, kMaxEdgeRows)), x, x,
                          Nearest(kFixedOne * slope), 0, static_cast<int8_t>(down ? 1 : -1), Kind::Steep});
    }
}

template <class RowRule>
RessPtr EdgeTable::Sweep(RowRule rule) {
    // Of equal edges, the one that came last goes first.
    std::reverse(edges_.begin(), edges_.end());
    std::stable_sort(edges_.begin(), edges_.end(),
                     [](const Edge& a, const Edge& b) { return a.row != b.row ? a.row < b.row : IsBefore(a, b); });
    RegionBuilder region;
    std::vector<Edge> active, merged;
    auto next = edges_.begin();
    for (int32_t row = 0; next != edges_.end() || !active.empty(); ++row) {
        if (active.empty() && next->row != row) {
            region.FinishBand(row, next->row);
            row = next->row;
        }
        auto end = next;
        while (end != edges_.end() && end->row == row) ++end;
        if (next != end) {
            merged.clear();
            std::merge(next, end, active.begin(), active.end(), std::back_inserter(merged), IsBefore);
            active.swap(merged);
            next = end;
        }
        GWorkBudget::SpendPixels(static_cast<int64_t>(active.size()));
        rule(active, region.GetSpans());
        // Edges rarely cross, and then this is all.
        if (!std::is_sorted(active.begin(), active.end(), IsBefore)) {
            std::stable_sort(active.begin(), active.end(), IsBefore);
        }
        region.FinishBand(row, row + 1);
    }
    edges_.clear();
    return region.Take();
}

RessPtr EdgeTable::BuildRegion(bool evenOdd) {
    return Sweep([evenOdd](auto& active, auto& spans) { AddTouchedSpans(active, evenOdd, spans); });
}

RessPtr EdgeTable::BuildCentreRegion(bool widen) {
    return Sweep([widen](auto& active, auto& spans) { AddInnerSpans(active, widen, spans); });
}

void EdgeTable::AddTouchedSpans(std::vector<Edge>& active, bool evenOdd, std::vector<RessSpan>& spans) {
    size_t kept = 0;
    RessSpan span{};
    int32_t winding = 0;
    bool isFirst = true;
    for (Edge& edge : active) {
        const int32_t left = static_cast<int32_t>(edge.xa >> kFixedShift);
        const int32_t right =
            static_cast<int32_t>((edge.kind == Kind::Flat ? edge.xb : edge.xa + kFraction) >> kFixedShift);
        if (isFirst || (winding == 0 && span.x1 < left)) {
            if (!isFirst) spans.push_back(span);
            span = {left, left};
            isFirst = false;
        }
        if (right >= span.x1) span.x1 = right + (right == span.x0);
        if (edge.rows != 0) winding = evenOdd ? !winding : winding + edge.direction;
        if (StepTouching(edge)) active[kept++] = edge;
    }
    active.resize(kept);
    spans.push_back(span);
}

bool EdgeTable::StepTouching(Edge& edge) {
    if (edge.rows < 2) return false;
    edge.rows -= 2;
    const int64_t step = edge.rows < 2 ? edge.lastStep : edge.step;
    if (edge.kind == Kind::NewSteep) {
        edge.xa = edge.xb;
        edge.kind = Kind::Steep;
    } else if (edge.kind != Kind::Flat) {
        edge.xa += step;
    } else if (step > 0) {
        edge.xa = edge.xb;
        edge.xb += step;
    } else {
        edge.xb = edge.xa;
        edge.xa += step;
    }
    return true;
}

void EdgeTable::AddInnerSpans(std::vector<Edge>& active, bool widen, std::vector<RessSpan>& spans) {
    size_t kept = 0;
    const size_t before = spans.size();
    int32_t start = 0, winding = 0;
    for (Edge& edge : active) {
        const int32_t x = static_cast<int32_t>(edge.xa >> kFixedShift);
        if (winding == 0) start = x;
        // A stretch that touches the last span carries it on, and so needs no pixel of its own.
        if (winding == 0 && spans.size() > before && x <= spans.back().x1) {
            start = spans.back().x0;
            spans.pop_back();
        }
        winding += edge.direction;
        if (winding == 0 && (start < x || widen)) spans.push_back({start, std::max(x, start + 1)});
        if (--edge.rows == 0) continue;
        edge.xa += edge.step;
        active[kept++] = edge;
    }
    active.resize(kept);
}

}  // namespace GraphicsTools
