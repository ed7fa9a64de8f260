#pragma once

#include "raster/paths/EdgeTable.h"
#include "raster/paths/SimplePathInterface.h"

namespace GraphicsTools::Private {

// Fills closed polygons under the touch rule, with non-zero winding. They must all turn the same way: what comes out
// is their union, and so it can be made in batches that keep the edge table small.
//
// Points may lie at any distance; those that are no numbers are left out.
class RasPath : public SimplePathInterface {
  public:
    explicit RasPath(EdgeTable& edges) : edges_(edges) {}

    void MoveTo(double x, double y) override;
    void LineTo(double x, double y) override;
    void CurveTo(Point, Point, Point) override {}
    void ClosePath() override;
    // Adds the polygons so far to the region. More may follow.
    void Finish() override;

    // Null while nothing is covered.
    const RessPtr& GetRegion() const { return region_; }

  private:
    void AddLine(Point from, Point to);

    EdgeTable& edges_;
    Point start_, current_;
    RessPtr region_;
};

}  // namespace GraphicsTools::Private
