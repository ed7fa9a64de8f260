#include "colour/management/GCReferenceSpaces.h"

#include "foundation/GGuards.h"
#include "foundation/geometry/GGeometry.h"

namespace {

constexpr double kD50[] = {0.9642, 1.0, 0.82491};
constexpr double kD65[] = {0.9505, 1.0, 1.089};
constexpr double kGamma = 20.0 / 9;

constexpr double kD65ToD50[] = {1.0479, 0.0229, -0.0502, 0.0296, 0.9904, -0.0171, -0.0092, 0.0151, 0.7519};
constexpr double kD50ToD65[] = {0.9554, -0.0231, 0.0632, -0.0284, 1.01, 0.021, 0.0122, -0.0206, 1.3303};

// Writers round D65 differently: one writes 0.95043, 1 and 1.09.
bool IsNear(const GArray<double>& point, const double* reference) {
    return GIsClose3(point[0], point[1], point[2], reference[0], reference[1], reference[2], 0.002, false);
}

double ClampXYZ(double value) {
    return GClamp(value, 0, GCXYZ::kMaximum);
}

double Divisor(double value) {
    return value == 0 ? 0.001 : value;
}

}  // namespace

const GCCalGray& GCGetD50Gray() {
    static const GCCalGray space({kD50[0], kD50[1], kD50[2]}, {0, 0, 0}, kGamma);
    return space;
}

const GCCalRGB& GCGetD50RGB() {
    static const GCCalRGB space({kD50[0], kD50[1], kD50[2]}, {0, 0, 0}, {kGamma, kGamma, kGamma},
                                {0.4852, 0.2502, 0.0227, 0.3489, 0.6977, 0.1163, 0.1303, 0.0521, 0.6861});
    return space;
}

const GCCalGray& GCGetD65Gray() {
    static const GCCalGray space({kD65[0], kD65[1], kD65[2]}, {0, 0, 0}, kGamma);
    return space;
}

const GCCalRGB& GCGetD65RGB() {
    static const GCCalRGB space({kD65[0], kD65[1], kD65[2]}, {0, 0, 0}, {kGamma, kGamma, kGamma},
                                {0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505});
    return space;
}

GCWhitePointScale::Way GCWhitePointScale::ChooseWay(const GArray<double>& whitePoint) {
    if (whitePoint.GetCount() < 3 || IsNear(whitePoint, kD50)) return Way::None;
    return IsNear(whitePoint, kD65) ? Way::Matrix : Way::Scale;
}

void GCWhitePointScale::InitToD50(const GArray<double>& whitePoint) {
    way_ = ChooseWay(whitePoint);
    matrix_ = kD65ToD50;
    if (way_ != Way::Scale) return;
    x_ = kD50[0] / Divisor(whitePoint[0]);
    y_ = kD50[1] / Divisor(whitePoint[1]);
    z_ = kD50[2] / Divisor(whitePoint[2]);
}

void GCWhitePointScale::InitFromD50(const GArray<double>& whitePoint) {
    way_ = ChooseWay(whitePoint);
    matrix_ = kD50ToD65;
    if (way_ != Way::Scale) return;
    x_ = whitePoint[0] / kD50[0], y_ = whitePoint[1] / kD50[1], z_ = whitePoint[2] / kD50[2];
}

void GCWhitePointScale::Apply(double& x, double& y, double& z) const {
    if (way_ == Way::None) return;
    if (way_ == Way::Scale) {
        x = ClampXYZ(x * x_), y = ClampXYZ(y * y_), z = ClampXYZ(z * z_);
        return;
    }
    const double* m = matrix_;
    const double a = m[0] * x + m[1] * y + m[2] * z, b = m[3] * x + m[4] * y + m[5] * z;
    z = ClampXYZ(m[6] * x + m[7] * y + m[8] * z);
    x = ClampXYZ(a), y = ClampXYZ(b);
}
