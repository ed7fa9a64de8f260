#pragma once

#include <cstdint>

// Paths and messages travel between the host and the programs with every byte scrambled: the sender combines a byte
// with the mask and adds the subtrahend, the receiver undoes both. This hides nothing from anybody; it keeps the
// texts out of process lists and logs. Both sides must use the same two numbers.
inline constexpr uint8_t kProtectedSubtrahend = 47;
inline constexpr uint8_t kProtectedMask = 90;

constexpr uint8_t GProtectByte(uint8_t plain) {
    return static_cast<uint8_t>((plain ^ kProtectedMask) + kProtectedSubtrahend);
}

constexpr uint8_t GUnprotectByte(uint8_t scrambled) {
    return static_cast<uint8_t>((scrambled - kProtectedSubtrahend) ^ kProtectedMask);
}
