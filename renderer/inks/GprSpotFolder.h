#pragma once

#include <vector>

#include "colour/spaces/GOColor.h"
#include "foundation/memory/GRefCount.h"
#include "renderer/inks/GprColorantMap.h"

// Folds spot inks into the process colour: the XYZ of a pixel's process colour times the XYZ of each ink in its tint,
// as light that passes through all of them.
class GprSpotFolder {
  public:
    GprSpotFolder(const GprColorantMap& colorants, const GSharedObject<GOColorSpaceResource>& space);

    // Samples of whole pixels, process components and spot channels, to process components alone.
    void FoldSpotChannels(const std::vector<double>& samples, std::vector<double>& folded);

  private:
    struct XYZ {
        double x = 1, y = 1, z = 1;
    };
    struct Spot {
        GSharedObject<GOColorSpaceResource> space;
        int32_t index;
        bool isDamaged = false;
    };

    void FoldPixel(const double* pixel);
    static XYZ TintOf(Spot& spot, double value);
    static XYZ ResolveTint(const Spot& spot, double value);

    GSharedObject<GOColorSpaceResource> space_;
    size_t processCount_;
    std::vector<Spot> spots_;
    std::vector<double> lastPixel_;  // neighbours are often alike
    std::vector<double> lastResult_;
};
