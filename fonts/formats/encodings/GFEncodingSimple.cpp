#include "fonts/formats/encodings/GFEncodingSimple.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <utility>
#include <vector>

#include "fonts/formats/encodings/GFCharacters.h"
#include "fonts/formats/encodings/GFEncodingBase.h"
#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/encodings/GSimpleEncoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"

namespace {

bool IsMacRomanOrWinAnsi(const GBuffer& name) {
    return name == "MacRomanEncoding" || name == "WinAnsiEncoding";
}

// Null for encodings that are none or lie in the font.
GEncoding* FindEncoding(const GBuffer& name) {
    if (name == "WinAnsiEncoding") return GWinAnsiEncoding::GetGlobal();
    if (name == "MacRomanEncoding") return GMacRomanEncoding::GetGlobal();
    if (name == "StandardEncoding") return GStandardEncoding::GetGlobal();
    if (name == "MacExpertEncoding") return GMacExpertEncoding::GetGlobal();
    if (name == "SymbolEncoding") return GFGetSymbolBaseEncoding();
    if (name == "ZapfDingbatsEncoding") return GFGetZapfDingbatsBaseEncoding();
    return nullptr;
}

// Names that spell a character in digits, as "uni20AC" and "u20AC"; empty for any other.
GCharCode ParseUnicodeName(std::string_view name) {
    constexpr uint32_t kLastCharacter = 0x10FFFF;
    const size_t prefix = name.starts_with("uni") ? 3 : 1;
    if (!name.starts_with('u') || name.size() < prefix + 4 || name.size() > prefix + 6) return GCharCode();
    uint32_t value = 0;
    const char* end = name.data() + name.size();
    if (std::from_chars(name.data() + prefix, end, value, 16).ptr != end || value > kLastCharacter) return GCharCode();
    return GFMakeFontCode(value);
}

// The characters of a glyph name. What follows a dot names a variant, and underlines join the parts of a ligature.
// Empty when any part is unknown.
std::vector<GCharCode> GetCharactersOfName(std::string_view name) {
    std::vector<GCharCode> characters;
    name = name.substr(0, name.find('.'));
    while (!name.empty()) {
        const std::string_view part = name.substr(0, name.find('_'));
        const uint16_t listed = GUnicodeEncoding::FindUnicode(GBuffer(part));
        characters.push_back(listed ? GCharCode(listed) : ParseUnicodeName(part));
        if (characters.back().IsEmpty()) return {};
        name.remove_prefix(std::min(name.size(), part.size() + 1));
    }
    return characters;
}

// The one character that stands for all of these: Unicode has some ligatures. Empty when there is none.
GCharCode JoinCharacters(const std::vector<GCharCode>& characters) {
    if (characters.size() == 1) return characters[0];
    for (const auto& [letters, ligature] : kGFLigatures) {
        const auto isLetter = [](const GCharCode& code, uint8_t letter) { return code.GetValue() == letter; };
        if (std::ranges::equal(characters, letters, isLetter)) return GCharCode(ligature);
    }
    return GCharCode();
}

// Names such as "a65". Fonts of dingbats have them, but so have the letters that TeX draws as pictures.
bool IsNumberOfSign(std::string_view name) {
    return name.size() > 1 && name[0] == 'a' && name.find_first_not_of("0123456789", 1) == name.npos;
}

GCharCode MakeCode(int32_t byte) {
    return GCharCode(static_cast<uint8_t>(byte));
}

}  // namespace

void GFEncodingSimple::BuildFromFont(const GFFont& font, const GFSimpleFontDescription& description) {
    bool isTrueType = font.CanBe(GFKinds::Get().fontTrueType);
    std::string name;
    if (isTrueType) font.GetPostScriptName(name);
    Build(description, {isTrueType, isTrueType && font.GetCharmapKind() == 2, name == "Symbol"});
    SetFont(font);
}

void GFEncodingSimple::BuildFromBaseEncoding(const GFSimpleFontDescription& description) {
    Build(description, {description.isTrueType, false, description.fontName == "Symbol"});
}

void GFEncodingSimple::Build(const GFSimpleFontDescription& description, const Traits& traits) {
    Reset();
    differences_ = description.differences;
    toUnicode_ = description.toUnicode;
    const GBuffer& base = description.baseEncoding;
    if (!traits.isTrueType) {
        if (base.IsEmpty()) {
            bool isStandard = !description.isSymbolic && !description.isEmbedded;
            SetBaseEncoding(isStandard ? "StandardEncoding" : "BuiltInEncoding");
            if (!description.isSymbolic) fallback_ = Fallback::kStandardNames;
        } else {
            SetBaseEncoding(IsMacRomanOrWinAnsi(base) || base == "MacExpertEncoding" ? base : "BuiltInEncoding");
        }
        return;
    }
    isEmbeddedTrueType_ = description.isEmbedded;
    if (!description.isNonsymbolic && base.IsEmpty() && differences_.IsEmpty()) {
        SetBaseEncoding("BuiltInEncoding");
    } else if (description.isSymbolic) {
        return BuildForSymbolicTrueType(description, traits);
    } else if (base == "MacExpertEncoding") {
        SetBaseEncoding("NoEncoding");
    } else {
        SetBaseEncoding(IsMacRomanOrWinAnsi(base) ? base : "StandardEncoding");
    }
    ChooseLookup(description, traits);
}

void GFEncodingSimple::BuildForSymbolicTrueType(const GFSimpleFontDescription& description, const Traits& traits) {
    const GBuffer& base = description.baseEncoding;
    GBuffer glyphBase = "WinAnsiEncoding";
    if (IsMacRomanOrWinAnsi(base)) {
        SetBaseEncoding(base);
    } else if (base.IsEmpty() || base == "MacExpertEncoding" || HasDifferences()) {
        SetBaseEncoding(glyphBase);
    } else {
        SetBaseEncoding(glyphBase = "BuiltInEncoding");
    }
    if (traits.hasOnlySymbolMaps) glyphBase = "BuiltInEncoding";
    if (glyphBase == baseEncodingName_ && !HasDifferences()) return ChooseLookup(description, traits);

    GSharedObject<GFEncodingSimple> glyphs(new GFEncodingSimple);
    glyphs->SetBaseEncoding(glyphBase);
    glyphs->ChooseLookup(description, traits);
    SetLookupFlags(glyphs->GetLookupFlags());
    SetGlyphEncoding(glyphs);
}

void GFEncodingSimple::ChooseLookup(const GFSimpleFontDescription& description, const Traits& traits) {
    int32_t kind = 2;
    if (IsBuiltIn()) {
        if (!description.isEmbedded) {
            kind = 0;
        } else if (traits.isNamedSymbol) {
            kind = description.isSymbolic ? 0 : 1;
        }
    }
    SetLookupFlags(kind);
    if (description.isEmbedded) fallback_ = IsBuiltIn() ? Fallback::kWinAnsiNames : Fallback::kBuiltInCodes;
}

const GBuffer& GFEncodingSimple::GetName() const {
    static const GBuffer name = GBuffer::Borrow("GFEncodingSimple");
    return name;
}

GSharedObject<GFEncoding> GFEncodingSimple::Clone() const {
    auto copy = GMakeShared<GFEncodingSimple>(*this);
    if (glyphEncoding_) copy->glyphEncoding_ = GMakeShared<GFEncodingSimple>(*glyphEncoding_);
    return copy;
}

void GFEncodingSimple::Reset() {
    GFEncoding::Reset();
    differences_.Clear();
    glyphEncoding_.Reset();
    charmapKind_ = 2;
    fallback_ = Fallback::kNone;
    isEmbeddedTrueType_ = false;
    SetBaseEncoding("WinAnsiEncoding");
}

void GFEncodingSimple::SetFont(const GFFont& font) {
    GFEncoding::SetFont(font);
    builtInCodes_.reset();
    InvalidateCaches();
    if (glyphEncoding_) glyphEncoding_->SetFont(font);
}

void GFEncodingSimple::SetBaseEncoding(const GBuffer& name) {
    baseEncodingName_ = name;
    InvalidateCaches();
}

void GFEncodingSimple::SetDifference(uint8_t code, const GBuffer& glyphName) {
    differences_.Put(code, glyphName);
    InvalidateCaches();
}

void GFEncodingSimple::SetLookupFlags(int32_t charmapKind) {
    if (charmapKind == charmapKind_) return;
    charmapKind_ = charmapKind;
    InvalidateCaches();
}

void GFEncodingSimple::SetGlyphEncoding(GSharedObject<GFEncodingSimple> encoding) {
    glyphEncoding_ = std::move(encoding);
    if (glyphEncoding_) glyphEncoding_->SetFont(font_);
    InvalidateCaches();
}

void GFEncodingSimple::InvalidateCaches() {
    builtInEncoding_.Reset();
    codesByGID_.reset();
    glyphs_.fill(GFGlyph());
}

bool GFEncodingSimple::SplitCodes(const GBuffer& text, GArray<GCharCode>& codes) const {
    codes.RemoveAll();
    codes.Reserve(text.GetLength());
    for (int32_t i = 0; i < text.GetLength(); ++i) codes.Append(GCharCode(text[i]));
    return true;
}

void GFEncodingSimple::GetCodespaceRanges(GArray<GCharCodeRange>& ranges) const {
    ranges = {GCharCodeRange(0, 0xFF, 1)};
}

bool GFEncodingSimple::GetGID(const GCharCode& code, int32_t& gid) {
    if (code.GetLength() != 1 || !HasFont()) return false;
    return (glyphEncoding_ && glyphEncoding_->FindByRules(code, gid)) || FindByRules(code, gid) ||
           FindAsCharacter(code, gid);
}

// Some writers number the glyphs of a subset from 1 and enter these numbers into its map of characters.
bool GFEncodingSimple::FindAsCharacter(const GCharCode& code, int32_t& gid) const {
    if (!isEmbeddedTrueType_ || differences_.Contains(static_cast<uint8_t>(code.GetValue()))) return false;
    return font_.GetGIDForUnicode(GFMakeFontCode(code.GetValue()), charmapKind_, gid);
}

bool GFEncodingSimple::FindByRules(const GCharCode& code, int32_t& gid) {
    auto byte = static_cast<uint8_t>(code.GetValue());
    if (const GBuffer* name = differences_.Find(byte)) {
        return FindByName(*name, gid) || FindByCodeOfName(*name, gid) || FindByNumber(name->GetView(), gid);
    }
    if (IsBuiltIn() ? FindBuiltIn(byte, gid) : FindByEncoding(FindEncoding(baseEncodingName_), code, gid)) return true;
    switch (fallback_) {
        case Fallback::kStandardNames:
            return FindByEncoding(GStandardEncoding::GetGlobal(), code, gid);
        case Fallback::kWinAnsiNames:
            return FindByEncoding(GWinAnsiEncoding::GetGlobal(), code, gid);
        case Fallback::kBuiltInCodes:
            return FindBuiltIn(byte, gid);
        default:
            return false;
    }
}

bool GFEncodingSimple::FindByName(const GBuffer& name, int32_t& gid) const {
    if (font_.GetGIDForGlyphName(std::string(name.GetView()), charmapKind_, gid)) return true;
    const GCharCode character = JoinCharacters(GetCharactersOfName(name.GetView()));
    return !character.IsEmpty() && font_.GetGIDForUnicode(character, charmapKind_, gid);
}

bool GFEncodingSimple::FindByEncoding(GEncoding* encoding, const GCharCode& code, int32_t& gid) const {
    GBuffer name;
    return encoding && encoding->GlyphNameOfCode(code, name) && FindByName(name, gid);
}

// A font without names may still have the character at its usual code.
bool GFEncodingSimple::FindByCodeOfName(const GBuffer& name, int32_t& gid) {
    if (fallback_ != Fallback::kBuiltInCodes) return false;
    GCharCode code;
    GWinAnsiEncoding::GetGlobal()->CodeOfGlyphName(name, code);
    return !code.IsEmpty() && FindBuiltIn(static_cast<uint8_t>(code.GetValue()), gid);
}

// Where a program has no names, some writers make one of the glyph's number, as "g5167".
bool GFEncodingSimple::FindByNumber(std::string_view name, int32_t& gid) const {
    if (!isEmbeddedTrueType_ || !name.starts_with('g') || font_.HasGlyphName(".notdef")) return false;
    int32_t number = -1;
    const char* end = name.data() + name.size();
    if (std::from_chars(name.data() + 1, end, number).ptr != end) return false;
    if (number < 0 || number >= font_.GetGlyphCount()) return false;
    gid = number;
    return true;
}

bool GFEncodingSimple::FindBuiltIn(uint8_t code, int32_t& gid) {
    if (!builtInCodes_) {
        builtInCodes_.emplace();
        if (!HasFont() || !font_.GetBuiltInEncoding(*builtInCodes_)) builtInCodes_->Clear();
    }
    if (code >= builtInCodes_->GetCount() || (*builtInCodes_)[code] < 0) return false;
    gid = (*builtInCodes_)[code];
    return true;
}

bool GFEncodingSimple::GetCodeForGID(int32_t gid, GCharCode& code) {
    if (gid < 0 || !HasFont()) return false;
    if (!codesByGID_) {
        codesByGID_.emplace();
        // The lowest code wins.
        for (int32_t byte = 255; byte >= 0; --byte) {
            int32_t found = 0;
            if (GetGID(MakeCode(byte), found)) codesByGID_->Put(found, static_cast<uint8_t>(byte));
        }
    }
    const uint8_t* found = codesByGID_->Find(gid);
    if (found) code = *found;
    return found;
}

bool GFEncodingSimple::GetCachedGlyph(uint8_t code, GFGlyph& glyph) {
    if (!HasFont()) return false;
    // A restricted font decides each time.
    if (font_.IsGlyphAccessRestricted()) return GetGlyph(GCharCode(code), glyph);
    GFGlyph& cached = glyphs_[code];
    if (!cached.IsValid()) {
        int32_t gid = 0;
        bool isFound = GetGID(GCharCode(code), gid);
        cached = isFound || !hidesMissingGlyphs_ ? font_.GetGlyph(isFound ? gid : 0) : GFGlyph(new GFGlyphImp);
    }
    glyph = cached;
    return true;
}

GFGlyph GFEncodingSimple::GetCachedGlyph(uint8_t code) {
    GFGlyph glyph;
    if (!GetCachedGlyph(code, glyph)) throw GFException(kGFGlyphNotFound);
    return glyph;
}

GFGlyph GFEncodingSimple::GetGlyphByName(const GBuffer& name) {
    GFGlyph glyph;
    if (!GetGlyphByName(name, glyph)) throw GFException(kGFGlyphNotFound);
    return glyph;
}

bool GFEncodingSimple::GetGlyphByName(const GBuffer& name, GFGlyph& glyph) {
    GCharCode code;
    CodeOfGlyphName(name, code);
    int32_t gid = 0;
    if (code.IsEmpty() || !GetGID(code, gid)) return false;
    glyph = font_.GetGlyph(gid);
    return true;
}

bool GFEncodingSimple::GetByteForGlyphName(const GBuffer& name, uint8_t& code) {
    GCharCode found;
    CodeOfGlyphName(name, found);
    if (found.GetLength() != 1) return false;
    code = static_cast<uint8_t>(found.GetValue());
    return true;
}

bool GFEncodingSimple::GetReplacementCode(GCharCode& code) {
    uint8_t byte = 0;
    if (!GetByteForGlyphName("question", byte) && !GetByteForGlyphName(".notdef", byte)) return false;
    code = byte;
    return true;
}

GEncoding* GFEncodingSimple::GetBaseEncoding() {
    if (!IsBuiltIn()) return FindEncoding(baseEncodingName_);
    if (!builtInEncoding_ && HasFont()) {
        auto table = GMakeShared<GSimpleEncoding>(GBuffer("SimpleEncoding"));
        // A name leads back to the code that had it first, which shouldn't be a control code.
        for (int32_t i = 0; i < 256; ++i) AddBuiltInEntry(static_cast<uint8_t>(i + 32), *table);
        builtInEncoding_ = table;
    }
    return builtInEncoding_.Get();
}

void GFEncodingSimple::AddBuiltInEntry(uint8_t code, GSimpleEncoding& table) {
    int32_t gid = 0;
    if (!FindBuiltIn(code, gid)) return;
    std::string name;
    GCharCode unicode;
    bool isNamed = font_.GetGlyphName(gid, charmapKind_, name);
    if (!font_.GetUnicode(gid, charmapKind_, unicode)) unicode.Clear();
    if (isNamed || !unicode.IsEmpty()) table.SetEntry(code, GBuffer(std::string_view(name)), unicode, isNamed);
}

bool GFEncodingSimple::CodeToGlyphName(const GCharCode& code, GBuffer& name) {
    name.SetLength(0);
    if (const GBuffer* own = differences_.Find(static_cast<uint8_t>(code.GetValue()))) {
        name = *own;
        return true;
    }
    GEncoding* base = GetBaseEncoding();
    return base && base->GlyphNameOfCode(code, name);
}

void GFEncodingSimple::GlyphNameToCode(const GBuffer& name, GCharCode& code) {
    code.Clear();
    for (const auto& [byte, glyphName] : differences_) {
        if (!(glyphName == name)) continue;
        code = byte;
        return;
    }
    if (GEncoding* base = GetBaseEncoding()) base->CodeOfGlyphName(name, code);
    if (!code.IsEmpty() && differences_.Contains(static_cast<uint8_t>(code.GetValue()))) code.Clear();
}

bool GFEncodingSimple::CodeToUnicode(const GCharCode& code, GBuffer& utf16) {
    utf16.SetLength(0);
    GBuffer name, units;
    const bool isOwnName = !HasFont() && differences_.Contains(static_cast<uint8_t>(code.GetValue()));
    if (GlyphNameOfCode(code, name) && !(isOwnName && IsNumberOfSign(name.GetView()))) {
        for (const GCharCode& character : GetCharactersOfName(name.GetView())) {
            GFMakeUTF16Code(character.GetValue()).ToUnicodeBuffer(units);
            utf16 += units;
        }
    }
    if (!utf16.IsEmpty()) return true;
    int32_t gid = 0;
    GCharCode unicode;
    if (!GetGID(code, gid) || !font_.GetUnicode(gid, charmapKind_, unicode)) return false;
    GFMakeUTF16Code(unicode.GetValue()).ToUnicodeBuffer(utf16);
    return !utf16.IsEmpty();
}

// Only where names may stand that aren't in the list.
bool GFEncodingSimple::SearchCode(const GBuffer& utf16, GCharCode& code) {
    for (int32_t byte = 0; byte < 256; ++byte) {
        if (!IsBuiltIn() && !differences_.Contains(static_cast<uint8_t>(byte))) continue;
        code = MakeCode(byte);
        if (Writes(utf16, code)) return true;
    }
    return false;
}

// The list of glyph names has none for characters of two units, and fonts have names that are not in it.
bool GFEncodingSimple::UnicodeToCode(uint32_t unicode, GBuffer& bytes) {
    const GCharCode character = GFMakeUTF16Code(unicode);
    GBuffer utf16;
    character.ToUnicodeBuffer(utf16);
    GArray<GBuffer> names;
    GUnicodeEncoding::GetGlobal()->GetGlyphNames(character, names);
    GCharCode code;
    const bool isNamed = std::ranges::any_of(names, [&](const GBuffer& name) {
        GlyphNameToCode(name, code);
        return !code.IsEmpty() && Writes(utf16, code);
    });
    if (!isNamed && !SearchCode(utf16, code)) return false;
    code.ToBuffer(bytes);
    return true;
}

// The same name leads to the same form of a letter.
bool GFEncodingSimple::FindCodeOfSameName(const GCharCode& code, GFEncodingSimple& source, GCharCode& own) {
    GBuffer name, utf16;
    if (!source.CodeToGlyphName(code, name) || !source.FindUnicode(code, utf16)) return false;
    GlyphNameToCode(name, own);
    return !own.IsEmpty() && Writes(utf16, own);
}

int32_t GFEncodingSimple::ReEncodeFrom(const GBuffer& in, GFEncoding& sourceEncoding, GBuffer& out) {
    auto& source = static_cast<GFEncodingSimple&>(sourceEncoding);
    GCharCode replacement;
    GetReplacementCode(replacement);
    out.SetLength(0);
    int32_t status = kExact;
    for (int32_t i = 0; i < in.GetLength(); ++i) {
        GBuffer converted;
        GCharCode code;
        if (FindCodeOfSameName(GCharCode(in[i]), source, code)) {
            AppendCode(code, out);
        } else if (ReEncodeThroughUnicode(GBuffer(in.GetData() + i, 1), &source, converted) == kExact) {
            out += converted;
        } else if (!replacement.IsEmpty()) {
            AppendCode(replacement, out);
            status = kSubstituted;
        } else {
            return kFailed;
        }
    }
    return status;
}
