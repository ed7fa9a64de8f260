#pragma once

#include <bit>
#include <cstdint>

#include "foundation/geometry/GMatrix.h"

// FNV-1a over the number's bytes, lowest first and each with its sign, folded to 32 bits. Both zeros give 0.
constexpr uint32_t GHashDouble(double value) {
    if (value == 0) return 0;
    const auto bits = std::bit_cast<uint64_t>(value);
    uint64_t hash = 0xcbf29ce484222325;
    for (int shift = 0; shift < 64; shift += 8)
        hash = (hash ^ uint64_t(int64_t{int8_t(bits >> shift)})) * 0x100000001b3;
    return uint32_t(hash) ^ uint32_t(hash >> 32);
}

constexpr int32_t GHashRect(const GRect& rect) {
    return int32_t(GHashDouble(rect.x0) ^ GHashDouble(rect.y0) ^ GHashDouble(rect.x1) ^ GHashDouble(rect.y1));
}
