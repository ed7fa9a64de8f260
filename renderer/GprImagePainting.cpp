// Images: sampled at device resolution, masked, and composited like everything else.

#include <algorithm>
#include <cmath>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GException.h"
#include "model/resources/GOImage.h"
#include "model/resources/GOImageResource.h"
#include "model/resources/GOInlineImage.h"
#include "renderer/GprBlendTarget.h"
#include "renderer/GprColorantMap.h"
#include "renderer/GprImageSampling.h"
#include "renderer/GprObjectBlender.h"

namespace {

// A stencil's raster as coverage: the colour goes through where its samples are 0.
void MakeStencilMask(const GprRaster& stencil, const GprScanlines& clip, GprScanlines& out) {
    const size_t channels = stencil.GetChannelCount();
    GprScanlines::RowWriter writer(out);
    std::vector<uint8_t> covers;
    for (const GprScanlines::Row& row : clip.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = clip.GetSpans(row)[i];
            const uint8_t* const cover = clip.GetCovers(span);
            covers.clear();
            size_t pixel = stencil.IndexOf(span.x, row.y);
            for (int32_t x = 0; x < span.Width(); ++x, ++pixel) {
                const double open = stencil.Shape()[pixel] * (1 - stencil.Samples()[pixel * channels]);
                covers.push_back(static_cast<uint8_t>(std::lround(cover[span.IsSolid() ? 0 : x] * open)));
            }
            writer.add_cells(span.x, span.Width(), covers.data());
        }
        writer.finalize(row.y);
    }
    out.UpdateBounds();
}

}  // namespace

// The pixels that an image covers, as far as the clip lets them through.
GprMask GprObjectBlender::GetImageMask(const GOElement& image) {
    const GprMask clip = clips_->GetClipMask(image.GetClipGroup());
    GprMask square = GMakeShared<GprScanlines>();
    tools_.rasterizer.TransformedRectangle({0, 0, 1, 1}, GetDeviceMatrix(image), clip->GetBounds(), *square);
    return GprIntersectMasks(square, clip);
}

// Null for an image that can't be read: the page goes on without it.
std::unique_ptr<GprRaster> GprObjectBlender::SampleImage(const GOImageInterface& image, const GprPixelRect& area,
                                                         const GArray<int32_t>& colorKey) try {
    return GprSampleImage(area, image, image.GetMatrix() * GetContextMatrix(), colorKey, context_, tools_.rasterizer);
} catch (const GException&) {
    GODefaultExHandler().HandleCurrent();
    return nullptr;
}

void GprObjectBlender::VisitImage(GOImage& image) {
    if (!IsPainted(image)) return;
    if (image.IsImageMask()) return PaintStencil(image, image);
    const GprMask mask = GetImageMask(image);
    if (mask->IsEmpty()) return;
    GArray<int32_t> colorKey;
    image.GetColorKeyMask(colorKey);
    const auto raster = SampleImage(image, mask->GetBounds(), colorKey);
    if (!raster) return;
    const bool hasMask = ApplyMaskImages(image, *raster) || !colorKey.IsEmpty();
    PaintRaster(image, *raster, *mask, !hasMask);
}

void GprObjectBlender::VisitInlineImage(GOInlineImage& image) {
    if (!IsPainted(image)) return;
    if (image.IsImageMask()) return PaintStencil(image, image);
    const GprMask mask = GetImageMask(image);
    if (mask->IsEmpty()) return;
    if (const auto raster = SampleImage(image, mask->GetBounds(), {})) PaintRaster(image, *raster, *mask, true);
}

// Masks have the image's place but not its size.
bool GprObjectBlender::ApplyMaskImages(GOImage& image, GprRaster& raster) {
    const auto sample = [&](GOImageResource* resource) -> std::unique_ptr<GprRaster> {
        if (!resource) return nullptr;
        GOImage mask(resource);
        mask.SetMatrix(image.GetMatrix());
        return SampleImage(mask, raster.GetRect(), {});
    };
    const auto stencil = sample(image.GetMask());
    if (stencil) raster.ApplyStencil(*stencil);
    const auto opacities = sample(image.GetSoftMask());
    if (opacities) {
        GOColor matte;
        image.GetMatteColor(matte);
        GArray<double> components;
        if (matte.GetValue()) matte.GetValue()->GetComponents(components);
        const std::vector<double> matteColor(components.begin(), components.end());
        raster.ApplySoftMaskImage(*opacities, image.GetAlphaIsShape(), matteColor.empty() ? nullptr : &matteColor);
    }
    return stencil || opacities;
}

void GprObjectBlender::PaintStencil(GOElement& element, const GOImageInterface& image) {
    const GprMask mask = GetImageMask(element);
    if (mask->IsEmpty()) return;
    const auto stencil = SampleImage(image, mask->GetBounds(), {});
    if (!stencil) return;
    GprScanlines open;
    MakeStencilMask(*stencil, *mask, open);
    Composition how = CompositionOf(element, element.GetFillAlpha(), element.GetFillOverprint());
    ApplySoftMask(element, how.params);
    FillCoverage(open, image.GetMaskColor(), GprPaintSettings(element, true), how, *target_);
}

void GprObjectBlender::PaintRaster(GOElement& element, const GprRaster& raster, const GprScanlines& mask,
                                   bool applySoftMask) {
    Composition how = CompositionOf(element, element.GetFillAlpha(), element.GetFillOverprint());
    if (applySoftMask) ApplySoftMask(element, how.params);
    const auto selection =
        GprSelectChannels(how.overprint, how.overprintMode, false, raster.GetColorContext().space, context_);
    GprBlendTarget blend(mask.GetBounds(), how.mode, selection.IsActive(), *target_);
    blend.GetRaster().CompositeRasterThroughMask(mask, raster, GprPaintSettings(element, true), how.params,
                                                 blend.GetMode(), selection);
    blend.Finish();
}
