#pragma once

#include <cstdint>
#include <memory>

#include "foundation/GInStream.h"

class GString;

// Paths and messages travel between the host and the programs as hexadecimal text of UTF-8 bytes, with every byte
// scrambled: the sender combines a byte with the mask and adds the subtrahend, the receiver undoes both. This hides
// nothing from anybody; it keeps the texts out of process lists and logs. Both sides must use the same two numbers.
inline constexpr uint8_t kProtectedSubtrahend = 47;
inline constexpr uint8_t kProtectedMask = 90;

constexpr uint8_t GProtectByte(uint8_t plain) {
    return static_cast<uint8_t>((plain ^ kProtectedMask) + kProtectedSubtrahend);
}

constexpr uint8_t GUnprotectByte(uint8_t scrambled) {
    return static_cast<uint8_t>((scrambled - kProtectedSubtrahend) ^ kProtectedMask);
}

// Delivers the bytes of a borrowed stream unscrambled.
class GDecryptInStream : public GInStream {
  public:
    explicit GDecryptInStream(GInStream& source) : source_(source) {}
    std::unique_ptr<GInStream> Clone() override { return nullptr; }
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override {}

  private:
    GInStream& source_;
};

// The text that the host has protected; empty when it is damaged anywhere.
GString GDecodeProtectedText(const GString& text);
