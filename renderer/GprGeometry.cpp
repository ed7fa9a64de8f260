#include "renderer/GprGeometry.h"

#include <cmath>

#include "foundation/GGuards.h"

GMatrix GprBoxToPixelMatrix(const GRect& box, int32_t width, int32_t height) {
    const bool unbounded = std::isinf(box.x0) || std::isinf(box.y0) || std::isinf(box.x1) || std::isinf(box.y1);
    const double sx = unbounded ? 0 : width / box.GetWidth(), sy = unbounded ? 0 : height / box.GetHeight();
    if (unbounded) return {0, 0, 0, 0, 0, 0};
    return {sx, 0, 0, -sy, -box.x0 * sx, box.y1 * sy};
}

GprPixelRect GprPixelRectAround(const GRect& rect) {
    return {GToInt32(std::floor(rect.x0)), GToInt32(std::floor(rect.y0)), GToInt32(std::ceil(rect.x1)),
            GToInt32(std::ceil(rect.y1))};
}

GRect GprToRect(const GprPixelRect& rect) {
    return {static_cast<double>(rect.x0), static_cast<double>(rect.y0), static_cast<double>(rect.x1),
            static_cast<double>(rect.y1)};
}
