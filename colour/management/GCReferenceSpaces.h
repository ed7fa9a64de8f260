#pragma once

#include "colour/management/GCColorSpace.h"

// What stands in for device colour when a conversion without profiles has to pass through XYZ. Gray and RGB are taken
// as seen in daylight (D65), ink as seen on the proofing table (D50).
const GCCalGray& GCGetD50Gray();
const GCCalRGB& GCGetD50RGB();
const GCCalGray& GCGetD65Gray();
const GCCalRGB& GCGetD65RGB();

// All XYZ values of the system are relative to D50. This moves them to and from another white point.
class GCWhitePointScale {
  public:
    void InitToD50(const GArray<double>& whitePoint);
    void InitFromD50(const GArray<double>& whitePoint);

    // Results stay within the range of XYZ values, except that nothing is done for D50 itself.
    void Apply(double& x, double& y, double& z) const;

  private:
    enum class Way { None, Matrix, Scale };
    static Way ChooseWay(const GArray<double>& whitePoint);

    Way way_ = Way::None;
    const double* matrix_ = nullptr;
    double x_ = 1, y_ = 1, z_ = 1;
};
