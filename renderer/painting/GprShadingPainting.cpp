// Smooth shadings: evaluated on a grid of 3 x 3 cells for each pixel, and painted as the mean.

#include <algorithm>
#include <cmath>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOIndexedSpace.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "renderer/GprDamage.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"
#include "renderer/pixels/GprBlendTarget.h"

namespace {

using GraphicsTools::RessPtr;

constexpr int32_t kGrid = 3;
// The eye sees no smaller steps, whatever the page asks for.
constexpr double kCoarsestSmoothness = 0.005;

GprPixelRect ToGrid(GprPixelRect pixels) {
    GprTransformIntRect(pixels, {kGrid, 0, 0, kGrid, 0, 0});
    return pixels;
}

// The cells inside a shading's box; null when there are none. A box without an area is no limit.
RessPtr GetBoxRegion(const GRect& box, const GMatrix& toGrid, const GprPixelRect& area) {
    const RessPtr all = GraphicsTools::MakeRectRegion({area.x0, area.y0, area.x1, area.y1});
    const double size = (box.x1 - box.x0) * (box.y1 - box.y0);
    if (!std::isfinite(size) || size == 0) return all;
    GraphicsTools::Path path;
    GprRectToGraphicsPath(box, toGrid, path);
    const RessPtr region = GraphicsTools::ShadingPathToRegion(path, all->GetBounds());
    return region ? region->Intersect(*all) : nullptr;
}

// In the space in which the shading is painted: below a palette.
GArray<double> GetBackground(const GOShadingResource& shading) {
    GArray<double> background = shading.GetBackground();
    const auto* palette = dynamic_cast<const GOIndexedSpace*>(shading.GetColorSpace());
    if (!palette || background.IsEmpty()) return background;
    GArray<double> color;
    palette->GetLookupColor(GToInt32(background[0])).GetComponents(color);
    return color;
}

// Sums up the cells of each pixel of a raster, and then takes their mean.
class CellSum {
  public:
    explicit CellSum(GprRaster& raster) : raster_(raster), count_(static_cast<size_t>(raster.GetProcessCount())) {
        std::fill_n(raster.Samples(), raster.GetPixelCount() * raster.GetChannelCount(), 0.0);
    }

    void Add(int32_t x, int32_t y, const GraphicsTools::ColourValue& colours) {
        const float* colour = colours.colours.data();
        for (int32_t left : colours.runs) {
            while (left > 0) {
                const int32_t column = x >= 0 ? x / kGrid : -((kGrid - 1 - x) / kGrid);
                const int32_t cells = std::min(left, (column + 1) * kGrid - x);
                const size_t pixel = raster_.IndexOf(column, y);
                double* sum = raster_.Samples() + pixel * raster_.GetChannelCount();
                for (size_t j = 0; j < count_; ++j) sum[j] += static_cast<double>(colour[j]) * cells;
                raster_.Shape()[pixel] += cells;
                x += cells;
                left -= cells;
            }
            colour += colours.components;
        }
    }

    // Cells without a colour get that of the background, where there is one.
    void Finish(const GArray<double>& background) {
        constexpr double kAll = kGrid * kGrid;
        const bool hasBackground = static_cast<size_t>(background.GetCount()) >= count_;
        for (size_t i = 0; i < raster_.GetPixelCount(); ++i) {
            double& cells = raster_.Shape()[i];
            double* color = raster_.Samples() + i * raster_.GetChannelCount();
            if (hasBackground) {
                for (size_t j = 0; j < count_; ++j) color[j] += background[static_cast<int32_t>(j)] * (kAll - cells);
                cells = kAll;
            }
            if (cells == 0) continue;
            for (size_t j = 0; j < count_; ++j) color[j] /= cells;
            cells /= kAll;
            raster_.Opacity()[i] = 1;
        }
    }

  private:
    GprRaster& raster_;
    const size_t count_;
};

void EvaluateShading(const PDFTools::ShadingResult& shading, const GraphicsTools::Private::RessImpl& region,
                     const GprScanlines& mask, const GprPixelRect& area, CellSum& sum) {
    GraphicsTools::ColourValue colours;
    std::vector<GraphicsTools::RessSpan> cells;
    for (const GprScanlines::Row& row : mask.GetRows()) {
        if (row.y < area.y0 || row.y >= area.y1 || row.count == 0) continue;
        for (int32_t y = row.y * kGrid; y < (row.y + 1) * kGrid; ++y) {
            cells.clear();
            region.GetRowSpans(y, cells);
            for (const auto& span : cells) {
                for (uint32_t i = 0; i < row.count; ++i) {
                    const GprScanlines::Span& pixels = mask.GetSpans(row)[i];
                    const int32_t x0 = std::max({span.x0, pixels.x * kGrid, area.x0 * kGrid});
                    const int32_t x1 = std::min({span.x1, pixels.End() * kGrid, area.x1 * kGrid});
                    if (x0 >= x1) continue;
                    GWorkBudget::SpendPixels(x1 - x0);
                    shading.shading->Resolve(colours, y, x0, x1);
                    sum.Add(x0, row.y, colours);
                }
            }
        }
    }
}

}  // namespace

void GprObjectBlender::VisitShading(GOShading& shading) {
    if (!IsPainted(shading) || !shading.GetShadingResource()) return;
    const GprMask clip = clips_->GetClipMask(shading.GetClipGroup());
    if (clip->IsEmpty()) return;
    Composition how = CompositionOf(shading, shading.GetFillAlpha(), shading.GetFillOverprint());
    ApplySoftMask(shading, clip->GetBounds(), how.params);
    PaintShading(*clip, *shading.GetShadingResource(), false, GetDeviceMatrix(shading), GprPaintSettings(shading, true),
                 how, *target_);
}

void GprObjectBlender::PaintShadingPattern(const GprScanlines& mask, const GOShadingColorSpace& pattern,
                                           const GprPaintSettings& settings, const Composition& how,
                                           GprRaster& target) {
    GMatrix matrix;
    pattern.GetMatrix(matrix);
    PaintShading(mask, *pattern.GetShading(), true, matrix * GetContextMatrix(), settings, how, target);
}

// A shading that can't be read paints nothing, and the page goes on without it.
void GprObjectBlender::PaintShading(const GprScanlines& mask, GOShadingResource& shading, bool hasBackground,
                                    const GMatrix& matrix, const GprPaintSettings& settings, const Composition& how,
                                    GprRaster& target) try {
    const GprPixelRect area = GprIntersectRects(mask.GetBounds(), target.GetRect());
    const GArray<double> background = hasBackground ? GetBackground(shading) : GArray<double>();
    if (area.IsEmpty() || (shading.IsEmpty() && background.IsEmpty())) return;

    const GMatrix toGrid = matrix * GMatrix{kGrid, 0, 0, kGrid, 0, 0};
    GRect box;
    shading.GetBBox(box);
    RessPtr region = shading.IsEmpty() ? nullptr : GetBoxRegion(box, toGrid, ToGrid(area));
    if (!region && background.IsEmpty()) return;

    const GSharedObject<GOColorSpaceResource> space(shading.GetColorSpace());
    GprColorContext colors = target.GetColorContext().Plain();
    colors.space = GprPatternBaseSpace(space);
    colors.isOutputSpace = false;
    if (colors.colorants->MarksNothing(colors.space)) return;
    GprRaster raster(area, colors);
    CellSum sum(raster);
    if (region) {
        const double smoothness = std::clamp(how.smoothness, 0.0, kCoarsestSmoothness);
        const auto& result = tools_.shadings.Get(GSharedObject<GOShadingResource>(&shading), toGrid, ToGrid(area),
                                                 ToGrid(area_), static_cast<float>(smoothness));
        tools_.hasLeftOutMesh = tools_.hasLeftOutMesh || result.isCutShort;
        region = result.region ? region->Intersect(*result.region) : nullptr;
        if (region) EvaluateShading(result, *region, mask, area, sum);
    }
    sum.Finish(background);

    const auto selection =
        GprOverprintSelection::Build(how.overprint, how.overprintMode, false, space, target.GetColorContext());
    GprBlendTarget blend(area, how.mode, selection.IsActive(), target);
    blend.GetRaster().CompositeRasterOverCoverage(mask, raster, settings, how.params, blend.GetMode(), selection);
    blend.End();
} catch (const GException& failure) {
    GprReportDamage(failure);
}
