#include "renderer/coverage/GprScanlines.h"

#include <cmath>

#include "renderer/coverage/GprGeometry.h"

namespace {

constexpr uint32_t kFullSquared = 255 * 255;

uint8_t Scaled(uint32_t product) {
    return static_cast<uint8_t>(product == kFullSquared ? 255 : product >> 8);
}

uint8_t UniteCovers(uint32_t a, uint32_t b) {
    return Scaled(kFullSquared - (255 - a) * (255 - b));
}
uint8_t IntersectCovers(uint32_t a, uint32_t b, double crowding) {
    return crowding == 1 ? Scaled(a * b) : static_cast<uint8_t>(std::min(a * b * crowding / 255 + 0.5, 255.0));
}
uint8_t SubtractCovers(uint32_t a, uint32_t b) {
    return Scaled(a * (255 - b));
}

// Walks the spans of one row; a part of a span is [x, end) with its covers.
class SpanCursor {
  public:
    SpanCursor(const GprScanlines& mask, const GprScanlines::Row* row) : owner_(mask) {
        if (row) next_ = mask.GetSpans(*row), last_ = next_ + row->count;
        Advance();
    }

    bool AtEnd() const { return ended_; }
    int32_t Start() const { return start_; }
    int32_t End() const { return end_; }
    bool IsSolid() const { return solid_; }
    const uint8_t* CoversAt(int32_t x) const { return solid_ ? covers_ : covers_ + (x - start_); }

    // Leaves behind everything before x.
    void PassTo(int32_t x) {
        if (!ended_ && x >= end_) Advance();
    }

  private:
    void Advance() {
        if (next_ == last_) {
            ended_ = true;
            return;
        }
        start_ = next_->x, end_ = next_->End(), solid_ = next_->IsSolid(), covers_ = owner_.GetCovers(*next_);
        ++next_;
    }

    const GprScanlines& owner_;
    const GprScanlines::Span *next_ = nullptr, *last_ = nullptr;
    int32_t start_ = 0, end_ = 0;
    const uint8_t* covers_ = nullptr;
    bool solid_ = false, ended_ = false;
};

// A stretch of pixels that one mask covers evenly or one byte each.
struct Stretch {
    const uint8_t* covers;
    bool solid;

    uint8_t operator[](int32_t i) const { return solid ? covers[0] : covers[i]; }
    bool IsFull() const { return solid && covers[0] == 255; }
};

void Copy(GprScanline& out, int32_t x, int32_t length, Stretch from) {
    from.solid ? out.add_span(x, length, from.covers[0]) : out.add_cells(x, length, from.covers);
}

template <class Combine>
void CombineCells(GprScanline& out, int32_t x, int32_t length, Stretch a, Stretch b, Combine combine) {
    if (a.solid && b.solid) return out.add_span(x, length, combine(a.covers[0], b.covers[0]));
    for (int32_t i = 0; i < length; ++i) out.add_cell(x + i, combine(a[i], b[i]));
}

// What a set operation writes where only the first mask, only the second, or both cover a stretch.
struct UniteRule {
    static void First(GprScanline& out, int32_t x, int32_t length, Stretch a) { Copy(out, x, length, a); }
    static void Second(GprScanline& out, int32_t x, int32_t length, Stretch b) { Copy(out, x, length, b); }
    static void Both(GprScanline& out, int32_t x, int32_t length, Stretch a, Stretch b) {
        if (a.IsFull() || b.IsFull()) return out.add_span(x, length, 255);
        CombineCells(out, x, length, a, b, UniteCovers);
    }
};

// By how much the product of two covers is too small in a column or row, each being crowded between its own edges.
double GetCrowding(int32_t pixel, double fromA, double toA, double fromB, double toB) {
    const double common = GprShareBetween(pixel, std::max(fromA, fromB), std::min(toA, toB));
    return common > 0 ? common / GprShareBetween(pixel, fromA, toA) / GprShareBetween(pixel, fromB, toB) : 0;
}

struct IntersectRule {
    const GRect &edgesOfA, &edgesOfB;
    GprPixelRect common;
    double crowdingOfRow;

    static void First(GprScanline&, int32_t, int32_t, Stretch) {}
    static void Second(GprScanline&, int32_t, int32_t, Stretch) {}
    void Both(GprScanline& out, int32_t x, int32_t length, Stretch a, Stretch b) const {
        if (a.IsFull()) return Copy(out, x, length, b);
        if (b.IsFull()) return Copy(out, x, length, a);
        for (int32_t i = 0; i < length; ++i) {
            double crowding = crowdingOfRow;
            if (x + i <= common.x0 || x + i >= common.x1 - 1) {
                crowding *= GetCrowding(x + i, edgesOfA.x0, edgesOfA.x1, edgesOfB.x0, edgesOfB.x1);
            }
            out.add_cell(x + i, IntersectCovers(a[i], b[i], crowding));
        }
    }
};

struct SubtractRule {
    static void First(GprScanline& out, int32_t x, int32_t length, Stretch a) { Copy(out, x, length, a); }
    static void Second(GprScanline&, int32_t, int32_t, Stretch) {}
    static void Both(GprScanline& out, int32_t x, int32_t length, Stretch a, Stretch b) {
        if (b.IsFull()) return;
        for (int32_t i = 0; i < length; ++i) {
            if (a[i] && b[i] != 255) out.add_cell(x + i, SubtractCovers(a[i], b[i]));
        }
    }
};

struct WidenRule {
    uint8_t most;

    static void First(GprScanline&, int32_t, int32_t, Stretch) {}
    void Second(GprScanline& out, int32_t x, int32_t length, Stretch b) const {
        Both(out, x, length, {&most, true}, b);
    }
    void Both(GprScanline& out, int32_t x, int32_t length, Stretch a, Stretch b) const {
        CombineCells(out, x, length, a, b,
                     [&](uint8_t thin, uint8_t wide) { return std::min(wide, std::max(thin, most)); });
    }
};

template <class Rule>
void CombineRows(const Rule& rule, SpanCursor a, SpanCursor b, GprScanline& out) {
    int32_t x = INT32_MIN;
    while (!a.AtEnd() || !b.AtEnd()) {
        const int32_t startA = a.AtEnd() ? INT32_MAX : std::max(a.Start(), x);
        const int32_t startB = b.AtEnd() ? INT32_MAX : std::max(b.Start(), x);
        x = std::min(startA, startB);
        const bool inA = startA == x, inB = startB == x;
        const int32_t end = std::min(inA ? a.End() : startA, inB ? b.End() : startB);
        const Stretch fromA{inA ? a.CoversAt(x) : nullptr, a.IsSolid()};
        const Stretch fromB{inB ? b.CoversAt(x) : nullptr, b.IsSolid()};
        if (inA && inB) {
            rule.Both(out, x, end - x, fromA, fromB);
        } else if (inA) {
            rule.First(out, x, end - x, fromA);
        } else {
            rule.Second(out, x, end - x, fromB);
        }
        x = end;
        a.PassTo(x);
        b.PassTo(x);
    }
}

template <class Rule>
void CombineMasks(const Rule& rule, const GprScanlines& a, const GprScanlines& b, GprScanlines& out) {
    out.Clear();
    GprScanline writer(out);
    auto rowA = a.GetRows().begin(), rowB = b.GetRows().begin();
    while (rowA != a.GetRows().end() || rowB != b.GetRows().end()) {
        const int32_t yA = rowA == a.GetRows().end() ? INT32_MAX : rowA->y;
        const int32_t yB = rowB == b.GetRows().end() ? INT32_MAX : rowB->y;
        const int32_t y = std::min(yA, yB);
        CombineRows(rule, {a, yA == y ? &*rowA : nullptr}, {b, yB == y ? &*rowB : nullptr}, writer);
        if (writer.num_spans()) writer.finalize(y);
        if (yA == y) ++rowA;
        if (yB == y) ++rowB;
    }
    out.UpdateBounds(GprUniteEdges(a.GetEdges(), b.GetEdges()));
}

bool HasArea(const GRect& edges) {
    return edges.x0 < edges.x1 && edges.y0 < edges.y1;
}

// The pixels that a rectangle covers in a row of which it takes the given part.
void WriteRectangleRow(GprScanline& out, const GRect& edges, const GprPixelRect& bounds, double height) {
    const auto widthIn = [&](int32_t x) { return GprShareBetween(x, edges.x0, edges.x1); };
    const auto cover = [&](double width) { return static_cast<unsigned>(std::lround(255 * width * height)); };
    int32_t from = bounds.x0, to = bounds.x1;
    if (widthIn(from) < 1) out.add_cell(from, cover(widthIn(from))), ++from;
    const bool endsInPixel = from < to && widthIn(to - 1) < 1;
    if (endsInPixel) --to;
    if (from < to) out.add_span(from, to - from, cover(1));
    if (endsInPixel) out.add_cell(to, cover(widthIn(to)));
}

}  // namespace

GprPixelRect GprIntersectRects(const GprPixelRect& a, const GprPixelRect& b) {
    const GprPixelRect common{std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
    return common.IsEmpty() ? GprPixelRect{} : common;
}

GprPixelRect GprUniteRects(const GprPixelRect& a, const GprPixelRect& b) {
    if (a.IsEmpty()) return b;
    if (b.IsEmpty()) return a;
    return {std::min(a.x0, b.x0), std::min(a.y0, b.y0), std::max(a.x1, b.x1), std::max(a.y1, b.y1)};
}

GRect GprIntersectEdges(const GRect& a, const GRect& b) {
    return {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
}

GRect GprUniteEdges(const GRect& a, const GRect& b) {
    if (!HasArea(a)) return b;
    if (!HasArea(b)) return a;
    return {std::min(a.x0, b.x0), std::min(a.y0, b.y0), std::max(a.x1, b.x1), std::max(a.y1, b.y1)};
}

void GprRectangleMask(const GprPixelRect& rect, const GprPixelRect& clip, GprScanlines& out) {
    out.SetRectangle(GprToRect(GprIntersectRects(rect, clip)));
}

int64_t GprScanlines::CountPixels() const {
    int64_t count = 0;
    for (const Row& row : rows_) {
        for (uint32_t i = 0; i < row.count; ++i) count += GetSpans(row)[i].Width();
    }
    return count;
}

void GprScanlines::Clear() {
    rows_.clear();
    spans_.clear();
    covers_.clear();
    bounds_ = {};
    edges_ = {};
    isRectangle_ = false;
}

void GprScanlines::UpdateBounds() {
    GprPixelRect box{INT32_MAX, 0, INT32_MIN, 0};
    bool found = false;
    for (const Row& row : rows_) {
        if (!row.count) continue;
        if (!found) box.y0 = row.y;
        found = true;
        box.y1 = row.y + 1;
        box.x0 = std::min(box.x0, GetSpans(row)[0].x);
        box.x1 = std::max(box.x1, GetSpans(row)[row.count - 1].End());
    }
    bounds_ = found ? box : GprPixelRect{};
    edges_ = GprToRect(bounds_);
}

void GprScanlines::UpdateBounds(const GRect& edges) {
    UpdateBounds();
    edges_ = GprIntersectEdges(edges_, edges);
}

void GprScanlines::SetRectangle(const GRect& edges) {
    Clear();
    if (!HasArea(edges)) return;
    edges_ = edges;
    isRectangle_ = true;
    bounds_ = GprPixelRectAround(edges);
    rows_.reserve(static_cast<size_t>(bounds_.Height()));
    GprScanline writer(*this);
    double last = 0;
    for (int32_t y = bounds_.y0; y < bounds_.y1; ++y) {
        const double height = GprShareBetween(y, edges.y0, edges.y1);
        if (height == last) {
            rows_.push_back({y, rows_.back().first, rows_.back().count});
            continue;
        }
        last = height;
        WriteRectangleRow(writer, edges, bounds_, height);
        writer.finalize(y);
    }
}

void GprScanlines::Unite(const GprScanlines& a, const GprScanlines& b, GprScanlines& out) {
    CombineMasks(UniteRule{}, a, b, out);
}

void GprScanlines::Widen(const GprScanlines& thin, const GprScanlines& wide, uint8_t most, GprScanlines& out) {
    CombineMasks(WidenRule{most}, thin, wide, out);
}

void GprScanlines::Intersect(const GprScanlines& a, const GprScanlines& b, GprScanlines& out) {
    out.Clear();
    const GRect edges = GprIntersectEdges(a.edges_, b.edges_);
    if (!HasArea(edges) || (a.isRectangle_ && b.isRectangle_)) return out.SetRectangle(edges);
    IntersectRule rule{a.edges_, b.edges_, GprPixelRectAround(edges), 1};
    GprScanline writer(out);
    auto rowB = b.rows_.begin();
    for (const Row& rowA : a.rows_) {
        while (rowB != b.rows_.end() && rowB->y < rowA.y) ++rowB;
        if (rowB == b.rows_.end()) break;
        if (rowB->y != rowA.y) continue;
        rule.crowdingOfRow = GetCrowding(rowA.y, a.edges_.y0, a.edges_.y1, b.edges_.y0, b.edges_.y1);
        CombineRows(rule, {a, &rowA}, {b, &*rowB}, writer);
        if (writer.num_spans()) writer.finalize(rowA.y);
    }
    out.UpdateBounds(edges);
}

void GprScanlines::Subtract(const GprScanlines& a, const GprScanlines& b, GprScanlines& out, int32_t first,
                            int32_t end) {
    out.Clear();
    if (a.IsEmpty()) return;
    GprScanline writer(out);
    auto rowB = b.rows_.begin();
    const size_t stop = end < 0 ? a.rows_.size() : std::min(a.rows_.size(), static_cast<size_t>(end));
    for (size_t i = static_cast<size_t>(first); i < stop; ++i) {
        const Row& rowA = a.rows_[i];
        if (!rowA.count) continue;
        while (rowB != b.rows_.end() && rowB->y < rowA.y) ++rowB;
        const bool both = rowB != b.rows_.end() && rowB->y == rowA.y;
        CombineRows(SubtractRule{}, {a, &rowA}, {b, both ? &*rowB : nullptr}, writer);
        writer.finalize(rowA.y);
    }
    out.UpdateBounds(a.edges_);
}

void GprScanlines::FromRegion(const GraphicsTools::RessPtr& region, const GprPixelRect& clip, GprScanlines& out) {
    out.Clear();
    if (!region) return;
    const GraphicsTools::RessBounds& box = region->GetBounds();
    const GprPixelRect area = GprIntersectRects(clip, {box.x0, box.y0, box.x1, box.y1});
    GprScanline writer(out);
    std::vector<GraphicsTools::RessSpan> spans;
    for (int32_t y = area.y0; y < area.y1; ++y) {
        spans.clear();
        region->GetRowSpans(y, spans);
        for (const auto& span : spans) {
            const int32_t x0 = std::max(span.x0, area.x0), x1 = std::min(span.x1, area.x1);
            if (x0 < x1) writer.add_span(x0, x1 - x0, 255);
        }
        writer.finalize(y);
    }
    out.UpdateBounds();
}

void GprScanlines::Upsample(const GprScanlines& source, int32_t factor, int32_t first, int32_t end, GprScanlines& out) {
    out.Clear();
    GprScanline writer(out);
    for (int32_t i = first; i < end; ++i) {
        const Row& row = source.rows_[static_cast<size_t>(i)];
        for (uint32_t j = 0; j < row.count; ++j) {
            const Span& span = source.GetSpans(row)[j];
            const uint8_t* values = source.GetCovers(span);
            if (span.IsSolid()) {
                writer.add_span(span.x * factor, span.Width() * factor, values[0]);
            } else {
                for (int32_t k = 0; k < span.length; ++k) writer.add_span((span.x + k) * factor, factor, values[k]);
            }
        }
        writer.finalize(row.y * factor);
        for (int32_t k = 1; k < factor; ++k) {
            Row again = out.rows_.back();
            ++again.y;
            out.rows_.push_back(again);
        }
    }
    out.UpdateBounds();
}

void GprScanlines::Downsample(int32_t factor) {
    const auto floorDiv = [factor](int32_t v) { return v >= 0 ? v / factor : -((-v + factor - 1) / factor); };
    const auto ceilDiv = [&](int32_t v) { return floorDiv(v + factor - 1); };
    const GprPixelRect box{floorDiv(bounds_.x0), floorDiv(bounds_.y0), ceilDiv(bounds_.x1), ceilDiv(bounds_.y1)};
    const uint32_t area = static_cast<uint32_t>(factor * factor);

    GprScanlines result;
    GprScanline writer(result);
    std::vector<uint32_t> sums(static_cast<size_t>(std::max(0, box.Width())));
    auto row = rows_.begin();
    for (int32_t y = box.y0; y < box.y1; ++y) {
        std::fill(sums.begin(), sums.end(), 0);
        for (; row != rows_.end() && row->y < (y + 1) * factor; ++row) {
            for (uint32_t j = 0; j < row->count; ++j) {
                const Span& span = GetSpans(*row)[j];
                const uint8_t* values = GetCovers(span);
                for (int32_t x = span.x; x < span.End(); ++x) {
                    sums[static_cast<size_t>(floorDiv(x) - box.x0)] += span.IsSolid() ? values[0] : values[x - span.x];
                }
            }
        }
        for (size_t i = 0; i < sums.size(); ++i) {
            if (sums[i]) writer.add_cell(box.x0 + static_cast<int32_t>(i), (2 * sums[i] + 1) / (2 * area));
        }
        if (writer.num_spans()) writer.finalize(y);
    }
    rows_ = std::move(result.rows_);
    spans_ = std::move(result.spans_);
    covers_ = std::move(result.covers_);
    isRectangle_ = false;
    bounds_ = rows_.empty() ? GprPixelRect{} : box;
    edges_ = GprToRect(bounds_);
}
