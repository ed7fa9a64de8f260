#pragma once

#include <array>

#include "foundation/streams/GOutStream.h"

// Writes bit fields, most significant bit first, to a stream that it borrows. Call Flush at the end: the destructor
// writes what is left too, but can't report that it failed.
class GBitWriter {
  public:
    explicit GBitWriter(GOutStream* target);
    ~GBitWriter();
    GBitWriter(const GBitWriter&) = delete;
    GBitWriter& operator=(const GBitWriter&) = delete;

    // Writes the low n bits (0 to 32) of value.
    void Write(uint32_t value, int32_t n);
    // Writes the low n bits (0 to 64) of the number high:low.
    void Write64(uint32_t low, uint32_t high, int32_t n);
    void WriteFill(uint32_t bit, int32_t n);
    // The next write starts a new byte; unwritten bits of the current one stay 0.
    void AlignToByte();
    // Aligns and hands everything to the target.
    void Flush();

  private:
    void Send();

    GOutStream* target_;
    std::array<uint8_t, 1024> buffer_;
    int32_t count_ = 0;
    int32_t bitsFree_ = 0;
};
