#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GRefCount.h"

class GOColorSpaceResource;
struct GprColorContext;

// PDF blend modes. The first ones work component by component, the last four on the colour as a whole.
enum class GprBlendMode : int32_t {
    Normal,
    Multiply,
    Screen,
    Overlay,
    Darken,
    Lighten,
    ColorDodge,
    ColorBurn,
    HardLight,
    SoftLight,
    Difference,
    Exclusion,
    Hue,
    Saturation,
    Color,
    Luminosity
};

// Which channels of a raster an overprinting colour paints; the others keep their backdrop.
struct GprOverprintSelection {
    enum Mode : int32_t { kNone = -1, kByFlags = 0, kNonZeroMode = 1 };

    int32_t mode = kNone;
    std::vector<uint8_t> process;  // one flag for each process component: 1 is painted
    std::vector<uint8_t> spots;    // one flag for each spot channel

    bool IsActive() const { return mode != kNone; }

    // For colours of a space. `constant` says that it is a plain colour, for which overprint mode 1 leaves alone what
    // is zero.
    static GprOverprintSelection Build(bool overprint, int32_t overprintMode, bool constant,
                                       const GSharedObject<GOColorSpaceResource>& space,
                                       const GprColorContext& context);
};

// The blend function of one span: mixes a backdrop colour with a source colour before alpha weighs the result.
//
// Rasters of 1 and 3 components blend as they are, those of 4 components and all spot channels on their complements,
// since they hold ink. Any other component count knows only Normal. While overprint is simulated, the selection takes
// the place of the blend function.
class GprBlendKernels {
  public:
    GprBlendKernels(GprBlendMode mode, const GprOverprintSelection& selection, int32_t processCount, int32_t spotCount);

    // False: every channel composites as Normal and Blend is not asked.
    bool HasProcessKernel() const { return processKernel_; }

    // The blended colour of one pixel; stays valid until the next call.
    const double* Blend(const double* backdrop, const double* source) {
        processKernel_(*this, processCount_, backdrop, source, result_.data());
        const auto n = processCount_;
        if (spotCount_) spotKernel_(*this, spotCount_, backdrop + n, source + n, result_.data() + n);
        return result_.data();
    }

  private:
    using Kernel = void (*)(const GprBlendKernels& kernels, int32_t count, const double* backdrop, const double* source,
                            double* result);
    struct Kernels;
    friend struct Kernels;

    void ChooseBlending(GprBlendMode mode);
    void ChooseOverprint();

    const GprOverprintSelection& selection_;
    Kernel processKernel_ = nullptr;
    Kernel spotKernel_ = nullptr;
    int32_t processCount_;
    int32_t spotCount_;
    std::vector<double> result_;
};
