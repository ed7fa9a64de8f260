#pragma once

#include <cstdint>

#include "foundation/text/GString.h"

class GRangeList;
struct GRect;

// Side by side within the default tolerance.
bool GrRectAlmostEqual(const GRect& a, const GRect& b);

// "0 0.5 612 792"; an unbounded side is "NegInf" or "PosInf".
void GrRectToText(const GRect& rect, GString& out);
// "1-3,7", with the offset added to every number.
void GrRangesToText(const GRangeList& ranges, GString& out, int32_t offset);

// Throws GSimpleException 2452 when the text grows beyond kMaxReportTextBytes.
void GrAppendText(GString& out, const GString& more);

GString GrGetCurrentLanguage();
// A language as the key of its texts.
GBuffer GrGetLanguageID(const GString& language);
