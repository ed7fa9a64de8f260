#pragma once

#include <vector>

#include "raster/paths/RessImpl.h"

namespace GraphicsTools {

// Puts a region together, band after band from top to bottom. A band that equals the one above joins it, and empty
// bands at the top and the bottom are left out.
class RegionBuilder {
  public:
    // The spans of the band at hand are appended here, in order and without overlaps.
    std::vector<RessSpan>& GetSpans() { return spans_; }
    // Ends the band whose spans were just appended. It begins where the last one ended.
    void FinishBand(int32_t top, int32_t bottom);
    // Null without spans, a rectangle for a single one.
    RessPtr Take();

  private:
    std::vector<RessRow> rows_;
    std::vector<RessSpan> spans_;
    size_t finished_ = 0;  // spans that belong to finished bands
    int32_t bottom_ = 0;
};

}  // namespace GraphicsTools
