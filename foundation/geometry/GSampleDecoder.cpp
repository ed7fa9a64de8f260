#include "foundation/geometry/GSampleDecoder.h"

#include <algorithm>

static double GetLargestSample(int32_t bits) {
    return static_cast<double>((uint64_t{1} << std::clamp(bits, 1, 32)) - 1);
}

GSampleDecoder::GSampleDecoder(const GArray<double>& decode, int32_t bitsPerSample) {
    double largest = GetLargestSample(bitsPerSample);
    for (int32_t i = 0; i + 1 < decode.GetCount(); i += 2) {
        offsets_.Append(decode[i]);
        scales_.Append((decode[i + 1] - decode[i]) / largest);
    }
}

void GSampleDecoder::Decode(GArray<double>& values) const {
    int32_t count = std::min(values.GetCount(), offsets_.GetCount());
    for (int32_t i = 0; i < count; ++i) values[i] = values[i] * scales_[i] + offsets_[i];
}

GSampleEncoder::GSampleEncoder(const GArray<double>& decode, int32_t bitsPerSample)
    : largest_(GetLargestSample(bitsPerSample)) {
    for (int32_t i = 0; i + 1 < decode.GetCount(); i += 2) {
        double width = decode[i + 1] - decode[i];
        offsets_.Append(decode[i]);
        scales_.Append(width == 0 ? 0 : largest_ / width);
    }
}

void GSampleEncoder::Encode(const GArray<double>& values, GArray<uint32_t>& samples) const {
    samples.RemoveAll();
    int32_t count = std::min(values.GetCount(), offsets_.GetCount());
    for (int32_t i = 0; i < count; ++i) {
        // A value that was decoded may come back a hair below its sample.
        double sample = (values[i] - offsets_[i]) * scales_[i] + 1e-6;
        samples.Append(static_cast<uint32_t>(sample > 0 ? std::min(sample, largest_) : 0));
    }
}
