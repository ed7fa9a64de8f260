#include "filters/ciphers/GMD5.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

namespace {

// The constant of step i is the whole part of 2^32 times |sin(i + 1)|.
constexpr std::array<uint32_t, 64> MakeConstants() {
    std::array<uint32_t, 64> constants{};
    for (int i = 0; i < 64; i++) {
        long double x = i + 1;
        while (x > 3.14159265358979323846264338327950288L) x -= 3.14159265358979323846264338327950288L;
        long double sine = 0;
        long double term = x;
        for (int n = 1; n < 40; n += 2) {
            sine += term;
            term *= -x * x / ((n + 1) * (n + 2));
        }
        constants[i] = static_cast<uint32_t>(sine * 4294967296.0L);
    }
    return constants;
}
constexpr std::array<uint32_t, 64> kConstants = MakeConstants();
constexpr int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

template <int Round>
void RunRound(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d, const uint32_t* words) {
    for (int i = 0; i < 16; i++) {
        uint32_t mixed;
        int word;
        if constexpr (Round == 0) {
            mixed = d ^ (b & (c ^ d));
            word = i;
        } else if constexpr (Round == 1) {
            mixed = c ^ (d & (b ^ c));
            word = (5 * i + 1) & 15;
        } else if constexpr (Round == 2) {
            mixed = b ^ c ^ d;
            word = (3 * i + 5) & 15;
        } else {
            mixed = c ^ (b | ~d);
            word = (7 * i) & 15;
        }
        const uint32_t sum = a + mixed + kConstants[16 * Round + i] + words[word];
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, kShifts[Round][i & 3]);
    }
}

void StoreLittleEndian(uint8_t* bytes, uint32_t word) {
    for (int i = 0; i < 4; i++) bytes[i] = static_cast<uint8_t>(word >> (8 * i));
}

}  // namespace

void MD5Init(MD5Context& context) {
    context = {{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476}, {0, 0}, {}};
}

void MD5Transform(uint32_t state[4], const uint8_t block[64]) {
    uint32_t words[16];
    for (int i = 0; i < 16; i++) {
        const uint8_t* b = block + 4 * i;
        words[i] = b[0] | uint32_t{b[1]} << 8 | uint32_t{b[2]} << 16 | uint32_t{b[3]} << 24;
    }
    uint32_t a = state[0], b = state[1], c = state[2], d = state[3];
    RunRound<0>(a, b, c, d, words);
    RunRound<1>(a, b, c, d, words);
    RunRound<2>(a, b, c, d, words);
    RunRound<3>(a, b, c, d, words);
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

void MD5Update(MD5Context& context, const void* bytes, uint32_t length) {
    const uint8_t* next = static_cast<const uint8_t*>(bytes);
    uint32_t held = context.count[0] / 8 % 64;
    const uint64_t bits = (uint64_t{context.count[1]} << 32 | context.count[0]) + uint64_t{length} * 8;
    context.count[0] = static_cast<uint32_t>(bits);
    context.count[1] = static_cast<uint32_t>(bits >> 32);
    while (length > 0) {
        if (held == 0 && length >= 64) {
            MD5Transform(context.state, next);
            next += 64;
            length -= 64;
            continue;
        }
        const uint32_t taken = std::min(length, 64 - held);
        std::memcpy(context.buffer + held, next, taken);
        next += taken;
        length -= taken;
        held += taken;
        if (held == 64) {
            MD5Transform(context.state, context.buffer);
            held = 0;
        }
    }
}

void MD5Final(uint8_t digest[16], MD5Context& context) {
    static constexpr uint8_t kPadding[64] = {0x80};
    uint8_t length[8];
    StoreLittleEndian(length, context.count[0]);
    StoreLittleEndian(length + 4, context.count[1]);
    const uint32_t held = context.count[0] / 8 % 64;
    MD5Update(context, kPadding, (held < 56 ? 56 : 120) - held);
    MD5Update(context, length, 8);
    for (int i = 0; i < 4; i++) StoreLittleEndian(digest + 4 * i, context.state[i]);
}

void MD5DigestBuffer(const GBuffer& data, GBuffer& digest) {
    MD5Context context;
    MD5Init(context);
    MD5Update(context, data.GetData(), static_cast<uint32_t>(data.GetLength()));
    uint8_t bytes[16];
    MD5Final(bytes, context);
    digest.AssignBytes(bytes, sizeof bytes);
}

void MD5DigestStream(GInStream& stream, GBuffer& digest) {
    MD5Context context;
    MD5Init(context);
    GBuffer chunk;
    while (stream.Read(chunk, 1024) > 0) {
        MD5Update(context, chunk.GetData(), static_cast<uint32_t>(chunk.GetLength()));
    }
    uint8_t bytes[16];
    MD5Final(bytes, context);
    digest.AssignBytes(bytes, sizeof bytes);
}
