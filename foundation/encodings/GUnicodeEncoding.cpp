#include "foundation/encodings/GUnicodeEncoding.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <string>

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GEncodingTables.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/text/GUnits16.h"

namespace {

// The names of a unit, as a part of kGlyphNamesByUnicode.
std::pair<const uint16_t*, const uint16_t*> FindGlyphNames(const GCharCode& code) {
    if (code.IsEmpty() || code.GetLength() > 2) return {};
    struct ByUnicode {
        bool operator()(uint16_t index, uint32_t unit) const { return kGlyphNames[index].unicode < unit; }
        bool operator()(uint32_t unit, uint16_t index) const { return unit < kGlyphNames[index].unicode; }
    };
    return std::equal_range(kGlyphNamesByUnicode, kGlyphNamesByUnicode + kGlyphNameCount, code.GetValue(), ByUnicode());
}

}  // namespace

GUnicodeEncoding* GUnicodeEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GUnicodeEncoding);
    return encoding;
}

int32_t GUnicodeEncoding::ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) {
    return source->ToUnicode(in, out);
}

int32_t GUnicodeEncoding::ToUnicode(const GBuffer& in, GBuffer& out) {
    out = in;
    return kExact;
}

int32_t GUnicodeEncoding::ToMacRoman(const GBuffer& in, GBuffer& out) {
    return GMacRomanEncoding::GetGlobal()->FromUnicode(in, out);
}

int32_t GUnicodeEncoding::ToPDFDoc(const GBuffer& in, GBuffer& out) {
    return GPDFDocEncoding::GetGlobal()->FromUnicode(in, out);
}

int32_t GUnicodeEncoding::ToWinAnsi(const GBuffer& in, GBuffer& out) {
    return GWinAnsiEncoding::GetGlobal()->FromUnicode(in, out);
}

int32_t GUnicodeEncoding::ToASCII(const GBuffer& in, GBuffer& out) {
    GUnits16 units(in);
    out.SetLength(0);
    out.Reserve(units.GetCount());
    int32_t status = kExact;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        bool isKnown = units[i] >= 0x07 && units[i] <= 0x7F;
        if (!isKnown) status = kSubstituted;
        out.AppendByte(isKnown ? static_cast<uint8_t>(units[i]) : GetSubstitutionCharacter());
    }
    return status;
}

int32_t GUnicodeEncoding::ToPlatform(const GBuffer& in, GPlatformEncoding* target, GBuffer& out) {
    return target->FromUnicode(in, out);
}

bool GUnicodeEncoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    auto [first, last] = FindGlyphNames(code);
    name = first == last ? GBuffer() : GBuffer::Borrow(kGlyphNames[*first].name);
    return first != last;
}

void GUnicodeEncoding::GetGlyphNames(const GCharCode& code, GArray<GBuffer>& names) {
    names.RemoveAll();
    auto [first, last] = FindGlyphNames(code);
    for (; first != last; ++first) names.Append(GBuffer::Borrow(kGlyphNames[*first].name));
}

void GUnicodeEncoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    uint16_t unit = FindUnicode(name);
    code.SetValue(unit, unit ? 2 : 0);
}

uint16_t GUnicodeEncoding::FindUnicode(const GBuffer& glyphName) {
    const GGlyphName* end = kGlyphNames + kGlyphNameCount;
    const GGlyphName* found =
        std::lower_bound(kGlyphNames, end, glyphName.GetView(),
                         [](const GGlyphName& glyph, std::string_view name) { return glyph.name < name; });
    return found != end && found->name == glyphName.GetView() ? found->unicode : 0;
}

const GBuffer& GUnicodeEncoding::GetName() const {
    static const GBuffer name = GBuffer::Borrow("UnicodeEncoding");
    return name;
}

int32_t GUnicodeEncoding::TerminatedLength(const void* text) const {
    const char* bytes = static_cast<const char*>(text);
    int32_t length = 0;
    while (bytes[length] || bytes[length + 1]) length += 2;
    return length;
}

bool GUnicodeEncoding::GetAlias(const GCharCode& code, GCharCode& alias) {
    if (code.GetLength() > 2) return false;
    const GCharacterAlias* end = kCharacterAliases + kCharacterAliasCount;
    const GCharacterAlias* found =
        std::lower_bound(kCharacterAliases, end, code.GetValue(),
                         [](const GCharacterAlias& pair, uint32_t value) { return pair.character < value; });
    if (found == end || found->character != code.GetValue()) return false;
    alias.SetUnicode(found->plain);
    return true;
}

void GUnicodeEncoding::NormalizeComposed(GBuffer& utf16) {
    // Below the first combining mark everything is composed.
    GUnits16 units(utf16);
    int32_t i = 0;
    while (i < units.GetCount() && units[i] < 0x300) ++i;
    if (i == units.GetCount()) return;

    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* composer = unorm2_getNFCInstance(&error);
    std::u16string text(units.GetCount(), 0);
    std::memcpy(text.data(), utf16.GetData(), 2 * text.size());
    if (U_FAILURE(error) || unorm2_isNormalized(composer, text.data(), units.GetCount(), &error)) return;
    // No text grows more than threefold.
    std::u16string composed(3 * text.size(), 0);
    int32_t count = unorm2_normalize(composer, text.data(), static_cast<int32_t>(text.size()), composed.data(),
                                     static_cast<int32_t>(composed.size()), &error);
    if (U_SUCCESS(error)) utf16.AssignBytes(composed.data(), 2 * count);
}

bool GUnicodeEncoding::IsBlank(const GBuffer& utf16) {
    const GUnits16 units(utf16);
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        UChar32 character = units[i];
        if (U16_IS_LEAD(character) && i + 1 < units.GetCount()) {
            character = U16_GET_SUPPLEMENTARY(character, units[++i]);
        }
        if (u_isgraph(character)) return false;
    }
    return true;
}
