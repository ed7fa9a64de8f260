#include "colour/management/GCCIEConverters.h"

#include <algorithm>
#include <cmath>

#include "colour/management/GCDeviceConverters.h"
#include "colour/management/GCReferenceSpaces.h"
#include "foundation/GGuards.h"

namespace {

double Power(double value, double exponent) {
    return value > 0 ? std::pow(value, exponent) : 0;
}

void AppendXYZ(const GCWhitePointScale& scale, double x, double y, double z, GArray<double>& output) {
    scale.Apply(x, y, z);
    const double xyz[] = {x, y, z};
    output.AppendRange(xyz, 3);
}

// Empties the output, and hands out the colours of XYZ as seen under another white point.
template <class Take>
void ForEachXYZ(const GArray<double>& input, const GArray<double>& whitePoint, GArray<double>& output, Take take) {
    GCCheckInputCount(input, 3);
    output.RemoveAll();
    GCWhitePointScale scale;
    scale.InitFromD50(whitePoint);
    for (int32_t i = 0; i < input.GetCount(); i += 3) {
        double x = input[i], y = input[i + 1], z = input[i + 2];
        scale.Apply(x, y, z);
        take(x, y, z);
    }
}

double CubeOfLightness(double f) {
    return f >= 6.0 / 29 ? f * f * f : (f - 4.0 / 29) * 108 / 841;
}

double LightnessOf(double t) {
    return t > 216.0 / 24389 ? std::cbrt(t) : 841.0 / 108 * t + 4.0 / 29;
}

}  // namespace

void GCCIEConverter::Convert(const GArray<double>& input, const Functions&, GFunction*, GFunction*,
                             GArray<double>& output) {
    ConvertColors(input, output);
}

void GCCalGrayToXYZ::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    const GArray<double>& white = source_.GetWhitePoint();
    GCWhitePointScale scale;
    scale.InitToD50(white);
    output.RemoveAll();
    for (const double gray : input) {
        const double t = Power(gray, source_.GetGamma());
        AppendXYZ(scale, white[0] * t, white[1] * t, white[2] * t, output);
    }
}

void GCCalRGBToXYZ::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    GCCheckInputCount(input, 3);
    const GArray<double>&gamma = source_.GetGamma(), &m = source_.GetMatrix();
    GCWhitePointScale scale;
    scale.InitToD50(source_.GetWhitePoint());
    output.RemoveAll();
    for (int32_t i = 0; i < input.GetCount(); i += 3) {
        const double r = Power(input[i], gamma[0]), g = Power(input[i + 1], gamma[1]),
                     b = Power(input[i + 2], gamma[2]);
        AppendXYZ(scale, m[0] * r + m[3] * g + m[6] * b, m[1] * r + m[4] * g + m[7] * b, m[2] * r + m[5] * g + m[8] * b,
                  output);
    }
}

void GCLabToXYZ::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    GCCheckInputCount(input, 3);
    const GArray<double>& white = source_.GetWhitePoint();
    GCWhitePointScale scale;
    scale.InitToD50(white);
    output.RemoveAll();
    for (int32_t i = 0; i < input.GetCount(); i += 3) {
        const double fy = (input[i] + 16) / 116, fx = fy + input[i + 1] / 500, fz = fy - input[i + 2] / 200;
        AppendXYZ(scale, std::max(0.0, white[0] * CubeOfLightness(fx)), std::max(0.0, white[1] * CubeOfLightness(fy)),
                  std::max(0.0, white[2] * CubeOfLightness(fz)), output);
    }
}

void GCXYZToCalGray::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    const double white = target_.GetWhitePoint()[1], exponent = 1 / target_.GetGamma();
    ForEachXYZ(input, target_.GetWhitePoint(), output,
               [&](double, double y, double) { output.Append(GCClampToUnit(Power(y / white, exponent))); });
}

void GCXYZToCalRGB::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    const GArray<double>&gamma = target_.GetGamma(), &n = target_.GetInverseMatrix();
    ForEachXYZ(input, target_.GetWhitePoint(), output, [&](double x, double y, double z) {
        for (int32_t i = 0; i < 3; ++i) {
            const double linear = n[3 * i] * x + n[3 * i + 1] * y + n[3 * i + 2] * z;
            output.Append(GCClampToUnit(Power(linear, 1 / gamma[i])));
        }
    });
}

void GCXYZToLab::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    const GArray<double>&white = target_.GetWhitePoint(), &range = target_.GetRanges();
    ForEachXYZ(input, white, output, [&](double x, double y, double z) {
        const double fx = LightnessOf(x / white[0]), fy = LightnessOf(y / white[1]), fz = LightnessOf(z / white[2]);
        const double lab[] = {116 * fy - 16, 500 * (fx - fy), 200 * (fy - fz)};
        for (int32_t i = 0; i < 3; ++i) output.Append(GClamp(lab[i], range[2 * i], range[2 * i + 1]));
    });
}

void GCLabToGray::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    GArray<double> xyz, rgb;
    GCLabToXYZ(source_).Convert(input, {}, nullptr, nullptr, xyz);
    GCXYZToCalRGB(GCGetD50RGB()).Convert(xyz, {}, nullptr, nullptr, rgb);
    GCRGBToGray().Convert(rgb, {}, nullptr, nullptr, output);
}

void GCCIEIdentity::ConvertColors(const GArray<double>& input, GArray<double>& output) const {
    if (&output != &input) output = input;
}
