// How painted colours reach a raster: the equations of the PDF transparency model, one pixel at a time.
//
// Names as in the model: a source with shape f_s and opacity q_s meets a pixel whose alpha before the update is a_b.
// Shape and opacity are written first, then the colour. Where a raster is a non-isolated group, a_0 is the alpha of the
// backdrop behind the group, which weighs the blending but is no part of the group itself.

#include <algorithm>

#include "colour/management/GCConverter.h"
#include "colour/spaces/GOColorErrors.h"
#include "foundation/GGuards.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/pixels/GprPixelRow.h"
#include "renderer/pixels/GprRaster.h"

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

struct Source {
    const double* color;
    double shape, opacity;
};

// Edges of page boxes miss those of pixels by so little.
constexpr double kRounding = 1e-6;

// How much of a pixel's part of the given area a shape covers. One that fills it does so but for the rounding of
// covers.
double GetDensity(uint8_t cover, double area) {
    const double full = 255 * area;
    return cover + (cover ? 1.5 : 0.5) > full ? 1 : cover / full;
}

// Calls paint(x0, x1, y, covers, cover) for each span.
template <class Paint>
void ForEachSpan(const GprScanlines& mask, const Paint& paint) {
    GWorkBudget::SpendPaintedPixels(mask.CountPixels());
    for (const GprScanlines::Row& row : mask.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            const uint8_t* covers = mask.GetCovers(span);
            paint(span.x, span.End(), row.y, span.IsSolid() ? nullptr : covers, covers[0]);
        }
    }
}

std::vector<double> GetChannels(const GprPaintColor& color, size_t count) {
    std::vector<double> channels(color.process);
    channels.insert(channels.end(), color.spots.begin(), color.spots.end());
    channels.resize(count);
    return channels;
}

}  // namespace

// Composites the spans of one shape, which lies within the edges, with everything that is the same for all of them.
class GprSpanCompositor {
  public:
    GprSpanCompositor(GprRaster& target, const GRect& edges, const GprCompositeParams& params, GprBlendMode mode,
                      const GprOverprintSelection& selection)
        : target_(target),
          edges_(edges),
          inner_(GprPixelRectAround({edges.x0 + 1 - kRounding, edges.y0 + 1 - kRounding, edges.x1 - 1 + kRounding,
                                     edges.y1 - 1 + kRounding})),
          backdrop_(target.GetColorContext().backdrop),
          mask_(params.softMask.get()),
          params_(params),
          kernels_(mode, selection, target.GetProcessCount(), target.GetSpotCount()),
          channels_(target.GetChannelCount()),
          isNormal_(!kernels_.HasProcessKernel() && !target.GetColorContext().knockout),
          mixesInks_(target.mixer_.IsNeeded() && params.shape == 1 && !mask_) {}

    // Sources lie within the edges already: their shape is the mean over a whole pixel, not over its part.
    void ExpectClippedSources() { sourcesAreClipped_ = true; }

    void PaintColor(int32_t x0, int32_t x1, int32_t y, const double* color, const uint8_t* covers, uint8_t cover) {
        const GprPixelRect span = GprIntersectRects(target_.rect_, {x0, y, x1, y + 1});
        const bool isEven = isNormal_ && !mask_ && y >= inner_.y0 && y < inner_.y1;
        const double alphaOfStep = params_.shape * params_.opacity / 255;
        for (int32_t x = span.x0; x < span.x1; ++x) {
            const uint8_t value = covers ? covers[x - x0] : cover;
            const size_t i = target_.IndexOf(x, y);
            if (isEven && x >= inner_.x0 && x < inner_.x1 &&
                PaintOpaque(GetPixel(i), color, value * alphaOfStep, params_.opacity)) {
                target_.splits_.Join(i);
            } else {
                Paint(x, y, value, {color, 1, 1});
            }
        }
    }

    void PaintRaster(int32_t x0, int32_t x1, int32_t y, const GprRaster& source, const GprPaintSettings& settings,
                     GCConverter* converter, const uint8_t* covers, uint8_t cover) {
        const GprPixelRect span = GprIntersectRects(GprIntersectRects(target_.rect_, source.rect_), {x0, y, x1, y + 1});
        if (span.IsEmpty()) return;
        ReadRow(source, span);
        target_.context_.ConvertRow(row_, settings, converter);
        if (row_.Channels() != channels_) throw GOSimpleException(kGOWrongSpaceArgument);
        for (int32_t x = span.x0; x < span.x1; ++x) {
            const size_t i = static_cast<size_t>(x - span.x0);
            if (row_.shape[i] == 0) continue;
            Paint(x, y, covers ? covers[x - x0] : cover,
                  {&row_.samples[i * channels_], row_.shape[i], row_.opacity[i]});
        }
    }

    void PaintRaster(const GprScanlines& mask, const GprRaster& source, const GprPaintSettings& settings) {
        const auto converter =
            target_.context_.CreateConverter(source.context_.space, source.context_.isOutputSpace, settings);
        ForEachSpan(mask, [&](int32_t x0, int32_t x1, int32_t y, const uint8_t* covers, uint8_t cover) {
            PaintRaster(x0, x1, y, source, settings, converter.Get(), covers, cover);
        });
    }

  private:
    void ReadRow(const GprRaster& source, const GprPixelRect& span) {
        source.CopyRowSpan(span.x0, span.x1, span.y0, row_);
        const GprRaster* behind = source.context_.backdrop;
        if (!behind) return;
        behind->CopyRowSpan(span.x0, span.x1, span.y0, behind_);
        std::fill(behind_.shape.begin(), behind_.shape.end(), 1.0);
        std::copy_n(&source.backdropAlpha_[source.IndexOf(span.x0, span.y0)], behind_.Width(), behind_.opacity.begin());
        row_.RemoveBackdrop(behind_);
    }

    GprPixel GetPixel(size_t i) const {
        return {target_.Samples() + i * channels_, target_.Shape() + i, target_.Opacity() + i};
    }

    // What the equations come to where the pixel or the source is opaque, as most are. False where neither is. The
    // opacity is the source's part in the alpha.
    bool PaintOpaque(const GprPixel& pixel, const double* color, double alpha, double opacity) const {
        if (alpha == 1) {
            for (size_t j = 0; j < channels_; ++j) pixel.color[j] = Clamp(color[j]);
            *pixel.shape = *pixel.opacity = 1;
            return true;
        }
        if (*pixel.shape * *pixel.opacity != 1) return false;
        if (mixesInks_ && opacity == 1) {
            target_.mixer_.Mix(pixel.color, color, alpha, pixel.color);
        } else {
            for (size_t j = 0; j < channels_; ++j)
                pixel.color[j] = Clamp((1 - alpha) * pixel.color[j] + alpha * color[j]);
        }
        return true;
    }

    void Paint(int32_t x, int32_t y, uint8_t cover, Source source) {
        ApplyFactors(x, y, source);
        const size_t i = target_.IndexOf(x, y);
        const GprPixel pixel = GetPixel(i);
        if (backdrop_) {
            backdropColor_ = backdrop_->Samples() + backdrop_->IndexOf(x, y) * channels_;
            backdropAlpha_ = target_.backdropAlpha_[i];
        }
        if (x < inner_.x0 || x >= inner_.x1 || y < inner_.y0 || y >= inner_.y1)
            return PaintPart(x, y, pixel, cover, source);
        if (cover == 0) return;
        if (cover != 255) source.shape *= cover / 255.0;
        target_.splits_.Join(i);
        Composite(pixel, source);
    }

    void PaintPart(int32_t x, int32_t y, const GprPixel& pixel, uint8_t cover, Source source) {
        const GRect box = GprIntersectEdges({edges_.x0 - x, edges_.y0 - y, edges_.x1 - x, edges_.y1 - y}, {0, 0, 1, 1});
        if (!(box.GetWidth() > kRounding && box.GetHeight() > kRounding)) return;
        const double area = box.GetWidth() * box.GetHeight();
        if (sourcesAreClipped_) source.shape = std::min(source.shape / area, 1.0);
        source.shape *= GetDensity(cover, area);
        if (source.shape == 0) return;
        target_.splits_.Paint(target_.IndexOf(x, y), pixel, box, backdropAlpha_,
                              [&](const GprPixel& part, double share) {
                                  Composite(part, {source.color, source.shape * std::min(share, 1.0), source.opacity});
                              });
    }

    // Constant alpha and soft mask.
    void ApplyFactors(int32_t x, int32_t y, Source& source) const {
        source.shape *= params_.shape;
        source.opacity *= params_.opacity;
        if (!mask_) return;
        const GprPixelRect& area = mask_->GetRect();
        if (x >= area.x0 && x < area.x1 && y >= area.y0 && y < area.y1) {
            const size_t i = mask_->IndexOf(x, y);
            source.shape *= mask_->Shape()[i];
            source.opacity *= mask_->Opacity()[i];
        } else {
            source.shape *= params_.outsideShape;
            source.opacity *= params_.outsideOpacity;
        }
    }

    void Composite(const GprPixel& pixel, const Source& source) {
        if (isNormal_ && PaintOpaque(pixel, source.color, source.shape * source.opacity, source.opacity)) return;
        const bool knockout = target_.GetColorContext().knockout;
        if (!backdrop_) return knockout ? Knockout(pixel, source) : Normal(pixel, source);
        knockout ? NonIsolatedKnockout(pixel, source, backdropColor_, backdropAlpha_)
                 : NonIsolated(pixel, source, backdropAlpha_);
    }

    // C = weight of the pixel's colour + weight of the source's + weight of the blended colour, if any.
    void Mix(const GprPixel& pixel, const double* source, double ofPixel, double ofSource,
             const double* blended = nullptr, double ofBlended = 0) const {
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

    void Normal(const GprPixel& pixel, const Source& source) {
        const double before = *pixel.shape * *pixel.opacity, added = source.shape * source.opacity;
        const double after = Union(before, added);
        *pixel.shape = Union(*pixel.shape, source.shape);
        *pixel.opacity = Divided(after, *pixel.shape);
        if (added == 0) return;
        BlendIn(pixel, source, added / after, before);
    }

    void NonIsolated(const GprPixel& pixel, const Source& source, double backdropAlpha) {
        const double before = *pixel.shape * *pixel.opacity, added = source.shape * source.opacity;
        const double after = Union(before, added);
        *pixel.shape = Union(*pixel.shape, source.shape);
        *pixel.opacity = Divided(after, *pixel.shape);
        if (added == 0) return;
        BlendIn(pixel, source, added / Union(after, backdropAlpha), Union(before, backdropAlpha));
    }

    // t is the share of the source in the result, `below` the alpha that it blends with.
    void BlendIn(const GprPixel& pixel, const Source& source, double t, double below) {
        if (!kernels_.HasProcessKernel()) return Mix(pixel, source.color, 1 - t, t);
        const double u = t * below;
        Mix(pixel, source.color, 1 - t, t - u, kernels_.Blend(pixel.color, source.color), u);
    }

    void Knockout(const GprPixel& pixel, const Source& source) const {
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
    void NonIsolatedKnockout(const GprPixel& pixel, const Source& source, const double* backdrop,
                             double backdropAlpha) {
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
    GRect edges_;
    GprPixelRect inner_;  // the pixels that no edge goes through
    const GprRaster* backdrop_;
    const GprRaster* mask_;
    const GprCompositeParams& params_;
    GprBlendKernels kernels_;
    size_t channels_;
    bool isNormal_;   // neither blending nor knockout
    bool mixesInks_;  // where the cover of an opaque source is its share of the pixel
    bool sourcesAreClipped_ = false;
    GprPixelRow row_, behind_;
    const double* backdropColor_ = nullptr;  // at the pixel at hand
    double backdropAlpha_ = 0;
};

void GprRaster::CompositeColorSpan(int32_t x0, int32_t x1, int32_t y, const GprPaintColor& color,
                                   const GprCompositeParams& params, const uint8_t* covers, uint8_t cover,
                                   GprBlendMode mode, const GprOverprintSelection& selection) {
    GprSpanCompositor(*this, GprToRect(rect_), params, mode, selection)
        .PaintColor(x0, x1, y, GetChannels(color, channels_).data(), covers, cover);
}

void GprRaster::CompositeRasterSpan(int32_t x0, int32_t x1, int32_t y, const GprRaster& source,
                                    const GprPaintSettings& settings, GCConverter* converter,
                                    const GprCompositeParams& params, const uint8_t* covers, uint8_t cover,
                                    GprBlendMode mode, const GprOverprintSelection& selection) {
    GprSpanCompositor(*this, GprToRect(rect_), params, mode, selection)
        .PaintRaster(x0, x1, y, source, settings, converter, covers, cover);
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

void GprRaster::CompositeRasterOverCoverage(const GprScanlines& mask, const GprRaster& source,
                                            const GprPaintSettings& settings, const GprCompositeParams& params,
                                            GprBlendMode mode, const GprOverprintSelection& selection) {
    GprSpanCompositor(*this, mask.GetEdges(), params, mode, selection).PaintRaster(mask, source, settings);
}

void GprRaster::CompositeGroup(const GprScanlines& mask, const GprRaster& group, const GprPaintSettings& settings,
                               const GprCompositeParams& params, GprBlendMode mode) {
    const GprOverprintSelection none;
    GprSpanCompositor compositor(*this, mask.GetEdges(), params, mode, none);
    compositor.ExpectClippedSources();
    compositor.PaintRaster(mask, group, settings);
}

void GprRaster::AddPiece(const GprScanlines& mask, const GprRaster& piece) {
    const GprPixelRect common = GprIntersectRects(rect_, piece.rect_);
    ForEachSpan(mask, [&](int32_t x0, int32_t x1, int32_t y, const uint8_t* covers, uint8_t cover) {
        const GprPixelRect span = GprIntersectRects(common, {x0, y, x1, y + 1});
        for (int32_t x = span.x0; x < span.x1; ++x) {
            const size_t from = piece.IndexOf(x, y), i = IndexOf(x, y);
            const double shape = std::min(piece.shape_[from], (covers ? covers[x - x0] : cover) / 255.0);
            const double added = shape * piece.opacity_[from];
            if (added == 0) continue;
            const double overlap = std::max(shape_[i] + shape - 1, 0.0);
            const double alpha = (shape_[i] - overlap * piece.opacity_[from]) * opacity_[i] + added;
            for (size_t j = 0; j < channels_; ++j) {
                double& sample = samples_[i * channels_ + j];
                sample += added / alpha * (piece.samples_[from * channels_ + j] - sample);
            }
            shape_[i] += shape - overlap;
            opacity_[i] = Clamp(alpha / shape_[i]);
        }
    });
}

void GprRaster::CompositeColorThroughMask(const GprScanlines& mask, const GprPaintColor& color,
                                          const GprCompositeParams& params, GprBlendMode mode,
                                          const GprOverprintSelection& selection) {
    const std::vector<double> channels = GetChannels(color, channels_);
    GprSpanCompositor compositor(*this, mask.GetEdges(), params, mode, selection);
    ForEachSpan(mask, [&](int32_t x0, int32_t x1, int32_t y, const uint8_t* covers, uint8_t cover) {
        compositor.PaintColor(x0, x1, y, channels.data(), covers, cover);
    });
}
