#include "foundation/encodings/GASCIIEncoding.h"

#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GUnicodeEncoding.h"

GASCIIEncoding* GASCIIEncoding::GetGlobal() {
    static auto* encoding = KeepForEver(new GASCIIEncoding);
    return encoding;
}

int32_t GASCIIEncoding::ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) {
    return source->ToASCII(in, out);
}

int32_t GASCIIEncoding::ToUnicode(const GBuffer& in, GBuffer& out) {
    out.SetLength(0);
    out.Reserve(2 * in.GetLength());
    int32_t status = kExact;
    for (int32_t i = 0; i < in.GetLength(); ++i) {
        bool isKnown = in[i] >= 0x07 && in[i] <= 0x7F;
        if (!isKnown) status = kSubstituted;
        out.AppendUnit16(isKnown ? in[i] : GetSubstitutionCharacter());
    }
    return status;
}

bool GASCIIEncoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    name.SetLength(0);
    uint32_t byte = code.GetValue();
    if (code.GetLength() != 1 || byte < 0x07 || byte > 0x7F) return false;
    return GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(GCharCode(byte, 2), name);
}

void GASCIIEncoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    uint16_t unit = GUnicodeEncoding::FindUnicode(name);
    code.SetValue(unit, unit >= 0x07 && unit <= 0x7F ? 1 : 0);
}

const GBuffer& GASCIIEncoding::GetName() const {
    static const GBuffer name = GBuffer::Borrow("ASCIIEncoding");
    return name;
}
