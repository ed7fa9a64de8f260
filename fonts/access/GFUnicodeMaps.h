#pragma once

#include <cstdint>
#include <string>

#include "foundation/GHashMap.h"

template <class T>
class GArray;
class GCharCode;
struct FT_FaceRec_;

// Which glyph a font has for a Unicode value, and which value a glyph stands for. Both are gathered from several
// sources in order of trust: what an earlier source has set stays. Within one source the lowest glyph wins for a value,
// and for a glyph the value that people would write.
class GFUnicodeMaps {
  public:
    // These are sources. Of character maps, Unicode and Apple Roman ones are read; the first form takes the current
    // one.
    void AddCharmap(FT_FaceRec_* face);
    void AddCharmap(FT_FaceRec_* face, int32_t platform, int32_t encoding);
    void AddGlyphNames(FT_FaceRec_* face);

    // -1 when there is none.
    int32_t GetGID(uint32_t unicode) const { return Get(toGID_, static_cast<int32_t>(unicode)); }
    int32_t GetUnicode(int32_t gid) const { return Get(toUnicode_, gid); }
    // As a code of 2 or 4 bytes; false when there is none.
    bool GetUnicode(int32_t gid, GCharCode& code) const;
    // Calls visit(gid, unicode) for all glyphs.
    template <class Visit>
    void ForEachGlyph(Visit visit) const {
        for (const auto& [gid, character] : toUnicode_) visit(gid, character.value);
    }
    // For a glyph that stands for the same character as another one.
    void CopyUnicode(int32_t gid, int32_t toGID);

  private:
    struct Mapped {
        int32_t value = -1;
        int32_t source = 0;  // the source that set it
    };
    using Map = GHashMap<int32_t, Mapped>;

    static int32_t Get(const Map& map, int32_t key) {
        const Mapped* mapped = map.Find(key);
        return mapped ? mapped->value : -1;
    }
    void Add(int32_t unicode, int32_t gid);

    Map toGID_;
    Map toUnicode_;
    int32_t source_ = 0;
    int32_t codesRead_ = 0;
};

// The character of a byte in fonts for the Macintosh; 0 for none.
int32_t GFGetMacRomanUnicode(uint32_t code);

// The character that a glyph's name says; 0 for none.
uint16_t GFGetUnicodeOfGlyphName(const std::string& name);

// FreeType's name of a glyph, of any length; false when the font has no names.
bool GFGetFreeTypeGlyphName(FT_FaceRec_* face, int32_t gid, std::string& name);

// The GIDs of the codes 0 to 255 in the current character map, -1 for none. Symbol fonts keep them in a higher page.
void GFFillCodeTableFromCharmap(FT_FaceRec_* face, GArray<int32_t>& gids);
