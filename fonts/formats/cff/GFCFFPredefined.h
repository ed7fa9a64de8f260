#pragma once

#include <cstdint>
#include <span>

// What CFF fonts name by a number instead of holding it. Texts go by string identifiers (SIDs): the first 391 are the
// standard strings, the others the items of the font's String INDEX.
inline constexpr int32_t kGFCFFStandardStringCount = 391;
inline constexpr int32_t kGFCFFMaxSID = 64999;
extern const char* const GFCFFStandardStrings[kGFCFFStandardStringCount];

// Encodings give the SID for each code, charsets for each glyph. A Top DICT counts both from 0.
enum GFCFFPredefinedTable : uint32_t {
    kGFCFFStandardEncoding = 0,
    kGFCFFExpertEncoding = 1,
    kGFCFFISOAdobeCharset = 2,
    kGFCFFExpertCharset = 3,
    kGFCFFExpertSubsetCharset = 4,
};
inline constexpr int32_t kGFCFFPredefinedEncodings = 2;
inline constexpr int32_t kGFCFFPredefinedCharsets = 3;

extern const std::span<const uint16_t> kGFCFFPredefinedTables[kGFCFFPredefinedEncodings + kGFCFFPredefinedCharsets];

// Null and 0 for a table that doesn't exist.
const uint16_t* GFCFFGetPredefinedTable(uint32_t table);
int32_t GFCFFGetPredefinedTableLength(uint32_t table);
