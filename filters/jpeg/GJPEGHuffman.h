#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string_view>

// The Huffman codes of JPEG, for a reader that wants one coefficient of each block and must get past the other 63.
//
// A code stands for a symbol of two halves: the zeros before a coefficient, and the number of bits that follow the code
// with the coefficient's value. So the next few bits tell how long some codes are together and how many coefficients
// they stand for, and one look into a table passes them all.

// Bits in memory, the highest first. It knows no end and reads up to 16 bytes ahead: its owner sees to both.
class GJPEGBits {
  public:
    explicit GJPEGBits(const uint8_t* bytes) : next_(bytes) {}

    // Afterwards 56 bits can be taken.
    void Fill() {
        uint64_t word;
        std::memcpy(&word, next_, sizeof word);
        window_ |= __builtin_bswap64(word) >> count_;
        next_ += (63 - count_) / 8;
        count_ |= 56;
    }
    // count is at least 1.
    uint32_t Peek(uint32_t count) const { return static_cast<uint32_t>(window_ >> (64 - count)); }
    void Drop(uint32_t count) {
        window_ <<= count;
        count_ -= count;
    }
    int64_t CountTakenSince(const uint8_t* byte) const { return (next_ - byte) * 8 - count_; }

  private:
    const uint8_t* next_;
    uint64_t window_ = 0;
    uint32_t count_ = 0;
};

// Whatever makes no sense throws GSimpleException 2456.
class GJPEGHuffman {
  public:
    // No block takes more, whatever its bits are: 64 codes of 16 bits with values of 15.
    static constexpr int32_t kMostBytesOfBlock = 248;

    // The definition as it stands in the file: how many codes have 1 to 16 bits, then their symbols.
    GJPEGHuffman(std::string_view definition, bool isForDC);

    // By how much a block's first coefficient differs from that of the block before.
    int32_t ReadDifference(GJPEGBits& bits) const {
        bits.Fill();
        const Code code = Find(bits.Peek(16));
        const uint32_t size = code.symbol;
        const int32_t value = static_cast<int32_t>(bits.Peek(code.length + size)) & ((1 << size) - 1);
        bits.Drop(code.length + size);
        // The lower half of the values stands for the negative numbers.
        return value - (value < (1 << size >> 1) ? (1 << size) - 1 : 0);
    }

    // Passes the other coefficients of a block.
    void SkipBlock(GJPEGBits& bits) const {
        uint32_t coefficients = 1;
        do {
            bits.Fill();
            Step step = steps_[bits.Peek(kStepBits)];
            while (coefficients + step.coefficients < 64) {
                coefficients += step.coefficients;
                bits.Drop(step.bits);
                step = steps_[bits.Peek(kStepBits)];
                bits.Fill();
            }
            // A full block has no code for its end, and what looks like one belongs to the next block.
            if (coefficients + (step.coefficients ^ kEndOfBlock) >= 64) step = GetStep(Find(bits.Peek(16)));
            coefficients += step.coefficients;
            bits.Drop(step.bits);
        } while (coefficients < 64);
    }

  private:
    static constexpr uint32_t kShortBits = 9, kStepBits = 12;
    // Added to the coefficients of a step that ends with the code for "all others are 0".
    static constexpr uint8_t kEndOfBlock = 128;

    struct Code {
        uint8_t length, symbol;
    };
    struct Step {
        uint8_t bits, coefficients;
    };

    static Step GetStep(Code code) {
        const int zeros = code.symbol >> 4, size = code.symbol & 15;
        return {static_cast<uint8_t>(code.length + size),
                size == 0 && zeros < 15 ? kEndOfBlock : static_cast<uint8_t>(zeros + 1)};
    }

    // The code with which 16 bits begin.
    Code Find(uint32_t bits) const {
        const Code code = shortCodes_[bits >> (16 - kShortBits)];
        return code.length != 0 ? code : FindLong(bits);
    }
    Code FindLong(uint32_t bits) const;
    void MakeSteps();

    std::array<uint8_t, 256> symbols_{};
    // For each length: where its codes end when they are filled up to 16 bits, and what leads from one to its symbol.
    std::array<uint32_t, 17> ends_{};
    std::array<int32_t, 17> offsets_{};
    std::array<Code, 1 << kShortBits> shortCodes_{};
    std::array<Step, 1 << kStepBits> steps_;
};
