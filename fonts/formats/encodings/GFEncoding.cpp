#include "fonts/formats/encodings/GFEncoding.h"

#include <algorithm>

#include "fonts/formats/encodings/GFCharacters.h"
#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GUnits16.h"

namespace {

GBuffer MakeText(uint32_t character) {
    GBuffer utf16;
    GFMakeUTF16Code(character).ToUnicodeBuffer(utf16);
    return utf16;
}

// Composed, and with the letters of ligatures in their place.
GBuffer Spell(GBuffer utf16) {
    GUnicodeEncoding::GetGlobal()->NormalizeComposed(utf16);
    const GUnits16 units(utf16);
    GBuffer spelt;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        const auto* const ligature = std::ranges::find(kGFLigatures, units[i], &GFLigature::character);
        if (ligature == std::end(kGFLigatures)) {
            spelt.AppendUnit16(units[i]);
        } else {
            for (const char letter : ligature->letters) spelt.AppendUnit16(letter);
        }
    }
    return spelt;
}

// Whether a text says what was wanted, be it in the plain characters that stand for those.
bool Says(const GBuffer& read, const GBuffer& wanted) {
    if (read == wanted) return true;
    const GBuffer spelt = Spell(read), spoken = Spell(wanted);
    const GUnits16 have(spelt), want(spoken);
    if (have.GetCount() != want.GetCount()) return false;
    for (int32_t i = 0; i < want.GetCount(); ++i) {
        GCharCode unit(want[i]);
        while (unit.GetValue() != have[i]) {
            if (!GUnicodeEncoding::GetGlobal()->GetAlias(unit, unit)) return false;
        }
    }
    return true;
}

}  // namespace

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

// Glyph 0 stands for missing ones; a font also answers with it for glyphs that can't be drawn. Many subsets keep the
// numbers of all glyphs, but empty those that they don't need. Others leave out the blank.
int32_t GFEncoding::CheckGlyph(const GCharCode& code) {
    if (!HasFont()) return 1;
    int32_t gid = 0;
    const bool isFound = GetGID(code, gid);
    const GFGlyphAccessUnlock unlock(font_);
    const GFGlyph glyph = font_.GetGlyph(isFound ? gid : 0), missing = font_.GetGlyph(0);
    if (!glyph.GetOutline().IsEmpty()) return glyph.IsSame(missing) ? 2 : 0;
    GBuffer utf16;
    if (FindUnicode(code, utf16)) return GUnicodeEncoding::IsBlank(utf16) ? 0 : 2;
    return isFound && (gid == 0 || !glyph.IsSame(missing)) ? 0 : 2;
}

// Where a PDF says what its codes mean, a letter that it leaves out would be missing in what other programs read.
bool GFEncoding::Writes(const GBuffer& utf16, const GCharCode& code) {
    GBuffer read;
    return FindUnicode(code, read) && Says(read, utf16) && (!HasToUnicode() || IsCharacterTold(code)) &&
           (allowsMissingGlyphs_ || CheckGlyph(code) != 2);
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

bool GFEncoding::FindCode(uint32_t unicode, GBuffer& code) {
    return FindCodeByToUnicode(unicode, code) || UnicodeToCode(unicode, code);
}

// Some CMaps to Unicode have codes of another length than the text.
bool GFEncoding::FindCodeByToUnicode(uint32_t unicode, GBuffer& code) {
    const auto accept = [this, text = MakeText(unicode)](GBuffer& candidate) {
        AdjustCodes(candidate);
        GCharCode single;
        return GetSingleCode(candidate, single) && Writes(text, single);
    };
    return HasToUnicode() && toUnicode_->GetCode(unicode, code, accept);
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
    const uint16_t unicode = GUnicodeEncoding::FindUnicode(name);
    GBuffer bytes;
    if (unicode && FindCodeByToUnicode(unicode, bytes) && GetSingleCode(bytes, code)) return;
    GlyphNameToCode(name, code);
    if (unicode && !code.IsEmpty() && !Writes(MakeText(unicode), code)) code.Clear();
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
    bool hasCode = leadsBack || (GetCodeForGID(gid, code) && (utf16.IsEmpty() || Writes(utf16, code)));
    if (hasCode || GetReplacementCode(code)) AppendCode(code, out);
    return hasCode;
}
