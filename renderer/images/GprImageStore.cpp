#include "renderer/images/GprImageStore.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/messages/GException.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOImageResource.h"
#include "renderer/GprDamage.h"
#include "renderer/images/GprImageAverager.h"

namespace {

// Device pixels keep at least so many pixels, on each side, of an image that a codec makes smaller...
constexpr double kPixelsLeft = 3;  // a page of 300 dpi on 128 pixels comes to an eighth
// ...and of a copy, when it is made and when it is used.
constexpr double kCopiedPixels = 8;
constexpr double kLeastCopiedPixels = 5;

// Images remembered, and samples held of one and of all of them. A square thumbnail that an image in CMYK covers takes
// the whole of the second.
constexpr size_t kMostImages = 256;
constexpr int64_t kMostSamples = 1 << 22;
constexpr int64_t kMostSamplesHeld = 1 << 24;

int32_t ChooseReduction(double pixelsPerDevicePixel) {
    const double most = pixelsPerDevicePixel / kPixelsLeft;
    return most >= 32 ? 32 : most >= 1 ? static_cast<int32_t>(std::bit_floor(static_cast<uint32_t>(most))) : 1;
}

}  // namespace

// A mask that has a pixel for each one of the image becomes a component of it. That is both truer and cheaper than
// sampling the two apart.
class GprImageStore::FileSource : public GprImageSource {
  public:
    FileSource(const GOImageInterface& image, const GprImageMasking& masking, int32_t wantedReduction)
        : samples_(image, masking.colorKey, true, wantedReduction) {
        const GOImageRows& rows = samples_.GetRows();
        width = rows.GetWidth();
        height = rows.GetHeight();
        reduction = rows.GetReduction();
        lead = rows.GetLead();
        space = samples_.GetColorSpace();
        form = samples_.GetForm();
        for (int32_t i = 0; i < samples_.GetComponentCount(); ++i) ranges.push_back(samples_.GetRange(i));
        hasAlpha = space && GetComponentCount() > space->GetComponentCount();
        if (hasAlpha && form == Form::Bits) DropHiddenColor();
        const auto* const element = dynamic_cast<const GOImage*>(&image);
        if (masking.joinsMask && element && !hasAlpha && form == Form::Bytes && reduction == 1) JoinMask(*element);
    }

  private:
    const uint8_t* Read() override {
        const uint8_t* const colors = samples_.Read();
        if (!colors || !hasMask) return colors;
        const uint8_t* const mask = mask_ ? mask_->Read() : nullptr;
        if (!mask) mask_.reset();
        const bool areBits = mask && mask_->GetForm() == Form::Bits;
        const size_t count = ranges.size() - 1;
        uint8_t* out = joined_.data();
        for (size_t x = 0, end = static_cast<size_t>(width); x < end; ++x) {
            for (size_t i = 0; i < count; ++i) *out++ = colors[x * count + i];
            *out++ = !mask ? alphaWithoutData_ : alphas_[areBits ? mask[x / 8] >> (7 - x % 8) & 1 : mask[x]];
        }
        return joined_.data();
    }

    // Of two colours, one of them hidden, only the other can be seen.
    void DropHiddenColor() {
        const auto [ofZero, ofOne] = ranges.back();
        for (size_t i = 0; i + 1 < ranges.size() && ofZero != ofOne; ++i) {
            ranges[i].first = ranges[i].second = ofZero > ofOne ? ranges[i].first : ranges[i].second;
        }
    }

    void JoinMask(const GOImage& image) try {
        GOImageResource* const stencil = image.GetMask();
        GOImageResource* const soft = image.GetSoftMask();
        if (!stencil == !soft) return;
        GOColor matte;
        image.GetMatteColor(matte);
        const GOImage mask(stencil ? stencil : soft);
        int32_t maskWidth, maskHeight;
        mask.GetSize(maskWidth, maskHeight);
        if (matte.GetValue() || maskWidth != width || maskHeight != height) return;
        auto samples = std::make_unique<GOImageSamples>(mask, GArray<int32_t>(), true, GOImageRows::kWhole);
        if (samples->GetForm() == Form::Words || samples->GetComponentCount() != 1) return;

        const auto [low, high] = samples->GetRange(0);
        for (int32_t i = 0; i <= samples->GetHighestSample(); ++i) {
            const int32_t value =
                std::clamp(GToInt32((low + (high - low) * i / samples->GetHighestSample()) * 255 + 0.5), 0, 255);
            alphas_[i] = static_cast<uint8_t>(stencil ? 255 - value : value);
        }
        alphaWithoutData_ = stencil ? 0 : 255;
        mask_ = std::move(samples);
        ranges.emplace_back(0, 1);
        joined_.resize(static_cast<size_t>(width) * ranges.size());
        hasAlpha = hasMask = true;
    } catch (const GException& failure) {
        // Whoever then samples the mask by itself will report its damage.
        GprPassOnUnlessDamage(failure);
    }

    GOImageSamples samples_;
    std::unique_ptr<GOImageSamples> mask_;  // until its data end
    uint8_t alphas_[256] = {};              // for the mask's samples
    uint8_t alphaWithoutData_ = 0;
    std::vector<uint8_t> joined_;
};

struct GprImageStore::Copy {
    int32_t width, height;
    GSharedObject<GOColorSpaceResource> space;
    std::vector<std::pair<double, double>> ranges;
    bool hasAlpha, hasMask;
    std::vector<uint16_t> samples;  // fewer than all when the image's data end early
};

class GprImageStore::CopySource : public GprImageSource {
  public:
    explicit CopySource(std::shared_ptr<const Copy> copy) : copy_(std::move(copy)) {
        width = copy_->width;
        height = copy_->height;
        space = copy_->space;
        form = Form::Words;
        ranges = copy_->ranges;
        hasAlpha = copy_->hasAlpha;
        hasMask = copy_->hasMask;
    }

    const uint8_t* Read() override {
        if (position_ == copy_->samples.size()) return nullptr;
        const uint16_t* const row = copy_->samples.data() + position_;
        position_ += static_cast<size_t>(width) * ranges.size();
        return reinterpret_cast<const uint8_t*>(row);
    }

  private:
    std::shared_ptr<const Copy> copy_;
    size_t position_ = 0;
};

GprImageStore::GprImageStore() = default;
GprImageStore::~GprImageStore() = default;

std::unique_ptr<GprImageSource> GprImageStore::Open(const GOImageInterface& image, const GMatrix& matrix,
                                                    const GprImageMasking& masking) {
    int32_t width, height;
    image.GetSize(width, height);
    const double across = std::hypot(matrix.a, matrix.b), down = std::hypot(matrix.c, matrix.d);
    const int32_t reduction = ChooseReduction(std::min(width / across, height / down));
    Entry* const entry = FindUsedBefore(image, masking.joinsMask);
    if (!entry) return std::make_unique<FileSource>(image, masking, reduction);

    const auto fits = [](double side, int32_t copied, int32_t whole) {
        return copied == whole || copied >= side * kLeastCopiedPixels;
    };
    if (entry->copy && fits(across, entry->copy->width, width) && fits(down, entry->copy->height, height)) {
        return std::make_unique<CopySource>(entry->copy);
    }
    auto source = std::make_unique<FileSource>(image, masking, std::max(reduction / 2, 1));
    const double copiedWidth = std::min(std::ceil(across * kCopiedPixels), double{1} * source->GetRowWidth());
    const double copiedHeight = std::min(std::ceil(down * kCopiedPixels), double{1} * source->GetRowCount());
    const double samples = copiedWidth * copiedHeight * source->GetComponentCount();
    if (samples > kMostSamples || samplesHeld_ + samples > kMostSamplesHeld) return source;
    entry->copy = MakeCopy(*source, std::max(static_cast<int32_t>(copiedWidth), 1),
                           std::max(static_cast<int32_t>(copiedHeight), 1));
    return std::make_unique<CopySource>(entry->copy);
}

// Null for an image that is new, and remembers it.
GprImageStore::Entry* GprImageStore::FindUsedBefore(const GOImageInterface& image, bool joinsMask) {
    const auto* const element = dynamic_cast<const GOImage*>(&image);
    if (!element) return nullptr;
    const GSharedObject<GOColorSpaceResource> space(image.IsImageMask() ? nullptr : image.GetColorSpace());
    const auto found = std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) {
        return entry.resource == element->GetImageResource() && entry.space == space && entry.joinsMask == joinsMask;
    });
    if (found != entries_.end()) return &*found;
    if (entries_.size() < kMostImages) entries_.push_back({element->GetImageResource(), space, joinsMask, nullptr});
    return nullptr;
}

std::shared_ptr<const GprImageStore::Copy> GprImageStore::MakeCopy(GprImageSource& source, int32_t width,
                                                                   int32_t height) {
    auto copy =
        std::make_shared<Copy>(Copy{width, height, source.space, source.ranges, source.hasAlpha, source.hasMask, {}});
    const double perColumn = static_cast<double>(width) / source.width;
    const double perRow = static_cast<double>(height) / source.height;
    GprImageAverager averager(source, GprMakeImageSpans(0, perColumn, source.width, source, 0, width),
                              GprMakeImageSpans(0, perRow, source.height, source, 0, height));
    copy->samples.reserve(static_cast<size_t>(width) * static_cast<size_t>(height) * copy->ranges.size());
    while (averager.Next()) {
        const double* mean = averager.GetMeans().data();
        for (size_t column = 0; column < averager.GetColumns().size(); ++column) {
            for (const auto& [low, high] : copy->ranges) {
                const double share = (*mean++ - low) / (high - low);
                copy->samples.push_back(static_cast<uint16_t>(share > 0 ? std::min(share, 1.0) * 0xffff + 0.5 : 0));
            }
        }
    }
    samplesHeld_ += static_cast<int64_t>(copy->samples.size());
    return copy;
}
