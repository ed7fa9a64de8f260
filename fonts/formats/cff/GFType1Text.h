#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/containers/GArray.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"

// What FreeType reads in Type 1 fonts but keeps to itself, taken from their text once more. That is PostScript, which
// nobody runs: a key is a name, and its value what follows it. Values that are missing or no numbers keep their
// defaults.

inline constexpr GMatrix kGFUsualFontMatrix = {0.001, 0, 0, 0.001, 0, 0};

// The hints of a Private dictionary, with the defaults of both Type 1 and CFF.
struct GFType1Hints {
    GArray<double> blueValues;
    GArray<double> otherBlues;
    GArray<double> familyBlues;
    GArray<double> familyOtherBlues;
    GArray<double> stemSnapH;
    GArray<double> stemSnapV;
    double blueScale = 0.039625;
    double expansionFactor = 0.06;
    int32_t blueShift = 7;
    int32_t blueFuzz = 1;
    int32_t stdHW = 0;
    int32_t stdVW = 0;
    int32_t languageGroup = 0;
    bool forceBold = false;
};

// From the part of a plain font that isn't encrypted.
struct GFType1ClearText {
    GMatrix matrix = kGFUsualFontMatrix;
    double strokeWidth = 0;
};
GFType1ClearText GFReadType1ClearText(std::string_view program);

// A font for CIDs is a text, and data behind "(Binary) n StartData", or "(Hex)". In the data lie a map with the number
// of a dictionary and an offset for each CID, a map of offsets for the subroutines of each dictionary, and the
// charstrings. Each map has one entry more, at which the last charstring ends.
struct GFCIDHeader {
    struct Dict {
        GMatrix matrix = kGFUsualFontMatrix;  // with that of the whole font applied
        int32_t paintType = 0;
        GFType1Hints hints;
        std::string runInt;  // the procedure that runs the charstrings
        int32_t lenIV = 4;   // the bytes before each charstring; negative: they aren't encrypted
        int32_t subrMapOffset = 0;
        int32_t sdBytes = 0;
        int32_t subrCount = 0;
    };

    std::string fontName;
    double fontVersion = 0;
    int32_t fontType = 0;
    GArray<double> xuid;
    int32_t cidMapOffset = 0;
    int32_t fdBytes = 0;
    int32_t gdBytes = 0;
    int32_t cidCount = 0;
    int32_t dictCount = 0;  // as the font says
    GArray<Dict> dicts;     // so many, but at most kMaxCIDFontDicts

    std::string_view data;  // of the program, to its end
    bool isHex = false;
};
GFCIDHeader GFReadCIDHeader(std::string_view program);

// The bytes for the hexadecimal digits in a text; all else is passed over.
GBuffer GFDecodeType1Hex(std::string_view text);
// Decrypts a charstring, and takes off the bytes that were put before it. There must be that many.
GBuffer GFDecryptCharString(std::string_view cipher, int32_t lenIV);
