#include "renderer/pixels/GprBlendKernels.h"

#include <algorithm>
#include <cmath>

namespace {

using Mode = GprBlendMode;

double Screened(double b, double s) {
    return b + s - b * s;
}

double HardLight(double b, double s) {
    return s <= 0.5 ? 2 * s * b : Screened(b, 2 * s - 1);
}

double SoftLight(double b, double s) {
    if (s <= 0.5) return b - (1 - 2 * s) * b * (1 - b);
    const double d = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : std::sqrt(b);
    return b + (2 * s - 1) * (d - b);
}

double ColorDodge(double b, double s) {
    if (b == 0) return 0;
    return b >= 1 - s ? 1 : b / (1 - s);
}

double ColorBurn(double b, double s) {
    if (b == 1) return 1;
    return s <= 1 - b ? 0 : 1 - (1 - b) / s;
}

// One component of a mode that works component by component.
template <GprBlendMode mode>
double Separable(double b, double s) {
    if constexpr (mode == Mode::Multiply) return b * s;
    if constexpr (mode == Mode::Screen) return Screened(b, s);
    if constexpr (mode == Mode::Overlay) return HardLight(s, b);
    if constexpr (mode == Mode::Darken) return std::min(b, s);
    if constexpr (mode == Mode::Lighten) return std::max(b, s);
    if constexpr (mode == Mode::ColorDodge) return ColorDodge(b, s);
    if constexpr (mode == Mode::ColorBurn) return ColorBurn(b, s);
    if constexpr (mode == Mode::HardLight) return HardLight(b, s);
    if constexpr (mode == Mode::SoftLight) return SoftLight(b, s);
    if constexpr (mode == Mode::Difference) return std::abs(b - s);
    if constexpr (mode == Mode::Exclusion) return b + s - 2 * b * s;
}

double Luminosity(const double* c) {
    return 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2];
}

double Saturation(const double* c) {
    return std::max({c[0], c[1], c[2]}) - std::min({c[0], c[1], c[2]});
}

void SetLuminosity(double* c, double luminosity) {
    const double shift = luminosity - Luminosity(c);
    for (int i = 0; i < 3; ++i) c[i] += shift;
    const double l = Luminosity(c);
    const double low = std::min({c[0], c[1], c[2]}), high = std::max({c[0], c[1], c[2]});
    if (low < 0) {
        for (int i = 0; i < 3; ++i) c[i] = l + (c[i] - l) * l / (l - low);
    }
    if (high > 1) {
        for (int i = 0; i < 3; ++i) c[i] = l + (c[i] - l) * (1 - l) / (high - l);
    }
}

void SetSaturation(double* c, double saturation) {
    double* order[] = {c, c + 1, c + 2};
    std::sort(order, order + 3, [](const double* a, const double* b) { return *a < *b; });
    auto [low, middle, high] = order;
    if (*high > *low) {
        *middle = (*middle - *low) * saturation / (*high - *low);
        *high = saturation;
    } else {
        *middle = *high = 0;
    }
    *low = 0;
}

template <GprBlendMode mode>
void BlendWhole(const double* b, const double* s, double* result) {
    std::copy_n(mode == Mode::Hue || mode == Mode::Color ? s : b, 3, result);
    if constexpr (mode == Mode::Hue) SetSaturation(result, Saturation(b));
    if constexpr (mode == Mode::Saturation) SetSaturation(result, Saturation(s));
    SetLuminosity(result, Luminosity(mode == Mode::Luminosity ? s : b));
}

}  // namespace

struct GprBlendKernels::Kernels {
    template <GprBlendMode mode>
    static void Additive(const GprBlendKernels&, int32_t count, const double* b, const double* s, double* result) {
        for (int32_t i = 0; i < count; ++i) result[i] = Separable<mode>(b[i], s[i]);
    }

    template <GprBlendMode mode>
    static void Subtractive(const GprBlendKernels&, int32_t count, const double* b, const double* s, double* result) {
        for (int32_t i = 0; i < count; ++i) result[i] = 1 - Separable<mode>(1 - b[i], 1 - s[i]);
    }

    template <GprBlendMode mode>
    static void WholeRGB(const GprBlendKernels&, int32_t, const double* b, const double* s, double* result) {
        BlendWhole<mode>(b, s, result);
    }

    template <GprBlendMode mode>
    static void WholeCMYK(const GprBlendKernels&, int32_t, const double* b, const double* s, double* result) {
        const double backdrop[] = {1 - b[0], 1 - b[1], 1 - b[2]}, source[] = {1 - s[0], 1 - s[1], 1 - s[2]};
        BlendWhole<mode>(backdrop, source, result);
        for (int i = 0; i < 3; ++i) result[i] = 1 - result[i];
        result[3] = mode == Mode::Luminosity ? s[3] : b[3];
    }

    static void CopySource(const GprBlendKernels&, int32_t count, const double*, const double* s, double* result) {
        std::copy_n(s, count, result);
    }

    static void KeepBackdrop(const GprBlendKernels&, int32_t count, const double* b, const double*, double* result) {
        std::copy_n(b, count, result);
    }

    static void NonZeroSource(const GprBlendKernels&, int32_t count, const double* b, const double* s, double* result) {
        for (int32_t i = 0; i < count; ++i) result[i] = s[i] != 0 ? s[i] : b[i];
    }

    static void FlaggedProcess(const GprBlendKernels& kernels, int32_t count, const double* b, const double* s,
                               double* result) {
        Flagged(kernels.selection_.process, count, b, s, result);
    }

    static void FlaggedSpots(const GprBlendKernels& kernels, int32_t count, const double* b, const double* s,
                             double* result) {
        Flagged(kernels.selection_.spots, count, b, s, result);
    }

    static void Flagged(const std::vector<uint8_t>& flags, int32_t count, const double* b, const double* s,
                        double* result) {
        for (size_t i = 0; i < static_cast<size_t>(count); ++i) result[i] = i < flags.size() && flags[i] ? s[i] : b[i];
    }

    // What one mode uses for gray, RGB, CMYK and spot channels.
    struct Choice {
        Kernel gray, rgb, cmyk, spots;
    };

    template <GprBlendMode mode>
    static constexpr Choice OfComponents() {
        const bool spotsBlend = mode < Mode::Difference;
        return {Additive<mode>, Additive<mode>, Subtractive<mode>, spotsBlend ? Subtractive<mode> : CopySource};
    }

    // Gray has neither hue nor saturation, only luminosity.
    template <GprBlendMode mode>
    static constexpr Choice OfWhole() {
        return {mode == Mode::Luminosity ? CopySource : KeepBackdrop, WholeRGB<mode>, WholeCMYK<mode>, CopySource};
    }

    static const Choice& Get(GprBlendMode mode) {
        static constexpr Choice choices[] = {
            {},
            OfComponents<Mode::Multiply>(),
            OfComponents<Mode::Screen>(),
            OfComponents<Mode::Overlay>(),
            OfComponents<Mode::Darken>(),
            OfComponents<Mode::Lighten>(),
            OfComponents<Mode::ColorDodge>(),
            OfComponents<Mode::ColorBurn>(),
            OfComponents<Mode::HardLight>(),
            OfComponents<Mode::SoftLight>(),
            OfComponents<Mode::Difference>(),
            OfComponents<Mode::Exclusion>(),
            OfWhole<Mode::Hue>(),
            OfWhole<Mode::Saturation>(),
            OfWhole<Mode::Color>(),
            OfWhole<Mode::Luminosity>(),
        };
        return choices[static_cast<size_t>(mode)];
    }
};

GprBlendKernels::GprBlendKernels(GprBlendMode mode, const GprOverprintSelection& selection, int32_t processCount,
                                 int32_t spotCount)
    : selection_(selection), processCount_(processCount), spotCount_(spotCount) {
    selection.IsActive() ? ChooseOverprint() : ChooseBlending(mode);
    if (processKernel_) result_.resize(static_cast<size_t>(processCount + spotCount));
}

void GprBlendKernels::ChooseBlending(GprBlendMode mode) {
    const Kernels::Choice& choice = Kernels::Get(mode);
    spotKernel_ = choice.spots;
    if (processCount_ == 1) processKernel_ = choice.gray;
    if (processCount_ == 3) processKernel_ = choice.rgb;
    if (processCount_ == 4) processKernel_ = choice.cmyk;
}

void GprBlendKernels::ChooseOverprint() {
    const bool nonZero = selection_.mode == GprOverprintSelection::kNonZeroMode;
    spotKernel_ = nonZero ? Kernels::KeepBackdrop : Kernels::FlaggedSpots;
    if (processCount_ == 1 || processCount_ == 3) processKernel_ = Kernels::FlaggedProcess;
    if (processCount_ == 4) processKernel_ = nonZero ? Kernels::NonZeroSource : Kernels::FlaggedProcess;
}
