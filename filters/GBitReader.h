#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GInStream.h"

// Reads bit fields, most significant bit first, from a stream that it borrows.
class GBitReader {
  public:
    explicit GBitReader(GInStream* source);

    // Reads n bits (0 to 32). False when the source ends before; value then holds the bits that were there.
    bool Read(int32_t n, uint32_t& value);
    // Drops the rest of the current byte.
    void AlignToByte();

  private:
    GInStream* source_;
    GBuffer buffer_;
    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    uint8_t current_ = 0;
    int bitsLeft_ = 0;
};
