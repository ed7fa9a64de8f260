#pragma once

#include <memory>

#include "renderer/pixels/GprRaster.h"

// A colour that overprints and blends does so in two steps: it overprints in a copy of what lies beneath, and the copy
// is blended back.
class GprBlendTarget {
  public:
    GprBlendTarget(const GprPixelRect& area, GprBlendMode mode, bool overprints, GprRaster& destination)
        : destination_(destination), mode_(mode) {
        if (mode == GprBlendMode::Normal || !overprints) return;
        copy_ = std::make_unique<GprRaster>(GprIntersectRects(area, destination.GetRect()),
                                            destination.GetColorContext().Over(destination));
    }

    GprRaster& GetRaster() { return copy_ ? *copy_ : destination_; }
    GprBlendMode GetMode() const { return copy_ ? GprBlendMode::Normal : mode_; }
    void End() {
        if (copy_) destination_.CompositeRaster(*copy_, GprPaintSettings(), {}, mode_, {});
    }

  private:
    std::unique_ptr<GprRaster> copy_;
    GprRaster& destination_;
    GprBlendMode mode_;
};
