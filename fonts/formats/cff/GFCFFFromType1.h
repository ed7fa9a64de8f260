#pragma once

#include <memory>
#include <string_view>

#include "fonts/formats/cff/GFCFFFont.h"
#include "fonts/formats/cff/GFReportCFF.h"
#include "fonts/formats/cff/GFType1Text.h"
#include "foundation/containers/GHashMap.h"

struct FT_FaceRec_;

// Makes a CFF font in memory of a Type 1 font that FreeType has open: a plain one, one for CIDs, or a multiple-master
// font as it is set. The glyphs keep their order, and at first their Type 1 charstrings.
class GFCFFFromType1 : GNonCopyable {
  public:
    // Borrows the face and leaves it as it is.
    explicit GFCFFFromType1(FT_FaceRec_* face);

    // Null when it fails; the report hears why. Few readers take a font whose charstrings aren't made Type 2. With
    // check, those are read once more. The font doesn't depend on the face.
    std::unique_ptr<GFCFFFont> Convert(GFReport& report, bool toType2, bool check);

    // The SID of a standard string, or the next free one for a text that is new.
    int32_t GetSID(std::string_view text);

  private:
    class CIDData;

    bool BuildTopDict(GFCFFFont& font);
    bool ConvertCharStrings(GFCFFFont& font, bool check);

    bool FillType1TopDict(GFCFFDict& top);
    bool AddEncoding(GFCFFDict& top);
    bool BuildEncoding(GFCFFDict& top, uint32_t tag);
    bool AddType1Glyphs(GFCFFDict& top);
    bool AddType1Private(GFCFFDict& top);

    bool FillCIDTopDict(GFCFFDict& top);
    bool AddROS(GFCFFDict& top);
    bool AddFDArray(GFCFFDict& top, const GFCIDHeader& header, CIDData& data);
    bool AddCIDSubrs(GFCFFDict& values, const GFCIDHeader::Dict& source, CIDData& data);
    bool AddCIDGlyphs(GFCFFDict& top, const GFCIDHeader& header, CIDData& data);

    // Values that equal the defaults of CFF are left out.
    void AddFontInfo(GFCFFDict& top);
    void AddFSType(GFCFFDict& top);
    void AddString(GFCFFDict& dict, uint16_t code, const char* text);
    bool AddFontMatrix(GFCFFDict& dict, const GMatrix& matrix);
    bool AddPrivateValues(GFCFFDict& values, const GFType1Hints& hints);
    bool AddDeltaArray(GFCFFDict& dict, uint16_t code, const GArray<double>& values);
    bool AddReal(GFCFFDict& dict, uint16_t code, double value, double usual = 0);
    bool AddNumbers(GFCFFDict& dict, uint16_t code, const GArray<double>& numbers);
    bool AddFontBBox(GFCFFDict& top, const GArray<double>& box);
    bool AddIndex(GFCFFDict& dict, uint16_t code, const GArray<GBuffer>& items);
    // Reports that an operator can't be written; false.
    bool Refuse(const GFCFFDict& dict, uint16_t code);

    FT_FaceRec_* face_;
    bool isCID_;
    GFReportCFF report_;
    GArray<GBuffer> strings_;  // beyond the standard ones
    GHashMap<GBuffer, int32_t> sids_;
};
