#pragma once

#include "foundation/geometry/GMatrix.h"
#include "renderer/coverage/GprRasterizer.h"

class GOTilingColorSpace;

// Where the cells of a tiling pattern lie, in the pattern's own space: the box, moved by any number of steps.
struct GprTiling {
    GRect box;
    double xStep, yStep;  // above 0

    // Steps of 0 mean the size of the box, and those below 0 lead to the same cells. A box of many steps is narrowed to
    // its content. toDevice leads from the pattern's space to the device. Throws what the pattern does.
    static GprTiling Of(GOTilingColorSpace& pattern, const GMatrix& toDevice);
};

// The cells of a tiling pattern whose boxes overlap the bounds of a mask, row by row.
//
//     for (GprTilingCellIterator cells(pattern, mask, matrix); cells.Next();) cells.CellMatrix(box, place);
class GprTilingCellIterator {
  public:
    // The matrix leads from the space of the content that uses the pattern to the device.
    GprTilingCellIterator(GOTilingColorSpace& pattern, const GprScanlines& mask, const GMatrix& matrix);

    // False when there is no cell left. Each one is paid for from the GWorkBudget.
    bool Next();
    // The pixels of the cell's box within those bounds, and what moves the pattern's content there when it is put
    // before the matrix.
    void CellMatrix(GprScanlines& cellMask, GMatrix& cellMatrix);

    const GprTiling& GetTiling() const { return tiling_; }
    // Whether the sides of the cells run along rows and columns of pixels.
    bool IsUpright() const { return isUpright_; }
    bool HasCells() const { return columns_ > 0 && rows_ > 0; }

  private:
    GMatrix patternMatrix_, matrix_;
    GprPixelRect area_;
    GprTiling tiling_{};
    bool isUpright_ = false;
    double firstColumn_ = 0, firstRow_ = 0;
    int32_t columns_ = 0, rows_ = 0;
    int32_t column_ = -1, row_ = 0;  // counted from the first
    GprRasterizer rasterizer_;
};
