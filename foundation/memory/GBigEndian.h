#pragma once

#include <cstdint>

// Numbers as fonts, profiles and pictures hold them: the most significant byte first. Whoever calls has made sure that
// the bytes are there.
constexpr uint64_t GReadBigEndian(const uint8_t* bytes, int32_t size) {
    uint64_t number = 0;
    for (int32_t i = 0; i < size; ++i) number = number << 8 | bytes[i];
    return number;
}
constexpr uint32_t GReadBigEndian32(const uint8_t* bytes) {
    return static_cast<uint32_t>(GReadBigEndian(bytes, 4));
}

// The number that four characters stand for in such a file, as names of tables, boxes and kinds do.
constexpr uint32_t GFourCharacters(const char* text) {
    uint32_t number = 0;
    for (int32_t i = 0; i < 4; ++i) number = number << 8 | static_cast<uint8_t>(text[i]);
    return number;
}
