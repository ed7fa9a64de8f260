#include "filters/general/GPNGEncode.h"

#include <cstring>

#include "foundation/GGuards.h"

GPNGEncode::GPNGEncode(GPNGFilter filter, GStreamSource source, int32_t columns, int32_t colors,
                       int32_t bitsPerComponent)
    : filter_(filter),
      source_(std::move(source)),
      rowSize_(GRowSize(columns, colors, bitsPerComponent)),
      pixelSize_(GRowSize(1, colors, bitsPerComponent)) {
    above_.SetLength(rowSize_);
    std::memset(above_.GetWritableData(), 0, rowSize_);
}

std::unique_ptr<GInStream> GPNGEncode::Clone() {
    return nullptr;
}

void GPNGEncode::Reset() {}

int32_t GPNGEncode::Read(GBuffer& out, int32_t max) {
    if (max <= 0) {
        out.SetLength(0);
        return ended_ && !output_.HasSurplus() ? -1 : 0;
    }
    return output_.Read(out, max, [this](GBuffer& rows) { return EncodeRow(rows); });
}

bool GPNGEncode::EncodeRow(GBuffer& out) {
    if (ended_ || source_->Read(row_, rowSize_) <= 0) {
        ended_ = true;
        return false;
    }
    const int32_t length = row_.GetLength();
    out.AppendByte(static_cast<uint8_t>(filter_));
    uint8_t* encoded = GExtend(out, length);
    const uint8_t* row = row_.GetBytes();
    const uint8_t* above = above_.GetBytes();
    for (int32_t i = 0; i < length; i++) {
        const uint8_t left = i < pixelSize_ ? 0 : row[i - pixelSize_];
        const uint8_t aboveLeft = i < pixelSize_ ? 0 : above[i - pixelSize_];
        int predicted = 0;
        switch (filter_) {
            case GPNGFilter::None:
                break;
            case GPNGFilter::Sub:
                predicted = left;
                break;
            case GPNGFilter::Up:
                predicted = above[i];
                break;
            case GPNGFilter::Average:
                predicted = (left + above[i]) / 2;
                break;
            case GPNGFilter::Paeth:
                predicted = GPaeth(left, above[i], aboveLeft);
                break;
        }
        encoded[i] = static_cast<uint8_t>(row[i] - predicted);
    }
    // A short row is the last one.
    if (length == rowSize_) above_.Swap(row_);
    return true;
}
