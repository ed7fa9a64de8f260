#pragma once

#include "foundation/containers/GArray.h"
#include "foundation/text/GString.h"
#include "report/values/GrValue.h"

// Values as a report shows them: lengths in the user's unit of measure, messages in the user's language.
namespace GrValueSupport {

// Whole numbers without a fraction, others with up to five digits. Any other precision is a number of digits.
inline constexpr int32_t kAutomaticPrecision = -1;

// Replaces out, except that a table is appended to it and a value without a text leaves it alone.
void ToText(const GrValue& value, GString& out, int32_t precision);

class GrValueToTextVisitor : public GrValueVisitor {
  public:
    GrValueToTextVisitor(GString& out, int32_t precision) : out_(out), precision_(precision) {}

    // The text of one value: in a table the next of a list, otherwise all there is.
    void AppendText(const GString& text);
    // Inside a value with a unit, points become the current unit.
    double ConvertLength(double points) const;

    void VisitEmpty(const GrValueEmpty&) override {}
    void VisitNumber(const GrValueNumber& value) override;
    void VisitString(const GrValueString& value) override;
    void VisitStringID(const GrValueStringID& value) override;
    void VisitBool(const GrValueBool& value) override;
    void VisitBuffer(const GrValueBuffer& value) override;
    void VisitRect(const GrValueRect& value) override;
    void VisitComparator(const GrValueComparator& value) override;
    void BeginTable(const GrValueTable&) override { ++tableDepth_; }
    void EndTable(const GrValueTable& value) override;
    void VisitSize(const GrValueSize& value) override;
    void VisitColorSpace(const GrValueColorSpace& value) override;
    void VisitFileInfo(const GrValueFileInfo& value) override;
    void VisitInkCoverage(const GrValueInkCoverage& value) override;
    void VisitObjectInfo(const GrValueObjectInfo& value) override;
    void BeginWithUnit(const GrValueWithUnit&) override { ++unitDepth_; }
    void EndWithUnit(const GrValueWithUnit& value) override;
    void VisitReportItemString(const GrValueReportItemString& value) override;
    void VisitViewingMode(const GrValueViewingMode&) override {}

  private:
    GString& out_;
    const int32_t precision_;
    int32_t tableDepth_ = 0;
    int32_t unitDepth_ = 0;
    bool needsSeparator_ = false;
};

inline void AppendText(GrValueToTextVisitor& visitor, const GString& text) {
    visitor.AppendText(text);
}
inline double ConvertLength(const GrValueToTextVisitor& visitor, double points) {
    return visitor.ConvertLength(points);
}

// Takes away what a change of unit leaves in the fifth decimal: 12.34001 and 12.33999 become 12.34.
void SnapNumber(double& number, int32_t precision);
// Appends.
void FormatCoordinate(double number, int32_t precision, GString& out);
// Replaces out.
void JoinNumbers(const GArray<double>& numbers, const GString& opening, const GString& separator,
                 const GString& closing, int32_t precision, GString& out);
GString BoolText(bool flag);
void AppendUnitName(GString& out);
// Square points in the current unit, with its name and without.
GString FormatArea(double area);
GString FormatAreaNumber(double area);

}  // namespace GrValueSupport
