#pragma once

#include <memory>
#include <string>

#include "fonts/access/finding/GFParsedStream.h"
#include "fonts/access/programs/GFFreeType.h"
#include "fonts/access/programs/GFGlyph.h"
#include "fonts/access/programs/GFUnicodeMaps.h"
#include "foundation/containers/GHashMap.h"

class GCharCode;
class GInStream;
class GString;

// The body behind GFFont, which tells what the operations are for: one open FreeType face, and what was asked of it.
// This class knows what all formats have in common; the derived ones know better where their format has more to say.
//
// Opening costs what FreeType needs. Glyphs are loaded one by one and kept. Characters are looked up in the font's own
// maps; tables of them are built only when somebody asks which character a glyph stands for.
//
// Glyphs come without hinting: a thumbnail wants the shapes as they were drawn. Only a few old fonts that put their
// glyphs together by instructions ("tricky" ones) are loaded at a size and hinted.
class GFFontImp : public GFParsedStreamImp {
  public:
    explicit GFFontImp(GFFace face);

    GNameKey GetKindId() const override { return GFKinds::Get().font; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().font || GFParsedStreamImp::IsKindOf(kind);
    }

    // Glyphs.
    int32_t GetGlyphCount() const;
    GFGlyph GetGlyph(int32_t gid);
    bool GetGlyphByName(const std::string& name, int32_t charmapKind, GFGlyph& glyph);
    void SetGlyphAccessRestricted(bool restricted) { isRestricted_ = restricted; }
    bool IsGlyphAccessRestricted() const { return isRestricted_; }
    void AddGlyphAccessUnlock() { ++unlocks_; }
    void RemoveGlyphAccessUnlock() { --unlocks_; }

    // Characters, names and glyphs. Where a GID is the answer, -1 is none.
    virtual int32_t GetGIDForUnicode(const GCharCode& code, int32_t charmapKind);
    virtual int32_t GetGIDForGlyphName(const std::string& name, int32_t charmapKind);
    virtual bool GetUnicode(int32_t gid, int32_t charmapKind, GCharCode& code);
    virtual bool GetGlyphName(int32_t gid, int32_t charmapKind, std::string& name);
    virtual bool GetBuiltInEncoding(GArray<int32_t>& gids);
    virtual int32_t GetCharmapKind() const { return 1; }
    bool HasGlyphName(const std::string& name);
    virtual bool GetGIDForCID(int32_t cid, int32_t& gid);
    virtual bool GetCIDForGID(int32_t gid, int32_t& cid);

    // Names.
    virtual void GetNames(GArray<GString>& names);
    void GetPostScriptName(std::string& name) const;
    bool GetFamilyName(std::string& name) const;
    virtual bool GetStyleName(std::string& name) const;
    virtual bool GetVendorName(GString&) const { return false; }
    virtual bool GetManufacturer(GString&) const { return false; }
    virtual bool GetDesigner(GString&) const { return false; }
    virtual bool GetNotice(GString& notice) const;

    // Metrics and style.
    double GetAscent() const;
    double GetDescent() const;
    double GetLineHeight() const;
    double GetMaxWidth();
    void GetBBox(GRect& box) const;
    virtual double GetItalicAngle() const { return 0; }
    virtual double GetStemH() { return 0; }
    // Measured on the letter I.
    virtual double GetStemV();
    virtual bool IsForceBold() { return false; }
    virtual bool IsSmallCap() const { return false; }
    virtual bool IsScript() const { return false; }
    virtual bool IsSerif() const { return false; }
    bool IsItalic() const;
    bool IsFixedPitch() const;

    // Embedding. GetFSType answers whether the font has flags that say what it may be used for.
    virtual bool GetFSType(int32_t& flags) const;
    bool IsEmbeddingAllowed(int32_t use) const;
    virtual void GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind);

    FT_FaceRec_* GetFace() const { return face_.Get(); }

  protected:
    // Has FreeType load a glyph; false when it can't.
    virtual bool LoadSlot(int32_t gid);
    // The steps of the look-ups above. Codes have 2 or 4 bytes.
    virtual int32_t GetGIDByUnicodeMap(const GCharCode& code, int32_t charmapKind);
    virtual bool GetUnicodeByMap(int32_t gid, int32_t charmapKind, GCharCode& code);
    int32_t GetGIDByNameIndex(const std::string& name);
    bool GetFreeTypeGlyphName(int32_t gid, std::string& name) const;
    bool GetFreeTypeCollection(std::string& registry, std::string& ordering, int32_t& supplement) const;

    GFFace face_;
    double scale_;  // from font units to glyph space

  private:
    GSharedObject<GFGlyphImp> LoadGlyph(int32_t gid);

    bool isSized_ = false;
    bool isRestricted_ = false;
    int32_t unlocks_ = 0;
    GHashMap<int32_t, GFGlyph> glyphs_;
    std::unique_ptr<GFUnicodeMaps> maps_;
};

// Whether flags (the fsType of OpenType fonts) allow a use: 1 to show and print, 2 also to edit, 3 and 4 the same with
// a part of the font.
bool GFIsEmbeddingAllowed(int32_t fsType, uint32_t use);
