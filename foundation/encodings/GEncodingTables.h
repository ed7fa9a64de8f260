#pragma once

#include <cstdint>

// The data behind the encodings, all of it read-only: nothing is built at run time.

struct GGlyphName {
    const char* name;
    uint16_t unicode;
};
// In the order of the names' bytes. The second array lists them by Unicode value, the usual name of each value first.
extern const GGlyphName kGlyphNames[];
extern const uint16_t kGlyphNamesByUnicode[];
extern const int32_t kGlyphNameCount;

// Compatibility characters and the single plain character that each stands for, in ascending order.
struct GCharacterAlias {
    uint16_t character;
    uint16_t plain;
};
extern const GCharacterAlias kCharacterAliases[];
extern const int32_t kCharacterAliasCount;

// An encoding of one byte a character. What stands for nothing is 0 or null.
struct GEncodingTable {
    const char* name;
    bool keepsPlainText;
    uint16_t unicodes[256];
    const char* glyphNames[256];
    // The codes by ascending Unicode value and by glyph name. Of several codes for the same one, only that to which it
    // leads back.
    int32_t unicodeCount;
    uint8_t codesByUnicode[256];
    int32_t nameCount;
    uint8_t codesByName[256];
};
extern const GEncodingTable kStandardTable;
extern const GEncodingTable kMacRomanTable;
extern const GEncodingTable kMacExpertTable;
extern const GEncodingTable kWinAnsiTable;
extern const GEncodingTable kPDFDocTable;
