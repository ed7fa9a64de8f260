#include "filters/GCCITTDecode.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

#include "filters/GFaxCodes.h"
#include "foundation/GException.h"
#include "foundation/GGuards.h"

// A row is held as the list of columns where its colour changes, beginning with the first black pixel; two-dimensional
// rows are coded relative to the list of the row before. Pixels are made only when a row is handed out.
//
// Parameters in files often contradict the data. So end-of-line codes are taken wherever they stand, and once the first
// row has had one, every later row begins after the next.

namespace {

constexpr int32_t kSourceBlock = 16384;
constexpr int kWhiteBits = 12;
constexpr int kBlackBits = 13;
constexpr int kModeBits = 7;

struct RunCode {
    int16_t run = 0;
    // 0 for bits that begin no code.
    uint8_t length = 0;
};

template <int Bits>
constexpr std::array<RunCode, 1 << Bits> MakeRunTable(bool black) {
    std::array<RunCode, 1 << Bits> table{};
    for (int index = 0; index < kFaxCodeCount; index++) {
        const std::string_view code = GFaxCode(black, index);
        const int spare = Bits - static_cast<int>(code.size());
        const uint32_t first = GFaxBits(code) << spare;
        for (uint32_t i = 0; i < 1u << spare; i++) {
            table[first + i] = {static_cast<int16_t>(GFaxRunOfCode(index)), static_cast<uint8_t>(code.size())};
        }
    }
    return table;
}
constexpr auto kWhiteTable = MakeRunTable<kWhiteBits>(false);
constexpr auto kBlackTable = MakeRunTable<kBlackBits>(true);

struct ModeCode {
    GFaxMode mode = GFaxMode::Invalid;
    uint8_t length = 0;
};

constexpr auto kModeTable = [] {
    std::array<ModeCode, 1 << kModeBits> table{};
    for (size_t mode = 1; mode < kFaxModeCodes.size(); mode++) {
        const std::string_view code = kFaxModeCodes[mode];
        const int spare = kModeBits - static_cast<int>(code.size());
        for (uint32_t i = 0; i < 1u << spare; i++) {
            table[(GFaxBits(code) << spare) + i] = {static_cast<GFaxMode>(mode), static_cast<uint8_t>(code.size())};
        }
    }
    return table;
}();

// Bits of the source, most significant first. Behind its end there are zeros without end.
class BitSource {
  public:
    explicit BitSource(GInStream& source) : source_(source) {}

    uint32_t Peek(int count) {
        if (held_ < count) Fill();
        return static_cast<uint32_t>(bits_ >> (64 - count));
    }

    void Drop(int count) {
        bits_ <<= count;
        held_ -= count;
        if (held_ < 0) {
            held_ = 0;
            overrun_ = true;
        }
    }

    void AlignToByte() { Drop(held_ & 7); }

    // True when only zeros are left, and fewer than an end-of-line code holds.
    bool IsAtEnd() {
        if (overrun_) return true;
        if (held_ < 16) Fill();
        return held_ < 12 && bits_ == 0;
    }

    // More bits have been dropped than there were.
    bool IsOverrun() const { return overrun_; }
    bool HasBits(int count) {
        if (held_ < count) Fill();
        return held_ >= count;
    }

  private:
    void Fill() {
        while (held_ <= 56) {
            if (next_ == end_ && !ReadBlock()) return;
            if (end_ - next_ >= 8) {
                uint64_t word;
                std::memcpy(&word, next_, 8);
                if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
                const int bytes = (64 - held_) / 8;
                // Bits that don't make up a whole byte are read again next time.
                bits_ |= (bytes == 8 ? word : word >> (64 - 8 * bytes) << (64 - 8 * bytes)) >> held_;
                next_ += bytes;
                held_ += 8 * bytes;
                return;
            }
            bits_ |= uint64_t{*next_++} << (56 - held_);
            held_ += 8;
        }
    }

    bool ReadBlock() {
        if (ended_ || source_.Read(block_, kSourceBlock) <= 0) {
            ended_ = true;
            return false;
        }
        next_ = reinterpret_cast<const uint8_t*>(block_.GetData());
        end_ = next_ + block_.GetLength();
        return true;
    }

    GInStream& source_;
    GBuffer block_;
    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    uint64_t bits_ = 0;
    int held_ = 0;
    bool ended_ = false;
    bool overrun_ = false;
};

void FlipBits(uint8_t* row, int32_t from, int32_t to) {
    const int32_t firstByte = from / 8;
    const int32_t lastByte = to / 8;
    const uint8_t head = static_cast<uint8_t>(0xff >> (from & 7));
    const uint8_t tail = static_cast<uint8_t>(~(0xff >> (to & 7)));
    if (firstByte == lastByte) {
        row[firstByte] ^= head & tail;
        return;
    }
    row[firstByte] ^= head;
    for (int32_t i = firstByte + 1; i < lastByte; i++) row[i] ^= 0xff;
    if (tail) row[lastByte] ^= tail;
}

}  // namespace

class GCCITTDecode::Decoder {
  public:
    Decoder(GInStream& source, const GCCITTParameters& parameters)
        : bits_(source), parameters_(parameters), columns_(parameters.Columns) {
        reference_.assign(3, columns_);
    }

    // False when there is no further row.
    bool DecodeRow(uint8_t* row, int32_t rowSize) {
        if (parameters_.Rows > 0 && rowCount_ == parameters_.Rows) return false;
        if (ended_ || !BeginRow()) {
            ended_ = true;
            return false;
        }
        changes_.clear();
        const bool complete = twoDimensional_ ? DecodeTwoDimensional() : DecodeOneDimensional();
        if (complete) {
            // Whoever looks for a change beyond the last one finds the end of the row.
            changes_.insert(changes_.end(), 3, columns_);
            changes_.swap(reference_);
        }
        Paint(row, rowSize);
        rowCount_++;
        return true;
    }

  private:
    enum class Run { Good, EndOfLine, EndOfData };

    bool BeginRow() {
        if (parameters_.K < 0) {
            if (parameters_.EncodedByteAlign) bits_.AlignToByte();
            twoDimensional_ = true;
            return !bits_.IsAtEnd() && bits_.Peek(12) != 1;
        }
        if (parameters_.EncodedByteAlign && !parameters_.EndOfLine && !hasLineEnds_) bits_.AlignToByte();
        int lineEnds = 0;
        while (!bits_.IsAtEnd() && (bits_.Peek(11) == 0 || (hasLineEnds_ && lineEnds == 0))) {
            if (!PassLineEnd()) return false;
            lineEnds++;
            if (lineEnds == 6 && parameters_.EndOfBlock) return false;
        }
        if (bits_.IsAtEnd()) return false;
        if (lineEnds > 0) {
            hasLineEnds_ = true;
        } else if (parameters_.K > 0) {
            ReadTag();
        }
        return true;
    }

    // Drops everything up to the next end-of-line code and the code itself.
    bool PassLineEnd() {
        while (bits_.Peek(11) != 0) {
            bits_.Drop(1);
            if (bits_.IsAtEnd()) return false;
        }
        while (bits_.Peek(1) == 0) {
            bits_.Drop(1);
            if (bits_.IsOverrun() || !bits_.HasBits(1)) return false;
        }
        bits_.Drop(1);
        if (parameters_.K > 0) ReadTag();
        return true;
    }

    void ReadTag() {
        twoDimensional_ = bits_.Peek(1) == 0;
        bits_.Drop(1);
    }

    // Two changes in one place are none.
    void AddChange(int32_t column) {
        column = std::min(column, columns_);
        if (!changes_.empty() && changes_.back() == column) {
            changes_.pop_back();
        } else {
            changes_.push_back(column);
        }
    }

    bool IsBlack() const { return changes_.size() & 1; }

    // What a row lacks when its line ends early is white.
    void EndInWhite() {
        if (IsBlack()) changes_.pop_back();
    }

    Run ReadRun(bool black, int32_t& run) {
        run = 0;
        for (;;) {
            const RunCode code = black ? kBlackTable[bits_.Peek(kBlackBits)] : kWhiteTable[bits_.Peek(kWhiteBits)];
            if (code.length == 0) return ExplainBadCode();
            bits_.Drop(code.length);
            if (bits_.IsOverrun()) return Run::EndOfData;
            run = std::min(run + code.run, columns_);
            if (code.run < 64) return Run::Good;
        }
    }

    Run ExplainBadCode() {
        if (!bits_.HasBits(kBlackBits)) return Run::EndOfData;
        if (bits_.Peek(11) == 0) return Run::EndOfLine;
        throw GSimpleException(kErrorTIFF);
    }

    // Both return false for a row that the end of the data cuts off.
    bool DecodeOneDimensional() {
        for (int32_t column = 0; column < columns_;) {
            int32_t run;
            const Run result = ReadRun(black_, run);
            if (result == Run::EndOfData) return false;
            if (result == Run::EndOfLine) break;
            column = std::min(column + run, columns_);
            AddChange(column);
            black_ = !black_;
        }
        black_ = false;
        return true;
    }

    bool DecodeTwoDimensional();
    void Paint(uint8_t* row, int32_t rowSize) const;

    BitSource bits_;
    GCCITTParameters parameters_;
    int32_t columns_;
    std::vector<int32_t> reference_;
    std::vector<int32_t> changes_;
    bool black_ = false;
    bool twoDimensional_ = false;
    bool hasLineEnds_ = false;
    bool ended_ = false;
    int32_t rowCount_ = 0;
};
