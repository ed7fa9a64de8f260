#include "renderer/painting/GprTilingCellIterator.h"

#include <cmath>

#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "foundation/GGuards.h"
#include "model/content/elements/GOContent.h"
#include "renderer/coverage/GprGeometry.h"

GprTiling GprTiling::Of(GOTilingColorSpace& pattern, const GMatrix& toDevice) {
    GprTiling tiling{{}, std::abs(pattern.GetXStep()), std::abs(pattern.GetYStep())};
    pattern.GetBBox(tiling.box);
    const auto isStep = [](double step) { return step > 0 && std::isfinite(step); };
    if (!isStep(tiling.xStep)) tiling.xStep = tiling.box.GetWidth();
    if (!isStep(tiling.yStep)) tiling.yStep = tiling.box.GetHeight();
    if (tiling.box.GetWidth() <= 2 * tiling.xStep && tiling.box.GetHeight() <= 2 * tiling.yStep) return tiling;

    // Some programs give a cell the largest box that they know. Its picture would have no pixel left for the content.
    const GRect used = pattern.GetContent()->GetContentBounds();
    const double pixel = 1 / GprScaleOf(toDevice);  // for the thinnest lines
    tiling.box = GprIntersectEdges(tiling.box, {used.x0 - pixel, used.y0 - pixel, used.x1 + pixel, used.y1 + pixel});
    return tiling;
}

GprTilingCellIterator::GprTilingCellIterator(GOTilingColorSpace& pattern, const GprScanlines& mask,
                                             const GMatrix& matrix)
    : matrix_(matrix), area_(mask.GetBounds()) {
    pattern.GetMatrix(patternMatrix_);
    const GMatrix toDevice = patternMatrix_ * matrix;
    if (mask.IsEmpty() || !GprIsInvertible(toDevice)) return;
    isUpright_ = (toDevice.b == 0 && toDevice.c == 0) || (toDevice.a == 0 && toDevice.d == 0);
    tiling_ = GprTiling::Of(pattern, toDevice);
    const auto& [box, xStep, yStep] = tiling_;
    if (box.GetWidth() <= 0 || box.GetHeight() <= 0) return;

    GRect visible = GprToRect(area_);
    visible.Transform(toDevice.GetInverse());
    firstColumn_ = std::floor((visible.x0 - box.x1) / xStep) + 1;
    firstRow_ = std::floor((visible.y0 - box.y1) / yStep) + 1;
    columns_ = GToInt32(std::ceil((visible.x1 - box.x0) / xStep) - firstColumn_);
    rows_ = GToInt32(std::ceil((visible.y1 - box.y0) / yStep) - firstRow_);
}

bool GprTilingCellIterator::Next() {
    if (!HasCells() || row_ == rows_) return false;
    GWorkBudget::SpendPaintedPixels(16);
    if (++column_ == columns_) column_ = 0, ++row_;
    return row_ < rows_;
}

void GprTilingCellIterator::CellMatrix(GprScanlines& cellMask, GMatrix& cellMatrix) {
    const GPoint step =
        patternMatrix_.TransformVector({(firstColumn_ + column_) * tiling_.xStep, (firstRow_ + row_) * tiling_.yStep});
    cellMatrix = {1, 0, 0, 1, step.x, step.y};
    GprTransformedRectangleMask(rasterizer_, tiling_.box, patternMatrix_ * (cellMatrix * matrix_), area_, cellMask);
}
