#include "foundation/geometry/GMatrix.h"

#include <cmath>

// An unbounded side that a matrix leaves out must not spoil the sum, as infinity times zero would.
static double Times(double factor, double coordinate) {
    return factor == 0 || coordinate == 0 ? 0 : factor * coordinate;
}

void GRect::Transform(const GMatrix& m) {
    const GPoint corners[] = {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
    GRect bounds = {NAN, NAN, NAN, NAN};
    for (GPoint corner : corners) {
        double x = Times(m.a, corner.x) + Times(m.c, corner.y) + m.e;
        double y = Times(m.b, corner.x) + Times(m.d, corner.y) + m.f;
        // fmin and fmax pass over NaN, which is what opposite infinities add up to; the other corners tell the bounds.
        bounds = {std::fmin(bounds.x0, x), std::fmin(bounds.y0, y), std::fmax(bounds.x1, x), std::fmax(bounds.y1, y)};
    }
    if (bounds.x0 == bounds.x1 && bounds.y0 == bounds.y1) {
        constexpr double kMargin = 1.6e-8;
        bounds = {bounds.x0 - kMargin, bounds.y0 - kMargin, bounds.x1 + kMargin, bounds.y1 + kMargin};
    }
    *this = bounds;
}

void GMatrix::Invert() {
    constexpr double kSmallest = 1e-30;
    if (b == 0 && c == 0) {
        if (std::fabs(a) < kSmallest || std::fabs(d) < kSmallest) {
            *this = GMatrix();
        } else {
            *this = {1 / a, 0, 0, 1 / d, -e / a, -f / d};
        }
        return;
    }
    double determinant = b * c - a * d;
    if (std::fabs(determinant) < kSmallest) {
        *this = GMatrix();
    } else {
        *this = {-d / determinant,
                 b / determinant,
                 c / determinant,
                 -a / determinant,
                 (d * e - f * c) / determinant,
                 (f * a - e * b) / determinant};
    }
}

static GPoint GetAnchor(const GRect& rect, int anchor) {
    double middleX = (rect.x0 + rect.x1) / 2;
    double middleY = (rect.y0 + rect.y1) / 2;
    switch (anchor) {
        case 0:
            return {middleX, middleY};
        case 1:
            return {rect.x0, rect.y0};
        case 2:
            return {rect.x0, rect.y1};
        case 3:
            return {rect.x1, rect.y0};
        case 4:
            return {rect.x1, rect.y1};
        case 5:
            return {rect.x0, middleY};
        case 6:
            return {middleX, rect.y1};
        case 7:
            return {rect.x1, middleY};
        case 8:
            return {middleX, rect.y0};
        default:
            return {0, 0};
    }
}

GMatrix GMatrix::KeepRectAnchor(const GRect& rect, int anchor) const {
    GRect bounds = rect;
    bounds.Transform(*this);
    GPoint wanted = GetAnchor(rect, anchor);
    GPoint reached = GetAnchor(bounds, anchor);
    return {a, b, c, d, e + wanted.x - reached.x, f + wanted.y - reached.y};
}
