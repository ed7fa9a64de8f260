#pragma once

#include <cstdint>

// Counted start and stop of PDF objects and files, and of the foundation, codecs and ciphers below them. False when one
// of these can't start; nothing is left started then.
bool GAInitialize();
void GATerminate();

// The bytes of an image's samples with rows padded to whole bytes; at least 1, and saturated rather than wrapped.
int64_t GAImageDataSize(const int32_t size[2], int32_t components, int32_t bitsPerComponent);
