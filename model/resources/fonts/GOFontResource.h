#pragma once

#include <cstdint>
#include <vector>

#include "model/document/resources/GOResource.h"

class GBuffer;
class GCharCode;
class GFEncoding;
class GFFont;
class GFGlyph;
class GString;
struct GMatrix;
struct GRect;

enum class GOFontType : int32_t { Type1, TrueType, Type3, Type0, MultipleMaster };

// A font as page content refers to it. The font program, embedded or found in its place, is loaded when it is first
// asked for. Widths always follow the PDF, also where another font stands in.
class GOFontResource : public GOResource {
  public:
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::FontResource); }

    virtual GOFontType GetFontType() const = 0;

    // Takes the embedded program or finds another font, unless that is done. All that needs the font calls it.
    virtual void LoadFont() = 0;
    // Loads the font if needed; false when none can be had.
    virtual bool HasFont() = 0;
    // Throws 1114001 when there is none.
    virtual GFFont& GetFont() = 0;
    // Lets go of the font; it is loaded again when it is needed.
    virtual void ResetFont() {}
    void ResetState() override { ResetFont(); }
    // Lent until any other font is used: who keeps it counts it. Throws 1114002 when there is none.
    virtual GFEncoding* GetEncoding() = 0;
    // 1 for vertical writing.
    virtual int32_t GetWritingMode() { return 0; }
    virtual void GetName(GString& name, bool withoutSubsetTag) = 0;

    // From glyph space to text space.
    virtual void GetFontMatrix(GMatrix& matrix) = 0;
    // The height of an "M" in glyph space.
    virtual double GetMHeight() = 0;

    // -1 when the font has no glyph for the code.
    virtual int32_t GetGlyphID(const GCharCode& code) = 0;
    // False when there is no font.
    virtual bool FillGlyph(const GCharCode& code, GFGlyph& glyph) = 0;
    // 0 the code has a glyph of its own, 1 there is no font, 2 there is no glyph.
    virtual int32_t GetGlyphStatus(const GCharCode& code) = 0;
    // Whether letters of a text in these codes would be missing, or lie on one another: many PDFs give widths only to
    // the codes that they use.
    virtual bool LacksGlyphs(const GBuffer& codes) = 0;

    // The program in the PDF. One that is there counts even if it can't be read, and the glyphs of Type 3 count as one.
    virtual bool IsEmbedded() = 0;
    // Whether the name begins with the tag of a subset.
    virtual bool IsSubset() = 0;
    // Writes the installed font that the text is drawn with into the PDF; true also when there is a program already.
    // False, and nothing changes, for Type 3, for a font that only stands in, that forbids it, that PDF can't hold,
    // that doesn't fit the Subtype, or whose glyphs for the PDF's codes are a guess. Both changes throw 1122100 where
    // the document forbids them.
    virtual bool EmbedFont() = 0;
    // Throws 1114005 for Type 3, and for a font whose codes mean nothing to viewers without the program.
    virtual void UnembedFont() = 0;

    // Names of fonts. A PDF has them as bytes in whatever encoding their writer's system had.
    static void DecodeFontName(const GBuffer& bytes, GString& name);
    // Takes away the tags of subsets: six capital letters and a plus sign, as often as they stand there.
    static void StripSubsetPrefix(GBuffer& name);
    // One of the 14 fonts that every viewer has, by its PDF name.
    static bool IsStandardFont(const GString& name);
    // For one of those, or any of its aliases: the other fonts with the same widths and much the same look, the closest
    // first.
    static std::vector<GString> GetStandardFontAliasList(const GString& name);

    // Whether codes of one byte won't do for showing the text in that font. With allGlyphs, they have to reach every
    // glyph of a CFF font.
    static bool NeedsCompositeFont(const GFFont& font, bool allGlyphs, const GString& text, bool force);
};
