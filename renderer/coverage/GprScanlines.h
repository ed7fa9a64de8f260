#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "raster/paths/RessImpl.h"

// Half-open rectangle of device pixels.
struct GprPixelRect {
    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool IsEmpty() const { return x1 <= x0 || y1 <= y0; }
    int32_t Width() const { return x1 - x0; }
    int32_t Height() const { return y1 - y0; }
    bool Contains(const GprPixelRect& other) const {
        return x0 <= other.x0 && y0 <= other.y0 && x1 >= other.x1 && y1 >= other.y1;
    }
    bool operator==(const GprPixelRect&) const = default;
};

// The common part of two rectangles; {0, 0, 0, 0} when there is none.
GprPixelRect GprIntersectRects(const GprPixelRect& a, const GprPixelRect& b);

// The smallest rectangle around both; an empty one does not count.
GprPixelRect GprUniteRects(const GprPixelRect& a, const GprPixelRect& b);

// The same for edges that lie inside pixels. What is empty stays so, but isn't always all 0.
GRect GprIntersectEdges(const GRect& a, const GRect& b);
GRect GprUniteEdges(const GRect& a, const GRect& b);

// How much of a column or row of pixels lies between two edges.
inline double GprShareBetween(int32_t pixel, double from, double to) {
    return std::min(pixel + 1.0, to) - std::max<double>(pixel, from);
}

// Coverage mask: for every device pixel that a shape touches an 8-bit cover, 255 for full.
//
// A page makes thousands of masks, most of them a glyph of a few pixels, so a mask owns three flat arrays and no
// memory per row: rows in increasing y, each naming a run of spans; spans in increasing x, each naming a run of cover
// bytes. A solid span has one cover byte for all its pixels. Rows may name the same spans, which is how a rectangle of
// any height costs one. A row may have no spans. Rows are only ever appended, one after the other, by a GprScanline
// or by an operation that rebuilds the whole mask.
//
// A mask knows the edges of its shape's box, which usually lie inside pixels. The cover of such a pixel is in the part
// of it that the box takes. Masks intersect with that in mind: the mere product of the covers would count an edge twice
// that both share, and a picture or symbol clipped to its own box, as most programs write it, would lose half of itself
// when it is a pixel wide.
class GprScanlines : public GRefCount {
  public:
    struct Span {
        int32_t x;
        int32_t length;   // below 0: -length pixels that share one cover
        uint32_t covers;  // index of the first cover byte

        bool IsSolid() const { return length < 0; }
        int32_t Width() const { return length < 0 ? -length : length; }
        int32_t End() const { return x + Width(); }
    };
    struct Row {
        int32_t y;
        uint32_t first;  // index of the first span
        uint32_t count;
    };

    bool IsEmpty() const { return rows_.empty() || bounds_.IsEmpty(); }
    const GprPixelRect& GetBounds() const { return bounds_; }
    const GRect& GetEdges() const { return edges_; }
    const std::vector<Row>& GetRows() const { return rows_; }
    const Span* GetSpans(const Row& row) const { return spans_.data() + row.first; }
    const uint8_t* GetCovers(const Span& span) const { return covers_.data() + span.covers; }

    int64_t CountPixels() const;

    // True when all of the box is covered, as far as one look can tell.
    bool IsFullRectangle(const GRect& box) const {
        return isRectangle_ && edges_.x0 <= box.x0 && edges_.y0 <= box.y0 && edges_.x1 >= box.x1 && edges_.y1 >= box.y1;
    }

    void Clear();
    // Ends the writing of rows, with the edges of their shape where these are known.
    void UpdateBounds();
    void UpdateBounds(const GRect& edges);
    // The edges lie within the range of pixels.
    void SetRectangle(const GRect& edges);

    // Each rebuilds `out`, which is none of the inputs.
    static void Unite(const GprScanlines& a, const GprScanlines& b, GprScanlines& out);
    static void Intersect(const GprScanlines& a, const GprScanlines& b, GprScanlines& out);
    static void Subtract(const GprScanlines& a, const GprScanlines& b, GprScanlines& out, int32_t first = 0,
                         int32_t end = -1);
    // What the wide mask covers, up to a cover that only the thin one exceeds.
    static void Widen(const GprScanlines& thin, const GprScanlines& wide, uint8_t most, GprScanlines& out);
    static void FromRegion(const GraphicsTools::RessPtr& region, const GprPixelRect& clip, GprScanlines& out);
    static void Upsample(const GprScanlines& source, int32_t factor, int32_t first, int32_t end, GprScanlines& out);

    void Downsample(int32_t factor);

  private:
    friend class GprScanline;

    std::vector<Row> rows_;
    std::vector<Span> spans_;
    std::vector<uint8_t> covers_;
    GprPixelRect bounds_;
    GRect edges_;
    bool isRectangle_ = false;
};

using GprMask = GSharedObject<GprScanlines>;

// Rebuilds `out`.
void GprRectangleMask(const GprPixelRect& rect, const GprPixelRect& clip, GprScanlines& out);

// The row of a mask that is being written, one after the other. The names are those that the scan converter calls.
class GprScanline {
  public:
    explicit GprScanline(GprScanlines& mask) : target_(mask) { reset_spans(); }

    void reset_spans() {
        target_.spans_.resize(firstSpan_ = target_.spans_.size());
        lastX_ = kNone;
    }
    void add_cell(int32_t x, unsigned cover);
    void add_cells(int32_t x, int32_t length, const uint8_t* values);
    void add_span(int32_t x, int32_t length, unsigned cover);
    unsigned num_spans() const { return static_cast<unsigned>(target_.spans_.size() - firstSpan_); }
    // Ends the row, also one without spans.
    void finalize(int32_t y);

  private:
    static constexpr int32_t kNone = 0x7FFFFFF0;
    GprScanlines& target_;
    size_t firstSpan_ = 0;
    int32_t lastX_ = kNone;
};

inline void GprScanline::add_cell(int32_t x, unsigned cover) {
    const uint8_t value = static_cast<uint8_t>(cover);
    add_cells(x, 1, &value);
}

inline void GprScanline::add_cells(int32_t x, int32_t length, const uint8_t* values) {
    auto& covers = target_.covers_;
    if (x == lastX_ + 1 && num_spans() && !target_.spans_.back().IsSolid()) {
        target_.spans_.back().length += length;
    } else {
        target_.spans_.push_back({x, length, static_cast<uint32_t>(covers.size())});
    }
    covers.insert(covers.end(), values, values + length);
    lastX_ = x + length - 1;
}

inline void GprScanline::add_span(int32_t x, int32_t length, unsigned cover) {
    auto& covers = target_.covers_;
    if (x == lastX_ + 1 && num_spans() && target_.spans_.back().IsSolid() &&
        covers[target_.spans_.back().covers] == cover) {
        target_.spans_.back().length -= length;
    } else {
        target_.spans_.push_back({x, -length, static_cast<uint32_t>(covers.size())});
        covers.push_back(static_cast<uint8_t>(cover));
    }
    lastX_ = x + length - 1;
}

inline void GprScanline::finalize(int32_t y) {
    target_.rows_.push_back({y, static_cast<uint32_t>(firstSpan_), num_spans()});
    reset_spans();
}
