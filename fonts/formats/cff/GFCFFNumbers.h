#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"

// The numbers of DICTs. The first byte tells the form:
//
//     32..246    -107 to 107           28   16 bits follow
//     247..250   108 to 1131           29   32 bits follow
//     251..254   -108 to -1131         30   a real follows, as decimal text with four bits for a character
//
// Charstrings share all of them but 29 and 30.
inline constexpr uint8_t kGFCFFLead16 = 28;
inline constexpr uint8_t kGFCFFLead32 = 29;
inline constexpr uint8_t kGFCFFLeadReal = 30;
inline constexpr uint8_t kGFCFFLeadSmall = 32;
inline constexpr uint8_t kGFCFFLeadPositive = 247;
inline constexpr uint8_t kGFCFFLeadNegative = 251;
inline constexpr uint8_t kGFCFFLeadFixed = 255;  // of charstrings only: 32 bits follow

// The number that starts at bytes, and how many bytes it has; -1 when there is none, or it doesn't end before end.
int32_t GFCFFDecodeNumber(const uint8_t* bytes, const uint8_t* end, double& value);

// In the shortest form; always true.
bool GFCFFAppendInteger(GBuffer& out, int32_t value);
// With nine significant digits. False, and nothing appended, for NaN and infinity.
bool GFCFFAppendReal(GBuffer& out, double value);
// In the form that has exactly size bytes; false when that can't hold the value.
bool GFCFFEncodeFixedInteger(uint8_t* out, int32_t value, int32_t size);

// Counts and offsets outside of DICTs are plain big-endian numbers. 0 for a width other than 1 to 4.
uint32_t GFCFFReadBigEndian(const uint8_t* bytes, int32_t width);
// False, and nothing appended, when the value doesn't fit. The width 0 appends nothing and succeeds.
bool GFCFFAppendUnsigned(GBuffer& out, uint64_t value, int32_t width);
