#include "report/texts/GrValueSupport.h"

#include <cmath>
#include <cstdio>
#include <limits>

#include "foundation/GGuards.h"
#include "foundation/geometry/GUnitOfMeasure.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/text/GNumberText.h"
#include "platform/files/GPathName.h"
#include "report/texts/GrMessages.h"
#include "report/texts/GrReportItemString.h"
#include "report/texts/GrTextHelpers.h"
#include "report/values/GrCompoundValues.h"
#include "report/values/GrResourceValues.h"
#include "report/values/GrSimpleValues.h"
#include "report/values/GrValueFileInfo.h"

namespace GrValueSupport {

static GBuffer FormatNumber(double number, int32_t precision) {
    GBuffer text;
    if (precision >= 0) {
        text.SetRealDigits(number, uint32_t(precision));
    } else if (number == GToInt32(number)) {
        text.SetInt(GToInt32(number));
    } else {
        GFormatPDFReal(number, text, false);
    }
    return text;
}

void ToText(const GrValue& value, GString& out, int32_t precision) {
    GrValueToTextVisitor visitor(out, precision);
    value.Accept(visitor);
}

void SnapNumber(double& number, int32_t precision) {
    constexpr size_t kDecimals = 5;
    constexpr double kLastDecimal = 1e-5;
    if (GToInt32(number) == 0) return;
    const GBuffer printed = FormatNumber(number, precision);
    const std::string_view text = printed.GetView();
    if (text.size() <= kDecimals || text[text.size() - kDecimals - 1] != '.') return;
    if (text.ends_with("001")) number = printed.Substring(0, printed.GetLength() - 1).ToDouble();
    if (text.ends_with("999")) number += std::copysign(kLastDecimal, number);
}

void FormatCoordinate(double number, int32_t precision, GString& out) {
    out += FormatNumber(number, precision).GetCString();
}

void JoinNumbers(const GArray<double>& numbers, const GString& opening, const GString& separator,
                 const GString& closing, int32_t precision, GString& out) {
    out = opening;
    for (int32_t i = 0; i < numbers.GetCount(); ++i) {
        if (i > 0) out += separator;
        FormatCoordinate(numbers[i], precision, out);
    }
    out += closing;
}

GString BoolText(bool flag) {
    return GGetString(flag ? kGrMessageTrue : kGrMessageFalse);
}

void AppendUnitName(GString& out) {
    out += " " + GUnitOfMeasure::GetCurrentName();
}

GString FormatArea(double area) {
    GString text = GGetString(kGrMessageArea);
    text.Substitute2(FormatAreaNumber(area), GUnitOfMeasure::GetCurrentName());
    return text;
}

GString FormatAreaNumber(double area) {
    const int32_t unit = GUnitOfMeasure::GetCurrent();
    const int decimals = unit == GUnitOfMeasure::kPoints ? 0 : unit == GUnitOfMeasure::kInches ? 4 : 2;
    const double points = GUnitOfMeasure::GetPointsPerUnit();
    char text[std::numeric_limits<double>::max_exponent10 + 16];
    std::snprintf(text, sizeof text, "%.*f", decimals, area / (points * points));
    return text;
}

void GrValueToTextVisitor::AppendText(const GString& text) {
    if (tableDepth_ == 0) {
        out_ = text;
        return;
    }
    if (needsSeparator_) out_ += ", ";
    GrAppendText(out_, text);
    needsSeparator_ = true;
}

double GrValueToTextVisitor::ConvertLength(double points) const {
    const double pointsPerUnit = unitDepth_ > 0 ? GUnitOfMeasure::GetPointsPerUnit() : 1;
    if (pointsPerUnit == 1) return points;
    double length = points / pointsPerUnit;
    SnapNumber(length, precision_);
    return length;
}

void GrValueToTextVisitor::VisitNumber(const GrValueNumber& value) {
    AppendText(FormatNumber(ConvertLength(value.GetNumber()), precision_).GetCString());
}

void GrValueToTextVisitor::VisitString(const GrValueString& value) {
    AppendText(value.GetText());
}

void GrValueToTextVisitor::VisitStringID(const GrValueStringID& value) {
    AppendText(value.GetText());
}

void GrValueToTextVisitor::VisitBool(const GrValueBool& value) {
    AppendText(BoolText(value.GetFlag()));
}

void GrValueToTextVisitor::VisitBuffer(const GrValueBuffer& value) {
    GString text;
    if (!GString::DecodeDetect(value.GetBuffer(), text)) text.Clear();
    AppendText(text);
}

void GrValueToTextVisitor::VisitRect(const GrValueRect& value) {
    GString text;
    value.GetText(text, *this, precision_);
    AppendText(text);
}

void GrValueToTextVisitor::VisitComparator(const GrValueComparator& value) {
    AppendText(value.GetText());
}

void GrValueToTextVisitor::EndTable(const GrValueTable&) {
    if (--tableDepth_ == 0) needsSeparator_ = false;
}

void GrValueToTextVisitor::VisitSize(const GrValueSize& value) {
    GString text;
    value.GetText(text, *this, precision_);
    AppendText(text);
}

void GrValueToTextVisitor::VisitColorSpace(const GrValueColorSpace& value) {
    GString text;
    value.GetText(text);
    AppendText(text);
}

void GrValueToTextVisitor::VisitFileInfo(const GrValueFileInfo& value) {
    AppendText(GPathName(value.GetInfo().path).GetFileName());
}

void GrValueToTextVisitor::VisitInkCoverage(const GrValueInkCoverage& value) {
    GString text = "Area=" + FormatArea(value.GetArea());
    for (const GrInkCoverageEntry& ink : value.GetEntries()) {
        GrAppendText(text, "; " + ink.name + "=" + FormatArea(ink.level));
    }
    AppendText(text);
}

void GrValueToTextVisitor::VisitObjectInfo(const GrValueObjectInfo& value) {
    GString text;
    GrRectToText(value.GetBBox(), text);
    AppendText(text);
}

void GrValueToTextVisitor::EndWithUnit(const GrValueWithUnit&) {
    if (--unitDepth_ == 0) AppendUnitName(out_);
}

void GrValueToTextVisitor::VisitReportItemString(const GrValueReportItemString& value) {
    AppendText(value.GetItemString().GetText());
}

}  // namespace GrValueSupport
