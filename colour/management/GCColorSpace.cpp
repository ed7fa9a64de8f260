#include "colour/management/GCColorSpace.h"

#include <algorithm>
#include <cmath>

#include "colour/management/GCICCBased.h"
#include "foundation/geometry/GGeometry.h"

namespace {

constexpr double kRangeTolerance = 1.6e-5;

bool AreClose(const GArray<double>& a, const GArray<double>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](double x, double y) { return GIsClose(x, y); });
}

// Row by row. A matrix that has no inverse gives zeros: such a space can only show black.
GArray<double> Inverted(const GArray<double>& m) {
    const double n[] = {m[4] * m[8] - m[7] * m[5], m[6] * m[5] - m[3] * m[8], m[3] * m[7] - m[6] * m[4],
                        m[7] * m[2] - m[1] * m[8], m[8] * m[0] - m[6] * m[2], m[6] * m[1] - m[0] * m[7],
                        m[1] * m[5] - m[4] * m[2], m[3] * m[2] - m[0] * m[5], m[0] * m[4] - m[3] * m[1]};
    const double determinant = m[0] * n[0] + m[3] * n[3] + m[6] * n[6];
    GArray<double> inverse;
    for (double value : n) {
        const double entry = value / determinant;
        inverse.Append(std::isfinite(entry) ? entry : 0);
    }
    return inverse;
}

}  // namespace

bool GCColorSpace::HasSameRanges(const GCColorSpace& other, double tolerance) const {
    return std::equal(
        ranges_.begin(), ranges_.end(), other.ranges_.begin(), other.ranges_.end(),
        [tolerance](double a, double b) { return GIsClose(a, b, tolerance, GDefaultToleranceIsRelative); });
}

GCDevice::GCDevice(int32_t components) {
    for (int32_t i = 0; i < components; ++i) GetRanges().AppendRange({0, 1});
}

bool GCCalibrated::IsEqual(const GCCalibrated& other, double rangeTolerance) const {
    return HasSameRanges(other, rangeTolerance) && AreClose(whitePoint_, other.whitePoint_) &&
           AreClose(blackPoint_, other.blackPoint_);
}

bool GCCalGray::IsEqual(const GCCalGray& other) const {
    return GCCalibrated::IsEqual(other, kRangeTolerance) && GIsClose(gamma_, other.gamma_);
}

GCCalRGB::GCCalRGB(const GArray<double>& whitePoint, const GArray<double>& blackPoint, const GArray<double>& gamma,
                   const GArray<double>& matrix)
    : GCCalibrated(whitePoint, blackPoint, {0, 1, 0, 1, 0, 1}),
      gamma_(gamma),
      matrix_(matrix),
      inverse_(Inverted(matrix)) {}

bool GCCalRGB::IsEqual(const GCCalRGB& other) const {
    return GCCalibrated::IsEqual(other, kRangeTolerance) && AreClose(gamma_, other.gamma_) &&
           AreClose(matrix_, other.matrix_);
}

GCLab::GCLab(const GCICCBasedLab& space) {
    space.GetWhitePoint(whitePoint_);
    space.GetBlackPoint(blackPoint_);
    GetRanges() = space.GetRanges();
}
