#pragma once

#include "raster/Geometry.h"

namespace GraphicsTools::Private {

// Takes a path whose curves are flattened already, point by point, in device pixels.
class SimplePathInterface {
  public:
    virtual ~SimplePathInterface() = default;

    virtual void MoveTo(double x, double y) = 0;
    virtual void LineTo(double x, double y) = 0;
    // Nobody draws one: see each class for what it does instead.
    virtual void CurveTo(Point control1, Point control2, Point end) = 0;
    virtual void ClosePath() = 0;
    virtual void Finish() = 0;
};

}  // namespace GraphicsTools::Private
