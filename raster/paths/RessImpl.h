#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GRefCount.h"

namespace GraphicsTools {

// Half-open span of whole device pixels in one row.
struct RessSpan {
    int32_t x0, x1;
    bool operator==(const RessSpan&) const = default;
};

// Top of a band of equal rows and the index of its first span; the last row only ends the band above it.
struct RessRow {
    int32_t y, firstSpan;
    bool operator==(const RessRow&) const = default;
};

struct RessBounds {
    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool operator==(const RessBounds&) const = default;
};

namespace Private {
class RessImpl;
}

// Counted handle of a region; null is the empty region.
using RessPtr = GSharedObject<Private::RessImpl>;

namespace Private {

// A region: a set of whole device pixels, shared by count through RessPtr. Set operations leave both operands as they
// are and answer a region that may be one of them; an empty result is null.
class RessImpl : public GRefCount {
  public:
    const RessBounds& GetBounds() const { return bounds_; }
    virtual bool IsEqual(const RessImpl& other) const = 0;
    virtual int32_t GetComplexity() const = 0;
    virtual void GetRowSpans(int32_t y, std::vector<RessSpan>& out) const = 0;  // appends
    virtual bool Contains(int32_t x, int32_t y) const = 0;
    virtual int64_t GetArea() const = 0;

    virtual bool Intersects(const RessImpl& other) const = 0;
    virtual RessPtr Intersect(const RessImpl& other) const = 0;
    virtual RessPtr Unite(const RessImpl& other) const = 0;
    virtual RessPtr Subtract(const RessImpl& other, bool fromOverlapTop) const = 0;
    virtual RessPtr ExclusiveOr(const RessImpl& other) const = 0;

    // In place: only for a region that nobody else holds.
    virtual void Translate(int32_t dx, int32_t dy) = 0;
    virtual void CloseGaps() {}

  protected:
    RessBounds bounds_;
};

class RessImpl_MRess;

// Exactly its bounds.
class RessImpl_Rect : public RessImpl {
  public:
    explicit RessImpl_Rect(const RessBounds& rectangle) { bounds_ = rectangle; }

    bool IsEqual(const RessImpl& other) const override;
    int32_t GetComplexity() const override { return 1; }
    void GetRowSpans(int32_t y, std::vector<RessSpan>& out) const override;
    bool Contains(int32_t x, int32_t y) const override;
    int64_t GetArea() const override;

    bool Intersects(const RessImpl& other) const override;
    RessPtr Intersect(const RessImpl& other) const override;
    RessPtr Unite(const RessImpl& other) const override;
    RessPtr Subtract(const RessImpl& other, bool fromOverlapTop) const override;
    RessPtr ExclusiveOr(const RessImpl& other) const override;

    void Translate(int32_t dx, int32_t dy) override;
};

// Bands of rows with equal spans. Row k says where band k begins and which is its first span; the next row ends both,
// so there is one row more than there are bands. The spans of a band are sorted and don't overlap; a band may be empty.
class RessImpl_MRess : public RessImpl {
  public:
    RessImpl_MRess(std::vector<RessRow> rows, std::vector<RessSpan> spans);
    explicit RessImpl_MRess(const RessImpl_Rect& rectangle);

    const std::vector<RessRow>& GetRows() const { return rows_; }
    const std::vector<RessSpan>& GetSpans() const { return spans_; }

    bool IsEqual(const RessImpl& other) const override;
    int32_t GetComplexity() const override { return static_cast<int32_t>(spans_.size() / 100); }
    void GetRowSpans(int32_t y, std::vector<RessSpan>& out) const override;
    bool Contains(int32_t x, int32_t y) const override;
    int64_t GetArea() const override;

    bool Intersects(const RessImpl& other) const override;
    RessPtr Intersect(const RessImpl& other) const override;
    RessPtr Unite(const RessImpl& other) const override;
    RessPtr Subtract(const RessImpl& other, bool fromOverlapTop) const override;
    RessPtr ExclusiveOr(const RessImpl& other) const override;

    void Translate(int32_t dx, int32_t dy) override;
    // Closes the hairline cracks between shapes that were united: gaps of one pixel in a row, and gaps in a band of one
    // row that both neighbouring bands cover.
    void CloseGaps() override;

  private:
    const RessSpan* SpansOf(size_t band) const { return spans_.data() + rows_[band].firstSpan; }
    const RessSpan* SpansAt(int32_t y, const RessSpan*& end) const;
    void CloseGapsInRows();
    void UpdateBounds();

    std::vector<RessRow> rows_;
    std::vector<RessSpan> spans_;
};

}  // namespace Private

RessPtr MakeRectRegion(const RessBounds& rectangle);
// Null for a rectangle without pixels.
RessPtr MakeRegion(const RessBounds& rectangle);
// Either may be null.
RessPtr Unite(const RessPtr& a, const RessPtr& b);

}  // namespace GraphicsTools
