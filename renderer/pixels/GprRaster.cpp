#include "renderer/pixels/GprRaster.h"

#include <algorithm>

#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/functions/GOFunction.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "platform/system/PUNIXHeap.h"
#include "renderer/GprDamage.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/pixels/GprPixelRow.h"

double GprTransfer(GOFunction* transfer, double value) {
    if (!transfer) return value;
    try {
        GArray<double> out;
        transfer->Evaluate({value}, out);
        return out.IsEmpty() ? value : out[0];
    } catch (const GException& failure) {
        GprPassOnUnlessDamage(failure);
        return value;
    }
}

bool GprIsSubtractiveSpace(const GOColorSpaceResource& space) {
    switch (space.GetType()) {
        case GOColorSpaceType::DeviceCMYK:
        case GOColorSpaceType::Separation:
        case GOColorSpaceType::DeviceN:
            return true;
        default:
            return space.GetType() == GOColorSpaceType::ICCBased && space.GetComponentCount() == 4;
    }
}

double GprLuminosity(const double* c, int32_t count) {
    switch (count) {
        case 1:
            return c[0];
        case 3:
            return 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2];
        case 4:
            return (1 - c[3]) * (0.3 * (1 - c[0]) + 0.59 * (1 - c[1]) + 0.11 * (1 - c[2]));
        default:
            return 0;
    }
}

namespace {

// The rasters of a page for a printer take hundreds of megabytes, and touching them costs more than painting.
size_t GetArea(const GprPixelRect& rect) {
    return static_cast<size_t>(rect.Width()) * static_cast<size_t>(rect.Height());
}

void Fill(std::vector<double>& plane, size_t count, double value) {
    constexpr size_t kLargePlane = 1 << 20;
    plane.reserve(count);
    if (count >= kLargePlane) PUNIXUseHugePages(plane.data(), count * sizeof(double));
    plane.resize(count, value);
}

}  // namespace

GprRaster::GprRaster(const GprPixelRect& area, const GprColorContext& colors)
    : rect_(area.IsEmpty() ? GprPixelRect{} : area),
      context_(colors),
      processCount_(colors.space->GetComponentCount()),
      spotCount_(colors.colorants->GetSpotCount()),
      channels_(static_cast<size_t>(processCount_ + spotCount_)),
      mixer_(context_),
      splits_(GetArea(rect_), channels_, mixer_) {
    Fill(shape_, GetArea(rect_), 0);
    Fill(opacity_, GetArea(rect_), 0);
    const bool isAllWhite = !spotCount_ && !GprIsSubtractiveSpace(*context_.space);
    Fill(samples_, shape_.size() * channels_, isAllWhite ? 1 : 0);
    if (!isAllWhite) FillPaperWhite();
    if (context_.backdrop) CopyBackdrop(*context_.backdrop);
}

GprRaster::GprRaster(const GprPixelRect& area, const GprColorContext& colors, const std::vector<double>& process)
    : GprRaster(area, colors.Plain()) {
    const size_t count = std::min(process.size(), static_cast<size_t>(processCount_));
    for (size_t i = 0; i < shape_.size(); ++i) std::copy_n(process.begin(), count, samples_.begin() + i * channels_);
    std::fill(shape_.begin(), shape_.end(), 1.0);
    std::fill(opacity_.begin(), opacity_.end(), 1.0);
}

GprRaster::~GprRaster() = default;

void GprRaster::FillPaperWhite() {
    if (GprIsSubtractiveSpace(*context_.space)) return;
    for (size_t i = 0; i < samples_.size(); i += channels_) std::fill_n(samples_.begin() + i, processCount_, 1.0);
}

// A backdrop that is such a group itself counts with its own backdrop.
void GprRaster::CopyBackdrop(const GprRaster& backdrop) {
    if (backdrop.channels_ != channels_) throw GOSimpleException(kGOWrongSpaceArgument);
    backdropAlpha_.resize(shape_.size());
    const GprPixelRect area = GprIntersectRects(rect_, backdrop.rect_);
    const size_t width = static_cast<size_t>(area.Width());
    for (int32_t y = area.y0; y < area.y1; ++y) {
        const size_t from = backdrop.IndexOf(area.x0, y), to = IndexOf(area.x0, y);
        std::copy_n(&backdrop.samples_[from * channels_], width * channels_, &samples_[to * channels_]);
        for (size_t i = 0; i < width; ++i) {
            const double alpha = backdrop.shape_[from + i] * backdrop.opacity_[from + i];
            backdropAlpha_[to + i] =
                alpha + (backdrop.context_.backdrop ? (1 - alpha) * backdrop.backdropAlpha_[from + i] : 0);
        }
    }
}

void GprRaster::EraseSpan(int32_t x0, int32_t x1, int32_t y, const uint8_t* covers, uint8_t cover) {
    if (y < rect_.y0 || y >= rect_.y1) return;
    for (int32_t x = std::max(x0, rect_.x0); x < std::min(x1, rect_.x1); ++x) {
        shape_[IndexOf(x, y)] *= 1 - (covers ? covers[x - x0] : cover) / 255.0;
    }
}

void GprRaster::ApplyStencil(const GprRaster& mask) {
    for (size_t i = 0; i < shape_.size(); ++i) {
        shape_[i] *= mask.shape_[i] == 0 ? 0 : 1 - mask.samples_[i * mask.channels_];
    }
}

void GprRaster::ApplySoftMaskImage(const GprRaster& mask, bool toShape, const std::vector<double>* matte) {
    std::vector<double>& plane = toShape ? shape_ : opacity_;
    const size_t matteCount = matte ? std::min(matte->size(), channels_) : 0;
    // Some colours were never blended with the matte that the file claims, and lead far out of the space without it.
    GODecodeRanges limits;
    if (matteCount > 0) context_.space->GetDefaultDecode(limits);
    for (size_t i = 0; i < shape_.size(); ++i) {
        const double value = mask.samples_[i * mask.channels_];
        plane[i] *= value;
        const double scale = value == 0 ? 1 : 1 / value;
        for (size_t j = 0; j < matteCount; ++j) {
            double& sample = samples_[i * channels_ + j];
            sample = (sample - (*matte)[j]) * scale + (*matte)[j];
            if (j < static_cast<size_t>(limits.GetCount())) sample = GClamp(sample, limits[j].first, limits[j].second);
        }
    }
}

void GprRaster::Downsample(int32_t factor) {
    const size_t f = static_cast<size_t>(factor), oldWidth = static_cast<size_t>(rect_.Width());
    const size_t width = oldWidth / f, height = static_cast<size_t>(rect_.Height()) / f;
    const double weight = 1.0 / static_cast<double>(f * f);
    // Every new value lies at or before the first old one that it is made of, so the planes shrink in place.
    const auto shrink = [&](std::vector<double>& plane, size_t channels) {
        for (size_t y = 0; y < height; ++y) {
            for (size_t x = 0; x < width * channels; ++x) {
                double sum = 0;
                for (size_t row = 0; row < f; ++row) {
                    const size_t first = ((y * f + row) * oldWidth + x / channels * f) * channels + x % channels;
                    for (size_t column = 0; column < f; ++column) sum += plane[first + column * channels];
                }
                plane[y * width * channels + x] = sum * weight;
            }
        }
        plane.resize(width * height * channels);
    };
    shrink(samples_, channels_);
    shrink(shape_, 1);
    shrink(opacity_, 1);
    const int32_t x0 = rect_.x0 / factor, y0 = rect_.y0 / factor;
    rect_ = {x0, y0, x0 + static_cast<int32_t>(width), y0 + static_cast<int32_t>(height)};
}

void GprRaster::StoreMask(size_t pixel, double value, bool toShape) {
    shape_[pixel] = toShape ? value : 1;
    opacity_[pixel] = toShape ? 1 : value;
}

void GprRaster::MakeLuminosityMask(GOFunction* transfer, const std::vector<double>& backdropColor, bool toShape) {
    const size_t count = static_cast<size_t>(processCount_);
    std::vector<double> color(count);
    for (size_t i = 0; i < shape_.size(); ++i) {
        const double alpha = shape_[i] * opacity_[i];
        const double* const pixel = &samples_[i * channels_];
        for (size_t j = 0; j < count; ++j) color[j] = backdropColor[j] * (1 - alpha) + pixel[j] * alpha;
        StoreMask(i, GprTransfer(transfer, GprLuminosity(color.data(), processCount_)), toShape);
    }
}

void GprRaster::MakeAlphaMask(GOFunction* transfer, bool toShape) {
    for (size_t i = 0; i < shape_.size(); ++i) StoreMask(i, GprTransfer(transfer, shape_[i] * opacity_[i]), toShape);
}

void GprRaster::CopyRowSpan(int32_t x0, int32_t x1, int32_t y, GprPixelRow& row) const {
    row.Prepare(x0, x1, context_);
    const size_t first = IndexOf(x0, y), width = row.Width();
    std::copy_n(samples_.begin() + first * channels_, width * channels_, row.samples.begin());
    std::copy_n(shape_.begin() + first, width, row.shape.begin());
    std::copy_n(opacity_.begin() + first, width, row.opacity.begin());
}

void GprRaster::AppendSamples(size_t firstPixel, size_t endPixel, std::vector<double>& out) const {
    out.insert(out.end(), samples_.begin() + firstPixel * channels_, samples_.begin() + endPixel * channels_);
}
