// Patterns as colours: tilings are painted here, shadings by GprShadingPainting.

#include <algorithm>
#include <cmath>

#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"
#include "renderer/painting/GprPatternCell.h"

namespace {

// A cell of more pixels than that is painted where it lies, if there are only a few.
constexpr double kLargeCell = 48;
constexpr double kFewCells = 4;

// Patterns that were painted last, and how many of them are kept.
constexpr size_t kKeptCells = 8;

bool IsInvertible(const GMatrix& m) {
    const double determinant = m.a * m.d - m.b * m.c;
    return std::isfinite(determinant) && std::abs(determinant) > 1e-30;
}

// Some programs give a cell the largest box that they know. Its picture would have no pixel left for the content.
void FitBoxToContent(GprTiling& tiling, GOTilingColorSpace& pattern, const GMatrix& toDevice) {
    if (tiling.box.GetWidth() <= 2 * tiling.xStep && tiling.box.GetHeight() <= 2 * tiling.yStep) return;
    const GRect used = pattern.GetContent()->GetContentBounds();
    const double pixel = 1 / GprScaleOf(toDevice);  // for the thinnest lines
    tiling.box = GprIntersectEdges(tiling.box, {used.x0 - pixel, used.y0 - pixel, used.x1 + pixel, used.y1 + pixel});
}

}  // namespace

// A pattern that can't be read paints nothing, and the page goes on without it.
void GprObjectBlender::PaintPattern(const GprScanlines& mask, const GOColor& color, const GprPaintSettings& settings,
                                    const Composition& how, GprRaster& target) try {
    GOColorSpaceResource* space = color.GetColorSpace();
    if (const auto* shading = dynamic_cast<const GOShadingColorSpace*>(space)) {
        return PaintShadingPattern(mask, *shading, settings, how, target);
    }
    if (auto* tiling = dynamic_cast<GOTilingColorSpace*>(space)) {
        return PaintTiling(mask, *tiling, nullptr, how, target);
    }
    if (const auto* uncolored = dynamic_cast<const GOUncoloredTilingColorSpace*>(space)) {
        const auto base = color.GetBaseColor();
        if (!base || !base->GetValue()) return;
        const GprOverrideColor ink{*base, settings};
        PaintTiling(mask, *uncolored->GetPattern(), &ink, how, target);
    }
} catch (const GException&) {
    GODefaultExHandler().HandleCurrent();
}

void GprObjectBlender::PaintTiling(const GprScanlines& mask, GOTilingColorSpace& pattern, const GprOverrideColor* ink,
                                   const Composition& how, GprRaster& target) {
    const GprPixelRect area = GprIntersectRects(mask.GetBounds(), target.GetRect());
    GMatrix matrix;
    pattern.GetMatrix(matrix);
    const GMatrix toDevice = matrix * GetContextMatrix();
    if (area.IsEmpty() || !IsInvertible(toDevice)) return;
    GprTiling tiling = GprTiling::Of(pattern);
    FitBoxToContent(tiling, pattern, toDevice);
    if (tiling.box.GetWidth() <= 0 || tiling.box.GetHeight() <= 0) return;

    GRect visible = GprToRect(area);
    visible.Transform(toDevice.GetInverse());
    const GprTilingRange cells(tiling, visible);
    if (cells.GetCount() < 1) return;

    GDepthGuard guard(tools_.patternDepth, kMaxNestedPatterns);
    if (!guard) return;
    const GprColorContext colors = target.GetColorContext().Plain();
    const double side = GprScaleOf(toDevice) * std::max(tiling.box.GetWidth(), tiling.box.GetHeight());
    const bool inPlace = side > kLargeCell && cells.GetCount() <= kFewCells;
    const GprPatternCell* cell = inPlace ? nullptr : &GetPatternCell(tiling, toDevice, pattern, ink, colors);
    GprRaster tiles(area, colors);
    if (cell) {
        cell->Paint(toDevice, mask, tiles);
    } else {
        PaintCellsInPlace(tiling, cells, pattern, ink, tiles);
    }
    target.CompositeRasterThroughMask(mask, tiles, GprPaintSettings(), how.params, how.mode, {});
}

void GprObjectBlender::PaintCellsInPlace(const GprTiling& tiling, const GprTilingRange& cells,
                                         GOTilingColorSpace& pattern, const GprOverrideColor* ink, GprRaster& out) {
    GMatrix matrix;
    pattern.GetMatrix(matrix);
    for (double row = cells.firstRow; row < cells.endRow; ++row) {
        for (double column = cells.firstColumn; column < cells.endColumn; ++column) {
            const GPoint step = matrix.TransformVector({column * tiling.xStep, row * tiling.yStep});
            GOProcessingScope place(GMatrix{1, 0, 0, 1, step.x, step.y});
            GprScanlines box;
            tools_.rasterizer.TransformedRectangle(tiling.box, matrix * GetContextMatrix(), out.GetRect(), box);
            if (box.IsEmpty()) continue;
            const auto cell =
                PaintWithChildBlender(*pattern.GetContent(), box.GetEdges(), true, out.GetColorContext(), ink);
            if (cell) out.CompositeGroup(box, *cell, GprPaintSettings(), {}, GprBlendMode::Normal);
        }
    }
}

const GprPatternCell& GprObjectBlender::GetPatternCell(const GprTiling& tiling, const GMatrix& toDevice,
                                                       GOTilingColorSpace& pattern, const GprOverrideColor* ink,
                                                       const GprColorContext& colors) {
    auto cell = std::make_shared<GprPatternCell>(tiling, toDevice);
    const GprPixelRect size = cell->GetRect();
    for (const auto& known : tools_.patternCells) {
        const bool sameInk = ink ? known.ink && *known.ink == ink->color : !known.ink;
        if (known.pattern == &pattern && known.size == size && known.space == colors.space && sameInk) {
            return *known.cell;
        }
    }

    GMatrix matrix;
    pattern.GetMatrix(matrix);
    // The content is painted as if the page were laid out so that the cell fills its picture.
    const GMatrix toContext = matrix * GOProcessingContext::GetPageLevelMatrix();
    GDepthGuard guard(tools_.depth, kMaxNestedForms);
    std::unique_ptr<GprRaster> picture;
    if (guard && IsInvertible(toContext)) {
        GprObjectBlender child(toContext.GetInverse() * cell->GetMatrix(), size, colors, tools_);
        child.paintUnselected_ = true;
        if (ink) child.override_ = *ink;
        pattern.GetContent()->Accept(child);
        picture = child.TakeRaster();
    }
    if (!picture) picture = std::make_unique<GprRaster>(size, colors);
    cell->SetPicture(*picture);

    if (tools_.patternCells.size() >= kKeptCells) tools_.patternCells.erase(tools_.patternCells.begin());
    tools_.patternCells.push_back({GSharedObject<GOTilingColorSpace>(&pattern), size, colors.space,
                                   ink ? std::optional<GOColor>(ink->color) : std::nullopt, cell});
    return *cell;
}
