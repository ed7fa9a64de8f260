#include "foundation/geometry/GUnitOfMeasure.h"

#include <iterator>

#include "foundation/GPreferences.h"
#include "foundation/messages/GStringTables.h"

namespace {

struct UnitEntry {
    const char* abbreviation;
    double points;
    int32_t extraDigits;
};
constexpr UnitEntry kUnits[] = {{"pt", 1, 0}, {"p", 12, 1}, {"in", 72, 1}, {"cm", 72 / 2.54, 1}, {"mm", 72 / 25.4, 0}};

constexpr GDefaultString kStrings[] = {
    {1300, "Points"}, {1301, "Picas"}, {1302, "Inches"}, {1303, "Centimeters"}, {1304, "Millimeters"}};

}  // namespace

int32_t GUnitOfMeasure::GetCurrent() {
    GString name = GPreferences::GetValue("General", "Unit");
    for (int32_t unit = kPoints; unit <= kMillimeters; ++unit) {
        if (name == kUnits[unit].abbreviation) return unit;
    }
    return kPoints;
}

double GUnitOfMeasure::GetPointsPerUnit() {
    return kUnits[GetCurrent()].points;
}

GString GUnitOfMeasure::GetCurrentName() {
    return kUnits[GetCurrent()].abbreviation;
}

void GUnitOfMeasure::FormatLength(GString& out, double points, int32_t fractionDigits) {
    const UnitEntry& unit = kUnits[GetCurrent()];
    out.SetRealDigits(points / unit.points, fractionDigits + unit.extraDigits);
    out += " ";
    out += unit.abbreviation;
}

void GUnitOfMeasure::RegisterStrings() {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kStrings, std::size(kStrings));
}
