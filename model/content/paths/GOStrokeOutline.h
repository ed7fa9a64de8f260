#pragma once

#include <vector>

#include "foundation/geometry/GMatrix.h"

class GOLineState;

// A flattened outline. The last point joins the first one where it is closed or filled.
struct GOPolygon {
    std::vector<GPoint> points;
    bool closed = false;

    // From the last point, which must be there.
    void AddCurve(const GPoint& control1, const GPoint& control2, const GPoint& end, double tolerance);
};
using GOPolygons = std::vector<GOPolygon>;

// What a line along the polygons covers: a polygon for each edge, join and cap, all filled on their own. Dashes are cut
// first.
GOPolygons GOMakeStrokeOutline(const GOPolygons& polygons, const GOLineState& line, double tolerance);
