#include "filters/GPNGFilter.h"

#include <algorithm>
#include <cstring>

// Every byte needs the finished one a pixel before it, so a row can't be computed many pixels at a time. But the bytes
// of one pixel don't need each other: they are worked on as the lanes of a vector, and the pixel to the left never
// leaves its register.

namespace {

using Bytes = uint8_t __attribute__((vector_size(8)));
using Lanes = int16_t __attribute__((vector_size(16)));
using WideBytes = uint8_t __attribute__((vector_size(16)));

template <int Size>
Bytes Load(const uint8_t* from) {
    Bytes bytes{};
    std::memcpy(&bytes, from, Size);
    return bytes;
}

template <int Size>
void Store(uint8_t* to, Bytes bytes) {
    std::memcpy(to, &bytes, Size);
}

Lanes Widen(Bytes bytes) {
    return __builtin_convertvector(bytes, Lanes);
}
Bytes Narrow(Lanes lanes) {
    return __builtin_convertvector(lanes, Bytes);
}

Lanes Distance(Lanes difference) {
    const Lanes sign = difference >> 15;
    return (difference ^ sign) - sign;
}

void UndoUp(const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    int32_t i = 0;
    for (; i + 16 <= length; i += 16) {
        WideBytes a, b;
        std::memcpy(&a, in + i, 16);
        std::memcpy(&b, above + i, 16);
        a += b;
        std::memcpy(out + i, &a, 16);
    }
    for (; i < length; i++) out[i] = static_cast<uint8_t>(in[i] + above[i]);
}

template <int Size>
int32_t UndoSub(const uint8_t* in, uint8_t* out, int32_t length) {
    Bytes left{};
    int32_t i = 0;
    for (; i + Size <= length; i += Size) {
        left += Load<Size>(in + i);
        Store<Size>(out + i, left);
    }
    return i;
}

template <int Size>
int32_t UndoAverage(const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    Bytes left{};
    int32_t i = 0;
    for (; i + Size <= length; i += Size) {
        // Half the sum without its ninth bit.
        const Bytes up = Load<Size>(above + i);
        left = (left & up) + ((left ^ up) >> 1) + Load<Size>(in + i);
        Store<Size>(out + i, left);
    }
    return i;
}

template <int Size>
int32_t UndoPaeth(const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    Lanes left{};
    Lanes aboveLeft{};
    int32_t i = 0;
    for (; i + Size <= length; i += Size) {
        const Lanes up = Widen(Load<Size>(above + i));
        const Lanes toLeftSigned = up - aboveLeft;
        const Lanes toAboveSigned = left - aboveLeft;
        const Lanes toLeft = Distance(toLeftSigned);
        const Lanes toAbove = Distance(toAboveSigned);
        const Lanes toAboveLeft = Distance(toLeftSigned + toAboveSigned);
        const Lanes other = toAbove <= toAboveLeft ? up : aboveLeft;
        const Lanes nearest = (toLeft <= toAbove) & (toLeft <= toAboveLeft) ? left : other;
        left = (nearest + Widen(Load<Size>(in + i))) & 0xff;
        Store<Size>(out + i, Narrow(left));
        aboveLeft = up;
    }
    return i;
}

template <int Size>
int32_t UndoPixels(GPNGFilter filter, const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    if (filter == GPNGFilter::Sub) return UndoSub<Size>(in, out, length);
    if (filter == GPNGFilter::Average) return UndoAverage<Size>(in, above, out, length);
    return UndoPaeth<Size>(in, above, out, length);
}

int32_t UndoKnownPixels(GPNGFilter filter, const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length,
                        int32_t pixelSize) {
    switch (pixelSize) {
        case 2:
            return UndoPixels<2>(filter, in, above, out, length);
        case 3:
            return UndoPixels<3>(filter, in, above, out, length);
        case 4:
            return UndoPixels<4>(filter, in, above, out, length);
        case 6:
            return UndoPixels<6>(filter, in, above, out, length);
        case 8:
            return UndoPixels<8>(filter, in, above, out, length);
        default:
            return 0;
    }
}

}  // namespace

void GUndoPNGFilter(GPNGFilter filter, const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length,
                    int32_t pixelSize) {
    if (filter == GPNGFilter::None) {
        std::memcpy(out, in, length);
        return;
    }
    if (filter == GPNGFilter::Up) {
        UndoUp(in, above, out, length);
        return;
    }
    for (int32_t i = UndoKnownPixels(filter, in, above, out, length, pixelSize); i < length; i++) {
        const bool first = i < pixelSize;
        const uint8_t left = first ? 0 : out[i - pixelSize];
        uint8_t predicted = left;
        if (filter == GPNGFilter::Average) predicted = static_cast<uint8_t>((left + above[i]) / 2);
        if (filter == GPNGFilter::Paeth) predicted = GPaeth(left, above[i], first ? 0 : above[i - pixelSize]);
        out[i] = static_cast<uint8_t>(in[i] + predicted);
    }
}
