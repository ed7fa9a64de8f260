#include "filters/bilevel/GCCITTDecode.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "filters/bilevel/GFaxCodes.h"
#include "filters/bits/GBitReader.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"

// A row is held as the list of columns where its colour changes, beginning with the first black pixel; two-dimensional
// rows are coded relative to the list of the row before. Pixels are made only when a row is handed out.
//
// Parameters in files often contradict the data. So end-of-line codes are taken wherever they stand, and once the first
// row has had one, every later row begins after the next.

namespace {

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
        : bits_(&source), parameters_(parameters), columns_(parameters.Columns) {
        reference_.assign(3, columns_);
    }

    // False when there is no further row.
    bool DecodeRow() {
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
        rowCount_++;
        return true;
    }

    void Paint(uint8_t* row, int32_t rowSize) const;

  private:
    enum class Run { Good, EndOfLine, EndOfData };

    // Only zeros are left, and fewer than an end-of-line code holds.
    bool IsAtEnd() { return bits_.IsOverrun() || (!bits_.HasBits(12) && bits_.Peek(12) == 0); }

    bool BeginRow() {
        if (parameters_.K < 0) {
            // Rows begin on a byte; a line end before one ends there.
            const bool mayHaveLineEnd = parameters_.EndOfLine && bits_.Peek(11) == 0;
            if (parameters_.EncodedByteAlign && !mayHaveLineEnd) bits_.AlignToByte();
            twoDimensional_ = true;
            // Two line ends are the end of the data.
            if (!IsAtEnd() && bits_.Peek(11) == 0 && !PassLineEnd()) return false;
            return !IsAtEnd() && bits_.Peek(11) != 0;
        }
        if (parameters_.EncodedByteAlign && !parameters_.EndOfLine && !hasLineEnds_) bits_.AlignToByte();
        int lineEnds = 0;
        while (!IsAtEnd() && (bits_.Peek(11) == 0 || (hasLineEnds_ && lineEnds == 0))) {
            if (!PassLineEnd()) return false;
            lineEnds++;
            if (lineEnds == 6 && parameters_.EndOfBlock) return false;
        }
        if (IsAtEnd()) return false;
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
            if (IsAtEnd()) return false;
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
            const Run result = ReadRun(IsBlack(), run);
            if (result == Run::EndOfData) return false;
            if (result == Run::EndOfLine) {
                EndInWhite();
                break;
            }
            column = std::min(column + run, columns_);
            AddChange(column);
        }
        return true;
    }

    bool DecodeTwoDimensional();

    GBitReader bits_;
    GCCITTParameters parameters_;
    int32_t columns_;
    std::vector<int32_t> reference_;
    std::vector<int32_t> changes_;
    bool twoDimensional_ = false;
    bool hasLineEnds_ = false;
    bool ended_ = false;
    int32_t rowCount_ = 0;
};

bool GCCITTDecode::Decoder::DecodeTwoDimensional() {
    // column is a0, reference_[next] is b1: the first change behind a0 whose colour is the opposite of the current one.
    int32_t column = 0;
    size_t next = 0;
    while (column < columns_) {
        const ModeCode code = kModeTable[bits_.Peek(kModeBits)];
        if (code.mode == GFaxMode::Invalid) {
            if (ExplainBadCode() == Run::EndOfData) return false;
            EndInWhite();
            return true;
        }
        bits_.Drop(code.length);
        if (bits_.IsOverrun()) return false;
        if (code.mode == GFaxMode::Pass) {
            column = reference_[next + 1];
        } else if (code.mode == GFaxMode::Horizontal) {
            const bool black = IsBlack();
            for (int i = 0; i < 2; i++) {
                int32_t run;
                const Run result = ReadRun(black != (i == 1), run);
                if (result == Run::EndOfData) return false;
                if (result == Run::EndOfLine) {
                    EndInWhite();
                    return true;
                }
                column = std::min(column + run, columns_);
                AddChange(column);
            }
        } else {
            const int offset = static_cast<int>(code.mode) - static_cast<int>(GFaxMode::Vertical);
            column = std::clamp(reference_[next] + offset, column, columns_);
            AddChange(column);
            next = next > 0 ? next - 1 : next + 1;
        }
        while (reference_[next] <= column && reference_[next] < columns_) next += 2;
    }
    return true;
}

void GCCITTDecode::Decoder::Paint(uint8_t* row, int32_t rowSize) const {
    std::memset(row, parameters_.BlackIs1 ? 0x00 : 0xff, rowSize);
    for (size_t i = 0; i + 1 < reference_.size() && reference_[i] < columns_; i += 2) {
        FlipBits(row, reference_[i], reference_[i + 1]);
    }
    if (columns_ & 7) row[rowSize - 1] |= 0xff >> (columns_ & 7);
}

GCCITTDecode::GCCITTDecode(GStreamSource source, const GCCITTParameters& parameters)
    : source_(std::move(source)), parameters_(parameters), rowSize_(GRowSize(parameters.Columns, 1, 1)) {}

GCCITTDecode::GCCITTDecode(GStreamSource source, int32_t K, bool endOfLine, bool encodedByteAlign, int32_t columns,
                           int32_t rows, bool endOfBlock, bool blackIs1, int32_t damagedRowsBeforeError)
    : GCCITTDecode(std::move(source),
                   {K, endOfLine, encodedByteAlign, columns, rows, endOfBlock, blackIs1, damagedRowsBeforeError}) {}

GCCITTDecode::~GCCITTDecode() = default;

std::unique_ptr<GInStream> GCCITTDecode::Clone() {
    return nullptr;
}

int32_t GCCITTDecode::Read(GBuffer& out, int32_t max) {
    if (!decoder_) decoder_ = std::make_unique<Decoder>(*source_, parameters_);
    return output_.Read(out, max, [this](GBuffer& rows) {
        if (!decoder_->DecodeRow()) return false;
        decoder_->Paint(GExtend(rows, rowSize_), rowSize_);
        return true;
    });
}

void GCCITTDecode::Reset() {
    source_->Reset();
    decoder_.reset();
    output_ = {};
}
