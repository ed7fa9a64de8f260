#pragma once

#include <algorithm>
#include <cstdint>

#include "foundation/geometry/GMatrix.h"

// Bounds grow from the empty rectangle, which has four zeros. A point at the origin would leave it empty, so such a
// point counts as a tiny square.

constexpr bool GOIsEmpty(const GRect& rect) {
    return rect == GRect();
}

inline void GOAddRect(GRect& bounds, const GRect& rect) {
    if (GOIsEmpty(rect)) return;
    if (GOIsEmpty(bounds)) {
        bounds = rect;
        return;
    }
    bounds = {std::min(bounds.x0, rect.x0), std::min(bounds.y0, rect.y0), std::max(bounds.x1, rect.x1),
              std::max(bounds.y1, rect.y1)};
}

inline void GOAddPoint(GRect& bounds, const GPoint& point) {
    constexpr double kTiny = 1.5999999999999998e-8;
    if (GOIsEmpty(bounds)) {
        bounds = point == GPoint() ? GRect{-kTiny, -kTiny, kTiny, kTiny} : GRect{point.x, point.y, point.x, point.y};
        return;
    }
    bounds = {std::min(bounds.x0, point.x), std::min(bounds.y0, point.y), std::max(bounds.x1, point.x),
              std::max(bounds.y1, point.y)};
}

// Edges count as inside.
constexpr bool GOContains(const GRect& outer, const GRect& inner) {
    return outer.x0 <= inner.x0 && outer.y0 <= inner.y0 && outer.x1 >= inner.x1 && outer.y1 >= inner.y1;
}
constexpr bool GOMeet(const GRect& a, const GRect& b) {
    return a.x0 <= b.x1 && b.x0 <= a.x1 && a.y0 <= b.y1 && b.y0 <= a.y1;
}

// From the content's space to one of GOSpace.
void GOTransformBounds(GRect& bounds, int32_t space);
