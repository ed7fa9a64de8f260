#include "foundation/GSimpleEncoding.h"

#include "foundation/GEncodingTables.h"
#include "foundation/GUnicodeEncoding.h"
#include "foundation/GUnits16.h"

GSimpleEncoding::GSimpleEncoding(const GBuffer& name, bool keepsPlainText)
    : GCustomEncoding(keepsPlainText), name_(name) {}

void GSimpleEncoding::SetEntry(uint8_t code, const GBuffer& glyphName, const GCharCode& unicode, bool force) {
    Entry& entry = entries_[code];
    if (force || !glyphName.IsEmpty()) {
        entry.glyphName = glyphName;
        entry.isNamed = true;
        if (!codesByName_.Contains(glyphName)) codesByName_.Put(glyphName, code);
    }
    if (!unicode.IsEmpty()) {
        entry.unicode = unicode;
        if (!codesByUnicode_.Contains(unicode)) codesByUnicode_.Put(unicode, code);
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
        const uint8_t* code = codesByUnicode_.Find(GCharCode(units[i]));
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

// The standard encodings. In the order in which they are filled lies which of two codes a character leads back to.

namespace {

void SetUnicodeValues(GSimpleEncoding& encoding, const uint16_t (&values)[256]) {
    for (int32_t code = 0; code < 256; ++code) {
        if (values[code]) encoding.SetUnicode(static_cast<uint8_t>(code), values[code]);
    }
}

void SetNameAndListedUnicode(GSimpleEncoding& encoding, uint8_t code, const char* glyphName) {
    GBuffer name = GBuffer::Borrow(glyphName);
    uint16_t unit = GUnicodeEncoding::FindUnicode(name);
    encoding.SetEntry(code, name, unit ? GCharCode(unit) : GCharCode(), false);
}

}  // namespace

GStandardEncoding::GStandardEncoding() : GSimpleEncoding(GBuffer::Borrow("StandardEncoding")) {
    for (const GLatinCharacter& character : kLatinCharacters) {
        if (character.standard) SetNameAndListedUnicode(*this, character.standard, character.glyphName);
    }
}

GMacExpertEncoding::GMacExpertEncoding() : GSimpleEncoding(GBuffer::Borrow("MacExpertEncoding")) {
    for (const GExpertCharacter& character : kExpertCharacters) {
        SetNameAndListedUnicode(*this, character.code, character.glyphName);
    }
}

GMacRomanEncoding::GMacRomanEncoding() : GSimpleEncoding(GBuffer::Borrow("MacRomanEncoding"), true) {
    for (const GLatinCharacter& character : kLatinCharacters) {
        if (character.macRoman) SetGlyphName(character.macRoman, GBuffer::Borrow(character.glyphName));
    }
    SetUnicodeValues(*this, kMacRomanUnicode);
}

GPDFDocEncoding::GPDFDocEncoding() : GSimpleEncoding(GBuffer::Borrow("PDFDocEncoding"), true) {
    for (const GLatinCharacter& character : kLatinCharacters) {
        if (character.pdfDoc) SetGlyphName(character.pdfDoc, GBuffer::Borrow(character.glyphName));
    }
    SetUnicodeValues(*this, kPDFDocUnicode);
}

GWinAnsiEncoding::GWinAnsiEncoding() : GSimpleEncoding(GBuffer::Borrow("WinAnsiEncoding"), true) {
    const GBuffer bullet = GBuffer::Borrow("bullet");
    SetGlyphNameAndUnicode(0x95, bullet, 0x2022);
    for (const GLatinCharacter& character : kLatinCharacters) {
        if (character.winAnsi) SetGlyphName(character.winAnsi, GBuffer::Borrow(character.glyphName));
    }
    for (int32_t code = 33; code < 256; ++code) {
        if (!IsDefined(static_cast<uint8_t>(code))) SetGlyphName(static_cast<uint8_t>(code), bullet);
    }
    SetUnicodeValues(*this, kWinAnsiUnicode);
}

GStandardEncoding* GStandardEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GStandardEncoding);
    return encoding;
}

GMacRomanEncoding* GMacRomanEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GMacRomanEncoding);
    return encoding;
}

GMacExpertEncoding* GMacExpertEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GMacExpertEncoding);
    return encoding;
}

GWinAnsiEncoding* GWinAnsiEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GWinAnsiEncoding);
    return encoding;
}

GPDFDocEncoding* GPDFDocEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GPDFDocEncoding);
    return encoding;
}
