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
#include "renderer/GprDamage.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"
#include "renderer/painting/GprPatternCell.h"

namespace {

// A cell with a side of more pixels than that is painted where it lies...
constexpr double kLargeCell = 48;
// ...unless its steps leave it fewer pixels of its own, or more cells lie over one another. Then there would be no end
// of them, and a picture of the cell has to do, however coarse.
constexpr double kLeastPixelsOfCell = 256;
constexpr double kMostLayers = 25;

// Patterns that were painted last, and how many of them are kept.
constexpr size_t kKeptCells = 8;

// The answer is the same for every part of the picture.
bool IsPaintedInPlace(const GprTiling& tiling, const GMatrix& m) {
    const auto& [box, xStep, yStep] = tiling;
    const double xScale = std::hypot(m.a, m.b), yScale = std::hypot(m.c, m.d);
    const double layers = std::max(box.GetWidth() / xStep, 1.0) * std::max(box.GetHeight() / yStep, 1.0);
    return std::max(box.GetWidth() * xScale, box.GetHeight() * yScale) > kLargeCell && layers <= kMostLayers &&
           std::min(xStep * xScale, yStep * yScale) >= 1 &&
           xStep * yStep * std::abs(m.a * m.d - m.b * m.c) >= kLeastPixelsOfCell;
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
} catch (const GException& failure) {
    GprReportDamage(failure);
}

void GprObjectBlender::PaintTiling(const GprScanlines& mask, GOTilingColorSpace& pattern, const GprOverrideColor* ink,
                                   const Composition& how, GprRaster& target) {
    const GprPixelRect area = GprIntersectRects(mask.GetBounds(), target.GetRect());
    if (area.IsEmpty()) return;
    GprTilingCellIterator cells(pattern, mask, GetContextMatrix());
    GDepthGuard guard(tools_.patternDepth, kMaxNestedPatterns);
    if (!cells.HasCells() || !MayNest(guard)) return;

    GMatrix matrix;
    pattern.GetMatrix(matrix);
    const GMatrix toDevice = matrix * GetContextMatrix();
    const GprTiling& tiling = cells.GetTiling();
    const GprColorContext colors = target.GetColorContext().Plain();
    const GprPatternCell* cell =
        IsPaintedInPlace(tiling, toDevice) ? nullptr : &GetPatternCell(tiling, toDevice, pattern, ink, colors);
    GprRaster tiles(area, colors);
    if (cell) {
        cell->Paint(toDevice, mask, tiles);
    } else {
        PaintCellsInPlace(cells, pattern, ink, tiles);
    }
    target.CompositeRasterOverCoverage(mask, tiles, GprPaintSettings(), how.params, how.mode, {});
}

void GprObjectBlender::PaintCellsInPlace(GprTilingCellIterator& cells, GOTilingColorSpace& pattern,
                                         const GprOverrideColor* ink, GprRaster& out) {
    GprScanlines box;
    GMatrix place;
    while (cells.Next()) {
        cells.CellMatrix(box, place);
        if (box.IsEmpty()) continue;
        GOProcessingScope scope(place);
        const auto cell =
            PaintWithChildBlender(*pattern.GetContent(), box.GetEdges(), true, out.GetColorContext(), {ink});
        if (!cell) continue;
        if (cells.IsUpright()) {
            out.CompositeGroup(box, *cell, GprPaintSettings(), {}, GprBlendMode::Normal);
        } else {
            out.AddPiece(box, *cell);
        }
    }
}

const GprPatternCell& GprObjectBlender::GetPatternCell(const GprTiling& tiling, const GMatrix& toDevice,
                                                       GOTilingColorSpace& pattern, const GprOverrideColor* ink,
                                                       const GprColorContext& colors) {
    auto cell = std::make_shared<GprPatternCell>(tiling, toDevice);
    const GprPixelRect size = cell->GetRect();
    const GprFineness fineness{cell->GetFineness().x * fineness_.x, cell->GetFineness().y * fineness_.y};
    for (const auto& known : tools_.patternCells) {
        const bool sameInk = ink ? known.ink && *known.ink == ink->color : !known.ink;
        if (known.pattern == &pattern && known.size == size && known.fineness == fineness &&
            known.space == colors.space && known.colorants == colors.colorants && sameInk) {
            return *known.cell;
        }
    }

    GMatrix matrix;
    pattern.GetMatrix(matrix);
    // The content is painted as if the page were laid out so that the cell fills its picture.
    const GMatrix toContext = matrix * GOProcessingContext::GetPageLevelMatrix();
    GDepthGuard guard(tools_.depth, kMaxNestedForms);
    std::unique_ptr<GprRaster> picture;
    if (MayNest(guard) && GprIsInvertible(toContext)) {
        GprObjectBlender child(toContext.GetInverse() * cell->GetMatrix(), size, colors, tools_);
        child.paintUnselected_ = true;
        child.heritage_.ink = ink;
        child.fineness_ = fineness;
        pattern.GetContent()->Accept(child);
        picture = child.TakeRaster();
    }
    if (!picture) picture = std::make_unique<GprRaster>(size, colors);
    cell->SetPicture(*picture);

    if (tools_.patternCells.size() >= kKeptCells) tools_.patternCells.erase(tools_.patternCells.begin());
    tools_.patternCells.push_back({GSharedObject<GOTilingColorSpace>(&pattern), size, fineness, colors.space,
                                   colors.colorants, ink ? std::optional<GOColor>(ink->color) : std::nullopt, cell});
    return *cell;
}
