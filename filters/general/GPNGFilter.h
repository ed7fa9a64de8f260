#pragma once

#include <cstdint>

// The byte that stands before each row of PNG-predicted data.
enum class GPNGFilter : uint8_t { None, Sub, Up, Average, Paeth };

// Which of the three neighbours lies nearest to left + above - aboveLeft; in doubt the first of them.
constexpr uint8_t GPaeth(uint8_t left, uint8_t above, uint8_t aboveLeft) {
    const int toLeft = above > aboveLeft ? above - aboveLeft : aboveLeft - above;
    const int toAbove = left > aboveLeft ? left - aboveLeft : aboveLeft - left;
    const int both = left + above - 2 * aboveLeft;
    const int toAboveLeft = both < 0 ? -both : both;
    if (toLeft <= toAbove && toLeft <= toAboveLeft) return left;
    return toAbove <= toAboveLeft ? above : aboveLeft;
}

// Turns the length filtered bytes at in into samples at out, which may be the same place. above is the row before and
// holds at least as many; Sub and None don't look at it.
void GUndoPNGFilter(GPNGFilter filter, const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length,
                    int32_t pixelSize);
