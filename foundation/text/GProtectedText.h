#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/streams/GInStream.h"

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

// The protected text of some UTF-8, as the host sends it.
inline std::string GProtectText(std::string_view utf8) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string text;
    for (const char c : utf8) {
        const uint8_t byte = GProtectByte(static_cast<uint8_t>(c));
        text += {kDigits[byte >> 4], kDigits[byte & 15]};
    }
    return text;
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
