#include "renderer/coverage/GprGeometry.h"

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
