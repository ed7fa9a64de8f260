#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "renderer/painting/GprTilingCellIterator.h"
#include "renderer/pixels/GprRaster.h"

// One cell of a pattern, painted once and laid out as often as needed.
//
// The cell is painted finer than the device's pixels, and each pixel of a patterned area is the mean of several places
// in it. Where a whole cell is smaller than a pixel along x or y, the picture is the mean along that direction from the
// start: a fine hatch becomes an even tone.
class GprPatternCell {
  public:
    // toDevice leads from the pattern's space to the device.
    GprPatternCell(const GprTiling& tiling, const GMatrix& toDevice);

    // The size at which the cell is to be painted, and the matrix that leads from the pattern's space to there.
    GprPixelRect GetRect() const { return {0, 0, width_, height_}; }
    const GMatrix& GetMatrix() const { return matrix_; }
    GprFineness GetFineness() const { return fineness_; }

    void SetPicture(const GprRaster& picture);
    // Lays cells over an empty raster, wherever the mask has coverage. Throws GprSimpleException where they can't be
    // counted.
    void Paint(const GMatrix& toDevice, const GprScanlines& mask, GprRaster& out) const;

  private:
    void FoldOverlaps();
    void AverageColumns(double share);
    void AverageRows(double share);
    void AddSample(GPoint place, float* sum) const;
    void AddPixel(int32_t x, int32_t y, float* sum) const;

    GprTiling tiling_;
    double xStep_, yStep_;  // in pixels of the picture
    GMatrix matrix_;
    GprFineness fineness_;
    int32_t overlaps_;  // how many neighbours may reach over a place, in each direction
    int32_t samples_;   // places looked at in each direction of a device pixel
    bool averageX_, averageY_;
    int32_t width_, height_;
    size_t stride_ = 0;  // numbers of a pixel: shape, alpha, and the colour times alpha
    std::vector<float> picture_;
};
