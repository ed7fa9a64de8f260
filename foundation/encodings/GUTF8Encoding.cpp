#include "foundation/encodings/GUTF8Encoding.h"

#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GString.h"
#include "foundation/text/GUnits16.h"

namespace {

// The number of bytes that follow a lead byte, or -1 when it is none.
int32_t GetTrailCount(uint8_t lead) {
    if (lead < 0x80) return 0;
    if (lead >= 0xC0 && lead < 0xE0) return 1;
    if (lead >= 0xE0 && lead < 0xF0) return 2;
    return lead >= 0xF0 && lead < 0xF8 ? 3 : -1;
}

void AppendCodePoint(uint32_t codePoint, GBuffer& utf16) {
    if (codePoint >= 0x10000) {
        utf16.AppendUnit16(static_cast<uint16_t>(0xD7C0 + (codePoint >> 10)));
        codePoint = 0xDC00 | (codePoint & 0x3FF);
    }
    utf16.AppendUnit16(static_cast<uint16_t>(codePoint));
}

void AppendTrail(uint32_t codePoint, int32_t count, GBuffer& utf8) {
    while (--count >= 0) utf8.AppendByte(static_cast<uint8_t>(0x80 | (codePoint >> 6 * count & 0x3F)));
}

}  // namespace

GUTF8Encoding* GUTF8Encoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GUTF8Encoding);
    return encoding;
}

int32_t GUTF8Encoding::Decode(const GBuffer& utf8, GBuffer& utf16) {
    int32_t status = kExact;
    for (int32_t i = 0; i < utf8.GetLength();) {
        uint8_t lead = utf8[i++];
        int32_t trailCount = GetTrailCount(lead);
        if (trailCount < 0 || trailCount > utf8.GetLength() - i) return kFailed;
        uint32_t codePoint = trailCount ? lead & (0x3F >> trailCount) : lead;
        for (; trailCount > 0; --trailCount, ++i) {
            if ((utf8[i] & 0xC0) != 0x80) return kFailed;
            codePoint = codePoint << 6 | (utf8[i] & 0x3F);
        }
        if (codePoint > 0x10FFFF) return kFailed;
        if (lead == 0) status = kSubstituted;
        AppendCodePoint(codePoint, utf16);
    }
    return status;
}

void GUTF8Encoding::Encode(const GBuffer& utf16, GBuffer& utf8) {
    GUnits16 units(utf16);
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        uint32_t codePoint = units[i];
        if ((codePoint & 0xFC00) == 0xD800 && i + 1 < units.GetCount() && (units[i + 1] & 0xFC00) == 0xDC00) {
            codePoint = 0x10000 + ((codePoint & 0x3FF) << 10) + (units[++i] & 0x3FF);
        }
        if (codePoint < 0x80) {
            utf8.AppendByte(static_cast<uint8_t>(codePoint));
            continue;
        }
        int32_t trailCount = codePoint < 0x800 ? 1 : codePoint < 0x10000 ? 2 : 3;
        utf8.AppendByte(static_cast<uint8_t>(0xFF00 >> (trailCount + 1) | codePoint >> 6 * trailCount));
        AppendTrail(codePoint, trailCount, utf8);
    }
}

int32_t GUTF8Encoding::ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) {
    GBuffer utf16;
    int32_t status = source->ToUnicode(in, utf16);
    out.SetLength(0);
    if (status == kExact || status == kSubstituted) Encode(utf16, out);
    return status;
}

int32_t GUTF8Encoding::ToUnicode(const GBuffer& in, GBuffer& out) {
    out.SetLength(0);
    out.Reserve(2 * in.GetLength());
    return Decode(in, out);
}

bool GUTF8Encoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    name.SetLength(0);
    GBuffer utf16;
    GCharCode unit;
    if (Decode(GBuffer::Borrow(code.GetBytes(), code.GetLength()), utf16) != kExact) return false;
    unit.AssignSwapped(utf16);
    return GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(unit, name);
}

void GUTF8Encoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    uint16_t unit = GUnicodeEncoding::FindUnicode(name);
    GBuffer utf8;
    if (unit) Encode(GBuffer::Borrow(&unit, 2), utf8);
    code.Assign(utf8);
}

const GBuffer& GUTF8Encoding::GetName() const {
    static const GBuffer name = GBuffer::Borrow("UTF-8Encoding");
    return name;
}

std::string GToUTF8(const GString& text) {
    return std::string(text.EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetView());
}
