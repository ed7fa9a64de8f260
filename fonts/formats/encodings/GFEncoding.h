#pragma once

#include <string>

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFGlyph.h"
#include "fonts/formats/cmaps/GFCMapUnicode.h"
#include "fonts/formats/encodings/GFDeferred.h"
#include "foundation/encodings/GEncoding.h"

class GCharCodeRange;

// How the bytes of a text become the codes, glyphs and characters of a font. Text in such an encoding can be a GString
// like any other.
//
// What a character code stands for is first asked of the font's CMap to Unicode, if it has one, and then of what the
// encoding itself knows. Single characters are passed as their numbers, also those above U+FFFF.
class GFEncoding : public GEncoding {
  public:
    // From bytes to codes.
    virtual bool SplitCodes(const GBuffer& text, GArray<GCharCode>& codes) const = 0;
    // False unless the text is exactly one code.
    bool GetSingleCode(const GBuffer& text, GCharCode& code) const;
    virtual void AppendCode(const GCharCode& code, GBuffer& text) const { text.AppendCharCode(code); }
    virtual void GetCodespaceRanges(GArray<GCharCodeRange>& ranges) const = 0;
    // 1 for vertical writing.
    virtual int32_t GetWritingMode() const { return 0; }

    // From codes to glyphs. Without a glyph for the code, GetGlyph gives glyph 0; without a font it answers false, and
    // the other form throws 700050.
    bool GetGlyph(const GCharCode& code, GFGlyph& glyph);
    GFGlyph GetGlyph(const GCharCode& code);
    virtual bool GetGID(const GCharCode& code, int32_t& gid) = 0;
    // Only a code that leads to this very glyph.
    virtual bool GetCodeForGID(int32_t gid, GCharCode& code) = 0;
    // 0 the code has a glyph of its own, or draws nothing for a blank character, 1 there is no font, 2 there is no
    // glyph, or only the one for missing glyphs, or an empty one for a character that isn't blank.
    int32_t CheckGlyph(const GCharCode& code);

    // Whether the code writes that text: it reads back as the text, and its glyph draws something. No other code is
    // ever chosen for a character. Subsets number their letters as they like, and have none for most characters.
    bool Writes(const GBuffer& utf16, const GCharCode& code);
    // From now on codes without a glyph will do.
    void AllowMissingGlyphs() { allowsMissingGlyphs_ = true; }

    // Text in other encodings. Status and substitution are those of GEncoding, except that "?" or the encoding's
    // replacement code stands for what can't be converted.
    int32_t ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) override;
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override;
    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    bool HasName(const GBuffer& name) const override { return name == "GFEncoding" || GEncoding::HasName(name); }
    // UTF-16, or "?" and false.
    bool CodeToUnicodeOrReplacement(const GCharCode& code, GBuffer& utf16);
    // False when there is no such character; code is then the replacement code.
    bool UnicodeToCodeBytes(uint32_t unicode, GBuffer& code);
    // False when there is no such character, or when its bytes are several codes.
    bool UnicodeToSingleCode(uint32_t unicode, GCharCode& code);
    // What stands for text that can't be converted into this encoding; false when it has nothing for that.
    virtual bool GetReplacementCode(GCharCode& code) = 0;
    bool GetReplacementCodeBytes(GBuffer& code);
    // What stands for codes without a character.
    virtual uint16_t GetReplacementUnicode() const { return '?'; }

    virtual GSharedObject<GFEncoding> Clone() const = 0;
    virtual void Reset();
    virtual void SetFont(const GFFont& font) { font_ = font; }
    void ResetFont() { SetFont(GFFont()); }
    bool HasFont() const { return !font_.IsEmpty(); }
    bool GetFont(GFFont& font) const;
    // Throws 700021 when there is none.
    const GFFont& GetFontRef() const;

    void SetToUnicode(GFDeferred<GFCMapUnicode> cmap) { toUnicode_ = std::move(cmap); }
    void ClearToUnicode() { toUnicode_ = GFCMapUnicode(); }
    bool HasToUnicode() const { return !toUnicode_->IsEmpty(); }
    bool GetToUnicode(GFCMapUnicode& cmap) const;
    // Reads what was put off, for an encoding that may outlive the sources of that. No answer changes by it.
    virtual void ReadDeferred() const { toUnicode_.Get(); }

    // What the encoding knows without the CMap to Unicode. UnicodeToCode gives only codes that write the character.
    virtual bool CodeToUnicode(const GCharCode& code, GBuffer& utf16) = 0;
    virtual bool UnicodeToCode(uint32_t unicode, GBuffer& code) = 0;
    virtual bool CodeToGlyphName(const GCharCode& code, GBuffer& name) = 0;
    virtual void GlyphNameToCode(const GBuffer& name, GCharCode& code) = 0;
    // From an encoding of the same class.
    virtual int32_t ReEncodeFrom(const GBuffer& in, GFEncoding& source, GBuffer& out) = 0;
    // Whether the character of the code stands in the PDF, or follows from it by rules that all programs know.
    virtual bool IsCharacterTold(const GCharCode&) { return true; }
    // Corrects codes that the CMap to Unicode gave.
    virtual void AdjustCodes(GBuffer&) {}

  protected:
    // False for a code that means nothing.
    bool FindUnicode(const GCharCode& code, GBuffer& utf16);
    void AppendCodes(const GArray<GCharCode>& codes, GBuffer& text) const;
    int32_t ReEncodeThroughUnicode(const GBuffer& in, GEncoding* source, GBuffer& out);
    // Of the names of a character, one that the font has.
    bool ChooseGlyphName(uint16_t unicode, GBuffer& name) const;

    GFFont font_;
    GFDeferred<GFCMapUnicode> toUnicode_;

  private:
    bool FindCode(uint32_t unicode, GBuffer& code);
    bool FindCodeByToUnicode(uint32_t unicode, GBuffer& code);
    int32_t ReEncodeGlyphs(const GBuffer& in, GFEncoding& source, GBuffer& out);
    bool AppendCodeOfGlyph(int32_t gid, const GBuffer& utf16, GBuffer& out);
    bool AppendUnicode(const GBuffer& utf16, GBuffer& out);

    bool allowsMissingGlyphs_ = false;
};
