#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/encodings/GCharCode.h"

// Characters above U+FFFF have two forms, both codes of four bytes. Text and CMaps hold a pair of UTF-16 units; fonts
// know the character's number. Other characters are the same two bytes in both.

// The character that two units stand for; 0 unless they are a pair.
constexpr uint32_t GFJoinUnits(uint32_t high, uint32_t low) {
    if ((high & 0xFC00) != 0xD800 || (low & 0xFC00) != 0xDC00) return 0;
    return 0x10000 + ((high & 0x3FF) << 10 | (low & 0x3FF));
}

// The character of a text; 0 unless that is exactly one.
inline uint32_t GFGetCharacter(const GCharCode& utf16) {
    const uint32_t value = utf16.GetValue();
    if (utf16.GetLength() == 2) return value;
    return utf16.GetLength() == 4 ? GFJoinUnits(value >> 16, value & 0xFFFF) : 0;
}

inline GCharCode GFMakeUTF16Code(uint32_t character) {
    if (character <= 0xFFFF) return GCharCode(character, 2);
    const uint32_t above = character - 0x10000;
    return GCharCode((0xD800 | above >> 10) << 16 | 0xDC00 | (above & 0x3FF), 4);
}

inline GCharCode GFMakeFontCode(uint32_t character) {
    return GCharCode(character, character <= 0xFFFF ? 2 : 4);
}

// The ligatures that Unicode has.
struct GFLigature {
    std::string_view letters;
    uint16_t character;
};
inline constexpr GFLigature kGFLigatures[] = {{"ff", 0xFB00},  {"fi", 0xFB01},  {"fl", 0xFB02},
                                              {"ffi", 0xFB03}, {"ffl", 0xFB04}, {"st", 0xFB06}};
