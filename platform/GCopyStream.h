#pragma once

#include <cstdint>

class GInStream;
class GOutStream;

// Copies in to its end, in chunks of 102,400 bytes with a progress step each. Returns the bytes that out took.
uint64_t GCopyStream(GInStream& in, GOutStream& out);
