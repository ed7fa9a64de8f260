#pragma once

#include "foundation/geometry/GMatrix.h"
#include "foundation/geometry/GPathData.h"
#include "raster/paths/Path.h"
#include "renderer/coverage/GprScanlines.h"

// The matrix that spreads a box over a picture: its top left corner goes to pixel (0, 0), y grows downwards.
GMatrix GprBoxToPixelMatrix(const GRect& box, int32_t width, int32_t height);

bool GprIsInvertible(const GMatrix& matrix);

// All pixels that a rectangle touches.
GprPixelRect GprPixelRectAround(const GRect& rect);
GRect GprToRect(const GprPixelRect& rect);

struct GprIntPoint {
    int32_t x, y;
};
// As GMatrix.
struct GprIntMatrix {
    int32_t a, b, c, d, e, f;
};

// In place. INT32_MIN and INT32_MAX stand for the infinities, and what doesn't fit becomes one. Infinity times 0 is 0;
// where both infinities meet, the coordinate stays as it was. A rectangle becomes the box around its corners.
void GprTransformIntPoint(GprIntPoint& point, const GprIntMatrix& matrix);
void GprTransformIntRect(GprPixelRect& rect, const GprIntMatrix& matrix);

// Outlines as the shadings' engine takes them; they are added to the path.
void GprPathDataToGraphicsPath(const GMatrix& matrix, const GPathData& data, GraphicsTools::Path& path);
void GprRectToGraphicsPath(const GRect& rect, const GMatrix& matrix, GraphicsTools::Path& path);
