#pragma once

#include <cstdint>

class GBuffer;

// Both take what a reader has looked at: a byte, or -1 at the end.
constexpr bool GIsDigit(int character) {
    return character >= '0' && character <= '9';
}
// The value of a hexadecimal digit, or -1.
constexpr int GHexDigit(int character) {
    if (GIsDigit(character)) return character - '0';
    if (character >= 'A' && character <= 'F') return character - 'A' + 10;
    if (character >= 'a' && character <= 'f') return character - 'a' + 10;
    return -1;
}
// What stands between the characters of data that are written as text, and means nothing: the white space of PDF files,
// and control characters that others take for it.
constexpr bool GIsSpaceInData(int character) {
    return character == ' ' || character == 0 || (character >= '\b' && character <= '\r');
}

// Replaces out with the bytes that the hex digits stand for. A backslash followed by "t" or "n" becomes a tab or the
// platform's line end. The text ends at the first pair that isn't two digits.
void GHexDecodeText(const char* text, int32_t length, GBuffer& out);

// Appends two lowercase digits for every byte.
void GHexEncodeText(const GBuffer& bytes, GBuffer& out);
