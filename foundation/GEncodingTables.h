#pragma once

#include <cstdint>
#include <iterator>

// The data behind the encodings.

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

// The Latin character set of PDF: the code of each glyph in the four encodings, 0 for none.
struct GLatinCharacter {
    uint8_t standard;
    uint8_t macRoman;
    uint8_t winAnsi;
    uint8_t pdfDoc;
    const char* glyphName;
};
extern const GLatinCharacter kLatinCharacters[231];

struct GExpertCharacter {
    uint8_t code;
    const char* glyphName;
};
extern const GExpertCharacter kExpertCharacters[165];

// The UTF-16 unit of each code, 0 for none.
extern const uint16_t kMacRomanUnicode[256];
extern const uint16_t kWinAnsiUnicode[256];
extern const uint16_t kPDFDocUnicode[256];
