#pragma once

#include <memory>
#include <vector>

#include "foundation/GArray.h"
#include "foundation/GMatrix.h"
#include "renderer/GprRaster.h"

class GOImageInterface;
class GprImageSource;
class GprRasterizer;
struct GprPaintTools;

// An image at device resolution: every pixel of the raster is the mean of the image's pixels that lie on it, weighted
// by their areas there. The raster is in the image's own colours, those of a palette's colours, or DeviceGray for a
// stencil.
//
// Shape is 1 where the image has any pixel, or the share that a colour key leaves; opacity is 1 there. Where the image
// has none, or its data end early, both are 0 over paper white.
class GprImageSampler {
  public:
    // The matrix leads from the unit square to the device, the colour key is empty or has two numbers for each
    // component, and of the context the page's spot channels and profiles are taken. A raster that is to be shrunk
    // again, by `finer`, has `finer` pixels on each side of one of the device. Throws for an image that can't be read.
    GprImageSampler(const GOImageInterface& image, const GMatrix& matrix, const GArray<int32_t>& colorKey,
                    const GprColorContext& context, GprPaintTools& tools, int32_t finer = 1);
    ~GprImageSampler();

    const GprColorContext& GetColorContext() const { return context_; }
    // The image is read once: there is one call, or one for each of the strips. Areas are in pixels of the device.
    std::unique_ptr<GprRaster> Sample(const GprPixelRect& area);
    // Parts of the area in the order in which the image's rows reach them. They are the same for its masks.
    std::vector<GprPixelRect> CutIntoStrips(const GprPixelRect& area) const;

  private:
    int32_t finer_;
    GMatrix matrix_;  // to the finer pixels
    std::unique_ptr<GprImageSource> source_;
    GprColorContext context_;
    GprRasterizer& rasterizer_;
};
