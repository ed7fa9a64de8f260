#pragma once

#include <bit>
#include <cstring>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

// Reads bit fields, most significant bit first, from a stream that it borrows. It reads ahead in blocks, so nobody else
// can go on with the stream where it stopped.
//
// Decoders look at more bits than a code may have: Peek gives zeros behind the end of the data, and Drop remembers when
// it had to drop some of those.
class GBitReader {
  public:
    explicit GBitReader(GInStream* source) : source_(source) {}
    GBitReader(const GBitReader&) = delete;
    GBitReader& operator=(const GBitReader&) = delete;

    // Reads n bits (0 to 32). False when the source ends before; value then has zeros for what is missing.
    bool Read(int32_t n, uint32_t& value) {
        value = n > 0 ? Peek(n) : 0;
        const bool complete = held_ >= n;
        Drop(n);
        return complete;
    }
    // Drops the rest of the current byte.
    void AlignToByte() { Drop(held_ & 7); }
    // Forgets what it has read ahead, for a source that has been reset.
    void Restart();
    // Goes on where the other one stands; this one's source must be a clone of the other's.
    void Continue(const GBitReader& other);

    // The next count bits, 1 to 32.
    uint32_t Peek(int32_t count) {
        if (held_ < count) Fill();
        return static_cast<uint32_t>(bits_ >> (64 - count));
    }
    void Drop(int32_t count) {
        bits_ <<= count;
        held_ -= count;
        if (held_ < 0) {
            held_ = 0;
            overrun_ = true;
        }
    }
    bool HasBits(int32_t count) {
        if (held_ < count) Fill();
        return held_ >= count;
    }
    bool IsOverrun() const { return overrun_; }

  private:
    void Fill();
    bool ReadBlock();

    GInStream* source_;
    GBuffer block_;
    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    // The held bits stand at the top, zeros below them.
    uint64_t bits_ = 0;
    int32_t held_ = 0;
    bool ended_ = false;
    bool overrun_ = false;
};
