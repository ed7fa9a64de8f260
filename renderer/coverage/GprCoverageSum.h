#pragma once

#include <cstdint>
#include <vector>

#include "renderer/coverage/GprScanlines.h"

// Unites many small masks, such as the glyphs of a text, at the cost of their own pixels: one cover for each pixel of
// an area, and the box of what was touched. Covers add up: glyphs that meet in a pixel stand side by side as a rule.
class GprCoverageSum {
  public:
    // Begins anew over an area. Keeps its memory.
    void Begin(const GprPixelRect& area);
    // The mask moved by whole pixels.
    void Add(const GprScanlines& mask, int32_t dx, int32_t dy);
    // Writes what the mask, which lies within the area, covers besides what was gathered.
    void Subtract(const GprScanlines& mask, GprScanlines& out) const;
    // Writes what was gathered and is empty again.
    void Take(GprScanlines& out);

  private:
    size_t IndexOf(int32_t x, int32_t y) const {
        return static_cast<size_t>(y - area_.y0) * static_cast<size_t>(area_.Width()) +
               static_cast<size_t>(x - area_.x0);
    }

    GprPixelRect area_;
    GprPixelRect touched_;
    GRect edges_;
    std::vector<uint8_t> covers_;  // all zero between uses
};
