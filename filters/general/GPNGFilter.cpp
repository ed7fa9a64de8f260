#include "filters/general/GPNGFilter.h"

#include <algorithm>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

// Every byte needs the finished one a pixel before it, so a row can't be computed many pixels at a time. But the bytes
// of one pixel don't need each other: they are worked on as the lanes of a vector, and the pixel to the left never
// leaves its register.

namespace {

using Bytes = uint8_t __attribute__((vector_size(16)));
using Lanes = int16_t __attribute__((vector_size(16)));
using Words = uint64_t __attribute__((vector_size(16)));

template <class Word>
uint64_t Get(const uint8_t* from) {
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

template <class Word>
void Put(uint8_t* to, uint64_t bits) {
    const Word word = static_cast<Word>(bits);
    std::memcpy(to, &word, sizeof word);
}

// Pixels of 3 and 6 bytes are read with bytes of the next one, which land in lanes that nobody looks at.
constexpr int32_t GetReadSize(int size) {
    return size == 3 ? 4 : size == 6 ? 8 : size;
}

template <int Size>
Bytes Load(const uint8_t* from) {
    constexpr int32_t kReadSize = GetReadSize(Size);
    if constexpr (kReadSize == 2) return reinterpret_cast<Bytes>(Words{Get<uint16_t>(from), 0});
    if constexpr (kReadSize == 4) return reinterpret_cast<Bytes>(Words{Get<uint32_t>(from), 0});
    if constexpr (kReadSize == 8) return reinterpret_cast<Bytes>(Words{Get<uint64_t>(from), 0});
}

template <int Size>
void Store(uint8_t* to, Bytes bytes) {
    const uint64_t bits = reinterpret_cast<Words>(bytes)[0];
    if constexpr (Size == 2) Put<uint16_t>(to, bits);
    if constexpr (Size == 3) Put<uint16_t>(to, bits), to[2] = static_cast<uint8_t>(bits >> 16);
    if constexpr (Size == 4) Put<uint32_t>(to, bits);
    if constexpr (Size == 6) Put<uint32_t>(to, bits), Put<uint16_t>(to + 4, bits >> 32);
    if constexpr (Size == 8) Put<uint64_t>(to, bits);
}

// Puts a zero behind each of the first eight bytes, and takes it away again.
Bytes Widen(Bytes bytes) {
    return __builtin_shufflevector(bytes, Bytes{}, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
}
Bytes Narrow(Bytes bytes) {
    return __builtin_shufflevector(bytes, Bytes{}, 0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 30);
}

// Half the sum of each pair of bytes, rounded up.
Bytes AverageUp(Bytes a, Bytes b) {
#ifdef __SSE2__
    return reinterpret_cast<Bytes>(_mm_avg_epu8(reinterpret_cast<__m128i>(a), reinterpret_cast<__m128i>(b)));
#else
    return (a | b) - ((a ^ b) >> 1);
#endif
}

Bytes Choose(Lanes condition, Bytes yes, Bytes no) {
    const Bytes mask = reinterpret_cast<Bytes>(condition);
    return (yes & mask) | (no & ~mask);
}
Lanes Larger(Lanes a, Lanes b) {
    return a > b ? a : b;
}
Lanes Smaller(Lanes a, Lanes b) {
    return a < b ? a : b;
}

void UndoUp(const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    int32_t i = 0;
    for (; i + 16 <= length; i += 16) {
        Bytes a, b;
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
    for (; i + GetReadSize(Size) <= length; i += Size) {
        left += Load<Size>(in + i);
        Store<Size>(out + i, left);
    }
    return i;
}

// Rounding up with all bits inverted is rounding down. So the pixel to the left is kept inverted, and a pixel is ready
// after two operations.
template <int Size>
int32_t UndoAverage(const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    Bytes invertedLeft = ~Bytes{};
    int32_t i = 0;
    for (; i + GetReadSize(Size) <= length; i += Size) {
        invertedLeft = AverageUp(invertedLeft, ~Load<Size>(above + i)) - Load<Size>(in + i);
        Store<Size>(out + i, ~invertedLeft);
    }
    return i;
}

// The three possible results are made while it is found out which one counts; whatever doesn't need the pixel to the
// left is worked out ahead of it.
template <int Size>
int32_t UndoPaeth(const uint8_t* in, const uint8_t* above, uint8_t* out, int32_t length) {
    Bytes left{};
    Bytes aboveLeft{};
    int32_t i = 0;
    for (; i + GetReadSize(Size) <= length; i += Size) {
        const Bytes up = Widen(Load<Size>(above + i));
        const Bytes added = Widen(Load<Size>(in + i));
        const Lanes a = reinterpret_cast<Lanes>(left);
        const Lanes b = reinterpret_cast<Lanes>(up);
        const Lanes c = reinterpret_cast<Lanes>(aboveLeft);
        const Lanes toLeft = Larger(b - c, c - b);
        const Lanes toAbove = Larger(a - c, c - a);
        const Lanes toAboveLeft = Larger(a + (b - c - c), (c + c - b) - a);
        const Bytes fromOther = Choose(toAbove > toAboveLeft, aboveLeft + added, up + added);
        left = Choose(toLeft > Smaller(toAbove, toAboveLeft), fromOther, left + added);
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
