#pragma once

#include <optional>

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFFontImp.h"
#include "fonts/access/programs/GFSfntFontImp.h"

// A TrueType font. Such fonts have several character maps, which often disagree: those for Unicode, one for the
// Macintosh, one of symbols. Characters are looked up in two tables. The first holds the Unicode maps and what the
// names of glyphs say; the Macintosh map joins it where the two agree on most glyphs, and else makes the second.
//
// A character that the font's own map for Windows has needs no tables, and most do.
class GFFontTrueTypeImp : public GFSfntFontImp<GFFontImp> {
  public:
    using GFSfntFontImp::GFSfntFontImp;

    GNameKey GetKindId() const override { return GFKinds::Get().fontTrueType; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().fontTrueType || GFFontImp::IsKindOf(kind);
    }

    int32_t GetGIDForGlyphName(const std::string& name, int32_t charmapKind) override;
    bool GetGlyphName(int32_t gid, int32_t charmapKind, std::string& name) override;
    bool GetBuiltInEncoding(GArray<int32_t>& gids) override;
    int32_t GetCharmapKind() const override;

    // The glyph that replaces another one in vertical writing; the same one when there is none.
    int32_t GetVerticalGID(int32_t gid);
    bool HasVerticalGlyphs() { return !GetVerticalGlyphs().IsEmpty(); }

    void GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) override;

  protected:
    bool LoadSlot(int32_t gid) override;
    int32_t GetGIDByUnicodeMap(const GCharCode& code, int32_t charmapKind) override;
    bool GetUnicodeByMap(int32_t gid, int32_t charmapKind, GCharCode& code) override;

  private:
    struct Maps {
        GFUnicodeMaps primary;
        GFUnicodeMaps secondary;
        bool knowVerticalGlyphs = false;
    };

    bool IsMacRomanApart();
    bool HasFewParts(int32_t gid, int32_t& left);
    int32_t CountDisagreements() const;
    int32_t CountContradictions(const GFUnicodeMaps& macRoman, int32_t limit);
    Maps& GetMaps();
    void AddVerticalGlyphs(Maps& maps);
    const GHashMap<int32_t, int32_t>& GetVerticalGlyphs();

    std::optional<bool> isMacRomanApart_;
    std::unique_ptr<Maps> maps_;
    std::optional<GHashMap<int32_t, int32_t>> verticalGlyphs_;
};

class GFFontTrueType : public GFTypedStream<GFFontTrueTypeImp, &GFKinds::fontTrueType, kGFNotTrueType, GFFont> {
  public:
    using GFTypedStream::GFTypedStream;
    // Writing mode 1 is vertical; in any other, every glyph stays.
    int32_t GetVerticalGID(int32_t gid, int32_t writingMode) const;
    bool HasVerticalGlyphs(int32_t writingMode) const;
};
