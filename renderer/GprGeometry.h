#pragma once

#include "foundation/GMatrix.h"
#include "renderer/GprScanlines.h"

// The matrix that spreads a box over a picture: its top left corner goes to pixel (0, 0), y grows downwards.
GMatrix GprBoxToPixelMatrix(const GRect& box, int32_t width, int32_t height);

// All pixels that a rectangle touches.
GprPixelRect GprPixelRectAround(const GRect& rect);
GRect GprToRect(const GprPixelRect& rect);
