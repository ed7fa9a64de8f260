#include "colour/management/GCDeviceConverters.h"

#include <algorithm>

#include "colour/management/GCException.h"
#include "foundation/geometry/GFunction.h"

namespace {

double Evaluate(GFunction& function, double value) {
    GArray<double> out;
    function.Evaluate({value}, out);
    return out.IsEmpty() ? value : out[0];
}

}  // namespace

void GCCheckInputCount(const GArray<double>& input, int32_t components) {
    if (input.GetCount() % components) throw GCSimpleException(kGCWrongInputCount);
}

void GCTransferApplier::ApplyTransfer(const GArray<double>& input, GArray<double>& output,
                                      const GCConverter::Functions& transfer) const {
    if (&output != &input) output = input;
    if (transfer.GetCount() == 1) {
        GFunction* const all = transfer[0];
        ApplyFunctions({all, all, all, all}, output);
    } else if (transfer.GetCount() == 4) {
        ApplyFunctions({transfer[0], transfer[1], transfer[2], transfer[3]}, output);
    }
}

void GCGrayConverter::ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const {
    if (!functions[3]) return;
    for (double& gray : colors) gray = Evaluate(*functions[3], gray);
}

void GCRGBConverter::ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const {
    for (int32_t i = 0; i < colors.GetCount(); ++i) {
        if (GFunction* function = functions[i % kComponents]) colors[i] = Evaluate(*function, colors[i]);
    }
}

void GCCMYKConverter::ApplyFunctions(GFunction* const (&functions)[4], GArray<double>& colors) const {
    for (int32_t i = 0; i < colors.GetCount(); ++i) {
        if (GFunction* function = functions[i % kComponents]) colors[i] = 1 - Evaluate(*function, 1 - colors[i]);
    }
}

template <class Source>
void GCDeviceIdentity<Source>::Convert(const GArray<double>& input, const Functions& transfer, GFunction*, GFunction*,
                                       GArray<double>& output) {
    GCCheckInputCount(input, Source::kComponents);
    this->ApplyTransfer(input, output, transfer);
}

template <class Source>
void GCDeviceConverter<Source>::Convert(const GArray<double>& input, const Functions& transfer,
                                        GFunction* undercolorRemoval, GFunction* blackGeneration,
                                        GArray<double>& output) {
    GCCheckInputCount(input, Source::kComponents);
    GArray<double> transferred;
    if (!transfer.IsEmpty()) this->ApplyTransfer(input, transferred, transfer);
    const GArray<double>& source = transfer.IsEmpty() ? input : transferred;
    output.RemoveAll();
    const Inks inks{undercolorRemoval, blackGeneration};
    for (int32_t i = 0; i < source.GetCount(); i += Source::kComponents) {
        ConvertColor(source.GetData() + i, inks, output);
    }
}

template class GCDeviceIdentity<GCGrayConverter>;
template class GCDeviceIdentity<GCRGBConverter>;
template class GCDeviceIdentity<GCCMYKConverter>;
template class GCDeviceConverter<GCGrayConverter>;
template class GCDeviceConverter<GCRGBConverter>;
template class GCDeviceConverter<GCCMYKConverter>;

void GCGrayToRGB::ConvertColor(const double* gray, const Inks&, GArray<double>& output) const {
    const double rgb[] = {*gray, *gray, *gray};
    output.AppendRange(rgb, 3);
}

void GCGrayToCMYK::ConvertColor(const double* gray, const Inks&, GArray<double>& output) const {
    const double cmyk[] = {0, 0, 0, 1 - *gray};
    output.AppendRange(cmyk, 4);
}

void GCRGBToGray::ConvertColor(const double* rgb, const Inks&, GArray<double>& output) const {
    output.Append(0.3 * rgb[0] + 0.59 * rgb[1] + 0.11 * rgb[2]);
}

void GCRGBToCMYK::ConvertColor(const double* rgb, const Inks& inks, GArray<double>& output) const {
    const double c = 1 - rgb[0], m = 1 - rgb[1], y = 1 - rgb[2], k = std::min({c, m, y});
    const double removed = inks.undercolorRemoval ? Evaluate(*inks.undercolorRemoval, k) : k;
    const double black = inks.blackGeneration ? GCClampToUnit(Evaluate(*inks.blackGeneration, k)) : k;
    const double cmyk[] = {GCClampToUnit(c - removed), GCClampToUnit(m - removed), GCClampToUnit(y - removed), black};
    output.AppendRange(cmyk, 4);
}

void GCCMYKToGray::ConvertColor(const double* cmyk, const Inks&, GArray<double>& output) const {
    output.Append(1 - std::min(1.0, 0.3 * cmyk[0] + 0.59 * cmyk[1] + 0.11 * cmyk[2] + cmyk[3]));
}

void GCCMYKToRGB::ConvertColor(const double* cmyk, const Inks&, GArray<double>& output) const {
    for (int i = 0; i < 3; ++i) output.Append(1 - std::min(1.0, cmyk[i] + cmyk[3]));
}
