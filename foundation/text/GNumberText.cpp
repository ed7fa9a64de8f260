#include "foundation/text/GNumberText.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "foundation/memory/GBuffer.h"

// Numbers become text in three ways. Plain reals are cut at a number of decimals and lose their trailing zeros;
// formatted reals go through printf; PDF numbers have rules of their own, since every saved page shows them. None
// depends on the user's language, and none writes an exponent.

namespace {

// A small text under construction, long enough for the largest double with all its decimals.
class NumberWriter {
  public:
    void Add(char c) { text_[length_++] = c; }
    void AddDigits(uint64_t value, int32_t minimum) {
        char digits[20];
        int32_t count = 0;
        for (; value != 0 || count < minimum; value /= 10) digits[count++] = static_cast<char>('0' + value % 10);
        while (count > 0) Add(digits[--count]);
    }
    void AddPrinted(const char* format, double value) {
        // Callers never need the C library's idea of a decimal point, only a point.
        int32_t count = std::snprintf(text_ + length_, sizeof(text_) - length_, format, value);
        count = std::clamp(count, 0, static_cast<int32_t>(sizeof(text_)) - length_ - 1);
        std::replace(text_ + length_, text_ + length_ + count, ',', '.');
        length_ += count;
    }
    void TrimDecimals() {
        if (!std::memchr(text_, '.', length_)) return;
        while (text_[length_ - 1] == '0') --length_;
        if (text_[length_ - 1] == '.') --length_;
    }
    void Store(GBuffer& out) {
        text_[length_] = 0;
        out.Assign(text_, length_, length_ + 1);
    }

  private:
    char text_[1024];
    int32_t length_ = 0;
};

template <class Int>
void StoreInt(GBuffer& out, Int value) {
    char text[24];
    char* end = std::to_chars(text, text + sizeof(text) - 1, value).ptr;
    *end = 0;
    out.Assign(text, static_cast<int32_t>(end - text), static_cast<int32_t>(end - text) + 1);
}

double ClampToFinite(double value) {
    return std::isnan(value) ? value : std::clamp(value, -DBL_MAX, DBL_MAX);
}

void AddWhole(NumberWriter& text, double whole) {
    if (whole < 0x1p63) return text.AddDigits(static_cast<uint64_t>(whole), 1);
    char digits[DBL_MAX_10_EXP + 2];
    int32_t count = 0;
    for (double rest = whole; rest >= 1; rest = std::floor(whole / std::pow(10.0, count))) {
        digits[count++] = static_cast<char>('0' + static_cast<int>(std::fmod(rest, 10)));
    }
    while (count > 0) text.Add(digits[--count]);
}

// Six significant digits, cut off, in fields of six digits.
void AddSmallPDFReal(NumberWriter& text, double value) {
    text.Add('0');
    text.Add('.');
    text.Add('0');
    double scaled = value * 1e7;
    uint32_t field = static_cast<uint32_t>(scaled);
    text.AddDigits(field, 6);
    while (field == 0) {
        scaled *= 1e6;
        field = static_cast<uint32_t>(scaled);
        text.AddDigits(field, 6);
    }
    int32_t missing = 0;
    uint32_t power = 1;
    for (uint32_t rest = field; rest < 100000; rest *= 10, power *= 10) ++missing;
    if (missing > 0) text.AddDigits(static_cast<uint32_t>(scaled * power) % power, missing);
}

}  // namespace

GBuffer::GBuffer(int32_t value) {
    SetInt(value);
}

GBuffer::GBuffer(uint32_t value) {
    StoreInt(*this, value);
}

GBuffer::GBuffer(int64_t value) {
    StoreInt(*this, value);
}

GBuffer::GBuffer(double value) {
    SetReal(value);
}

GBuffer::GBuffer(double value, const GBuffer& format) {
    SetRealFormatted(value, format);
}

void GBuffer::SetInt(int32_t value) {
    StoreInt(*this, value);
}

void GBuffer::SetIntPadded(int32_t value, int32_t digits) {
    char text[1024];
    int32_t length = std::snprintf(text, sizeof(text), "%.*d", std::min(digits, 1000), value);
    Assign(text, length, length + 1);
}

void GBuffer::SetRealDigits(double value, uint32_t digits) {
    NumberWriter text;
    value = ClampToFinite(value);
    if (std::isnan(value)) return AssignCString(std::signbit(value) ? "-nan" : "nan");
    int32_t decimals = static_cast<int32_t>(std::min(digits, 16u));
    double power = std::pow(10.0, decimals);
    double whole;
    double fraction = std::floor(std::modf(std::fabs(value), &whole) * power + 0.5);
    if (fraction >= power) {
        whole += 1;
        fraction -= power;
    }
    if (value < 0 && (whole != 0 || fraction != 0)) text.Add('-');
    AddWhole(text, whole);
    if (fraction != 0) {
        text.Add('.');
        text.AddDigits(static_cast<uint64_t>(fraction), decimals);
        text.TrimDecimals();
    }
    text.Store(*this);
}

void GBuffer::SetRealFormatted(double value, const GBuffer& format) {
    NumberWriter text;
    text.AddPrinted(format.GetCString(), ClampToFinite(value));
    text.TrimDecimals();
    text.Store(*this);
}

void GFormatPDFReal(double value, GBuffer& out, bool appendSpace) {
    NumberWriter text;
    double size = std::fabs(value);
    uint32_t hundredThousandths = size <= 9999.99999 ? static_cast<uint32_t>(size * 100000 + 0.5) : 0;
    if (size > 9999.99999) {
        text.AddPrinted("%1.5f", std::clamp(value, -1e50, 1e50));
        text.TrimDecimals();
    } else if (size > 1e-16 && size < 0.1) {
        if (value < 0) text.Add('-');
        AddSmallPDFReal(text, size);
        text.TrimDecimals();
    } else if (hundredThousandths == 0) {
        text.Add('0');
    } else {
        if (value < 0) text.Add('-');
        text.AddDigits(hundredThousandths / 100000, 1);
        text.Add('.');
        text.AddDigits(hundredThousandths % 100000, 5);
        text.TrimDecimals();
    }
    if (appendSpace) text.Add(' ');
    text.Store(out);
}

int64_t GBuffer::ToInt64() const {
    int32_t i = 0;
    while (i < length_ && (data_[i] == ' ' || (data_[i] >= 8 && data_[i] <= 13 && data_[i] != 12))) ++i;
    bool negative = i < length_ && data_[i] == '-';
    if (i < length_ && (data_[i] == '-' || data_[i] == '+')) ++i;
    uint64_t value = 0;
    for (; i < length_ && data_[i] >= '0' && data_[i] <= '9'; ++i)
        value = value * 10 + static_cast<uint64_t>(data_[i] - '0');
    return static_cast<int64_t>(negative ? 0 - value : value);
}

int32_t GBuffer::ToLong() const {
    return static_cast<int32_t>(std::clamp<long>(std::strtol(GetCString(), nullptr, 10), INT32_MIN, INT32_MAX));
}

double GBuffer::ToDouble() const {
    const char* begin = data_;
    const char* end = data_ + length_;
    if (length_ > 1 && *begin == '+' && begin[1] != '-') ++begin;
    double value = 0;
    // Out of range means infinity or zero, which only the older function tells apart.
    if (std::from_chars(begin, end, value).ec == std::errc::result_out_of_range)
        return std::strtod(GetCString(), nullptr);
    return value;
}
