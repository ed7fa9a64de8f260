#include "foundation/encodings/GStandardEncodings.h"

#include <algorithm>
#include <string_view>

#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GEncodingTables.h"
#include "foundation/text/GUnits16.h"

GFixedEncoding::GFixedEncoding(const GEncodingTable& table)
    : GCustomEncoding(table.keepsPlainText), table_(table), name_(GBuffer::Borrow(table.name)) {}

int32_t GFixedEncoding::ToUnicode(const GBuffer& in, GBuffer& out) {
    out.SetLength(0);
    out.Reserve(2 * in.GetLength());
    int32_t status = kExact;
    for (int32_t i = 0; i < in.GetLength(); ++i) {
        uint16_t unit = table_.unicodes[in[i]];
        if (!unit) status = kSubstituted;
        out.AppendUnit16(unit ? unit : GetSubstitutionCharacter());
    }
    return status;
}

int32_t GFixedEncoding::FromUnicode(const GBuffer& utf16, GBuffer& out) {
    GUnits16 units(utf16);
    out.SetLength(0);
    out.Reserve(units.GetCount());
    int32_t status = kExact;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        uint8_t code = FindCode(units[i]);
        if (!code) status = kSubstituted;
        out.AppendByte(code ? code : GetSubstitutionCharacter());
    }
    return status;
}

// 0 when there is none; no encoding uses that code.
uint8_t GFixedEncoding::FindCode(uint16_t unit) const {
    if (unit < 256 && table_.unicodes[unit] == unit) return static_cast<uint8_t>(unit);
    const uint8_t* end = table_.codesByUnicode + table_.unicodeCount;
    const uint8_t* found = std::lower_bound(table_.codesByUnicode, end, unit, [&](uint8_t code, uint16_t wanted) {
        return table_.unicodes[code] < wanted;
    });
    return found != end && table_.unicodes[*found] == unit ? *found : 0;
}

bool GFixedEncoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    const char* glyphName = code.GetLength() == 1 ? table_.glyphNames[code.GetValue()] : nullptr;
    name = glyphName ? GBuffer::Borrow(glyphName) : GBuffer();
    return glyphName;
}

void GFixedEncoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    const uint8_t* end = table_.codesByName + table_.nameCount;
    const uint8_t* found =
        std::lower_bound(table_.codesByName, end, name.GetView(),
                         [&](uint8_t known, std::string_view wanted) { return table_.glyphNames[known] < wanted; });
    code = found != end && table_.glyphNames[*found] == name.GetView() ? GCharCode(*found) : GCharCode();
}

GStandardEncoding* GStandardEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GStandardEncoding(kStandardTable));
    return encoding;
}

GMacRomanEncoding* GMacRomanEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GMacRomanEncoding(kMacRomanTable));
    return encoding;
}

GMacExpertEncoding* GMacExpertEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GMacExpertEncoding(kMacExpertTable));
    return encoding;
}

GWinAnsiEncoding* GWinAnsiEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GWinAnsiEncoding(kWinAnsiTable));
    return encoding;
}

GPDFDocEncoding* GPDFDocEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GPDFDocEncoding(kPDFDocTable));
    return encoding;
}
