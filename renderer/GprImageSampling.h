#pragma once

#include <memory>

#include "foundation/GArray.h"
#include "foundation/GMatrix.h"
#include "renderer/GprRaster.h"

class GOImageInterface;
struct GprPaintTools;

// An image at device resolution: every pixel of the raster is the mean of the image's pixels that lie on it, weighted
// by their areas there. The raster is in the image's own colours, those of a palette's colours, or DeviceGray for a
// stencil.
//
// Shape is 1 where the image has any pixel, or the share that a colour key leaves; opacity is 1 there. Where the image
// has none, or its data end early, both are 0 over paper white.
//
// The matrix leads from the unit square to the device, the colour key is empty or has two numbers for each component,
// and of the context the page's spot channels and profiles are taken. A raster that is to be shrunk again, by `finer`,
// has its area and matrix in its own pixels.
std::unique_ptr<GprRaster> GprSampleImage(const GprPixelRect& area, const GOImageInterface& image,
                                          const GMatrix& matrix, const GArray<int32_t>& colorKey,
                                          const GprColorContext& context, GprPaintTools& tools, int32_t finer = 1);
