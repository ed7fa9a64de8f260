#include "renderer/GprImageAverager.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "foundation/GGuards.h"

std::vector<GprImageSpan> GprMakeImageSpans(double origin, double step, int32_t size, const GprImageSource& source,
                                            int32_t from, int32_t to) {
    // Less of a pixel than this is rounding.
    constexpr double kLeast = 1e-9;
    std::vector<GprImageSpan> spans;
    const double reduction = source.reduction, lead = source.lead / reduction;
    const double end = std::ceil(size / reduction), perCell = 1 / (step * reduction);
    for (int32_t cell = from; cell < to; ++cell) {
        const double a = (cell - origin) * perCell, b = a + perCell;
        const double begin = std::clamp(std::min(a, b), 0.0, size / reduction) + lead;
        const double stop = std::min(std::clamp(std::max(a, b), 0.0, size / reduction) + lead, end);
        if (!(stop - begin > kLeast)) continue;
        const double first = std::floor(begin), last = std::max(std::ceil(stop) - 1, first);
        spans.push_back({cell, static_cast<int32_t>(first), static_cast<int32_t>(last),
                         static_cast<float>(std::min(first + 1, stop) - begin), static_cast<float>(stop - last),
                         stop - begin});
    }
    if (step < 0) std::reverse(spans.begin(), spans.end());
    return spans;
}

GprImageAverager::GprImageAverager(GprImageSource& source, std::vector<GprImageSpan> columns,
                                   std::vector<GprImageSpan> rows)
    : source_(source), columns_(std::move(columns)), rows_(std::move(rows)) {
    const bool areBits = source.form == GprImageSource::Form::Bits;
    sampleCount_ = areBits ? 1 : static_cast<size_t>(source.GetComponentCount());
    if (columns_.empty()) rows_.clear();
    if (rows_.empty()) return;
    begin_ = static_cast<size_t>(columns_.front().first) * sampleCount_;
    if (areBits) {
        ones_.resize(columns_.size());
    } else {
        sums_.resize(static_cast<size_t>(columns_.back().last + 1) * sampleCount_ - begin_);
    }
    means_.resize(columns_.size() * static_cast<size_t>(source.GetComponentCount()));
}

bool GprImageAverager::Next() {
    if (++row_ >= rows_.size()) return false;
    std::fill(sums_.begin(), sums_.end(), 0.0f);
    std::fill(ones_.begin(), ones_.end(), 0.0);
    addedWeight_ = 0;
    AddRows(rows_[row_]);
    if (addedWeight_ == 0) return false;
    MakeMeans(addedWeight_);
    return true;
}

void GprImageAverager::AddRows(const GprImageSpan& span) {
    for (int32_t index = span.first; index <= span.last; ++index) {
        while (currentIndex_ < index) {
            current_ = source_.Read();
            if (!current_) return;
            // Bits are counted, not looked at.
            GWorkBudget::SpendPixels(source_.GetRowWidth() / (source_.form == GprImageSource::Form::Bits ? 8 : 1));
            ++currentIndex_;
        }
        const float weight = span.GetWeight(index);
        addedWeight_ += weight;
        switch (source_.form) {
            case GprImageSource::Form::Bits:
                CountBits(current_, weight);
                break;
            case GprImageSource::Form::Bytes:
                Add(current_ + begin_, weight);
                break;
            case GprImageSource::Form::Words:
                Add(reinterpret_cast<const uint16_t*>(current_) + begin_, weight);
                break;
        }
    }
}

template <class Sample>
void GprImageAverager::Add(const Sample* __restrict samples, float weight) {
    // Blocks of a known length become vector instructions.
    constexpr size_t kBlock = 16;
    float* __restrict sums = sums_.data();
    const size_t count = sums_.size();
    size_t i = 0;
    for (; i + kBlock <= count; i += kBlock) {
        for (size_t k = 0; k < kBlock; ++k) sums[i + k] += weight * static_cast<float>(samples[i + k]);
    }
    for (; i < count; ++i) sums[i] += weight * static_cast<float>(samples[i]);
}

namespace {

bool IsSet(const uint8_t* row, int32_t pixel) {
    return row[pixel / 8] >> (7 - pixel % 8) & 1;
}

// The ones among the bits from begin to end.
int32_t CountOnes(const uint8_t* row, int32_t begin, int32_t end) {
    if (begin >= end) return 0;
    const uint8_t* byte = row + begin / 8;
    const uint8_t* const last = row + end / 8;
    const uint32_t head = 0xffu >> begin % 8, tail = ~(0xffu >> end % 8) & 0xff;
    if (byte == last) return std::popcount(*byte & head & tail);
    int32_t count = std::popcount(*byte++ & head);
    for (; last - byte >= 8; byte += 8) {
        uint64_t word;
        std::memcpy(&word, byte, sizeof word);
        count += std::popcount(word);
    }
    uint64_t word = 0;
    std::memcpy(&word, byte, static_cast<size_t>(last - byte));
    count += std::popcount(word);
    return tail ? count + std::popcount(*last & tail) : count;
}

}  // namespace

void GprImageAverager::CountBits(const uint8_t* row, float weight) {
    for (size_t i = 0; i < columns_.size(); ++i) {
        const GprImageSpan& span = columns_[i];
        float ones = static_cast<float>(CountOnes(row, span.first + 1, span.last));
        if (IsSet(row, span.first)) ones += span.firstWeight;
        if (span.last > span.first && IsSet(row, span.last)) ones += span.lastWeight;
        ones_[i] += weight * ones;
    }
}

void GprImageAverager::MakeMeans(double weight) {
    const size_t components = static_cast<size_t>(source_.GetComponentCount());
    const bool areBits = source_.form == GprImageSource::Form::Bits;
    double* out = means_.data();
    for (size_t column = 0; column < columns_.size(); ++column) {
        const GprImageSpan& span = columns_[column];
        const double scale = 1 / (weight * span.total * source_.GetHighestSample());
        for (size_t i = 0; i < components; ++i) {
            const double sum = areBits ? ones_[column] : AddColumns(span, i);
            const auto [low, high] = source_.ranges[i];
            *out++ = low + std::clamp(sum * scale, 0.0, 1.0) * (high - low);
        }
    }
}

double GprImageAverager::AddColumns(const GprImageSpan& span, size_t component) const {
    const float* sums = sums_.data() + static_cast<size_t>(span.first) * sampleCount_ - begin_ + component;
    double total = *sums * span.firstWeight;
    if (span.last == span.first) return total;
    for (int32_t pixel = span.first + 1; pixel < span.last; ++pixel) total += *(sums += sampleCount_);
    return total + sums[sampleCount_] * span.lastWeight;
}
