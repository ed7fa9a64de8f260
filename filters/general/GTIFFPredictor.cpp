#include "filters/general/GTIFFPredictor.h"

#include "filters/general/GPNGFilter.h"
#include "foundation/GGuards.h"

namespace {

constexpr int32_t kBlockSize = 65536;

uint16_t LoadBigEndian(const uint8_t* bytes) {
    return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
}

void StoreBigEndian(uint8_t* bytes, int value) {
    bytes[0] = static_cast<uint8_t>(value >> 8);
    bytes[1] = static_cast<uint8_t>(value);
}

// Samples of less than a byte.
class PackedRow {
  public:
    PackedRow(uint8_t* bytes, int32_t length, int32_t bits)
        : bytes_(bytes), bits_(bits), mask_((1 << bits) - 1), count_(int64_t{length} * 8 / bits) {}

    int64_t GetCount() const { return count_; }
    int Get(int64_t index) const { return bytes_[index * bits_ / 8] >> GetShift(index) & mask_; }
    void Set(int64_t index, int value) {
        uint8_t& byte = bytes_[index * bits_ / 8];
        byte = static_cast<uint8_t>((byte & ~(mask_ << GetShift(index))) | (value & mask_) << GetShift(index));
    }

  private:
    int GetShift(int64_t index) const { return static_cast<int>(8 - bits_ - index * bits_ % 8); }

    uint8_t* bytes_;
    int32_t bits_;
    int mask_;
    int64_t count_;
};

}  // namespace

GTIFFPredictor::GTIFFPredictor(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
    : source_(std::move(source)),
      colors_(colors),
      bitsPerComponent_(bitsPerComponent),
      rowSize_(GRowSize(columns, colors, bitsPerComponent)) {
    if (bitsPerComponent > 16 || (bitsPerComponent & (bitsPerComponent - 1)) != 0) {
        throw GSimpleException(kErrorInvalidData);
    }
}

std::unique_ptr<GInStream> GTIFFPredictor::Clone() {
    return nullptr;
}

int32_t GTIFFPredictor::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this, max](GBuffer& rows) { return ConvertRows(rows, max - rows.GetLength()); });
}

bool GTIFFPredictor::ConvertRows(GBuffer& out, int32_t wanted) {
    const int32_t rowCount = std::clamp((wanted - 1) / rowSize_ + 1, 1, std::max(kBlockSize / rowSize_, 1));
    const int32_t count = source_->Read(rows_, rowCount * rowSize_);
    if (count <= 0) return false;
    uint8_t* rows = reinterpret_cast<uint8_t*>(rows_.GetWritableData());
    for (int32_t start = 0; start < count; start += rowSize_) {
        ConvertRow(rows + start, std::min(rowSize_, count - start));
    }
    if (out.IsEmpty()) {
        out.Swap(rows_);
    } else {
        out += rows_;
    }
    return true;
}

void GTIFFPred2Decode::Reset() {
    source_->Reset();
    output_ = {};
}

void GTIFFPred2Decode::ConvertRow(uint8_t* row, int32_t length) const {
    if (bitsPerComponent_ == 8) {
        GUndoPNGFilter(GPNGFilter::Sub, row, nullptr, row, length, colors_);
    } else if (bitsPerComponent_ == 16) {
        for (int32_t i = 2 * colors_; i + 1 < length; i += 2) {
            StoreBigEndian(row + i, LoadBigEndian(row + i) + LoadBigEndian(row + i - 2 * colors_));
        }
    } else {
        // They go one by one, and each takes as long as a whole byte elsewhere.
        PackedRow samples(row, length, bitsPerComponent_);
        GWorkBudget::SpendDecodedBytes(samples.GetCount());
        for (int64_t i = colors_; i < samples.GetCount(); i++)
            samples.Set(i, samples.Get(i) + samples.Get(i - colors_));
    }
}

// From the end, so that every difference is taken from samples as they came.
void GTIFFPred2Encode::ConvertRow(uint8_t* row, int32_t length) const {
    if (bitsPerComponent_ == 8) {
        for (int32_t i = length - 1; i >= colors_; i--) row[i] = static_cast<uint8_t>(row[i] - row[i - colors_]);
    } else if (bitsPerComponent_ == 16) {
        for (int32_t i = length / 2 * 2 - 2; i >= 2 * colors_; i -= 2) {
            StoreBigEndian(row + i, LoadBigEndian(row + i) - LoadBigEndian(row + i - 2 * colors_));
        }
    } else {
        PackedRow samples(row, length, bitsPerComponent_);
        for (int64_t i = samples.GetCount() - 1; i >= colors_; i--) {
            samples.Set(i, samples.Get(i) - samples.Get(i - colors_));
        }
    }
}
