#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "fonts/formats/encodings/GFEncoding.h"
#include "foundation/containers/GHashMap.h"

// Glyph names that a PDF gives to single codes of a font.
using GFDifferences = GHashMap<uint8_t, GBuffer>;

// What a PDF says about the encoding of a simple font.
struct GFSimpleFontDescription {
    GBuffer fontName;      // counts only where there is no font to ask
    GBuffer baseEncoding;  // empty when there is none
    GFDifferences differences;
    GFCMapUnicode toUnicode;
    bool isTrueType = false;
    bool isSymbolic = false;
    bool isNonsymbolic = false;  // a font may be both, or neither
    bool isEmbedded = false;
};

// The encoding of fonts with one byte for a code.
//
// A code leads to a glyph by name, or by the font's own table. The name is that of the PDF's Differences, else that of
// the base encoding. The base encoding "BuiltInEncoding" stands for the font's own table, "NoEncoding" for none.
// Symbolic TrueType fonts often have an encoding that tells what the text means but not where the glyphs are: they get
// a second encoding that only selects glyphs.
//
// Where one way finds no glyph, the other is tried if the PDF leaves that open: writers often forget what a font needs.
// The last resort in an embedded TrueType font is to take the code for a character.
//
// Each code is resolved when it is first shown. Names and characters of a font's own table are read when somebody asks.
class GFEncodingSimple : public GFEncoding {
  public:
    GFEncodingSimple() = default;

    // Replaces everything. Without a font, one may be set later.
    void BuildFromFont(const GFFont& font, const GFSimpleFontDescription& description);
    void BuildFromBaseEncoding(const GFSimpleFontDescription& description);

    const GBuffer& GetName() const override;
    GSharedObject<GFEncoding> Clone() const override;
    void Reset() override;
    void SetFont(const GFFont& font) override;

    bool SplitCodes(const GBuffer& text, GArray<GCharCode>& codes) const override;
    void GetCodespaceRanges(GArray<GCharCodeRange>& ranges) const override;
    bool GetGID(const GCharCode& code, int32_t& gid) override;
    bool GetCodeForGID(int32_t gid, GCharCode& code) override;
    // "question", else ".notdef".
    bool GetReplacementCode(GCharCode& code) override;

    // As GetGlyph, but each glyph is looked up once.
    bool GetCachedGlyph(uint8_t code, GFGlyph& glyph);
    GFGlyph GetCachedGlyph(uint8_t code);
    // Whether that gives an empty glyph in place of glyph 0, which often is a box, for codes that have none.
    void HideMissingGlyphs(bool hide) { hidesMissingGlyphs_ = hide; }
    // False, or 700050, when no code has that name or the font no glyph for it.
    bool GetGlyphByName(const GBuffer& name, GFGlyph& glyph);
    GFGlyph GetGlyphByName(const GBuffer& name);
    bool GetByteForGlyphName(const GBuffer& name, uint8_t& code);
    bool GetGlyphNameOfByte(uint8_t code, GBuffer& name) { return GlyphNameOfCode(GCharCode(code), name); }

    const GBuffer& GetBaseEncodingName() const { return baseEncodingName_; }
    // Besides the names that PDF knows: "SymbolEncoding", "ZapfDingbatsEncoding", "BuiltInEncoding", "NoEncoding".
    void SetBaseEncoding(const GBuffer& name);
    const GFDifferences& GetDifferences() const { return differences_; }
    bool HasDifferences() const { return !differences_.IsEmpty(); }
    void SetDifference(uint8_t code, const GBuffer& glyphName);
    // The charmapKind for the font.
    int32_t GetLookupFlags() const { return charmapKind_; }
    void SetLookupFlags(int32_t charmapKind);
    void SetGlyphEncoding(GSharedObject<GFEncodingSimple> encoding);

    bool CodeToUnicode(const GCharCode& code, GBuffer& utf16) override;
    bool UnicodeToCode(uint32_t unicode, GBuffer& code) override;
    bool CodeToGlyphName(const GCharCode& code, GBuffer& name) override;
    void GlyphNameToCode(const GBuffer& name, GCharCode& code) override;
    int32_t ReEncodeFrom(const GBuffer& in, GFEncoding& source, GBuffer& out) override;

  private:
    // What to do for a code that has no glyph by the rules.
    enum class Fallback { kNone, kStandardNames, kWinAnsiNames, kBuiltInCodes };

    struct Traits {
        bool isTrueType;
        bool hasOnlySymbolMaps;
        bool isNamedSymbol;
    };

    void Build(const GFSimpleFontDescription& description, const Traits& traits);
    void BuildForSymbolicTrueType(const GFSimpleFontDescription& description, const Traits& traits);
    void ChooseLookup(const GFSimpleFontDescription& description, const Traits& traits);
    bool IsBuiltIn() const { return baseEncodingName_ == "BuiltInEncoding"; }
    bool FindByRules(const GCharCode& code, int32_t& gid);
    bool FindAsCharacter(const GCharCode& code, int32_t& gid) const;
    bool FindByName(const GBuffer& name, int32_t& gid) const;
    bool FindByEncoding(GEncoding* encoding, const GCharCode& code, int32_t& gid) const;
    bool FindByCodeOfName(const GBuffer& name, int32_t& gid);
    bool FindByNumber(std::string_view name, int32_t& gid) const;
    bool FindBuiltIn(uint8_t code, int32_t& gid);
    bool SearchCode(const GBuffer& utf16, GCharCode& code);
    bool FindCodeOfSameName(const GCharCode& code, GFEncodingSimple& source, GCharCode& own);
    GEncoding* GetBaseEncoding();
    void AddBuiltInEntry(uint8_t code, class GSimpleEncoding& table);
    void InvalidateCaches();

    GBuffer baseEncodingName_ = GBuffer::Borrow("WinAnsiEncoding");
    GFDifferences differences_;
    GSharedObject<GFEncodingSimple> glyphEncoding_;  // asked first for every glyph
    int32_t charmapKind_ = 2;
    Fallback fallback_ = Fallback::kNone;
    bool isEmbeddedTrueType_ = false;
    bool hidesMissingGlyphs_ = false;

    // Found when first asked for.
    std::optional<GArray<int32_t>> builtInCodes_;  // from code to glyph, -1 for none; empty when the font has none
    GSharedObject<GEncoding> builtInEncoding_;     // the same as names and characters
    std::optional<GHashMap<int32_t, uint8_t>> codesByGID_;
    std::array<GFGlyph, 256> glyphs_;
};
