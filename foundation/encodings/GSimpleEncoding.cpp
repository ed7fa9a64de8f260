#include "foundation/encodings/GSimpleEncoding.h"

#include "foundation/text/GUnits16.h"

void GSimpleEncoding::SetEntry(uint8_t code, const GBuffer& glyphName, const GCharCode& unicode, bool force) {
    Entry& entry = entries_[code];
    if (force || !glyphName.IsEmpty()) {
        entry.glyphName = glyphName;
        entry.isNamed = true;
        if (!codesByName_.Contains(glyphName)) codesByName_.Put(glyphName, code);
    }
    if (!unicode.IsEmpty()) {
        entry.unicode = unicode;
        uint16_t unit = static_cast<uint16_t>(unicode.GetValue());
        if (unicode.GetLength() == 2 && !codesByUnit_.Contains(unit)) codesByUnit_.Put(unit, code);
    }
}

int32_t GSimpleEncoding::ToUnicode(const GBuffer& in, GBuffer& out) {
    out.SetLength(0);
    out.Reserve(2 * in.GetLength());
    int32_t status = kExact;
    GBuffer units;
    for (int32_t i = 0; i < in.GetLength(); ++i) {
        const GCharCode& unicode = entries_[in[i]].unicode;
        if (unicode.GetLength() == 2) {
            out.AppendUnit16(static_cast<uint16_t>(unicode.GetValue()));
        } else if (unicode.IsEmpty()) {
            out.AppendUnit16(GetSubstitutionCharacter());
            status = kSubstituted;
        } else {
            unicode.ToUnicodeBuffer(units);
            out += units;
        }
    }
    return status;
}

int32_t GSimpleEncoding::FromUnicode(const GBuffer& utf16, GBuffer& out) {
    out.SetLength(0);
    GUnits16 units(utf16);
    out.Reserve(units.GetCount());
    int32_t status = kExact;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        const uint8_t* code = codesByUnit_.Find(units[i]);
        if (!code) status = kSubstituted;
        out.AppendByte(code ? *code : GetSubstitutionCharacter());
    }
    return status;
}

bool GSimpleEncoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    bool isNamed = code.GetLength() == 1 && entries_[code.GetValue()].isNamed;
    name = isNamed ? entries_[code.GetValue()].glyphName : GBuffer();
    return isNamed;
}

void GSimpleEncoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    const uint8_t* found = codesByName_.Find(name);
    code = found ? GCharCode(*found) : GCharCode();
}
