#pragma once

#include <cstdint>
#include <string>

// The pieces of JBIG2 data, for tests.

inline std::string GBigEndianText(uint32_t value, int bytes = 4) {
    std::string text;
    for (int i = bytes - 1; i >= 0; i--) text += static_cast<char>(value >> (8 * i));
    return text;
}

// Number, type, the segment referred to (0 for none), page 1, length, data.
inline std::string GJBIG2Segment(uint32_t number, uint8_t type, uint8_t reference, const std::string& data) {
    std::string text = GBigEndianText(number) + GBigEndianText(type, 1);
    text += reference ? GBigEndianText(0x2000 | reference, 2) : GBigEndianText(0, 1);
    return text + GBigEndianText(1, 1) + GBigEndianText(static_cast<uint32_t>(data.size())) + data;
}

inline std::string GJBIG2Page(uint32_t width, uint32_t height) {
    return GJBIG2Segment(1, 48, 0, GBigEndianText(width) + GBigEndianText(height) + std::string(11, '\0'));
}

// What the data of every kind of region begin with.
inline std::string GJBIG2Region(uint32_t width, uint32_t height) {
    return GBigEndianText(width) + GBigEndianText(height) + std::string(9, '\0');
}
