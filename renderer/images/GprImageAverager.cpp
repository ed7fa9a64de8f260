#include "renderer/images/GprImageAverager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>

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
    if (areBits) begin_ -= begin_ % 8;
    sums_.resize(static_cast<size_t>(columns_.back().last + 1) * sampleCount_ - begin_);
    if (areBits) counts_.resize((sums_.size() + 7) / 8);
    means_.resize(columns_.size() * static_cast<size_t>(source.GetComponentCount()));
}

bool GprImageAverager::Next() {
    if (++row_ >= rows_.size()) return false;
    std::fill(sums_.begin(), sums_.end(), 0.0f);
    addedWeight_ = 0;
    AddRows(rows_[row_]);
    if (addedWeight_ == 0) return false;
    AddCounts();
    switch (source_.GetComponentCount()) {
        case 1:
            MakeMeans<1>(addedWeight_);
            break;
        case 3:
            MakeMeans<3>(addedWeight_);
            break;
        case 4:
            MakeMeans<4>(addedWeight_);
            break;
        default:
            MakeMeans<0>(addedWeight_);
    }
    if (source_.hasAlpha && sampleCount_ > 1) DivideByAlpha();
    return true;
}

void GprImageAverager::AddRows(const GprImageSpan& span) {
    for (int32_t index = span.first; index <= span.last; ++index) {
        const uint8_t* const row = source_.GetRow(index);
        if (!row) return;
        const float weight = span.GetWeight(index);
        addedWeight_ += weight;
        switch (source_.form) {
            case GprImageSource::Form::Bits:
                CountBits(row + begin_ / 8, weight);
                break;
            case GprImageSource::Form::Bytes:
                AddRow(row + begin_, weight);
                break;
            case GprImageSource::Form::Words:
                AddRow(reinterpret_cast<const uint16_t*>(row) + begin_, weight);
                break;
        }
    }
}

template <class Sample>
void GprImageAverager::AddRow(const Sample* samples, float weight) {
    if (!source_.hasAlpha) return Add(samples, weight);
    sampleCount_ == 4 ? AddByAlpha<4>(samples, weight) : AddByAlpha<0>(samples, weight);
}

template <size_t kCount, class Sample>
void GprImageAverager::AddByAlpha(const Sample* __restrict samples, float weight) {
    constexpr float kHighest = std::numeric_limits<Sample>::max();
    const size_t count = kCount ? kCount : sampleCount_;
    weight /= kHighest;
    float* __restrict sums = sums_.data();
    for (const float* const end = sums + sums_.size(); sums != end; sums += count, samples += count) {
        const float share = weight * samples[count - 1];
#pragma GCC unroll 4
        for (size_t i = 0; i < count; ++i) sums[i] += share * (i + 1 < count ? samples[i] : kHighest);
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

// It is the zeros that are counted: paper is ones in nearly all such images, and is passed a word at a time.
void GprImageAverager::CountBits(const uint8_t* row, float weight) {
    static constexpr auto kZeros = [] {
        std::array<uint64_t, 256> places{};
        for (uint64_t byte = 0; byte < 256; ++byte) {
            for (int i = 0; i < 8; ++i) places[byte] |= (~byte >> (7 - i) & 1) << 8 * i;
        }
        return places;
    }();
    if (weight != countedWeight_ || countedRows_ == 255) AddCounts();
    countedWeight_ = weight;
    ++countedRows_;
    uint64_t* const counts = counts_.data();
    const size_t size = counts_.size();
    size_t i = 0;
    for (; i + 8 <= size; i += 8) {
        uint64_t word;
        std::memcpy(&word, row + i, sizeof word);
        if (word == UINT64_MAX) continue;
#pragma GCC unroll 8
        for (size_t k = 0; k < 8; ++k) counts[i + k] += kZeros[word >> 8 * k & 0xff];
    }
    for (; i < size; ++i) counts[i] += kZeros[row[i]];
}

void GprImageAverager::AddCounts() {
    if (countedRows_ == 0) return;
    const uint64_t all = static_cast<uint64_t>(std::exchange(countedRows_, 0)) * 0x0101010101010101;
    for (uint64_t& count : counts_) count = all - count;
    Add(reinterpret_cast<const uint8_t*>(counts_.data()), countedWeight_);
    std::fill(counts_.begin(), counts_.end(), 0);
}

template <size_t kCount>
void GprImageAverager::MakeMeans(double weight) {
    const size_t components = kCount ? kCount : source_.ranges.size(), step = sampleCount_;
    const std::pair<double, double>* const ranges = source_.ranges.data();
    weight *= source_.GetHighestSample();
    double* out = means_.data();
    for (const GprImageSpan& span : columns_) {
        const double scale = 1 / (weight * span.total);
        const float* const first = sums_.data() + (static_cast<size_t>(span.first) * step - begin_);
        const float* const last = first + static_cast<size_t>(span.last - span.first) * step;
        const float lastWeight = first == last ? 0 : span.lastWeight;
#pragma GCC unroll 4
        for (size_t i = 0; i < components; ++i) {
            // All components follow from one bit.
            const size_t sample = step == 1 ? 0 : i;
            double sum = first[sample] * span.firstWeight;
            for (const float* pixel = first + step; pixel < last; pixel += step) sum += pixel[sample];
            sum += last[sample] * lastWeight;
            *out++ = ranges[i].first + std::min(sum * scale, 1.0) * (ranges[i].second - ranges[i].first);
        }
    }
}

void GprImageAverager::DivideByAlpha() {
    const size_t colors = sampleCount_ - 1;
    for (double* pixel = means_.data(); pixel != means_.data() + means_.size(); pixel += sampleCount_) {
        const double alpha = pixel[colors];
        if (alpha == 0 || alpha == 1) continue;
        for (size_t i = 0; i < colors; ++i) {
            const double low = source_.ranges[i].first;
            pixel[i] = low + (pixel[i] - low) / alpha;
        }
    }
}
