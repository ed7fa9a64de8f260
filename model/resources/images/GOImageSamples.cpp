#include "model/resources/images/GOImageSamples.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "colour/spaces/GOIndexedSpace.h"
#include "filters/bits/GBitExpander.h"
#include "foundation/GGuards.h"
#include "model/resources/images/GOImageInterface.h"

namespace {

// A colour of the palette is copied with one instruction, which takes with it what follows.
constexpr size_t kCopied = 4;

bool IsIndexed(const GOImageInterface& image) {
    if (image.IsImageMask()) return false;
    const GOColorSpaceResource* const space = image.GetColorSpace();
    return space && space->GetType() == GOColorSpaceType::Indexed;
}

template <class Raw>
void Unpack(const uint8_t* packed, int32_t bits, int32_t count, Raw* samples) {
    uint32_t pending = 0;
    int32_t pendingBits = 0;
    for (int32_t i = 0; i < count; ++i) {
        for (; pendingBits < bits; pendingBits += 8) pending = pending << 8 | *packed++;
        pendingBits -= bits;
        samples[i] = static_cast<Raw>(pending >> pendingBits & ((1u << bits) - 1));
    }
}

}  // namespace

GOImageSamples::GOImageSamples(const GOImageInterface& image, const GArray<int32_t>& colorKey, bool decode,
                               int32_t reduction)
    : rows_(image, IsIndexed(image) || !colorKey.IsEmpty() ? GOImageRows::kWhole : reduction),
      space_(rows_.GetColorSpace()) {
    const int32_t bits = rows_.GetBitsPerComponent();
    highestRaw_ = (1 << bits) - 1;
    GArray<double> decodeArray;
    if (decode) image.GetDecode(decodeArray);
    SetColorKey(colorKey);
    if (decode && space_ && space_->GetType() == GOColorSpaceType::Indexed) {
        SetUpPalette(static_cast<GOIndexedSpace&>(*space_), decodeArray);
    } else {
        SetUpRanges(decodeArray, decode);
    }
    const bool isPlain = palette_.empty() && colorKey_.empty() && rows_.GetComponentCount() == colors_;
    if (bits == 1 && rows_.GetComponentCount() == 1) {
        SetUpBits();
    } else if (bits > 8 && palette_.empty()) {
        form_ = Form::Words;
    } else {
        direct_ = isPlain && bits == 8;
    }
    for (int32_t raw = 0; bits <= 8 && raw <= highestRaw_; ++raw) {
        scaled_[raw] = static_cast<uint8_t>((raw * 0xff + highestRaw_ / 2) / highestRaw_);
    }
}

void GOImageSamples::SetColorKey(const GArray<int32_t>& colorKey) {
    const int32_t count = space_ ? space_->GetComponentCount() : 1;
    if (colorKey.GetCount() < 2 * count) return;
    for (int32_t i = 0; i < count; ++i) colorKey_.emplace_back(colorKey[2 * i], colorKey[2 * i + 1]);
}

void GOImageSamples::SetUpRanges(const GArray<double>& decode, bool natural) {
    colors_ = space_ ? space_->GetComponentCount() : 1;
    ranges_.assign(static_cast<size_t>(colors_), {0, 1});
    if (decode.GetCount() >= 2 * colors_) {
        for (int32_t i = 0; i < colors_; ++i) ranges_[i] = {decode[2 * i], decode[2 * i + 1]};
    } else if (natural && space_) {
        GODecodeRanges ranges;
        space_->GetDefaultDecode(ranges);
        std::copy_n(ranges.begin(), std::min(colors_, ranges.GetCount()), ranges_.begin());
    }
    if (!colorKey_.empty()) ranges_.emplace_back(0, 1);
}

void GOImageSamples::SetUpPalette(const GOIndexedSpace& indexed, const GArray<double>& decode) {
    const GArray<double>& colors = indexed.GetColors();
    space_ = indexed.GetBaseSpace();
    colors_ = space_->GetComponentCount();
    GODecodeRanges ranges;
    space_->GetDefaultDecode(ranges);
    ranges_.assign(ranges.begin(), ranges.end());
    ranges_.resize(static_cast<size_t>(colors_), {0, 1});
    if (!colorKey_.empty()) ranges_.emplace_back(0, 1);

    const double first = decode.GetCount() >= 2 ? decode[0] : 0;
    const double last = decode.GetCount() >= 2 ? decode[1] : highestRaw_;
    const int32_t highestIndex = std::max(colors.GetCount() / colors_ - 1, 0);
    for (int32_t raw = 0; raw <= highestRaw_; ++raw) {
        const double index = std::round(first + raw * (last - first) / highestRaw_);
        const int32_t color = std::clamp(GToInt32(index), 0, highestIndex) * colors_;
        for (int32_t i = 0; i < colors_; ++i) {
            const auto [low, high] = ranges_[i];
            const double sample = high == low ? 0 : (colors[color + i] - low) / (high - low);
            palette_.push_back(static_cast<uint8_t>(std::clamp(GToInt32(sample * 0xff + 0.5), 0, 0xff)));
        }
        if (!colorKey_.empty()) palette_.push_back(IsKeyed(&raw) ? 0 : 0xff);
    }
    palette_.resize(palette_.size() + kCopied);
}

// All components follow from the one bit.
void GOImageSamples::SetUpBits() {
    form_ = Form::Bits;
    direct_ = true;
    const size_t count = ranges_.size();
    for (size_t i = 0; i < count && !palette_.empty(); ++i) {
        const auto [low, high] = ranges_[i];
        ranges_[i] = {low + palette_[i] * (high - low) / 0xff, low + palette_[count + i] * (high - low) / 0xff};
    }
    if (colorKey_.empty() || !palette_.empty()) return;
    const int32_t bits[] = {0, 1};
    ranges_.back() = {IsKeyed(&bits[0]) ? 0 : 1, IsKeyed(&bits[1]) ? 0 : 1};
}

template <class Raw>
bool GOImageSamples::IsKeyed(const Raw* pixel) const {
    for (const auto& [low, high] : colorKey_) {
        if (*pixel < low || *pixel > high) return false;
        ++pixel;
    }
    return true;
}

const uint8_t* GOImageSamples::Read() {
    const uint8_t* const row = rows_.Read();
    if (!row || direct_) return row;
    const int32_t bits = rows_.GetBitsPerComponent();
    const int32_t count = rows_.GetRowWidth() * rows_.GetComponentCount();
    made_.resize(static_cast<size_t>(rows_.GetRowWidth()) * ranges_.size() * (form_ == Form::Words ? 2 : 1) + kCopied);
    if (bits == 8) {
        Make(row);
    } else if (bits < 8) {
        raw_.resize(static_cast<size_t>(count));
        if (8 % bits == 0) {
            GUnpackSamples(row, static_cast<uint32_t>(bits), count, raw_.data());
        } else {
            Unpack(row, bits, count, raw_.data());
        }
        Make(raw_.data());
    } else {
        rawWords_.resize(static_cast<size_t>(count));
        Unpack(row, bits, count, rawWords_.data());
        Make(rawWords_.data());
    }
    return made_.data();
}

template <class Raw>
void GOImageSamples::Make(const Raw* raw) {
    const int32_t stored = rows_.GetComponentCount();
    const size_t count = ranges_.size();
    if (!palette_.empty()) {
        uint8_t* out = made_.data();
        for (int32_t x = 0; x < rows_.GetRowWidth(); ++x, raw += stored, out += count) {
            const uint8_t* const color = palette_.data() + *raw * count;
            std::memcpy(out, color, kCopied);
            if (count > kCopied) std::copy(color + kCopied, color + count, out + kCopied);
        }
        return;
    }
    Raw* out = reinterpret_cast<Raw*>(made_.data());
    for (int32_t x = 0; x < rows_.GetRowWidth(); ++x, raw += stored) {
        for (int32_t i = 0; i < colors_; ++i) *out++ = Scale(raw[i]);
        if (!colorKey_.empty()) *out++ = IsKeyed(raw) ? 0 : static_cast<Raw>(~Raw{0});
    }
}
