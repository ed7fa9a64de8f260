#include "fonts/formats/encodings/GFEncoding.h"

#include "fonts/formats/encodings/GFCharacters.h"
#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GUnits16.h"

bool GFEncoding::GetSingleCode(const GBuffer& text, GCharCode& code) const {
    GArray<GCharCode> codes;
    if (!SplitCodes(text, codes) || codes.GetCount() != 1) return false;
    code = codes[0];
    return true;
}

void GFEncoding::AppendCodes(const GArray<GCharCode>& codes, GBuffer& text) const {
    for (const GCharCode& code : codes) AppendCode(code, text);
}

bool GFEncoding::GetGlyph(const GCharCode& code, GFGlyph& glyph) {
    if (!HasFont()) return false;
    int32_t gid = 0;
    glyph = font_.GetGlyph(GetGID(code, gid) ? gid : 0);
    return true;
}

GFGlyph GFEncoding::GetGlyph(const GCharCode& code) {
    GFGlyph glyph;
    if (!GetGlyph(code, glyph)) throw GFException(kGFGlyphNotFound);
    return glyph;
}

// A font answers with glyph 0 for glyphs that can't be drawn.
int32_t GFEncoding::CheckGlyph(const GCharCode& code) {
    if (!HasFont()) return 1;
    int32_t gid = 0;
    if (!GetGID(code, gid)) return 2;
    GFGlyphAccessUnlock unlock(font_);
    return gid == 0 || !font_.GetGlyph(gid).IsSame(font_.GetGlyph(0)) ? 0 : 2;
}

void GFEncoding::Reset() {
    ResetFont();
    ClearToUnicode();
}

bool GFEncoding::GetFont(GFFont& font) const {
    if (HasFont()) font = font_;
    return HasFont();
}

const GFFont& GFEncoding::GetFontRef() const {
    if (!HasFont()) throw GFException(kGFFontNotFound);
    return font_;
}

bool GFEncoding::GetToUnicode(GFCMapUnicode& cmap) const {
    if (HasToUnicode()) cmap = toUnicode_.Get();
    return HasToUnicode();
}

bool GFEncoding::FindUnicode(const GCharCode& code, GBuffer& utf16) {
    return (HasToUnicode() && toUnicode_->GetUnicode(code, utf16)) || CodeToUnicode(code, utf16);
}

bool GFEncoding::CodeToUnicodeOrReplacement(const GCharCode& code, GBuffer& utf16) {
    if (FindUnicode(code, utf16)) return true;
    utf16.SetLength(0);
    utf16.AppendUnit16(GetReplacementUnicode());
    return false;
}

int32_t GFEncoding::ToUnicode(const GBuffer& in, GBuffer& out) {
    out.SetLength(0);
    GArray<GCharCode> codes;
    if (!SplitCodes(in, codes)) return kFailed;
    int32_t status = kExact;
    GBuffer utf16;
    for (const GCharCode& code : codes) {
        if (!CodeToUnicodeOrReplacement(code, utf16)) status = kSubstituted;
        out += utf16;
    }
    return status;
}

// Some CMaps to Unicode have codes of another length than the text.
bool GFEncoding::FindCode(uint32_t unicode, GBuffer& code) {
    if (GCharCode single; HasToUnicode() && toUnicode_->GetCode(unicode, code)) {
        AdjustCodes(code);
        if (GetSingleCode(code, single)) return true;
    }
    return UnicodeToCode(unicode, code);
}

bool GFEncoding::UnicodeToCodeBytes(uint32_t unicode, GBuffer& code) {
    if (FindCode(unicode, code)) return true;
    if (!GetReplacementCodeBytes(code)) code.SetLength(0);
    return false;
}

bool GFEncoding::UnicodeToSingleCode(uint32_t unicode, GCharCode& code) {
    GBuffer bytes;
    return FindCode(unicode, bytes) && GetSingleCode(bytes, code);
}

bool GFEncoding::GetReplacementCodeBytes(GBuffer& code) {
    GCharCode replacement;
    if (!GetReplacementCode(replacement)) return false;
    replacement.ToBuffer(code);
    return true;
}

bool GFEncoding::ChooseGlyphName(uint16_t unicode, GBuffer& name) const {
    GArray<GBuffer> names;
    GUnicodeEncoding::GetGlobal()->GetGlyphNames(GCharCode(unicode), names);
    if (names.IsEmpty()) return false;
    name = names[0];
    if (!HasFont()) return true;
    for (const GBuffer& known : names) {
        if (!font_.HasGlyphName(std::string(known.GetView()))) continue;
        name = known;
        break;
    }
    return true;
}

bool GFEncoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    name.SetLength(0);
    GBuffer utf16;
    if (HasToUnicode() && toUnicode_->GetUnicode(code, utf16) && utf16.GetLength() == 2 &&
        ChooseGlyphName(GUnits16(utf16)[0], name)) {
        return true;
    }
    return CodeToGlyphName(code, name);
}

void GFEncoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    code.Clear();
    uint16_t unicode = HasToUnicode() ? GUnicodeEncoding::FindUnicode(name) : 0;
    GBuffer bytes;
    if (unicode && toUnicode_->GetCode(unicode, bytes)) {
        AdjustCodes(bytes);
        if (GetSingleCode(bytes, code)) return;
    }
    GlyphNameToCode(name, code);
}

int32_t GFEncoding::ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) {
    if (source == this) {
        out = in;
        return kExact;
    }
    if (source->GetName() == GetName()) return ReEncodeFrom(in, static_cast<GFEncoding&>(*source), out);
    return ReEncodeThroughUnicode(in, source, out);
}

int32_t GFEncoding::ReEncodeThroughUnicode(const GBuffer& in, GEncoding* source, GBuffer& out) {
    out.SetLength(0);
    if (source->HasName("GFEncoding")) {
        auto& encoding = static_cast<GFEncoding&>(*source);
        if (HasFont() && font_.IsSame(encoding.font_)) return ReEncodeGlyphs(in, encoding, out);
    }
    GBuffer utf16;
    int32_t status = source->ToUnicode(in, utf16);
    if (status == kFailed) return kFailed;
    GUnicodeEncoding::GetGlobal()->NormalizeComposed(utf16);
    return AppendUnicode(utf16, out) ? status : kSubstituted;
}

bool GFEncoding::AppendUnicode(const GBuffer& utf16, GBuffer& out) {
    bool isWhole = true;
    GUnits16 units(utf16);
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        const uint32_t joined = i + 1 < units.GetCount() ? GFJoinUnits(units[i], units[i + 1]) : 0;
        GBuffer code;
        isWhole = UnicodeToCodeBytes(joined ? joined : units[i], code) && isWhole;
        if (joined) ++i;
        out += code;
    }
    return isWhole;
}

// Between two encodings of one font, what counts is that the glyphs stay.
int32_t GFEncoding::ReEncodeGlyphs(const GBuffer& in, GFEncoding& source, GBuffer& out) {
    GArray<GCharCode> codes;
    if (!source.SplitCodes(in, codes)) return kFailed;
    int32_t status = kExact;
    for (const GCharCode& code : codes) {
        GBuffer utf16;
        if (source.FindUnicode(code, utf16)) GUnicodeEncoding::GetGlobal()->NormalizeComposed(utf16);
        int32_t gid = 0;
        bool hasGlyph = source.GetGID(code, gid);
        bool isDone = hasGlyph || utf16.IsEmpty() ? AppendCodeOfGlyph(gid, utf16, out) : AppendUnicode(utf16, out);
        if (!isDone) status = kSubstituted;
    }
    return status;
}

bool GFEncoding::AppendCodeOfGlyph(int32_t gid, const GBuffer& utf16, GBuffer& out) {
    GCharCode code;
    int32_t found = 0;
    bool leadsBack =
        utf16.GetLength() == 2 && UnicodeToSingleCode(GUnits16(utf16)[0], code) && GetGID(code, found) && found == gid;
    bool hasCode = leadsBack || GetCodeForGID(gid, code);
    if (hasCode || GetReplacementCode(code)) AppendCode(code, out);
    return hasCode;
}
