#include "foundation/text/GString.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GUnits16.h"

// Plain text, that is printable ASCII, tabs and line ends: its bytes are the same in nearly every encoding, and it has
// nothing to compose.
namespace {

constexpr bool IsPlainUnit(uint32_t unit) {
    return (unit >= 0x20 && unit < 0x7F) || unit == '\t' || unit == '\n' || unit == '\r';
}

bool IsPlain(const GBuffer& bytes) {
    const uint8_t* data = bytes.GetBytes();
    const uint8_t* end = data + bytes.GetLength();
    while (data != end) {
        if (end - data >= 8) {
            // Eight at a time: a high bit appears in a byte above 0x7E, or in the lowest one below 0x20.
            constexpr uint64_t kOnes = 0x0101010101010101;
            uint64_t word;
            std::memcpy(&word, data, 8);
            if (((word | (word + kOnes) | (word - 0x20 * kOnes)) & 0x80 * kOnes) == 0) {
                data += 8;
                continue;
            }
        }
        if (!IsPlainUnit(*data++)) return false;
    }
    return true;
}

void Widen(const GBuffer& plain, GBuffer& utf16) {
    utf16.SetLength(2 * plain.GetLength());
    char* to = utf16.GetWritableData();
    for (int32_t i = 0; i < plain.GetLength(); ++i) {
        uint16_t unit = plain[i];
        std::memcpy(to + 2 * i, &unit, 2);
    }
}

// False when the text isn't plain.
bool Narrow(const GBuffer& utf16, GBuffer& plain) {
    GUnits16 units(utf16);
    GBuffer narrow;
    narrow.SetLength(units.GetCount());
    char* to = narrow.GetWritableData();
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        if (!IsPlainUnit(units[i])) return false;
        to[i] = static_cast<char>(units[i]);
    }
    plain = std::move(narrow);
    return true;
}

bool EqualsWidened(const GBuffer& plain, const GBuffer& utf16) {
    if (utf16.GetLength() != 2 * plain.GetLength()) return false;
    GUnits16 units(utf16);
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        if (units[i] != plain[i]) return false;
    }
    return true;
}

// What GBuffer::Hash answers for the widened text. There, every unit turns the hash by 8 bits before its byte comes in,
// 4 bits up; four units turn it once around, so that they can come in as one word.
uint32_t HashWidened(const GBuffer& plain) {
    const uint8_t* data = plain.GetBytes();
    const uint8_t* end = data + plain.GetLength();
    uint32_t words = 0;
    for (; end - data >= 4; data += 4) words ^= data[0] << 24 | data[1] << 16 | data[2] << 8 | data[3];
    uint32_t hash = 2 * static_cast<uint32_t>(plain.GetLength()) ^ std::rotl(words, 4);
    for (; data != end; ++data) hash = std::rotl(hash, 8) ^ *data << 4;
    return hash;
}

GEncoding* GetUnicode() {
    return GUnicodeEncoding::GetGlobal();
}

bool IsPlain(const GBuffer& bytes, const GEncoding* encoding) {
    return encoding && encoding->KeepsPlainText() && IsPlain(bytes);
}

}  // namespace

GString::GString(const char* text) : bytes_(text), encoding_(GASCIIEncoding::GetGlobal()) {}

GString::GString(const void* data, int32_t length, GEncoding* encoding, bool normalize) {
    AssignBytes(data, length, encoding, normalize);
}

GString::GString(const char* text, GEncoding* encoding, bool normalize) {
    AssignCString(text, encoding, normalize);
}

GString::GString(const GBuffer& bytes, GEncoding* encoding, bool normalize) {
    AssignBuffer(bytes, encoding, normalize);
}

GString::GString(int32_t value) : bytes_(value), encoding_(GASCIIEncoding::GetGlobal()) {}
GString::GString(uint32_t value) : bytes_(value), encoding_(GASCIIEncoding::GetGlobal()) {}
GString::GString(int64_t value) : bytes_(value), encoding_(GASCIIEncoding::GetGlobal()) {}
GString::GString(double value, int32_t digits) {
    SetRealDigits(value, digits);
}
GString::GString(double value, const GBuffer& format) {
    SetRealFormatted(value, format);
}
GString GString::FromReal(double value) {
    return GString(value, GBuffer::Borrow("%f"));
}

void GString::AssignBytes(const void* data, int32_t length, GEncoding* encoding, bool normalize) {
    bytes_.AssignBytes(data, length);
    encoding_ = encoding;
    Normalize(normalize);
}

void GString::AssignCString(const char* text, GEncoding* encoding, bool normalize) {
    AssignBytes(text, text && encoding ? encoding->TerminatedLength(text) : 0, encoding, normalize);
}

void GString::AssignBuffer(const GBuffer& bytes, GEncoding* encoding, bool normalize) {
    AssignBytes(bytes.GetData(), bytes.GetLength(), encoding, normalize);
}

void GString::SetInt(int32_t value) {
    *this = GString(value);
}

void GString::SetIntPadded(int32_t value, int32_t digits) {
    bytes_.SetIntPadded(value, digits);
    encoding_ = GASCIIEncoding::GetGlobal();
}

void GString::SetRealDigits(double value, int32_t digits) {
    bytes_.SetRealDigits(value, static_cast<uint32_t>(std::max(digits, 0)));
    encoding_ = GASCIIEncoding::GetGlobal();
}

void GString::SetRealFormatted(double value, const GBuffer& format) {
    bytes_.SetRealFormatted(value, format);
    encoding_ = GASCIIEncoding::GetGlobal();
}

void GString::Clear() {
    bytes_.SetLength(0);
    encoding_.Reset();
}

void GString::Normalize(bool keepEncoding) {
    if (!encoding_) return;
    if (keepEncoding) {
        encoding_->Normalize(bytes_);
    } else if (encoding_ != GetUnicode()) {
        GBuffer utf16;
        encoding_->ToUnicode(bytes_, utf16);
        bytes_ = std::move(utf16);
        encoding_ = GetUnicode();
    }
}

void GString::MakeUnicode() {
    if (encoding_ == GetUnicode()) return;
    GBuffer utf16;
    Encode(utf16, GetUnicode());
    bytes_ = std::move(utf16);
    encoding_ = GetUnicode();
}

int32_t GString::Encode(GBuffer& out, GEncoding* target) const {
    if (!encoding_ || encoding_ == target) {
        out = bytes_;
        return GEncoding::kExact;
    }
    GEncoding* unicode = GetUnicode();
    if (encoding_ == unicode) {
        if (target->KeepsPlainText() && Narrow(bytes_, out)) return GEncoding::kExact;
    } else if ((target == unicode || target->KeepsPlainText()) && IsPlain(bytes_, GetEncoding())) {
        if (target == unicode) {
            Widen(bytes_, out);
        } else {
            out = bytes_;
        }
        return GEncoding::kExact;
    }
    GBuffer converted;
    int32_t status = target->ConvertFrom(bytes_, GetEncoding(), converted);
    if (target == unicode) unicode->Normalize(converted);
    out = std::move(converted);
    return status;
}

const GBuffer& GString::GetUnits(GBuffer& scratch) const {
    if (encoding_ == GetUnicode()) return bytes_;
    Encode(scratch, GetUnicode());
    return scratch;
}

GBuffer GString::EncodeToBuffer(GEncoding* target) const {
    GBuffer out;
    Encode(out, target);
    return out;
}

bool GString::EncodeFirstLossless(GBuffer& out, const GArray<GEncoding*>& candidates) const {
    if (candidates.IsEmpty()) return EncodeFirstLossless(out);
    for (GEncoding* candidate : candidates) {
        if (Encode(out, candidate) == GEncoding::kExact) return true;
    }
    out.SetLength(0);
    return false;
}

// The encodings to try for a text, the smallest ones first. They are made one after the other, as they are needed.
namespace {

using GetEncodingFunction = GEncoding* (*)();
constexpr GetEncodingFunction kDefaultCandidates[] = {
    []() -> GEncoding* { return GASCIIEncoding::GetGlobal(); },
    []() -> GEncoding* { return GWinAnsiEncoding::GetGlobal(); },
    []() -> GEncoding* { return GMacRomanEncoding::GetGlobal(); },
    []() -> GEncoding* { return GPlatformEncoding::GetSystem(); },
    []() -> GEncoding* { return GPDFDocEncoding::GetGlobal(); },
    []() -> GEncoding* { return GPlatformEncoding::GetShiftJIS(); },
    []() -> GEncoding* { return GUnicodeEncoding::GetGlobal(); },
};

bool HasInnerZero(const GBuffer& bytes) {
    std::string_view view = bytes.GetView();
    size_t zero = view.find('\0');
    return zero != view.npos && view.find_first_not_of('\0', zero) != view.npos;
}

// UTF-16 text of plain characters has its zero bytes at the higher byte of each unit.
bool LooksSwapped(const GBuffer& utf16) {
    bool zeroAt[2] = {};
    for (int32_t i = 0; i < utf16.GetLength() / 2 * 2; ++i) zeroAt[i % 2] |= utf16[i] == 0;
    return zeroAt[0] && !zeroAt[1];
}

bool DecodeWithMark(const GBuffer& bytes, GString& out) {
    if (bytes.GetLength() < 2) return false;
    bool isSwapped = bytes[0] == 0xFE && bytes[1] == 0xFF;
    if (!isSwapped && !(bytes[0] == 0xFF && bytes[1] == 0xFE)) return false;
    GBuffer utf16(bytes.GetData() + 2, bytes.GetLength() - 2);
    if (isSwapped) GStringSwapBytes(utf16);
    GStripLanguageEscape16(utf16);
    GBufferTrimTrailingZeros(utf16, true);
    out.AssignBuffer(utf16, GetUnicode(), true);
    return true;
}

bool DecodeExactly(const GBuffer& bytes, GEncoding* encoding, GString& out) {
    bool isWide = encoding == GetUnicode();
    GBuffer text(bytes.GetData(), bytes.GetLength());
    GBufferTrimTrailingZeros(text, isWide);
    if (isWide && LooksSwapped(text)) GStringSwapBytes(text);
    GBuffer utf16;
    if (!IsPlain(text, encoding) && encoding->ToUnicode(text, utf16) != GEncoding::kExact) return false;
    out.AssignBuffer(text, encoding, true);
    return true;
}

}  // namespace

bool GString::EncodeFirstLossless(GBuffer& out) const {
    for (GetEncodingFunction getCandidate : kDefaultCandidates) {
        if (Encode(out, getCandidate()) == GEncoding::kExact) return true;
    }
    out.SetLength(0);
    return false;
}

bool GString::DecodeDetect(const GBuffer& bytes, GString& out, const GArray<GEncoding*>& candidates) {
    if (candidates.IsEmpty()) return DecodeDetect(bytes, out);
    if (DecodeWithMark(bytes, out)) return true;
    bool isWide = HasInnerZero(bytes);
    for (GEncoding* candidate : candidates) {
        if (isWide && candidate != GetUnicode()) continue;
        if (DecodeExactly(bytes, candidate, out)) return true;
    }
    out.Clear();
    return false;
}

bool GString::DecodeDetect(const GBuffer& bytes, GString& out) {
    if (DecodeWithMark(bytes, out)) return true;
    if (HasInnerZero(bytes)) return DecodeExactly(bytes, GetUnicode(), out);
    for (GetEncodingFunction getCandidate : kDefaultCandidates) {
        if (DecodeExactly(bytes, getCandidate(), out)) return true;
    }
    out.Clear();
    return false;
}

int64_t GString::ToInt64() const {
    return EncodeToBuffer(GASCIIEncoding::GetGlobal()).ToInt64();
}
int32_t GString::ToLong() const {
    return EncodeToBuffer(GASCIIEncoding::GetGlobal()).ToLong();
}

bool GString::EqualsConverted(const GString& other) const {
    if (IsEmpty() || other.IsEmpty()) return IsEmpty() && other.IsEmpty();
    bool isPlain = IsPlain(bytes_, GetEncoding());
    if (other.encoding_ == GetUnicode() && isPlain) return EqualsWidened(bytes_, other.bytes_);
    bool isOtherPlain = IsPlain(other.bytes_, other.GetEncoding());
    if (encoding_ == GetUnicode() && isOtherPlain) return EqualsWidened(other.bytes_, bytes_);
    if (isPlain && isOtherPlain) return bytes_ == other.bytes_;
    GBuffer scratch[2];
    return GetUnits(scratch[0]) == other.GetUnits(scratch[1]);
}

bool GString::operator==(const char* plain) const {
    GBuffer other = GBuffer::Borrow(plain);
    if (encoding_ == GetUnicode()) return EqualsWidened(other, bytes_);
    if (!encoding_ || encoding_->KeepsPlainText()) return bytes_ == other;
    return *this == GString(plain);
}

bool GString::operator<(const GString& other) const {
    if (IsPlain(bytes_, GetEncoding()) && IsPlain(other.bytes_, other.GetEncoding())) return bytes_ < other.bytes_;
    GBuffer scratch[2];
    return GetUnits(scratch[0]) < other.GetUnits(scratch[1]);
}

bool GString::IsEqualNoCase(const GString& other) const {
    if (IsPlain(bytes_, GetEncoding()) && IsPlain(other.bytes_, other.GetEncoding())) {
        const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c + 0x20 : c; };
        return std::ranges::equal(bytes_.GetView(), other.bytes_.GetView(), {}, lower, lower);
    }
    GString a(*this);
    GString b(other);
    a.MakeLower();
    b.MakeLower();
    return a == b;
}

int32_t GString::Hash() const {
    if (IsPlain(bytes_, GetEncoding())) return static_cast<int32_t>(HashWidened(bytes_));
    GBuffer scratch;
    return GetUnits(scratch).Hash();
}

GString& GString::operator+=(const GString& other) {
    if (IsEmpty()) return *this = other;
    if (other.IsEmpty()) return *this;
    if (encoding_ == other.encoding_) {
        bytes_ += other.bytes_;
    } else {
        MakeUnicode();
        GBuffer scratch;
        bytes_ += other.GetUnits(scratch);
    }
    return *this;
}
