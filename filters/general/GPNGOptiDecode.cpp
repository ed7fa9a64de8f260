#include "filters/general/GPNGOptiDecode.h"

#include <cstring>

#include "filters/general/GPNGFilter.h"
#include "foundation/GGuards.h"

namespace {
// Inflating a row at a time costs a third more than inflating many.
constexpr int32_t kBlockSize = 65536;
}  // namespace

GPNGOptiDecode::GPNGOptiDecode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
    : source_(std::move(source)),
      rowSize_(GRowSize(columns, colors, bitsPerComponent)),
      pixelSize_(GRowSize(1, colors, bitsPerComponent)) {}

std::unique_ptr<GInStream> GPNGOptiDecode::Clone() {
    return nullptr;
}

int32_t GPNGOptiDecode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this, max](GBuffer& rows) { return DecodeRows(rows, max - rows.GetLength()); });
}

void GPNGOptiDecode::Reset() {
    source_->Reset();
    above_.SetLength(0);
    output_ = {};
    damaged_ = false;
}

bool GPNGOptiDecode::DecodeRows(GBuffer& out, int32_t wanted) {
    if (damaged_) throw GSimpleException(kErrorPredictorTag);
    const int32_t rowCount = std::clamp((wanted - 1) / rowSize_ + 1, 1, std::max(kBlockSize / (rowSize_ + 1), 1));
    const int32_t count = source_->Read(filtered_, rowCount * (rowSize_ + 1));
    if (count <= 0) return false;
    if (above_.IsEmpty()) {
        above_.SetLength(rowSize_);
        std::memset(above_.GetWritableData(), 0, rowSize_);
    }

    const int32_t before = out.GetLength();
    const uint8_t* in = filtered_.GetBytes();
    const uint8_t* const end = in + count;
    uint8_t* row = GExtend(out, count);
    const uint8_t* above = above_.GetBytes();
    int32_t written = 0;
    while (end - in > 1) {
        const uint8_t filter = *in++;
        if (filter > static_cast<uint8_t>(GPNGFilter::Paeth)) {
            damaged_ = true;
            break;
        }
        const int32_t length = std::min(static_cast<int32_t>(end - in), rowSize_);
        GUndoPNGFilter(static_cast<GPNGFilter>(filter), in, above, row, length, pixelSize_);
        in += length;
        written += length;
        if (length < rowSize_) break;
        above = row;
        row += length;
    }
    if (above != above_.GetBytes()) std::memcpy(above_.GetWritableData(), above, rowSize_);
    out.SetLength(before + written);
    return true;
}
