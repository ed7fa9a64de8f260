#pragma once

#include <cstdint>

#include "model/document/resources/GOResource.h"

class GBuffer;
class GCharCode;
class GFEncoding;
class GFFont;
class GFGlyph;
class GString;
struct GMatrix;
struct GRect;

// A font as page content refers to it. The font program, embedded or found in its place, is loaded when it is first
// asked for. Widths always follow the PDF, also where another font stands in.
class GOFontResource : public GOResource {
  public:
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::FontResource); }

    // Loads the font if needed; false when none can be had.
    virtual bool HasFont() = 0;
    // Throws 1114001 when there is none.
    virtual GFFont& GetFont() = 0;
    // Lets go of the font; it is loaded again when it is needed.
    virtual void ResetFont() {}
    void ResetState() override { ResetFont(); }
    // Throws 1114002 when there is none.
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
    virtual bool LacksGlyphs(const GBuffer& codes) = 0;
};
