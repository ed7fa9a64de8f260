#include "report/texts/GrTextHelpers.h"

#include <cmath>

#include "foundation/GLimits.h"
#include "foundation/containers/GRangeList.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/geometry/GGeometry.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/messages/GException.h"
#include "foundation/messages/GStringTables.h"

bool GrRectAlmostEqual(const GRect& a, const GRect& b) {
    return GIsClose(a.x0, b.x0) && GIsClose(a.x1, b.x1) && GIsClose(a.y0, b.y0) && GIsClose(a.y1, b.y1);
}

void GrRectToText(const GRect& rect, GString& out) {
    const auto low = [](double side) { return side == -HUGE_VAL ? "NegInf" : GString(side, GBuffer("%.15g")); };
    const auto high = [](double side) { return side == HUGE_VAL ? "PosInf" : GString(side, GBuffer("%.15g")); };
    out = low(rect.x0) + " " + low(rect.y0) + " " + high(rect.x1) + " " + high(rect.y1);
}

void GrRangesToText(const GRangeList& ranges, GString& out, int32_t offset) {
    ranges.ToString(out, offset, ",", "-");
}

void GrAppendText(GString& out, const GString& more) {
    out += more;
    if (out.GetBytes().GetLength() > kMaxReportTextBytes) throw GSimpleException(kErrorInvalidData);
}

GString GrGetCurrentLanguage() {
    GString language;
    GGetCurrentLanguage(language);
    return language;
}

GBuffer GrGetLanguageID(const GString& language) {
    return language.EncodeToBuffer(GASCIIEncoding::GetGlobal());
}
