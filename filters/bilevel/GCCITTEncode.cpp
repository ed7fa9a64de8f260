#include "filters/bilevel/GCCITTEncode.h"

#include <algorithm>
#include <vector>

#include "filters/bilevel/GFaxCodes.h"
#include "filters/bits/GBitWriter.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryOutStream.h"

namespace {

// The columns where a row's colour changes, beginning with the first black pixel, and the row's end three times.
std::vector<int32_t> FindChanges(const uint8_t* row, int32_t columns, bool blackIs1) {
    std::vector<int32_t> changes;
    const uint8_t white = blackIs1 ? 0x00 : 0xff;
    bool black = false;
    for (int32_t column = 0; column < columns; column++) {
        const uint8_t byte = row[column / 8] ^ white;
        if (column % 8 == 0 && byte == (black ? 0xff : 0x00)) {
            column += 7;
            continue;
        }
        if ((byte >> (7 - column % 8) & 1) != black) {
            changes.push_back(column);
            black = !black;
        }
    }
    changes.insert(changes.end(), 3, columns);
    return changes;
}

class Encoder {
  public:
    Encoder(GOutStream& target, const GCCITTParameters& parameters)
        : bits_(target), parameters_(parameters), reference_(3, parameters.Columns) {}

    void EncodeRow(const uint8_t* row) {
        std::vector<int32_t> changes = FindChanges(row, parameters_.Columns, parameters_.BlackIs1);
        const bool twoDimensional = parameters_.K < 0 || (parameters_.K > 0 && rowCount_ % parameters_.K != 0);
        BeginRow(twoDimensional);
        if (twoDimensional) {
            EncodeTwoDimensional(changes);
        } else {
            EncodeOneDimensional(changes);
        }
        reference_.swap(changes);
        rowCount_++;
    }

    void Finish() {
        if (parameters_.EndOfBlock) {
            if (parameters_.EncodedByteAlign) bits_.Align();
            for (int i = 0; i < (parameters_.K < 0 ? 2 : 6); i++) WriteLineEnd(false);
        }
        bits_.Flush();
    }

  private:
    // Counts the bits, for a line end that must end on a byte.
    class CountingWriter : public GBitWriter {
      public:
        explicit CountingWriter(GOutStream& target) : GBitWriter(&target) {}
        void WriteCode(std::string_view code) {
            Write(GFaxBits(code), static_cast<int32_t>(code.size()));
            used_ += static_cast<int>(code.size());
        }
        void Align() {
            AlignToByte();
            used_ = 0;
        }
        int GetUsedBits() const { return used_ & 7; }

      private:
        int used_ = 0;
    };

    void BeginRow(bool twoDimensional) {
        // Group 4 has no use for line ends, but readers look for them where the parameter says so.
        if (parameters_.EndOfLine) {
            if (parameters_.EncodedByteAlign) {
                while (bits_.GetUsedBits() != 4) bits_.WriteCode("0");
            }
            WriteLineEnd(twoDimensional);
            return;
        }
        if (parameters_.EncodedByteAlign) bits_.Align();
        if (parameters_.K > 0) bits_.WriteCode(twoDimensional ? "0" : "1");
    }

    void WriteLineEnd(bool twoDimensional) {
        bits_.WriteCode("000000000001");
        if (parameters_.K > 0) bits_.WriteCode(twoDimensional ? "0" : "1");
    }

    void WriteRun(bool black, int32_t run) {
        for (; run >= 2560 + 64; run -= 2560) bits_.WriteCode(GFaxCode(black, kFaxCodeCount - 1));
        if (run >= 64) bits_.WriteCode(GFaxCode(black, 63 + run / 64));
        bits_.WriteCode(GFaxCode(black, run % 64));
    }

    void WriteMode(GFaxMode mode) { bits_.WriteCode(kFaxModeCodes[static_cast<size_t>(mode)]); }

    void EncodeOneDimensional(const std::vector<int32_t>& changes) {
        int32_t column = 0;
        bool black = false;
        for (size_t i = 0; column < parameters_.Columns; i++, black = !black) {
            WriteRun(black, changes[i] - column);
            column = changes[i];
        }
    }

    // column is a0, changes[next] a1, reference_[above] b1.
    void EncodeTwoDimensional(const std::vector<int32_t>& changes) {
        int32_t column = 0;
        size_t next = 0;
        size_t above = 0;
        while (column < parameters_.Columns) {
            const int32_t offset = changes[next] - reference_[above];
            if (reference_[above + 1] < changes[next]) {
                WriteMode(GFaxMode::Pass);
                column = reference_[above + 1];
            } else if (offset >= -3 && offset <= 3) {
                WriteMode(static_cast<GFaxMode>(static_cast<int>(GFaxMode::Vertical) + offset));
                column = changes[next++];
                above = above > 0 ? above - 1 : 1;
            } else {
                WriteMode(GFaxMode::Horizontal);
                WriteRun(next & 1, changes[next] - column);
                WriteRun(!(next & 1), changes[next + 1] - changes[next]);
                column = changes[next + 1];
                next += 2;
            }
            while (reference_[above] <= column && reference_[above] < parameters_.Columns) above += 2;
        }
    }

    CountingWriter bits_;
    const GCCITTParameters& parameters_;
    std::vector<int32_t> reference_;
    int32_t rowCount_ = 0;
};

}  // namespace

GCCITTEncode::GCCITTEncode(GStreamSource source, const GCCITTParameters& parameters)
    : source_(std::move(source)), parameters_(parameters), rowSize_(GRowSize(parameters.Columns, 1, 1)) {}

GCCITTEncode::GCCITTEncode(GStreamSource source, int32_t K, bool endOfLine, bool encodedByteAlign, int32_t columns,
                           int32_t rows, bool endOfBlock, bool blackIs1, int32_t damagedRowsBeforeError)
    : GCCITTEncode(std::move(source),
                   {K, endOfLine, encodedByteAlign, columns, rows, endOfBlock, blackIs1, damagedRowsBeforeError}) {}

std::unique_ptr<GInStream> GCCITTEncode::Clone() {
    return nullptr;
}

void GCCITTEncode::Reset() {}

int32_t GCCITTEncode::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (max <= 0) return 0;
    if (state_ == State::Waiting) Encode();
    if (state_ == State::Failed) throw GSimpleException(kErrorUnexpectedEnd);
    const int32_t count = std::min(max, output_.GetLength() - position_);
    if (count <= 0) return -1;
    out.AssignBytes(output_.GetData() + position_, count);
    position_ += count;
    return count;
}

void GCCITTEncode::Encode() {
    state_ = State::Failed;  // until the last row is in
    GMemoryOutStream target(output_);
    Encoder encoder(target, parameters_);
    GBuffer row;
    for (int32_t i = 0; parameters_.Rows <= 0 || i < parameters_.Rows; i++) {
        if (GReadFully(*source_, row, rowSize_) != rowSize_) {
            if (parameters_.Rows > 0) throw GSimpleException(kErrorUnexpectedEnd);
            break;
        }
        encoder.EncodeRow(row.GetBytes());
    }
    encoder.Finish();
    state_ = State::Encoded;
}
