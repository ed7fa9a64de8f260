#pragma once

#include <cstdint>
#include <vector>

#include "foundation/GRefCount.h"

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

}  // namespace Private

RessPtr MakeRectRegion(const RessBounds& rectangle);

}  // namespace GraphicsTools
