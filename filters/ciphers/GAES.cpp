#include "filters/ciphers/GAES.h"

#include <algorithm>
#include <array>
#include <bit>

// A round replaces every byte through the S-box and multiplies each column by a fixed matrix over GF(2^8). Both steps
// together are one look-up for each byte in a table of words; the tables for the other three rows are the same one
// rotated. Decryption runs the equivalent inverse cipher, whose rounds have the same shape.

namespace {

constexpr uint8_t Double(uint8_t a) {
    return static_cast<uint8_t>((a << 1) ^ (a & 0x80 ? 0x1b : 0));
}

constexpr uint8_t Multiply(uint8_t a, uint8_t b) {
    uint8_t product = 0;
    for (; b; b >>= 1, a = Double(a)) {
        if (b & 1) product ^= a;
    }
    return product;
}

constexpr uint32_t Word(uint8_t a, uint8_t b, uint8_t c, uint8_t d) {
    return uint32_t{a} << 24 | uint32_t{b} << 16 | uint32_t{c} << 8 | d;
}

struct Tables {
    std::array<uint8_t, 256> substitute{};
    std::array<uint8_t, 256> restore{};
    std::array<uint32_t, 256> encrypt{};
    std::array<uint32_t, 256> decrypt{};

    constexpr Tables() {
        // 3 generates the field's multiplicative group and 0xf6 is its inverse, so the two stay each other's inverses.
        uint8_t value = 1;
        uint8_t inverse = 1;
        do {
            Set(value, inverse);
            value = Multiply(value, 3);
            inverse = Multiply(inverse, 0xf6);
        } while (value != 1);
        Set(0, 0);
    }

    constexpr void Set(uint8_t value, uint8_t inverse) {
        uint8_t s = 0x63;
        for (int turn = 0; turn < 5; turn++) s ^= std::rotl(inverse, turn);
        substitute[value] = s;
        restore[s] = value;
        encrypt[value] = Word(Multiply(s, 2), s, s, Multiply(s, 3));
        decrypt[s] = Word(Multiply(value, 14), Multiply(value, 9), Multiply(value, 13), Multiply(value, 11));
    }
};
constexpr Tables kTables;

uint8_t Byte(uint32_t word, int index) {
    return static_cast<uint8_t>(word >> (24 - 8 * index));
}

uint32_t Load(const uint8_t* bytes) {
    return Word(bytes[0], bytes[1], bytes[2], bytes[3]);
}

void Store(uint8_t* bytes, uint32_t word) {
    for (int i = 0; i < 4; i++) bytes[i] = Byte(word, i);
}

uint32_t Substitute(uint32_t word) {
    const auto& s = kTables.substitute;
    return Word(s[Byte(word, 0)], s[Byte(word, 1)], s[Byte(word, 2)], s[Byte(word, 3)]);
}

// The columns that the four bytes of column i come from are i, i + Step, i + 2 Step and i + 3 Step.
template <int Step>
void RunRounds(const std::array<uint32_t, 256>& table, const std::array<uint8_t, 256>& last, const uint32_t* schedule,
               int32_t rounds, const uint8_t* in, uint8_t* out) {
    uint32_t state[4];
    for (int i = 0; i < 4; i++) state[i] = Load(in + 4 * i) ^ schedule[i];
    for (int32_t round = 1; round < rounds; round++) {
        schedule += 4;
        uint32_t next[4];
        for (int i = 0; i < 4; i++) {
            next[i] = table[Byte(state[i], 0)] ^ std::rotr(table[Byte(state[(i + Step) & 3], 1)], 8) ^
                      std::rotr(table[Byte(state[(i + 2) & 3], 2)], 16) ^
                      std::rotr(table[Byte(state[(i + 3 * Step) & 3], 3)], 24) ^ schedule[i];
        }
        std::copy(next, next + 4, state);
    }
    schedule += 4;
    for (int i = 0; i < 4; i++) {
        const uint32_t word = Word(last[Byte(state[i], 0)], last[Byte(state[(i + Step) & 3], 1)],
                                   last[Byte(state[(i + 2) & 3], 2)], last[Byte(state[(i + 3 * Step) & 3], 3)]);
        Store(out + 4 * i, word ^ schedule[i]);
    }
}

}  // namespace

int32_t AESKeySetupEncrypt(uint32_t* schedule, const uint8_t* key, int32_t keyBits) {
    if (keyBits != 128 && keyBits != 192 && keyBits != 256) return 0;
    const int32_t keyWords = keyBits / 32;
    const int32_t rounds = keyWords + 6;
    for (int32_t i = 0; i < keyWords; i++) schedule[i] = Load(key + 4 * i);
    uint8_t roundConstant = 1;
    for (int32_t i = keyWords; i < 4 * (rounds + 1); i++) {
        uint32_t word = schedule[i - 1];
        if (i % keyWords == 0) {
            word = Substitute(std::rotl(word, 8)) ^ uint32_t { roundConstant } << 24;
            roundConstant = Double(roundConstant);
        } else if (keyWords == 8 && i % keyWords == 4) {
            word = Substitute(word);
        }
        schedule[i] = schedule[i - keyWords] ^ word;
    }
    return rounds;
}

int32_t AESKeySetupDecrypt(uint32_t* schedule, const uint8_t* key, int32_t keyBits) {
    const int32_t rounds = AESKeySetupEncrypt(schedule, key, keyBits);
    for (int32_t low = 0, high = 4 * rounds; low < high; low += 4, high -= 4) {
        std::swap_ranges(schedule + low, schedule + low + 4, schedule + high);
    }
    for (int32_t i = 4; i < 4 * rounds; i++) {
        // The decryption table undoes the S-box first, so it is entered through the S-box here.
        const uint32_t word = Substitute(schedule[i]);
        schedule[i] = 0;
        for (int k = 0; k < 4; k++) schedule[i] ^= std::rotr(kTables.decrypt[Byte(word, k)], 8 * k);
    }
    return rounds;
}

void AESEncryptBlock(const uint32_t* schedule, int32_t rounds, const uint8_t in[16], uint8_t out[16]) {
    RunRounds<1>(kTables.encrypt, kTables.substitute, schedule, rounds, in, out);
}

void AESDecryptBlock(const uint32_t* schedule, int32_t rounds, const uint8_t in[16], uint8_t out[16]) {
    RunRounds<3>(kTables.decrypt, kTables.restore, schedule, rounds, in, out);
}
