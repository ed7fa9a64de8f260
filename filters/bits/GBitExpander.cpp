#include "filters/bits/GBitExpander.h"

GBitExpander::GBitExpander(GStreamSource source, uint32_t bitsPerSample)
    : source_(std::move(source)), bitsPerSample_(bitsPerSample) {}

std::unique_ptr<GInStream> GBitExpander::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GBitExpander>(std::move(source), bitsPerSample_);
    clone->output_ = output_;
    return clone;
}

void GBitExpander::Reset() {
    source_->Reset();
    output_ = {};
}

int32_t GBitExpander::Read(GBuffer& out, int32_t max) {
    if (bitsPerSample_ != 1 && bitsPerSample_ != 2 && bitsPerSample_ != 4) {
        source_->Read(out, max);
        return out.IsEmpty() ? -1 : out.GetLength();
    }
    return output_.Read(out, max, [this, max](GBuffer& samples) {
        const int32_t perByte = static_cast<int32_t>(8 / bitsPerSample_);
        const int32_t wanted = max - samples.GetLength();
        if (source_->Read(packed_, std::min((wanted - 1) / perByte + 1, kBlockSize)) <= 0) return false;
        GUnpackSamples(packed_.GetBytes(), bitsPerSample_, packed_.GetLength() * perByte,
                       GExtend(samples, packed_.GetLength() * perByte));
        return true;
    });
}

void GUnpackSamples(const uint8_t* packed, uint32_t bitsPerSample, int32_t count, uint8_t* samples) {
    const int mask = (1 << bitsPerSample) - 1;
    int shift = 8;
    for (int32_t i = 0; i < count; i++) {
        shift -= static_cast<int>(bitsPerSample);
        samples[i] = static_cast<uint8_t>(*packed >> shift & mask);
        if (shift == 0) {
            shift = 8;
            packed++;
        }
    }
}
