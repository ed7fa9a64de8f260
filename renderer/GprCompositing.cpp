// How painted colours reach a raster: the equations of the PDF transparency model, one pixel at a time.
//
// Names as in the model: a source with shape f_s and opacity q_s meets a pixel whose alpha before the update is a_b.
// Shape and opacity are written first, then the colour. Where a raster is a non-isolated group, a_0 is the alpha of the
// backdrop behind the group, which weighs the blending but is no part of the group itself.

#include <algorithm>

#include "colour/management/GCConverter.h"
#include "colour/spaces/GOColorErrors.h"
#include "foundation/GGuards.h"
#include "renderer/GprPixelRow.h"
#include "renderer/GprRaster.h"

namespace {

double Union(double a, double b) {
    return a + b - a * b;
}

// No number counts as 0.
double Clamp(double value) {
    return value >= 1 ? 1 : value > 0 ? value : 0;
}

double Divided(double alpha, double shape) {
    return shape == 0 ? 0 : alpha / shape;
}

struct Pixel {
    double* color;
    double* shape;
    double* opacity;
};

struct Source {
    const double* color;
    double shape, opacity;
};

// Composites the pixels of one span of a raster, with everything that is the same for all of them.
class SpanCompositor {
  public:
    SpanCompositor(GprRaster& target, const GprCompositeParams& params, GprBlendMode mode,
                   const GprOverprintSelection& selection)
        : target_(target),
          backdrop_(target.GetColorContext().backdrop),
          mask_(params.softMask.get()),
          params_(params),
          kernels_(mode, selection, target.GetProcessCount(), target.GetSpotCount()),
          channels_(target.GetChannelCount()) {}

    void SetRow(int32_t y) { y_ = y; }

    // Constant alpha, soft mask and coverage of a source pixel at x.
    void ApplyFactors(int32_t x, double coverage, Source& source) const {
        source.shape *= params_.shape * coverage;
        source.opacity *= params_.opacity;
        if (!mask_) return;
        const GprPixelRect& area = mask_->GetRect();
        if (x >= area.x0 && x < area.x1 && y_ >= area.y0 && y_ < area.y1) {
            const size_t i = mask_->IndexOf(x, y_);
            source.shape *= mask_->Shape()[i];
            source.opacity *= mask_->Opacity()[i];
        } else {
            source.shape *= params_.outsideShape;
            source.opacity *= params_.outsideOpacity;
        }
    }

    void Composite(int32_t x, const Source& source) {
        const size_t i = target_.IndexOf(x, y_);
        const Pixel pixel{target_.Samples() + i * channels_, target_.Shape() + i, target_.Opacity() + i};
        const bool knockout = target_.GetColorContext().knockout;
        if (!backdrop_) return knockout ? Knockout(pixel, source) : Normal(pixel, source);
        const size_t below = backdrop_->IndexOf(x, y_);
        const double alpha = backdrop_->Shape()[below] * backdrop_->Opacity()[below];
        const double* color = backdrop_->Samples() + below * backdrop_->GetChannelCount();
        knockout ? NonIsolatedKnockout(pixel, source, color, alpha) : NonIsolated(pixel, source, alpha);
    }

  private:
    // C = weight of the pixel's colour + weight of the source's + weight of the blended colour, if any.
    void Mix(const Pixel& pixel, const double* source, double ofPixel, double ofSource, const double* blended = nullptr,
             double ofBlended = 0) const {
        if (ofPixel == 0 && ofSource == 1 && ofBlended == 0) {
            std::copy_n(source, channels_, pixel.color);
            return;
        }
        for (size_t j = 0; j < channels_; ++j) {
            double value = ofPixel * pixel.color[j] + ofSource * source[j];
            if (blended) value += ofBlended * blended[j];
            pixel.color[j] = Clamp(value);
        }
    }

    void Normal(const Pixel& pixel, const Source& source) {
        const double before = *pixel.shape * *pixel.opacity, added = source.shape * source.opacity;
        const double after = Union(before, added);
        *pixel.shape = Union(*pixel.shape, source.shape);
        *pixel.opacity = Divided(after, *pixel.shape);
        if (added == 0) return;
        BlendIn(pixel, source, added / after, before);
    }

    void NonIsolated(const Pixel& pixel, const Source& source, double backdropAlpha) {
        const double before = *pixel.shape * *pixel.opacity, added = source.shape * source.opacity;
        const double after = Union(before, added);
        *pixel.shape = Union(*pixel.shape, source.shape);
        *pixel.opacity = Divided(after, *pixel.shape);
        if (added == 0) return;
        BlendIn(pixel, source, added / Union(after, backdropAlpha), Union(before, backdropAlpha));
    }

    // t is the share of the source in the result, `below` the alpha that it blends with.
    void BlendIn(const Pixel& pixel, const Source& source, double t, double below) {
        if (!kernels_.HasProcessKernel()) return Mix(pixel, source.color, 1 - t, t);
        const double u = t * below;
        Mix(pixel, source.color, 1 - t, t - u, kernels_.Blend(pixel.color, source.color), u);
    }

    void Knockout(const Pixel& pixel, const Source& source) const {
        const double before = *pixel.shape * *pixel.opacity, added = source.shape * source.opacity;
        const double kept = before * (1 - source.shape);
        const double after = kept + added;
        *pixel.shape = *pixel.shape * (1 - source.shape) + source.shape;
        *pixel.opacity = Divided(after, *pixel.shape);
        if (after == 0) {
            std::fill_n(pixel.color, channels_, 0.0);
            return;
        }
        Mix(pixel, source.color, kept / after, added / after);
    }

    // Each object blends with what was there before the group, and replaces what the group painted before it.
    void NonIsolatedKnockout(const Pixel& pixel, const Source& source, const double* backdrop, double backdropAlpha) {
        const double before = *pixel.shape * *pixel.opacity, added = source.shape * source.opacity;
        const double after = before * (1 - source.shape) + added;
        *pixel.shape = *pixel.shape * (1 - source.shape) + source.shape;
        *pixel.opacity = Divided(after, *pixel.shape);
        const double whole = Union(after, backdropAlpha);
        if (whole == 0) {
            std::fill_n(pixel.color, channels_, 0.0);
            return;
        }
        const double ofBlended = backdropAlpha * added / whole;
        const double ofSource = added * (1 - backdropAlpha) / whole;
        const double ofBackdrop = backdropAlpha * (source.shape - added) / whole;
        const double ofPixel = Union(backdropAlpha, before) * (1 - source.shape) / whole;
        const double* blended = kernels_.HasProcessKernel() ? kernels_.Blend(backdrop, source.color) : source.color;
        for (size_t j = 0; j < channels_; ++j) {
            pixel.color[j] = Clamp(ofBlended * blended[j] + ofBackdrop * backdrop[j] + ofPixel * pixel.color[j] +
                                   ofSource * source.color[j]);
        }
    }

    GprRaster& target_;
    const GprRaster* backdrop_;
    const GprRaster* mask_;
    const GprCompositeParams& params_;
    GprBlendKernels kernels_;
    size_t channels_;
    int32_t y_ = 0;
};

double CoverageAt(const uint8_t* covers, int32_t i, uint8_t cover) {
    const uint8_t value = covers ? covers[i] : cover;
    return value == 255 ? 1 : value / 255.0;
}

// Paints spans of one colour.
class ColorPainter {
  public:
    ColorPainter(GprRaster& target, const GprPaintColor& color, const GprCompositeParams& params, GprBlendMode mode,
                 const GprOverprintSelection& selection)
        : area_(target.GetRect()), compositor_(target, params, mode, selection), channels_(color.process) {
        channels_.insert(channels_.end(), color.spots.begin(), color.spots.end());
        channels_.resize(target.GetChannelCount());
    }

    void Paint(int32_t x0, int32_t x1, int32_t y, const uint8_t* covers, uint8_t cover) {
        if (y < area_.y0 || y >= area_.y1) return;
        compositor_.SetRow(y);
        for (int32_t x = std::max(x0, area_.x0); x < std::min(x1, area_.x1); ++x) {
            Source source{channels_.data(), 1, 1};
            compositor_.ApplyFactors(x, CoverageAt(covers, x - x0, cover), source);
            compositor_.Composite(x, source);
        }
    }

  private:
    GprPixelRect area_;
    SpanCompositor compositor_;
    std::vector<double> channels_;
};

}  // namespace

void GprRaster::CompositeColorSpan(int32_t x0, int32_t x1, int32_t y, const GprPaintColor& color,
                                   const GprCompositeParams& params, const uint8_t* covers, uint8_t cover,
                                   GprBlendMode mode, const GprOverprintSelection& selection) {
    ColorPainter(*this, color, params, mode, selection).Paint(x0, x1, y, covers, cover);
}

void GprRaster::CompositeRasterSpan(int32_t x0, int32_t x1, int32_t y, const GprRaster& source,
                                    const GprPaintSettings& settings, GCConverter* converter,
                                    const GprCompositeParams& params, const uint8_t* covers, uint8_t cover,
                                    GprBlendMode mode, const GprOverprintSelection& selection) {
    const GprPixelRect span = GprIntersectRects(GprIntersectRects(rect_, source.rect_), {x0, y, x1, y + 1});
    if (span.IsEmpty()) return;

    GprPixelRow row;
    source.CopyRowSpan(span.x0, span.x1, y, row);
    if (const GprRaster* behind = source.context_.backdrop) {
        GprPixelRow backdrop;
        behind->CopyRowSpan(span.x0, span.x1, y, backdrop);
        row.RemoveBackdrop(backdrop);
    }
    context_.ConvertRow(row, settings, converter);
    if (row.Channels() != channels_) throw GOSimpleException(kGOWrongSpaceArgument);

    SpanCompositor compositor(*this, params, mode, selection);
    compositor.SetRow(y);
    for (int32_t x = span.x0; x < span.x1; ++x) {
        const size_t i = static_cast<size_t>(x - span.x0);
        if (row.shape[i] == 0) continue;
        Source pixel{row.samples.data() + i * channels_, row.shape[i], row.opacity[i]};
        compositor.ApplyFactors(x, CoverageAt(covers, x - x0, cover), pixel);
        compositor.Composite(x, pixel);
    }
}

void GprRaster::PutOver(const std::vector<double>& process) {
    std::vector<double> below(process);
    below.resize(channels_);
    double* color = samples_.data();
    for (size_t i = 0; i < shape_.size(); ++i, color += channels_) {
        const double added = shape_[i] * opacity_[i];
        const double share = added / Union(1, added);
        if (added == 0) {
            std::copy_n(below.data(), channels_, color);
        } else if (share != 1) {
            for (size_t j = 0; j < channels_; ++j) color[j] = Clamp((1 - share) * below[j] + share * color[j]);
        }
        shape_[i] = opacity_[i] = 1;
    }
}

void GprRaster::CompositeRaster(const GprRaster& source, const GprPaintSettings& settings,
                                const GprCompositeParams& params, GprBlendMode mode,
                                const GprOverprintSelection& selection) {
    const auto converter = context_.CreateConverter(source.context_.space, source.context_.isOutputSpace, settings);
    const GprPixelRect& area = source.rect_;
    for (int32_t y = area.y0; y < area.y1; ++y) {
        CompositeRasterSpan(area.x0, area.x1, y, source, settings, converter.Get(), params, nullptr, 255, mode,
                            selection);
    }
}

void GprRaster::CompositeRasterThroughMask(const GprScanlines& mask, const GprRaster& source,
                                           const GprPaintSettings& settings, const GprCompositeParams& params,
                                           GprBlendMode mode, const GprOverprintSelection& selection) {
    GWorkBudget::SpendPaintedPixels(mask.CountPixels());
    const auto converter = context_.CreateConverter(source.context_.space, source.context_.isOutputSpace, settings);
    for (const GprScanlines::Row& row : mask.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            const uint8_t* covers = mask.GetCovers(span);
            CompositeRasterSpan(span.x, span.End(), row.y, source, settings, converter.Get(), params,
                                span.IsSolid() ? nullptr : covers, covers[0], mode, selection);
        }
    }
}

void GprRaster::CompositeColorThroughMask(const GprScanlines& mask, const GprPaintColor& color,
                                          const GprCompositeParams& params, GprBlendMode mode,
                                          const GprOverprintSelection& selection) {
    GWorkBudget::SpendPaintedPixels(mask.CountPixels());
    ColorPainter painter(*this, color, params, mode, selection);
    for (const GprScanlines::Row& row : mask.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            const uint8_t* covers = mask.GetCovers(span);
            painter.Paint(span.x, span.End(), row.y, span.IsSolid() ? nullptr : covers, covers[0]);
        }
    }
}
