#pragma once

#include <cstdint>

class GBuffer;

// The value of a hexadecimal digit, or -1.
constexpr int GHexDigit(char character) {
    if (character >= '0' && character <= '9') return character - '0';
    if (character >= 'A' && character <= 'F') return character - 'A' + 10;
    if (character >= 'a' && character <= 'f') return character - 'a' + 10;
    return -1;
}

// Replaces out with the bytes that the hex digits stand for. A backslash followed by "t" or "n" becomes a tab or the
// platform's line end. The text ends at the first pair that isn't two digits.
void GHexDecodeText(const char* text, int32_t length, GBuffer& out);

// Appends two lowercase digits for every byte.
void GHexEncodeText(const GBuffer& bytes, GBuffer& out);
