#include "filters/bits/GImageBitExpander.h"

#include "filters/bits/GBitExpander.h"
#include "foundation/GGuards.h"

GImageBitExpander::GImageBitExpander(GStreamSource source, const int32_t size[2], int32_t colors,
                                     int32_t bitsPerComponent)
    : source_(std::move(source)),
      size_{size[0], size[1]},
      colors_(colors),
      bitsPerComponent_(bitsPerComponent),
      rowSize_(GRowSize(size[0], colors, bitsPerComponent)) {}

std::unique_ptr<GInStream> GImageBitExpander::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GImageBitExpander>(std::move(source), size_, colors_, bitsPerComponent_);
    clone->output_ = output_;
    return clone;
}

void GImageBitExpander::Reset() {
    source_->Reset();
    output_ = {};
}

int32_t GImageBitExpander::Read(GBuffer& out, int32_t max) {
    if (bitsPerComponent_ != 1 && bitsPerComponent_ != 2 && bitsPerComponent_ != 4) {
        source_->Read(out, max);
        return out.IsEmpty() ? -1 : out.GetLength();
    }
    return output_.Read(out, max, [this](GBuffer& samples) { return ExpandRow(samples); });
}

bool GImageBitExpander::ExpandRow(GBuffer& out) {
    if (source_->Read(packed_, rowSize_) <= 0) return false;
    const int32_t count = std::min(size_[0] * colors_, packed_.GetLength() * (8 / bitsPerComponent_));
    GUnpackSamples(packed_.GetBytes(), static_cast<uint32_t>(bitsPerComponent_), count, GExtend(out, count));
    return true;
}
