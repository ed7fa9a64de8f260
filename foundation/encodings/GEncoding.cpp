#include "foundation/encodings/GEncoding.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"

namespace {

// Converts by way of UTF-16; the second step is one of the Unicode encoding's.
template <class Step>
int32_t ConvertInTwoSteps(GEncoding& encoding, const GBuffer& in, Step secondStep) {
    GBuffer utf16;
    int32_t status = encoding.ToUnicode(in, utf16);
    return status == GEncoding::kFailed ? status : status | secondStep(*GUnicodeEncoding::GetGlobal(), utf16);
}

}  // namespace

int32_t GEncoding::ToMacRoman(const GBuffer& in, GBuffer& out) {
    return ConvertInTwoSteps(*this, in, [&](auto& unicode, auto& utf16) { return unicode.ToMacRoman(utf16, out); });
}

int32_t GEncoding::ToASCII(const GBuffer& in, GBuffer& out) {
    return ConvertInTwoSteps(*this, in, [&](auto& unicode, auto& utf16) { return unicode.ToASCII(utf16, out); });
}

int32_t GEncoding::ToWinAnsi(const GBuffer& in, GBuffer& out) {
    return ConvertInTwoSteps(*this, in, [&](auto& unicode, auto& utf16) { return unicode.ToWinAnsi(utf16, out); });
}

int32_t GEncoding::ToPDFDoc(const GBuffer& in, GBuffer& out) {
    return ConvertInTwoSteps(*this, in, [&](auto& unicode, auto& utf16) { return unicode.ToPDFDoc(utf16, out); });
}

int32_t GEncoding::ToPlatform(const GBuffer& in, GPlatformEncoding* target, GBuffer& out) {
    return ConvertInTwoSteps(*this, in,
                             [&](auto& unicode, auto& utf16) { return unicode.ToPlatform(utf16, target, out); });
}

int32_t GEncoding::TerminatedLength(const void* text) const {
    return static_cast<int32_t>(std::strlen(static_cast<const char*>(text)));
}

int32_t GCustomEncoding::ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) {
    out.SetLength(0);
    GBuffer utf16;
    int32_t status = source->ToUnicode(in, utf16);
    if (status != kFailed) status = std::max(status, FromUnicode(utf16, out));
    return status == kExact || ConvertByGlyphNames(in, source, out) ? kExact : status;
}

// Finds a code for the glyph name of every unit of the text; leaves out as it is when there is one without.
bool GCustomEncoding::ConvertByGlyphNames(const GBuffer& in, GEncoding* source, GBuffer& out) {
    bool isUnicode = source == GUnicodeEncoding::GetGlobal();
    int32_t unitSize = isUnicode ? 2 : 1;
    GBuffer converted;
    GBuffer name;
    GCharCode code;
    for (int32_t i = 0; i + unitSize <= in.GetLength(); i += unitSize) {
        if (isUnicode) {
            code.AssignSwapped(GBuffer::Borrow(in.GetData() + i, unitSize));
        } else {
            code = in[i];
        }
        if (!source->GlyphNameOfCode(code, name) || name.IsEmpty()) return false;
        CodeOfGlyphName(name, code);
        if (code.IsEmpty()) return false;
        converted.AppendBytes(code.GetBytes(), code.GetLength());
    }
    out = std::move(converted);
    return true;
}

GEncoding* GGetEncodingByName(const GBuffer& name) {
    if (name == "WinAnsiEncoding") return GWinAnsiEncoding::GetGlobal();
    if (name == "MacRomanEncoding") return GMacRomanEncoding::GetGlobal();
    if (name == "UnicodeEncoding") return GUnicodeEncoding::GetGlobal();
    if (name == "ShiftJISEncoding") return GPlatformEncoding::GetShiftJIS();
    if (name == "UTF8Encoding") return GUTF8Encoding::GetGlobal();
    return nullptr;
}

bool GIsLosslessText(const GBuffer& bytes, GEncoding* encoding) {
    const char* const builtIn[] = {"ASCIIEncoding",   "MacRomanEncoding", "PDFDocEncoding",
                                   "UnicodeEncoding", "WinAnsiEncoding",  "UTF-8Encoding"};
    const GBuffer& name = encoding->GetName();
    GBuffer utf16;
    return std::none_of(std::begin(builtIn), std::end(builtIn), [&](const char* known) { return name == known; }) ||
           encoding->ToUnicode(bytes, utf16) == GEncoding::kExact;
}
