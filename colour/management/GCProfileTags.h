#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "foundation/containers/GArray.h"

class GBuffer;

// The tags of an ICC profile, for all who read them without the library.
//
// Big-endian throughout: behind the header of 128 bytes stands the number of tags, then for each its signature, offset
// from the start, and size. Counts, sizes and offsets are only ever taken as far as there are bytes.

// Of a profile or of one of its tags; borrowed.
using GCProfileBytes = std::span<const uint8_t>;
GCProfileBytes GCGetProfileBytes(const GBuffer& profile);

// Empty when there is no such tag. The last tag of a signature counts.
GCProfileBytes GCFindTag(GCProfileBytes profile, uint32_t signature);

// Numbers; 0 beyond the end.
inline uint16_t GCReadUInt16(GCProfileBytes bytes, size_t offset) {
    return offset + 2 <= bytes.size() ? static_cast<uint16_t>(bytes[offset] << 8 | bytes[offset + 1]) : uint16_t{0};
}
inline uint32_t GCReadUInt32(GCProfileBytes bytes, size_t offset) {
    return uint32_t{GCReadUInt16(bytes, offset)} << 16 | GCReadUInt16(bytes, offset + 2);
}
// Signed, in 65536ths.
inline double GCReadFixed(GCProfileBytes bytes, size_t offset) {
    return static_cast<int32_t>(GCReadUInt32(bytes, offset)) / 65536.0;
}

// X, Y and Z of a tag that holds a colour; none when it is too short for that.
GArray<double> GCReadXYZ(GCProfileBytes tag);
// Those of daylight and of ideal black when the profile doesn't say.
GArray<double> GCReadWhitePoint(GCProfileBytes profile);
GArray<double> GCReadBlackPoint(GCProfileBytes profile);
