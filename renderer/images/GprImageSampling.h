#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "renderer/images/GprImageSource.h"
#include "renderer/pixels/GprRaster.h"

class GOImageInterface;
class GprRasterizer;
struct GprPaintTools;

// An image at device resolution: every pixel of the raster is the mean of the image's pixels that lie on it, weighted
// by their areas there. The raster is in the image's own colours, those of a palette's colours, or DeviceGray for a
// stencil.
//
// Shape is 1 where the image has any pixel, or the share that a colour key or a joined mask leaves; opacity is 1 there.
// Where the image has none, or its data end early, both are 0 over paper white.
class GprImageSampler {
  public:
    // The matrix leads from the unit square to the device, and of the context the page's spot channels and profiles
    // are taken. Throws for an image that can't be read.
    GprImageSampler(const GOImageInterface& image, const GMatrix& matrix, const GprImageMasking& masking,
                    const GprColorContext& context, GprPaintTools& tools);
    ~GprImageSampler();

    const GprColorContext& GetColorContext() const { return context_; }
    // Whether the image's mask has been read along with it.
    bool HasJoinedMask() const;
    // The image is read once: there is one call, or one for each of the strips. A raster that is to be shrunk again
    // has `finer` pixels on each side of one of the area.
    std::unique_ptr<GprRaster> Sample(const GprPixelRect& area, int32_t finer = 1);
    // Parts of the area in the order in which the image's rows reach them. They are the same for its masks.
    std::vector<GprPixelRect> CutIntoStrips(const GprPixelRect& area, int32_t finer) const;

  private:
    GMatrix GetMatrix(int32_t finer) const { return matrix_ * GMatrix{1.0 * finer, 0, 0, 1.0 * finer, 0, 0}; }

    GMatrix matrix_;
    std::unique_ptr<GprImageSource> source_;
    GprColorContext context_;
    GprRasterizer& rasterizer_;
};
