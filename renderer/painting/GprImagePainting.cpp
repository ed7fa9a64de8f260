// Images: sampled at device resolution, masked, and composited like everything else.

#include <algorithm>
#include <cmath>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/messages/GLimitException.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOImageResource.h"
#include "model/resources/images/GOInlineImage.h"
#include "renderer/GprDamage.h"
#include "renderer/images/GprImageSampling.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"
#include "renderer/pixels/GprBlendTarget.h"

namespace {

// A stencil's raster as coverage: the colour goes through where its samples are 0.
void MakeStencilMask(const GprRaster& stencil, const GprScanlines& clip, GprScanlines& out) {
    const size_t channels = stencil.GetChannelCount();
    GprScanline writer(out);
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
    out.UpdateBounds(clip.GetEdges());
}

// Whether a stencil is one sample that lets the colour through. That is how programs for printers draw rules.
bool IsOpenSample(const GOImageInterface& image, const GprRaster& stencil) {
    int32_t width, height;
    image.GetSize(width, height);
    return width == 1 && height == 1 && stencil.Shape()[0] * (1 - stencil.Samples()[0]) > 0.5;
}

// By how much the raster of a masked image is finer than the device: as far as it has the pixels, and less for large
// ones, which cost the most and show their edges the least. The answer is the same for every part of the image.
int32_t ChooseFineness(const GOImageInterface& image, const GMatrix& matrix) {
    constexpr double kSmall = 64 * 64, kHuge = 1024 * 1024;
    int32_t width, height;
    image.GetSize(width, height);
    const double area = std::abs(matrix.a * matrix.d - matrix.b * matrix.c);
    const double density = std::sqrt(static_cast<double>(width) * height / area);
    return area > kHuge || density <= 1 ? 1 : area > kSmall || density <= 3 ? 2 : 4;
}

// The mean of each block of a masked image, in which a colour counts as much as it shows. Pixels that the image hasn't
// painted don't count at all.
void ShrinkMasked(const GprRaster& fine, const std::vector<double>& painted, int32_t factor, const GprPixelRect& area,
                  GprRaster& raster) {
    const size_t channels = raster.GetChannelCount();
    std::vector<double> colors(channels);
    for (int32_t y = area.y0; y < area.y1; ++y) {
        for (int32_t x = area.x0; x < area.x1; ++x) {
            double count = 0, shape = 0, alpha = 0;
            for (int32_t row = 0; row < factor; ++row) {
                const size_t first = fine.IndexOf(x * factor, y * factor + row);
                for (size_t i = first; i < first + static_cast<size_t>(factor); ++i) {
                    const double weight = fine.Shape()[i] * fine.Opacity()[i];
                    count += painted[i];
                    shape += fine.Shape()[i];
                    if (weight == 0) continue;
                    alpha += weight;
                    for (size_t j = 0; j < channels; ++j) colors[j] += weight * fine.Samples()[i * channels + j];
                }
            }
            if (count == 0) continue;
            const size_t pixel = raster.IndexOf(x, y);
            raster.Shape()[pixel] = shape / count;
            if (alpha == 0) continue;
            for (size_t j = 0; j < channels; ++j)
                raster.Samples()[pixel * channels + j] = std::exchange(colors[j], 0) / alpha;
            raster.Opacity()[pixel] = alpha / shape;
        }
    }
}

std::vector<double> GetMatte(GOImage& image) {
    GOColor matte;
    image.GetMatteColor(matte);
    GArray<double> components;
    if (matte.GetValue()) matte.GetValue()->GetComponents(components);
    return {components.begin(), components.end()};
}

}  // namespace

// The pixels that an image covers, as far as the clip lets them through.
GprMask GprObjectBlender::GetImageMask(const GOElement& image) {
    const GprMask clip = clips_->GetClipMask(image.GetClipGroup());
    GprMask square = GMakeShared<GprScanlines>();
    GprTransformedRectangleMask(tools_.rasterizer, {0, 0, 1, 1}, GetDeviceMatrix(image), clip->GetBounds(), *square);
    return GprIntersectMasks(square, clip);
}

// The page goes on without an image that is damaged, and without one that is too large for its codec. Only the latter
// makes the picture incomplete.
void GprObjectBlender::ReportLostImage(const GException& failure) {
    GprReportDamage(failure);
    if (dynamic_cast<const GLimitException*>(&failure)) tools_.hasLeftOutImage = true;
}

// Null for an image that can't be read.
std::unique_ptr<GprRaster> GprObjectBlender::SampleImage(const GOImageInterface& image, const GprPixelRect& area,
                                                         const GArray<int32_t>& colorKey) try {
    return GprImageSampler(image, image.GetMatrix() * GetContextMatrix(), {colorKey}, context_, tools_).Sample(area);
} catch (const GException& failure) {
    ReportLostImage(failure);
    return nullptr;
}

void GprObjectBlender::VisitImage(GOImage& image) {
    if (!IsPainted(image)) return;
    const GprMask mask = GetImageMask(image);
    if (mask->IsEmpty()) return;
    const auto raster = GetImageRaster(image, mask->GetBounds());
    if (!raster) return;
    if (image.IsImageMask()) return PaintStencil(image, image, image.GetMaskColor(), *raster, *mask);
    GArray<int32_t> colorKey;
    image.GetColorKeyMask(colorKey);
    Masking masking = colorKey.IsEmpty() && !image.GetMask() ? Masking::Full : Masking::ByForm;
    if (image.GetSoftMask()) masking = Masking::None;
    PaintRaster(image, *raster, *mask, masking);
}

void GprObjectBlender::VisitInlineImage(GOInlineImage& image) {
    if (!IsPainted(image)) return;
    const GprMask mask = GetImageMask(image);
    if (mask->IsEmpty()) return;
    const auto raster = SampleImage(image, mask->GetBounds(), {});
    if (!raster) return;
    if (image.IsImageMask()) return PaintStencil(image, image, image.GetMaskColor(), *raster, *mask);
    PaintRaster(image, *raster, *mask, Masking::Full);
}

std::unique_ptr<GprRaster> GprObjectBlender::GetImageRaster(GOImage& image, const GprPixelRect& area) try {
    GArray<int32_t> colorKey;
    image.GetColorKeyMask(colorKey);
    const bool isMasked = !image.IsImageMask() && (image.GetMask() || image.GetSoftMask());
    return isMasked ? SampleMaskedImage(image, area, colorKey) : SampleImage(image, area, colorKey);
} catch (const GException& failure) {
    ReportLostImage(failure);
    return nullptr;
}

// What a mask hides has any colour, black more often than not. Where many pixels of the image meet on one of the
// device, that colour must not get into the mean, so a mask of another size is applied to a finer raster, a strip at a
// time.
std::unique_ptr<GprRaster> GprObjectBlender::SampleMaskedImage(GOImage& image, const GprPixelRect& area,
                                                               const GArray<int32_t>& colorKey) {
    const GMatrix matrix = GetDeviceMatrix(image);
    GprImageSampler colors(image, matrix, {colorKey, true}, context_, tools_);
    if (colors.HasJoinedMask()) {
        auto raster = colors.Sample(area);
        if (image.GetSoftMask() && !image.GetAlphaIsShape()) {
            std::swap_ranges(raster->Shape(), raster->Shape() + raster->GetPixelCount(), raster->Opacity());
        }
        return raster;
    }
    const int32_t finer = ChooseFineness(image, matrix);
    const auto stencil = OpenMask(image.GetMask(), matrix);
    const auto opacities = OpenMask(image.GetSoftMask(), matrix);
    const std::vector<double> matte = opacities ? GetMatte(image) : std::vector<double>();
    auto raster = std::make_unique<GprRaster>(area, colors.GetColorContext());
    for (const GprPixelRect& strip : colors.CutIntoStrips(area, finer)) {
        const auto fine = colors.Sample(strip, finer);
        const std::vector<double> painted(fine->Opacity(), fine->Opacity() + fine->GetPixelCount());
        if (stencil) fine->ApplyStencil(*stencil->Sample(strip, finer));
        if (opacities) {
            fine->ApplySoftMaskImage(*opacities->Sample(strip, finer), image.GetAlphaIsShape(),
                                     matte.empty() ? nullptr : &matte);
        }
        ShrinkMasked(*fine, painted, finer, strip, *raster);
    }
    return raster;
}

// Masks have the image's place but not its size. One that can't be read is none.
std::unique_ptr<GprImageSampler> GprObjectBlender::OpenMask(GOImageResource* mask, const GMatrix& matrix) try {
    if (!mask) return nullptr;
    return std::make_unique<GprImageSampler>(GOImage(mask), matrix, GprImageMasking(), context_, tools_);
} catch (const GException& failure) {
    ReportLostImage(failure);
    return nullptr;
}

void GprObjectBlender::PaintStencil(GOElement& element, const GOImageInterface& image, const GOColor& color,
                                    const GprRaster& stencil, const GprScanlines& mask) {
    GprMask open = GMakeShared<GprScanlines>();
    if (IsOpenSample(image, stencil)) {
        GPathData square;
        square.AppendRect({0, 0, 1, 1});
        GprPathStorage outline;
        GprAppendPathData(square, nullptr, outline);
        FillOutline(element, outline, GetDeviceMatrix(element), false, *open);
        open = GprIntersectMasks(open, clips_->GetClipMask(element.GetClipGroup()));
    } else {
        MakeStencilMask(stencil, mask, *open);
    }
    Composition how = CompositionOf(element, element.GetFillAlpha(), element.GetFillOverprint());
    ApplySoftMask(element, open->GetBounds(), how.params);
    FillCoverage(*open, color, GprPaintSettings(element, true), how, *target_);
}

void GprObjectBlender::PaintRaster(GOElement& element, const GprRaster& raster, const GprScanlines& mask,
                                   Masking masking) try {
    if (context_.colorants->MarksNothing(raster.GetColorContext().space)) return;
    Composition how = CompositionOf(element, element.GetFillAlpha(), element.GetFillOverprint());
    if (masking == Masking::Full) ApplySoftMask(element, mask.GetBounds(), how.params);
    if (masking == Masking::ByForm) ApplyFormMask(element, how.params);
    const auto selection =
        GprOverprintSelection::Build(how.overprint, how.overprintMode, false, raster.GetColorContext().space, context_);
    GprBlendTarget blend(mask.GetBounds(), how.mode, selection.IsActive(), *target_);
    blend.GetRaster().CompositeRasterOverCoverage(mask, raster, GprPaintSettings(element, true), how.params,
                                                  blend.GetMode(), selection);
    blend.End();
} catch (const GException& failure) {
    ReportLostImage(failure);
}
