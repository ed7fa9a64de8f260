#pragma once

#include <cstdint>

#include "foundation/encodings/GEncoding.h"
#include "foundation/memory/GBuffer.h"

template <class T>
class GArray;

// Text: bytes and the encoding in which they are text. A string without an encoding is empty.
//
// A string stays in the encoding that it was made in until an operation needs characters; it then moves to UTF-16, and
// so do two strings of different encodings that meet. Positions and counts of characters are therefore UTF-16 units.
// Equal texts are equal, and hash alike, whatever their encodings. Most texts are plain (GEncoding::KeepsPlainText) and
// are compared and hashed as they lie.
class GString {
  public:
    GString() = default;
    GString(const GString&) = default;
    GString(GString&&) noexcept = default;
    GString& operator=(const GString&) = default;
    GString& operator=(GString&& other) noexcept {
        bytes_.Swap(other.bytes_);
        encoding_.Swap(other.encoding_);
        return *this;
    }
    // ASCII.
    GString(const char* text);
    // The text is copied. With normalize it keeps its encoding and is composed; without, it becomes UTF-16 as it is.
    GString(const void* data, int32_t length, GEncoding* encoding, bool normalize);
    GString(const char* text, GEncoding* encoding, bool normalize);
    GString(const GBuffer& bytes, GEncoding* encoding, bool normalize);
    // Numbers, by the rules of GBuffer.
    explicit GString(int32_t value);
    explicit GString(uint32_t value);
    explicit GString(int64_t value);
    GString(double value, int32_t digits);
    GString(double value, const GBuffer& format);
    static GString FromReal(double value);

    void AssignBytes(const void* data, int32_t length, GEncoding* encoding, bool normalize);
    void AssignCString(const char* text, GEncoding* encoding, bool normalize);
    void AssignBuffer(const GBuffer& bytes, GEncoding* encoding, bool normalize);
    void SetInt(int32_t value);
    void SetIntPadded(int32_t value, int32_t digits);
    void SetRealDigits(double value, int32_t digits);
    void SetRealFormatted(double value, const GBuffer& format);

    bool IsEmpty() const { return bytes_.IsEmpty(); }
    void Clear();
    const GBuffer& GetBytes() const { return bytes_; }
    // Null when there is none.
    GEncoding* GetEncoding() const { return encoding_.Get(); }
    // With keepEncoding, composes UTF-16 text and leaves any other; without, turns any other into UTF-16 as it is.
    void Normalize(bool keepEncoding);
    void MakeUnicode();

    // The text in another encoding; answers with the status of the conversion (GEncoding::kExact without loss).
    int32_t Encode(GBuffer& out, GEncoding* target) const;
    GBuffer EncodeToBuffer(GEncoding* target) const;
    // The same in the first encoding that holds the whole text; false, and an empty out, when none does. Without
    // candidates: ASCII, WinAnsi, MacRoman, the system's, PDFDoc, Shift-JIS and Unicode.
    bool EncodeFirstLossless(GBuffer& out, const GArray<GEncoding*>& candidates) const;
    bool EncodeFirstLossless(GBuffer& out) const;
    // Text of unknown encoding: UTF-16 when it begins with a byte-order mark, else in the first encoding that accepts
    // all of it. Bytes with a zero inside can only be UTF-16.
    static bool DecodeDetect(const GBuffer& bytes, GString& out, const GArray<GEncoding*>& candidates);
    static bool DecodeDetect(const GBuffer& bytes, GString& out);

    int64_t ToInt64() const;
    int32_t ToLong() const;

    // Searches answer -1 when nothing is found.
    int32_t FindChar(uint16_t unit, int32_t from = 0) const;
    // The last place not after limit.
    int32_t FindLastChar(uint16_t unit, int32_t limit) const;
    int32_t Find(const GString& needle, int32_t from = 0) const;
    // The number of UTF-16 units.
    int32_t GetCharCount() const;
    // A count of -1 reaches to the end.
    GString Substring(int32_t index, int32_t count = -1) const;

    // The replacing operations answer whether anything was replaced.
    bool ReplaceChar(int32_t from, uint16_t unit, uint16_t newUnit);
    bool ReplaceAll(int32_t from, const GString& what, const GString& with);
    void InsertChar(int32_t index, uint16_t unit);
    void Insert(int32_t index, const GString& other);
    void EraseChars(int32_t index, int32_t count);
    // By the C library's letters.
    void MakeUpper();
    void MakeLower();
    void TrimLeft();
    void TrimRight();
    // Backslash escapes, as GBin2TextStream::ReadQuoted reads them.
    void EscapeText();

    bool operator==(const GString& other) const {
        return encoding_ == other.encoding_ ? bytes_ == other.bytes_ : EqualsConverted(other);
    }
    bool operator==(const char* plain) const;
    // By the bytes of the UTF-16 forms.
    bool operator<(const GString& other) const;
    bool IsEqualNoCase(const GString& other) const;
    int32_t Hash() const;

    GString& operator+=(const GString& other);
    friend GString operator+(const GString& a, const GString& b) {
        GString sum(a);
        sum += b;
        return sum;
    }
    static void Join(const GArray<GString>& parts, const GString& separator, GString& out);
    // Without keepEmpty, empty parts are left out.
    void Split(const GString& separator, GArray<GString>& parts, bool keepEmpty) const;

    // Replaces "%1" to "%9" by the argument of that number and each "%s" by the next one. What has no argument stays,
    // and the arguments' own texts are not looked at.
    void SubstituteArgs(const GArray<const GString*>& args);
    void Substitute1(const GString& a);
    void Substitute2(const GString& a, const GString& b);
    void Substitute3(const GString& a, const GString& b, const GString& c);

  private:
    // The UTF-16 form: the bytes themselves, or a conversion that scratch holds.
    const GBuffer& GetUnits(GBuffer& scratch) const;
    bool EqualsConverted(const GString& other) const;

    GBuffer bytes_;
    GSharedObject<GEncoding> encoding_;
};

// Tab, line ends, vertical tab, backspace and space; a form feed is none.
constexpr bool GIsWhitespace(uint32_t unit) {
    return unit == 32 || (unit >= 8 && unit <= 13 && unit != 12);
}

inline bool GAIsTrue(const GString& text) {
    return text == "true";
}

// Removes the first language code that PDF text strings may carry between two escape characters.
void GStripLanguageEscape16(GBuffer& utf16);
