#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "renderer/pixels/GprRaster.h"

class GOTilingColorSpace;

// Where the cells of a tiling pattern lie, in the pattern's own space: the box, moved by any number of steps.
struct GprTiling {
    GRect box;
    double xStep, yStep;  // above 0

    // Steps of 0 mean the size of the box, and those below 0 lead to the same cells. Throws what the pattern does.
    static GprTiling Of(const GOTilingColorSpace& pattern);
};

// The cells of a tiling whose boxes overlap an area: i runs along x.
struct GprTilingRange {
    double firstColumn, endColumn, firstRow, endRow;

    GprTilingRange(const GprTiling& tiling, const GRect& area);
    // May be infinite.
    double GetCount() const;
};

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
    GMatrix GetMatrix() const;

    void SetPicture(const GprRaster& picture);
    // Lays cells over an empty raster, wherever the mask has coverage.
    void Paint(const GMatrix& toDevice, const GprScanlines& mask, GprRaster& out) const;

  private:
    void AverageColumns(double share);
    void AverageRows(double share);
    void AddSample(GPoint place, float* sum) const;
    void AddPixel(int32_t x, int32_t y, float* sum) const;

    GprTiling tiling_;
    double xStep_, yStep_;  // in pixels of the picture
    int32_t overlaps_;      // how many neighbours may reach over a place, in each direction
    int32_t samples_;       // places looked at in each direction of a device pixel
    bool averageX_, averageY_;
    int32_t width_, height_;
    size_t stride_ = 0;  // numbers of a pixel: shape, alpha, and the colour times alpha
    std::vector<float> picture_;
};
