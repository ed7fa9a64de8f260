#pragma once

#include <cstdint>

class GString;

// The unit in which the user wants to read lengths: the setting "Unit" in the section "General", points without one.
class GUnitOfMeasure {
  public:
    enum Unit : int32_t { kPoints, kPicas, kInches, kCentimeters, kMillimeters };

    static int32_t GetCurrent();
    static double GetPointsPerUnit();
    // "pt", "p", "in", "cm" or "mm".
    static GString GetCurrentName();
    // A length in points, in the current unit with its name. Larger units get one digit more.
    static void FormatLength(GString& out, double points, int32_t fractionDigits);
    static void RegisterStrings();
};
