#pragma once

#include <cstdint>

class GBuffer;

// Replaces out with the bytes that the hex digits stand for. A backslash followed by "t" or "n" becomes a tab or the
// platform's line end. Pairs that hold anything but digits are skipped, and so is an odd last digit.
void GHexDecodeText(const char* text, int32_t length, GBuffer& out);

// Appends two lowercase digits for every byte.
void GHexEncodeText(const GBuffer& bytes, GBuffer& out);
