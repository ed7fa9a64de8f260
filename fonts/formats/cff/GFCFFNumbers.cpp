#include "fonts/formats/cff/GFCFFNumbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/memory/GBigEndian.h"

namespace {

constexpr int32_t kSmallBias = 139;
constexpr int32_t kMaxSmall = 107;
constexpr int32_t kMaxTwoBytes = 1131;

enum Nibble : int32_t { kPoint = 10, kExponent = 11, kNegativeExponent = 12, kNone = 13, kMinus = 14, kEnd = 15 };

// Steps through half bytes, the high one first.
class NibbleReader {
  public:
    NibbleReader(const uint8_t* bytes, const uint8_t* end) : bytes_(bytes), count_((end - bytes) * 2) {}

    int32_t Peek() const { return at_ < count_ ? bytes_[at_ / 2] >> (at_ % 2 ? 0 : 4) & 15 : kNone; }
    bool Take(Nibble wanted) { return Peek() == wanted && ++at_; }
    bool TakeDigit(int32_t& digit) { return (digit = Peek()) <= 9 && ++at_; }
    int32_t GetBytesUsed() const { return GToInt32((at_ + 1) / 2); }

  private:
    const uint8_t* bytes_;
    int64_t count_;
    int64_t at_ = 0;
};

int32_t DecodeReal(NibbleReader nibbles, double& value) {
    constexpr uint32_t kFullMantissa = UINT32_MAX / 10;
    constexpr int64_t kBeyondAllReals = 400;
    const bool isNegative = nibbles.Take(kMinus);
    uint32_t mantissa = 0;
    int64_t scale = 0;
    int32_t digit = 0;
    const auto accumulate = [&] {
        if (mantissa >= kFullMantissa) return false;
        mantissa = mantissa * 10 + static_cast<uint32_t>(digit);
        return true;
    };
    while (nibbles.TakeDigit(digit)) scale += !accumulate();
    if (nibbles.Take(kPoint)) {
        while (nibbles.TakeDigit(digit)) scale -= accumulate();
    }
    if (const int32_t sign = nibbles.Take(kExponent) ? 1 : nibbles.Take(kNegativeExponent) ? -1 : 0) {
        int64_t exponent = 0;
        while (nibbles.TakeDigit(digit)) exponent = GToInt32(exponent * 10 + digit);
        scale += sign * exponent;
    }
    if (!nibbles.Take(kEnd)) return -1;

    double result = mantissa;
    for (int64_t i = std::min(std::abs(scale), kBeyondAllReals); i > 0; --i)
        result = scale > 0 ? result * 10 : result / 10;
    if (!std::isfinite(result)) return -1;
    value = isNegative ? -result : result;
    return 1 + nibbles.GetBytesUsed();
}

void StoreBigEndian(uint8_t* out, uint64_t value, int32_t width) {
    for (int32_t i = width - 1; i >= 0; --i, value >>= 8) out[i] = static_cast<uint8_t>(value);
}

}  // namespace

int32_t GFCFFDecodeNumber(const uint8_t* bytes, const uint8_t* end, double& value) {
    if (bytes >= end) return -1;
    const int32_t lead = bytes[0];
    if (lead >= kGFCFFLeadSmall && lead < kGFCFFLeadPositive) {
        value = lead - kSmallBias;
        return 1;
    }
    if (lead >= kGFCFFLeadPositive && lead < kGFCFFLeadFixed && end - bytes >= 2) {
        const bool isNegative = lead >= kGFCFFLeadNegative;
        const int32_t size =
            (lead - (isNegative ? kGFCFFLeadNegative : kGFCFFLeadPositive)) * 256 + bytes[1] + kMaxSmall + 1;
        value = isNegative ? -size : size;
        return 2;
    }
    if (lead == kGFCFFLead16 && end - bytes >= 3) {
        value = static_cast<int16_t>(GReadBigEndian(bytes + 1, 2));
        return 3;
    }
    if (lead == kGFCFFLead32 && end - bytes >= 5) {
        value = static_cast<int32_t>(GReadBigEndian32(bytes + 1));
        return 5;
    }
    return lead == kGFCFFLeadReal ? DecodeReal({bytes + 1, end}, value) : -1;
}

bool GFCFFEncodeFixedInteger(uint8_t* out, int32_t value, int32_t size) {
    const int64_t magnitude = std::abs(int64_t{value});
    if (size == 1 && magnitude <= kMaxSmall) {
        out[0] = static_cast<uint8_t>(value + kSmallBias);
    } else if (size == 2 && magnitude > kMaxSmall && magnitude <= kMaxTwoBytes) {
        const int64_t lead = value < 0 ? kGFCFFLeadNegative : kGFCFFLeadPositive;
        StoreBigEndian(out, static_cast<uint64_t>(lead * 256 + magnitude - kMaxSmall - 1), 2);
    } else if (size == 5 || (size == 3 && value == static_cast<int16_t>(value))) {
        out[0] = size == 3 ? kGFCFFLead16 : kGFCFFLead32;
        StoreBigEndian(out + 1, static_cast<uint32_t>(value), size - 1);
    } else {
        return false;
    }
    return true;
}

bool GFCFFAppendInteger(GBuffer& out, int32_t value) {
    uint8_t bytes[5];
    int32_t size = 1;
    while (!GFCFFEncodeFixedInteger(bytes, value, size)) ++size;
    for (int32_t i = 0; i < size; ++i) out.AppendByte(bytes[i]);
    return true;
}

bool GFCFFAppendReal(GBuffer& out, double value) {
    constexpr int32_t kDigits = 9;
    if (!std::isfinite(value)) return false;
    if (value == GToInt32(value)) return GFCFFAppendInteger(out, GToInt32(value));
    char text[32];
    const char* end = std::to_chars(text, std::end(text), value, std::chars_format::general, kDigits).ptr;

    int32_t nibbles[std::size(text) + 2];
    int32_t count = 0;
    for (const char* c = text; c < end; ++c) {
        if (*c == 'e') {
            nibbles[count++] = *++c == '-' ? kNegativeExponent : kExponent;  // a sign always follows
        } else {
            nibbles[count++] = *c == '.' ? kPoint : *c == '-' ? kMinus : *c - '0';
        }
    }
    nibbles[count] = nibbles[count + 1] = kEnd;
    out.AppendByte(kGFCFFLeadReal);
    for (int32_t i = 0; i <= count; i += 2) out.AppendByte(static_cast<uint8_t>(nibbles[i] << 4 | nibbles[i + 1]));
    return true;
}

uint32_t GFCFFReadBigEndian(const uint8_t* bytes, int32_t width) {
    return width <= 4 ? static_cast<uint32_t>(GReadBigEndian(bytes, width)) : 0;
}

bool GFCFFAppendUnsigned(GBuffer& out, uint64_t value, int32_t width) {
    if (width == 0) return true;
    if (width < 0 || (width < 8 && value >> 8 * width != 0)) return false;
    for (int32_t i = width - 1; i >= 0; --i) out.AppendByte(i < 8 ? static_cast<uint8_t>(value >> 8 * i) : 0);
    return true;
}
