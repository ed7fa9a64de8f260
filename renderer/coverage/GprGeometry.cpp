#include "renderer/coverage/GprGeometry.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"

namespace {

double Extended(int32_t value) {
    return value == INT32_MAX ? HUGE_VAL : value == INT32_MIN ? -HUGE_VAL : value;
}

double Product(int32_t a, int32_t b) {
    return a == 0 || b == 0 ? 0 : Extended(a) * Extended(b);
}

int32_t Coordinate(double products, int32_t translation, int32_t before) {
    if (std::isnan(products)) return before;
    const double sum = Extended(GToInt32(products)) + Extended(translation);
    return std::isnan(sum) ? before : GToInt32(sum);
}

}  // namespace

void GprTransformIntPoint(GprIntPoint& point, const GprIntMatrix& m) {
    const auto [x, y] = point;
    point = {Coordinate(Product(m.a, x) + Product(m.c, y), m.e, x),
             Coordinate(Product(m.b, x) + Product(m.d, y), m.f, y)};
}

void GprTransformIntRect(GprPixelRect& rect, const GprIntMatrix& matrix) {
    GprIntPoint corners[] = {{rect.x0, rect.y0}, {rect.x1, rect.y0}, {rect.x1, rect.y1}, {rect.x0, rect.y1}};
    rect = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (GprIntPoint& p : corners) {
        GprTransformIntPoint(p, matrix);
        rect = {std::min(rect.x0, p.x), std::min(rect.y0, p.y), std::max(rect.x1, p.x), std::max(rect.y1, p.y)};
    }
}

GMatrix GprBoxToPixelMatrix(const GRect& box, int32_t width, int32_t height) {
    const bool unbounded = std::isinf(box.x0) || std::isinf(box.y0) || std::isinf(box.x1) || std::isinf(box.y1);
    if (unbounded) return {0, 0, 0, 0, 0, 0};
    const double sx = width / box.GetWidth(), sy = height / box.GetHeight();
    return {sx, 0, 0, -sy, -box.x0 * sx, box.y1 * sy};
}

bool GprIsInvertible(const GMatrix& m) {
    const double determinant = m.a * m.d - m.b * m.c;
    return std::isfinite(determinant) && std::abs(determinant) > 1e-30;
}

GprPixelRect GprPixelRectAround(const GRect& rect) {
    return {GToInt32(std::floor(rect.x0)), GToInt32(std::floor(rect.y0)), GToInt32(std::ceil(rect.x1)),
            GToInt32(std::ceil(rect.y1))};
}

GRect GprToRect(const GprPixelRect& rect) {
    return {static_cast<double>(rect.x0), static_cast<double>(rect.y0), static_cast<double>(rect.x1),
            static_cast<double>(rect.y1)};
}

void GprPathDataToGraphicsPath(const GMatrix& matrix, const GPathData& data, GraphicsTools::Path& path) {
    for (GPathDataIterator i(data); i.Next();) {
        const GPoint first = matrix.Transform(i.GetPoint());
        const auto second = [&] { return matrix.Transform(i.GetPoint2()); };
        switch (i.GetOpcode()) {
            case GPathOpcode::None:
                break;
            case GPathOpcode::MoveTo:
                path.MoveTo(first);
                break;
            case GPathOpcode::Rect: {
                const GRect rect = i.GetRect();
                path.MoveTo(first);
                path.LineTo(matrix.Transform({rect.x1, rect.y0}));
                path.LineTo(matrix.Transform({rect.x1, rect.y1}));
                path.LineTo(matrix.Transform({rect.x0, rect.y1}));
                path.ClosePath();
                break;
            }
            case GPathOpcode::LineTo:
                path.LineTo(first);
                break;
            case GPathOpcode::CurveTo:
                path.CurveTo(first, second(), matrix.Transform(i.GetPoint3()));
                break;
            case GPathOpcode::CurveTo5:
                path.CurveTo(first, second());
                break;
            case GPathOpcode::CurveTo6:
                path.CurveTo(first, second(), second());
                break;
            case GPathOpcode::ClosePath:
                path.ClosePath();
                break;
        }
    }
}

void GprRectToGraphicsPath(const GRect& rect, const GMatrix& matrix, GraphicsTools::Path& path) {
    GPathData data;
    data.SetRect(rect);
    GprPathDataToGraphicsPath(matrix, data, path);
}
