#include "renderer/pixels/GprInkMixer.h"

#include <algorithm>

#include "colour/spaces/GOColorSpaceResource.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/pixels/GprRaster.h"

namespace {

constexpr size_t kBlack = 3;  // of cyan, magenta, yellow and black
constexpr double kDensityOfBlack = 0.85;

}  // namespace

GprInkMixer::GprInkMixer(const GprColorContext& context)
    : processCount_(static_cast<size_t>(context.space->GetComponentCount())),
      channels_(processCount_ + static_cast<size_t>(context.colorants->GetSpotCount())),
      firstByArea_(processCount_ == 4 ? kBlack : 0),
      isNeeded_(context.isForScreen && (processCount_ == 4 || channels_ > processCount_)) {}

double GprInkMixer::GetLight(const double* color) const {
    return processCount_ == 4 ? 1 - kDensityOfBlack * color[kBlack]
                              : GprLuminosity(color, static_cast<int32_t>(processCount_));
}

void GprInkMixer::Mix(const double* a, const double* b, double share, double* out) const {
    const double ofA = (1 - share) * GetLight(a), ofB = share * GetLight(b);
    const double shareOfInks = ofA + ofB > 0 ? ofB / (ofA + ofB) : share;
    for (size_t j = 0; j < channels_; ++j) {
        const bool isByArea = j >= firstByArea_ && j < processCount_;
        const double value = a[j] + (isByArea ? share : shareOfInks) * (b[j] - a[j]);
        out[j] = value > 0 ? std::min(value, 1.0) : 0;
    }
}
