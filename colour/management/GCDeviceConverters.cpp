#include "colour/management/GCDeviceConverters.h"

#include <algorithm>

#include "colour/management/GCException.h"
#include "foundation/GFunction.h"

namespace {

double Evaluate(GFunction& function, double value) {
    GArray<double> out;
    function.Evaluate({value}, out);
    return out.IsEmpty() ? value : out[0];
}

double ClampToUnit(double value) {
    return value >= 1 ? 1 : value > 0 ? value : 0;
}

// What the formulas need besides the colour.
struct Inks {
    GFunction* undercolorRemoval;
    GFunction* blackGeneration;
};

using Formula = void (*)(const double* c, const Inks& inks, GArray<double>& out);

void GrayToRGB(const double* c, const Inks&, GArray<double>& out) {
    const double rgb[] = {c[0], c[0], c[0]};
    out.AppendRange(rgb, 3);
}

void GrayToCMYK(const double* c, const Inks&, GArray<double>& out) {
    const double cmyk[] = {0, 0, 0, 1 - c[0]};
    out.AppendRange(cmyk, 4);
}

void RGBToGray(const double* c, const Inks&, GArray<double>& out) {
    out.Append(0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2]);
}

void RGBToCMYK(const double* rgb, const Inks& inks, GArray<double>& out) {
    const double c = 1 - rgb[0], m = 1 - rgb[1], y = 1 - rgb[2], k = std::min({c, m, y});
    const double removed = inks.undercolorRemoval ? Evaluate(*inks.undercolorRemoval, k) : k;
    const double black = inks.blackGeneration ? ClampToUnit(Evaluate(*inks.blackGeneration, k)) : k;
    const double cmyk[] = {ClampToUnit(c - removed), ClampToUnit(m - removed), ClampToUnit(y - removed), black};
    out.AppendRange(cmyk, 4);
}

void CMYKToGray(const double* c, const Inks&, GArray<double>& out) {
    out.Append(1 - std::min(1.0, 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2] + c[3]));
}

void CMYKToRGB(const double* c, const Inks&, GArray<double>& out) {
    for (int i = 0; i < 3; ++i) out.Append(1 - std::min(1.0, c[i] + c[3]));
}

class DeviceConverter : public GCConverter {
  public:
    DeviceConverter(GCDeviceFamily from, Formula formula) : from_(from), formula_(formula) {}

    void Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                 GFunction* blackGeneration, GArray<double>& output) override {
        const int32_t components = static_cast<int32_t>(from_);
        GCCheckInputCount(input, components);
        if (!formula_) return GCApplyTransfer(from_, input, transfer, output);
        GArray<double> transferred;
        if (!transfer.IsEmpty()) GCApplyTransfer(from_, input, transfer, transferred);
        const GArray<double>& source = transfer.IsEmpty() ? input : transferred;
        output.RemoveAll();
        const Inks inks{undercolorRemoval, blackGeneration};
        for (int32_t i = 0; i < source.GetCount(); i += components) formula_(source.GetData() + i, inks, output);
    }

    bool AcceptsTransfer(const Functions& transfer) const override { return formula_ || !transfer.IsEmpty(); }

  private:
    GCDeviceFamily from_;
    Formula formula_;  // null: only the transfer functions change the colour
};

Formula FormulaFor(GCDeviceFamily from, GCDeviceFamily to) {
    using enum GCDeviceFamily;
    if (from == Gray) return to == RGB ? GrayToRGB : to == CMYK ? GrayToCMYK : nullptr;
    if (from == RGB) return to == Gray ? RGBToGray : to == CMYK ? RGBToCMYK : nullptr;
    return to == Gray ? CMYKToGray : to == RGB ? CMYKToRGB : nullptr;
}

}  // namespace

void GCCheckInputCount(const GArray<double>& input, int32_t components) {
    if (input.GetCount() % components) throw GCSimpleException(kGCWrongInputCount);
}

void GCApplyTransfer(GCDeviceFamily family, const GArray<double>& input, const GCConverter::Functions& transfer,
                     GArray<double>& output) {
    if (&output != &input) output = input;
    const int32_t count = transfer.GetCount(), components = static_cast<int32_t>(family);
    if (count != 1 && count != 4) return;
    const bool ink = family == GCDeviceFamily::CMYK;
    for (int32_t i = 0; i < output.GetCount(); ++i) {
        const int32_t component = family == GCDeviceFamily::Gray ? 3 : i % components;
        GFunction* function = transfer[count == 1 ? 0 : component];
        if (!function) continue;
        output[i] = ink ? 1 - Evaluate(*function, 1 - output[i]) : Evaluate(*function, output[i]);
    }
}

GCConverterRef GCCreateDeviceConverter(GCDeviceFamily from, GCDeviceFamily to) {
    return GCConverterRef(new DeviceConverter(from, FormulaFor(from, to)));
}
