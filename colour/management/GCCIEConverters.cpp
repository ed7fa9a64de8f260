#include "colour/management/GCCIEConverters.h"

#include <algorithm>
#include <cmath>

#include "colour/management/GCDeviceConverters.h"
#include "colour/management/GCReferenceSpaces.h"

namespace {

double Power(double value, double exponent) {
    return value > 0 ? std::pow(value, exponent) : 0;
}

double ClampToUnit(double value) {
    return value >= 1 ? 1 : value > 0 ? value : 0;
}

double Within(double value, double low, double high) {
    return std::min(high, std::max(low, value));
}

// A conversion of single colours that remembers its space.
template <class Space, int32_t inputs, auto convert>
class FormulaConverter : public GCConverter {
  public:
    explicit FormulaConverter(const Space& space) : space_(space) {}

    void Convert(const GArray<double>& input, const Functions&, GFunction*, GFunction*,
                 GArray<double>& output) override {
        GCCheckInputCount(input, inputs);
        output.RemoveAll();
        const auto scale = intoXYZ ? GCWhitePointScale::ToD50(space_.GetWhitePoint())
                                   : GCWhitePointScale::FromD50(space_.GetWhitePoint());
        for (int32_t i = 0; i < input.GetCount(); i += inputs) convert(space_, scale, input.GetData() + i, output);
    }

    static constexpr bool intoXYZ = convert.intoXYZ;

  private:
    Space space_;
};

void AppendXYZ(const GCWhitePointScale& scale, double x, double y, double z, GArray<double>& out) {
    scale.Apply(x, y, z);
    const double xyz[] = {x, y, z};
    out.AppendRange(xyz, 3);
}

struct FromCalGray {
    static constexpr bool intoXYZ = true;
    void operator()(const GCCalGray& s, const GCWhitePointScale& scale, const double* c, GArray<double>& out) const {
        const double t = Power(c[0], s.GetGamma());
        const GArray<double>& white = s.GetWhitePoint();
        AppendXYZ(scale, white[0] * t, white[1] * t, white[2] * t, out);
    }
};

struct FromCalRGB {
    static constexpr bool intoXYZ = true;
    void operator()(const GCCalRGB& s, const GCWhitePointScale& scale, const double* c, GArray<double>& out) const {
        const GArray<double>&g = s.GetGamma(), &m = s.GetMatrix();
        const double r = Power(c[0], g[0]), v = Power(c[1], g[1]), b = Power(c[2], g[2]);
        AppendXYZ(scale, m[0] * r + m[3] * v + m[6] * b, m[1] * r + m[4] * v + m[7] * b, m[2] * r + m[5] * v + m[8] * b,
                  out);
    }
};

struct FromLab {
    static constexpr bool intoXYZ = true;
    static double Inverse(double f) { return f >= 6.0 / 29 ? f * f * f : (f - 4.0 / 29) * 108 / 841; }
    void operator()(const GCLab& s, const GCWhitePointScale& scale, const double* c, GArray<double>& out) const {
        const double fy = (c[0] + 16) / 116, fx = fy + c[1] / 500, fz = fy - c[2] / 200;
        const GArray<double>& white = s.GetWhitePoint();
        AppendXYZ(scale, std::max(0.0, white[0] * Inverse(fx)), std::max(0.0, white[1] * Inverse(fy)),
                  std::max(0.0, white[2] * Inverse(fz)), out);
    }
};

struct ToCalGray {
    static constexpr bool intoXYZ = false;
    void operator()(const GCCalGray& s, const GCWhitePointScale& scale, const double* c, GArray<double>& out) const {
        double x = c[0], y = c[1], z = c[2];
        scale.Apply(x, y, z);
        out.Append(ClampToUnit(Power(y / s.GetWhitePoint()[1], 1 / s.GetGamma())));
    }
};

struct ToCalRGB {
    static constexpr bool intoXYZ = false;
    void operator()(const GCCalRGB& s, const GCWhitePointScale& scale, const double* c, GArray<double>& out) const {
        double x = c[0], y = c[1], z = c[2];
        scale.Apply(x, y, z);
        const GArray<double>& n = s.GetInverseMatrix();
        for (int32_t i = 0; i < 3; ++i) {
            const double linear = n[3 * i] * x + n[3 * i + 1] * y + n[3 * i + 2] * z;
            out.Append(ClampToUnit(Power(linear, 1 / s.GetGamma()[i])));
        }
    }
};

struct ToLab {
    static constexpr bool intoXYZ = false;
    static double Forward(double t) { return t > 216.0 / 24389 ? std::cbrt(t) : 841.0 / 108 * t + 4.0 / 29; }
    void operator()(const GCLab& s, const GCWhitePointScale& scale, const double* c, GArray<double>& out) const {
        double x = c[0], y = c[1], z = c[2];
        scale.Apply(x, y, z);
        const GArray<double>&white = s.GetWhitePoint(), &range = s.GetRanges();
        const double fx = Forward(x / white[0]), fy = Forward(y / white[1]), fz = Forward(z / white[2]);
        const double lab[] = {116 * fy - 16, 500 * (fx - fy), 200 * (fy - fz)};
        for (int32_t i = 0; i < 3; ++i) out.Append(Within(lab[i], range[2 * i], range[2 * i + 1]));
    }
};

template <int32_t inputs, class Formula, class Space>
GCConverterRef Make(const Space& space) {
    return GCConverterRef(new FormulaConverter<Space, inputs, Formula{}>(space));
}

class Identity : public GCConverter {
  public:
    void Convert(const GArray<double>& input, const Functions&, GFunction*, GFunction*,
                 GArray<double>& output) override {
        if (&output != &input) output = input;
    }
    bool AcceptsTransfer(const Functions&) const override { return false; }
};

// Lab through the RGB of the proofing table.
class LabToGray : public GCConverter {
  public:
    explicit LabToGray(const GCLab& space) : toXYZ_(GCLabToXYZ(space)) {}

    void Convert(const GArray<double>& input, const Functions&, GFunction*, GFunction*,
                 GArray<double>& output) override {
        GArray<double> xyz, rgb;
        toXYZ_->Convert(input, {}, nullptr, nullptr, xyz);
        GCXYZToCalRGB(GCGetD50RGB())->Convert(xyz, {}, nullptr, nullptr, rgb);
        GCCreateDeviceConverter(GCDeviceFamily::RGB, GCDeviceFamily::Gray)->Convert(rgb, {}, nullptr, nullptr, output);
    }

  private:
    GCConverterRef toXYZ_;
};

}  // namespace

GCConverterRef GCCalGrayToXYZ(const GCCalGray& space) {
    return Make<1, FromCalGray>(space);
}
GCConverterRef GCCalRGBToXYZ(const GCCalRGB& space) {
    return Make<3, FromCalRGB>(space);
}
GCConverterRef GCLabToXYZ(const GCLab& space) {
    return Make<3, FromLab>(space);
}
GCConverterRef GCXYZToCalGray(const GCCalGray& space) {
    return Make<3, ToCalGray>(space);
}
GCConverterRef GCXYZToCalRGB(const GCCalRGB& space) {
    return Make<3, ToCalRGB>(space);
}
GCConverterRef GCXYZToLab(const GCLab& space) {
    return Make<3, ToLab>(space);
}
GCConverterRef GCLabToGray(const GCLab& space) {
    return GCConverterRef(new LabToGray(space));
}
GCConverterRef GCIdentityConverter() {
    return GCConverterRef(new Identity);
}
