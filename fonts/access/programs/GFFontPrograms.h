#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBigEndian.h"
#include "foundation/memory/GBuffer.h"

class GFFontImp;
class GInStream;
struct FT_FaceRec_;

// The programs of open fonts, in the forms in which PDF embeds them. All streams own what they read from.

inline constexpr uint32_t kGFTableCFF = GFourCharacters("CFF ");
inline constexpr uint32_t kGFTableGSUB = GFourCharacters("GSUB");

std::unique_ptr<GInStream> GFOpenBytes(GBuffer&& bytes);

// The whole file that a font was opened from.
GBuffer GFReadFaceData(const GFFontImp& font);
// The same; where the file is in memory, as it nearly always is, the bytes are only borrowed from the face.
GBuffer GFBorrowFaceData(FT_FaceRec_* face);
bool GFHasSfntTable(const GFFontImp& font, uint32_t tag);
// A table of a TrueType or OpenType font; empty when it has none.
GBuffer GFReadSfntTable(const GFFontImp& font, uint32_t tag);
// A TrueType or OpenType font as a file of its own, also when it lies in a collection. Throws 700022 when its tables
// add up to more than a font may have.
GBuffer GFReadStandaloneSfnt(const GFFontImp& font);

// The parts of a Type 1 font: readable text to the word "eexec" and the space behind it, the encrypted part, and the
// zeros at the end with what follows them. False when there is no such word. Headers of segments say it themselves,
// and don't count.
bool GFGetType1Lengths(const GBuffer& program, int32_t& length1, int32_t& length2, int32_t& length3);
// A Type 1 font without the headers of its segments (as PC files have them) and with its encrypted part as bytes, not
// as hexadecimal text. A program in this form already stays as it is.
GBuffer GFCleanType1(GBuffer program);
