#pragma once

#include "foundation/geometry/GMatrix.h"
#include "foundation/geometry/GPathData.h"
#include "raster/paths/Path.h"
#include "renderer/coverage/GprScanlines.h"

// The matrix that spreads a box over a picture: its top left corner goes to pixel (0, 0), y grows downwards.
GMatrix GprBoxToPixelMatrix(const GRect& box, int32_t width, int32_t height);

// All pixels that a rectangle touches.
GprPixelRect GprPixelRectAround(const GRect& rect);
GRect GprToRect(const GprPixelRect& rect);

// Outlines as the shadings' engine takes them; they are added to the path.
void GprPathDataToGraphicsPath(const GMatrix& matrix, const GPathData& data, GraphicsTools::Path& path);
void GprRectToGraphicsPath(const GRect& rect, const GMatrix& matrix, GraphicsTools::Path& path);
