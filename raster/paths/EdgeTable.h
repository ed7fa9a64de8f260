#pragma once

#include <cstdint>
#include <vector>

#include "raster/paths/RegionBuilder.h"
#include "raster/paths/ScanConversion.h"

namespace GraphicsTools {

// The edges of a closed outline, from which regions are swept row by row.
//
// Two rules tell which pixels belong to a shape, and each has edges of its own. Under the touch rule an edge marks the
// pixels that it passes: where it is flat, those whose centres its x sweeps through within the row, and where it is
// steep, the one that holds it at the middle of the row. What lies between marked edges is filled. Under the centre
// rule a pixel belongs to the shape when its centre lies inside.
//
// An edge that ends inside a row marks its pixels there but doesn't change what is inside and outside.
class EdgeTable {
  public:
    EdgeTable(int32_t topRow, int32_t bottomRow) : top_(kFixedOne * topRow), bottom_(kFixedOne * bottomRow) {}

    size_t GetEdgeCount() const { return edges_.size(); }

    void AddEdge(FixedPoint from, FixedPoint to);
    RessPtr BuildRegion(bool evenOdd);

    void AddCentreEdge(FixedPoint from, FixedPoint to);
    // With widen, a span without a width gets one pixel, unless it touches the span before it.
    RessPtr BuildCentreRegion(bool widen);

  private:
    enum class Kind : uint8_t { Flat, NewSteep, Steep, Vertical };
    struct Edge {
        int32_t row = 0;         // where it begins
        int32_t rows = 0;        // touch: twice the rows that follow, odd when the last one is full; centre: all rows
        int64_t xa = 0, xb = 0;  // what it covers of the row
        int64_t step = 0;        // from one row to the next
        int64_t lastStep = 0;    // into the last row
        int8_t direction = 1;    // downwards
        Kind kind = Kind::Flat;
    };
    static bool IsBefore(const Edge& a, const Edge& b) { return a.xa != b.xa ? a.xa < b.xa : a.step < b.step; }

    template <class RowRule>
    RessPtr Sweep(RowRule rule);
    static void AddTouchedSpans(std::vector<Edge>& active, bool evenOdd, std::vector<RessSpan>& spans);
    static bool StepTouching(Edge& edge);
    static void AddInnerSpans(std::vector<Edge>& active, bool widen, std::vector<RessSpan>& spans);

    const int64_t top_, bottom_;
    std::vector<Edge> edges_;
};

}  // namespace GraphicsTools
