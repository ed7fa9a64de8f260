#pragma once

#include <cstdint>

#include "foundation/encodings/GEncoding.h"

template <class T>
class GArray;

// UTF-16 in the machine's byte order, the encoding in which all others meet. Its codes are single units of 2 bytes,
// most significant first. It also keeps the list of glyph names; names that spell a code point in digits are not in it.
class GUnicodeEncoding : public GEncoding {
  public:
    static GUnicodeEncoding* GetGlobal();

    int32_t ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) override;
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override;
    int32_t ToMacRoman(const GBuffer& in, GBuffer& out) override;
    int32_t ToASCII(const GBuffer& in, GBuffer& out) override;
    int32_t ToWinAnsi(const GBuffer& in, GBuffer& out) override;
    int32_t ToPDFDoc(const GBuffer& in, GBuffer& out) override;
    int32_t ToPlatform(const GBuffer& in, GPlatformEncoding* target, GBuffer& out) override;
    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override;
    void Normalize(GBuffer& text) override { NormalizeComposed(text); }
    int32_t TerminatedLength(const void* text) const override;

    // All glyph names of a code, the usual one first.
    void GetGlyphNames(const GCharCode& code, GArray<GBuffer>& names);
    // The plain character that a compatibility character stands for; false when there is none.
    bool GetAlias(const GCharCode& code, GCharCode& alias);
    // Canonical composition (form C).
    void NormalizeComposed(GBuffer& utf16);

    // Whether the text leaves no mark: blanks, controls and the like.
    static bool IsBlank(const GBuffer& utf16);

    // The Unicode value of a glyph name, or 0.
    static uint16_t FindUnicode(const GBuffer& glyphName);

  private:
    GUnicodeEncoding() = default;
};
