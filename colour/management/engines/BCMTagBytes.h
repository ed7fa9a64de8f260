#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// The bytes of a profile's tag, borrowed from it.
using BCMTag = std::span<const uint8_t>;

// Numbers of a profile's tag, big-endian; 0 beyond its end.

inline uint16_t BCMReadUInt16(BCMTag tag, size_t offset) {
    return offset + 2 <= tag.size() ? static_cast<uint16_t>(tag[offset] << 8 | tag[offset + 1]) : uint16_t{0};
}

inline uint32_t BCMReadUInt32(BCMTag tag, size_t offset) {
    return uint32_t{BCMReadUInt16(tag, offset)} << 16 | BCMReadUInt16(tag, offset + 2);
}
