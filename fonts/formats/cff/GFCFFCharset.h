#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"

class GFCFFFont;
class GFCFFObject;
class GFReport;
class GFReportCFF;

// The SID of the name of each glyph of a font; in a font for CIDs, its CID. After a problem, which is reported, it
// holds what could be read.
//
// In a file the list begins with glyph 1, behind a byte for its format: 0 gives each SID, 1 and 2 give ranges as their
// first SID and the number of those that follow it, in one byte or two.
class GFCFFCharset {
  public:
    GFCFFCharset(const GFCFFFont& font, int32_t topDict, GFReport& report) { Read(font, topDict, report); }

    void Read(const GFCFFFont& font, int32_t topDict, GFReport& report);
    // id: 0 ISOAdobe, 1 Expert, 2 ExpertSubset.
    void SetPredefined(int32_t id, int32_t glyphCount, GFReport& report);

    const GArray<int32_t>& GetSIDs() const { return sids_; }
    // The first glyph with that SID, or -1.
    int32_t GetGID(int32_t sid);

  private:
    void Clear();
    void ReadOperand(const GFCFFObject& operand, int32_t glyphCount, GFReportCFF& report);
    // Both answer where they have stopped.
    int32_t ReadList(const GBuffer& bytes, int32_t glyphCount);
    int32_t ReadRanges(const GBuffer& bytes, int32_t countSize, int32_t glyphCount);

    GArray<int32_t> sids_;
    GHashMap<int32_t, int32_t> gids_;  // filled when first asked
};

// Both writers replace out. Where there is nothing to say, that is one byte: the number 0, as operand for the DICT.

// In the shortest format; sids begins with that of glyph 0.
void GFCFFWriteCharset(const GArray<int32_t>& sids, GBuffer& out);

struct GFCFFEncodedGlyph {
    int32_t code = 0;
    int32_t sid = 0;
};
// glyphs is by GID. The format lists a code for each of the glyphs 1 to 255, 0 for those without one; later glyphs go
// by SID in a supplement. False when that was too long, and only its lowest 255 codes are written.
bool GFCFFWriteEncoding(const GHashMap<int32_t, GFCFFEncodedGlyph>& glyphs, GBuffer& out);
