#pragma once

#include <string>

#include "fonts/access/finding/GFParsedStream.h"

class GCharCode;
class GFFontImp;
class GFGlyph;
class GInStream;
class GString;
struct GRect;

// A counted handle of a font. Everything but IsCompatible throws 700010 when it is empty. Lengths are in a space where
// 1000 units make the font size.
//
// Glyphs have numbers (GIDs); charmapKind says which of a TrueType font's character maps the caller works with: what
// GetCharmapKind gives, or 2, or 0. Other fonts ignore it.
class GFFont : public GFTypedStream<GFFontImp, &GFKinds::font, kGFFormatNotSupported> {
  public:
    using GFTypedStream::GFTypedStream;
    GFFont() = default;
    // A restricted font gives glyphs only while a GFGlyphAccessUnlock lives. That holds for all handles of the body.
    GFFont(const GFParsedStream& other, bool restricted);

    // Glyphs.
    int32_t GetGlyphCount() const;
    // A GID without a usable outline gives the glyph of GID 0. Throws 700011 when restricted, 700050 without such a
    // GID.
    GFGlyph GetGlyph(int32_t gid) const;
    bool IsGlyphAccessRestricted() const;

    // From characters and names to glyphs and back. The GID is -1 when the answer is false.
    bool GetGIDForUnicode(const GCharCode& code, int32_t charmapKind, int32_t& gid) const;
    bool GetGIDForGlyphName(const std::string& name, int32_t charmapKind, int32_t& gid) const;
    bool GetUnicode(int32_t gid, int32_t charmapKind, GCharCode& code) const;
    bool GetGlyphName(int32_t gid, int32_t charmapKind, std::string& name) const;
    bool HasGlyphName(const std::string& name) const;
    // Fonts for CIDs may number their glyphs in another way. False when there is no such glyph.
    bool GetGIDForCID(int32_t cid, int32_t& gid) const;
    bool GetCIDForGID(int32_t gid, int32_t& cid) const;
    // The GIDs of the codes 0 to 255, -1 for none. False when the font has no encoding of its own.
    bool GetBuiltInEncoding(GArray<int32_t>& gids) const;
    // 0: only Unicode maps, 1: also one of a symbol or Macintosh font, 2: only such.
    int32_t GetCharmapKind() const;

    // Names.
    virtual void GetNames(GArray<GString>& names) const;
    void GetPostScriptName(std::string& name) const;
    bool GetFamilyName(std::string& name) const;

    // Metrics and style.
    double GetAscent() const;
    double GetDescent() const;
    double GetLineHeight() const;
    double GetMaxWidth() const;
    void GetBBox(GRect& box) const;
    double GetItalicAngle() const;
    double GetStemH() const;
    double GetStemV() const;
    bool IsForceBold() const;
    bool IsFixedPitch() const;
    bool IsItalic() const;
    bool IsSerif() const;
    bool IsScript() const;
    bool IsSmallCap() const;

    // Embedding. The stream is replaced by one over the program, the kind says of which format that is.
    void GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) const;
    // Use 1 shows and prints, 2 edits, 3 and 4 do so with a part of the font.
    bool IsEmbeddingAllowed(int32_t use) const;
};

// Gives access to the glyphs of a restricted font for as long as it lives.
class GFGlyphAccessUnlock : GNonCopyable {
  public:
    explicit GFGlyphAccessUnlock(const GFFont& font);
    ~GFGlyphAccessUnlock();

  private:
    GFFont font_;
};
