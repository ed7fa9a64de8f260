#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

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
    int32_t GetGID(uint32_t unicode) const { return toGID_.Get(unicode); }
    int32_t GetUnicode(int32_t gid) const { return toUnicode_.Get(static_cast<uint32_t>(gid)); }
    // As a code of 2 or 4 bytes; false when there is none.
    bool GetUnicode(int32_t gid, GCharCode& code) const;
    // Calls visit(gid, unicode) for all glyphs.
    template <class Visit>
    void ForEachGlyph(Visit visit) const {
        for (int32_t gid = 0; gid < toUnicode_.GetEnd(); ++gid) {
            if (const int32_t unicode = GetUnicode(gid); unicode >= 0) visit(gid, unicode);
        }
    }
    // For a glyph that stands for the same character as another one.
    void CopyUnicode(int32_t gid, int32_t toGID);

  private:
    // Characters and glyphs both end below 2^21, and their numbers lie close together: tens of thousands in a Chinese
    // font. So they index pages, which are made as they are needed.
    struct Mapped {
        int32_t value : 22 = -1;
        uint32_t source : 10 = 0;  // the source that set it
    };
    class Map {
      public:
        int32_t Get(uint32_t key) const {
            const size_t page = key / kPageSize;
            return page < pages_.size() && pages_[page] ? (*pages_[page])[key % kPageSize].value : -1;
        }
        Mapped& operator[](int32_t key);
        int32_t GetEnd() const { return static_cast<int32_t>(pages_.size() * kPageSize); }

      private:
        static constexpr size_t kPageSize = 256;
        std::vector<std::unique_ptr<std::array<Mapped, kPageSize>>> pages_;
    };

    void Add(int32_t unicode, int32_t gid);

    Map toGID_;
    Map toUnicode_;
    uint16_t source_ = 0;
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
