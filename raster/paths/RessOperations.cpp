// Set operations on regions.
//
// One sweep serves all of them. It walks the bands of both operands downwards in steps within which neither changes,
// and combines their spans by the operation's rule. A band that equals the one above joins it, and empty bands at the
// top and bottom are left out, so results come out in their shortest form. Two rectangles, and a rectangle around the
// whole other operand, are settled without a sweep where that is possible.

#include <algorithm>
#include <limits>

#include "raster/paths/RegionBuilder.h"

namespace GraphicsTools::Private {

namespace {

RessPtr Share(const RessImpl& region) {
    return RessPtr(const_cast<RessImpl*>(&region));
}

bool Overlap(const RessBounds& a, const RessBounds& b) {
    return a.x0 < b.x1 && b.x0 < a.x1 && a.y0 < b.y1 && b.y0 < a.y1;
}

bool Encloses(const RessBounds& outer, const RessBounds& inner) {
    return outer.x0 <= inner.x0 && outer.y0 <= inner.y0 && outer.x1 >= inner.x1 && outer.y1 >= inner.y1;
}

struct SpanList {
    const RessSpan *first = nullptr, *end = nullptr;

    bool IsEmpty() const { return first == end; }
};

// The bands of one operand, of either class, from top to bottom.
class BandCursor {
  public:
    explicit BandCursor(const RessImpl& region) {
        if (const auto* bands = dynamic_cast<const RessImpl_MRess*>(&region)) {
            row_ = bands->GetRows().data(), last_ = row_ + bands->GetRows().size();
            spans_ = bands->GetSpans().data();
        } else {
            const RessBounds& box = region.GetBounds();
            rectangleRows_[0] = {box.y0, 0}, rectangleRows_[1] = {box.y1, 1};
            rectangleSpan_ = {box.x0, box.x1};
            row_ = rectangleRows_, last_ = rectangleRows_ + 2, spans_ = &rectangleSpan_;
        }
        if (row_ != last_) --last_;
    }
    BandCursor(const BandCursor&) = delete;

    // Where the band at hand begins, or the region ends.
    int32_t Top() const { return row_ ? row_->y : std::numeric_limits<int32_t>::max(); }
    bool AtEnd() const { return row_ == last_; }
    // The next place at or below y where the spans change.
    int32_t NextChange(int32_t y) const {
        if (AtEnd()) return std::numeric_limits<int32_t>::max();
        return y < row_->y ? row_->y : row_[1].y;
    }
    void PassTo(int32_t y) {
        while (!AtEnd() && row_[1].y <= y) ++row_;
    }
    SpanList SpansAt(int32_t y) const {
        if (AtEnd() || y < row_->y) return {};
        return {spans_ + row_->firstSpan, spans_ + row_[1].firstSpan};
    }

  private:
    RessRow rectangleRows_[2] = {};
    RessSpan rectangleSpan_ = {};
    const RessRow *row_ = nullptr, *last_ = nullptr;
    const RessSpan* spans_ = nullptr;
};

using Spans = std::vector<RessSpan>;

void UniteSpans(SpanList a, SpanList b, Spans& out) {
    const size_t before = out.size();
    while (!a.IsEmpty() || !b.IsEmpty()) {
        SpanList& next = b.IsEmpty() || (!a.IsEmpty() && a.first->x0 <= b.first->x0) ? a : b;
        const RessSpan span = *next.first++;
        if (out.size() > before && span.x0 <= out.back().x1) {
            out.back().x1 = std::max(out.back().x1, span.x1);
        } else {
            out.push_back(span);
        }
    }
}

void IntersectSpans(SpanList a, SpanList b, Spans& out) {
    while (!a.IsEmpty() && !b.IsEmpty()) {
        const int32_t x0 = std::max(a.first->x0, b.first->x0), x1 = std::min(a.first->x1, b.first->x1);
        if (x0 < x1) out.push_back({x0, x1});
        a.first->x1 < b.first->x1 ? ++a.first : ++b.first;
    }
}

void SubtractSpans(SpanList a, SpanList b, Spans& out) {
    for (; !a.IsEmpty(); ++a.first) {
        int32_t x = a.first->x0;
        while (!b.IsEmpty() && b.first->x1 <= x) ++b.first;
        for (const RessSpan* hole = b.first; hole != b.end && hole->x0 < a.first->x1; ++hole) {
            if (x < hole->x0) out.push_back({x, hole->x0});
            x = std::max(x, hole->x1);
        }
        if (x < a.first->x1) out.push_back({x, a.first->x1});
    }
}

// Stretches that touch become one as long as both lists go on; the rest of the longer one is copied as it is.
void ExclusiveOrSpans(SpanList a, SpanList b, Spans& out) {
    const size_t before = out.size();
    RessSpan left = a.IsEmpty() ? RessSpan{} : *a.first, right = b.IsEmpty() ? RessSpan{} : *b.first;
    const auto add = [&](int32_t x0, int32_t x1) {
        if (x0 >= x1) return;
        if (out.size() > before && out.back().x1 == x0) {
            out.back().x1 = x1;
        } else {
            out.push_back({x0, x1});
        }
    };
    const auto next = [](SpanList& list, RessSpan& span) {
        if (++list.first != list.end) span = *list.first;
    };
    while (!a.IsEmpty() && !b.IsEmpty()) {
        add(std::min(left.x0, right.x0), std::min(std::max(left.x0, right.x0), std::min(left.x1, right.x1)));
        const int32_t x = std::max(std::max(left.x0, right.x0), std::min(left.x1, right.x1));
        if (left.x1 <= right.x0) {
            next(a, left);
        } else if (right.x1 <= left.x0) {
            next(b, right);
        } else {
            left.x0 = right.x0 = x;
            if (left.x1 == x) next(a, left);
            if (right.x1 == x) next(b, right);
        }
    }
    SpanList& rest = a.IsEmpty() ? b : a;
    if (rest.IsEmpty()) return;
    out.push_back(a.IsEmpty() ? right : left);
    out.insert(out.end(), rest.first + 1, rest.end);
}

using SpanRule = void (*)(SpanList, SpanList, Spans&);

RessPtr Sweep(const RessImpl& a, const RessImpl& b, SpanRule rule, bool fromOverlapTop = false) {
    BandCursor left(a), right(b);
    RegionBuilder out;
    int32_t y = fromOverlapTop ? std::max(left.Top(), right.Top()) : std::min(left.Top(), right.Top());
    left.PassTo(y), right.PassTo(y);
    while (!left.AtEnd() || !right.AtEnd()) {
        const int32_t end = std::min(left.NextChange(y), right.NextChange(y));
        rule(left.SpansAt(y), right.SpansAt(y), out.GetSpans());
        out.FinishBand(y, end);
        y = end;
        left.PassTo(y), right.PassTo(y);
    }
    return out.Take();
}

bool ShareAPixel(const RessImpl& a, const RessImpl& b) {
    if (!Overlap(a.GetBounds(), b.GetBounds())) return false;
    BandCursor left(a), right(b);
    Spans common;
    int32_t y = std::max(left.Top(), right.Top());
    left.PassTo(y), right.PassTo(y);
    while (!left.AtEnd() && !right.AtEnd()) {
        IntersectSpans(left.SpansAt(y), right.SpansAt(y), common);
        if (!common.empty()) return true;
        y = std::min(left.NextChange(y), right.NextChange(y));
        left.PassTo(y), right.PassTo(y);
    }
    return false;
}

RessPtr IntersectRegions(const RessImpl& a, const RessImpl& b) {
    if (!Overlap(a.GetBounds(), b.GetBounds())) return nullptr;
    if (dynamic_cast<const RessImpl_Rect*>(&b) && Encloses(b.GetBounds(), a.GetBounds())) return Share(a);
    if (dynamic_cast<const RessImpl_Rect*>(&a) && Encloses(a.GetBounds(), b.GetBounds())) return Share(b);
    return Sweep(a, b, IntersectSpans);
}

RessPtr UniteRegions(const RessImpl& a, const RessImpl& b) {
    if (dynamic_cast<const RessImpl_Rect*>(&b) && Encloses(b.GetBounds(), a.GetBounds())) return Share(b);
    if (dynamic_cast<const RessImpl_Rect*>(&a) && Encloses(a.GetBounds(), b.GetBounds())) return Share(a);
    return Sweep(a, b, UniteSpans);
}

RessPtr SubtractRegions(const RessImpl& a, const RessImpl& b, bool fromOverlapTop) {
    if (!ShareAPixel(a, b)) return Share(a);
    return Sweep(a, b, SubtractSpans, fromOverlapTop);
}

}  // namespace

bool RessImpl_Rect::Intersects(const RessImpl& other) const {
    return ShareAPixel(*this, other);
}
RessPtr RessImpl_Rect::Intersect(const RessImpl& other) const {
    return IntersectRegions(*this, other);
}
RessPtr RessImpl_Rect::Unite(const RessImpl& other) const {
    return UniteRegions(*this, other);
}
RessPtr RessImpl_Rect::Subtract(const RessImpl& other, bool fromOverlapTop) const {
    return SubtractRegions(*this, other, fromOverlapTop);
}
RessPtr RessImpl_Rect::ExclusiveOr(const RessImpl& other) const {
    return Sweep(*this, other, ExclusiveOrSpans);
}

bool RessImpl_MRess::Intersects(const RessImpl& other) const {
    return ShareAPixel(*this, other);
}
RessPtr RessImpl_MRess::Intersect(const RessImpl& other) const {
    return IntersectRegions(*this, other);
}
RessPtr RessImpl_MRess::Unite(const RessImpl& other) const {
    return UniteRegions(*this, other);
}
RessPtr RessImpl_MRess::Subtract(const RessImpl& other, bool fromOverlapTop) const {
    return SubtractRegions(*this, other, fromOverlapTop);
}
RessPtr RessImpl_MRess::ExclusiveOr(const RessImpl& other) const {
    return Sweep(*this, other, ExclusiveOrSpans);
}

}  // namespace GraphicsTools::Private
