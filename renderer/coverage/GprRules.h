#pragma once

#include <optional>
#include <vector>

#include "renderer/coverage/GprRasterizer.h"

// The rules of tables, forms and staves. Most programs draw them as filled rectangles, which on a thumbnail are a
// twentieth of a pixel thick and would be as good as gone. Like lines, they get a least width.
//
// Not all that is thin is a rule: gradients, bar codes, hatching and charts are hundreds of strips side by side, which
// would run into each other. So a rectangle gets at most a quarter of the room that those drawn before it leave, and a
// field of them never becomes darker than that. The last two in each row and column of pixels are remembered; a rule
// that comes in pieces, cell by cell, counts as one.
class GprRules {
  public:
    explicit GprRules(const GprPixelRect& area) : area_(area) {}

    // The outline on the device with its rules so widened; nothing when it has none that need it. least: how thick they
    // get in each direction.
    std::optional<GprPathStorage> Widen(const GprPathStorage& outline, const GMatrix& matrix, GPoint least);

  private:
    struct Track {
        GRect last, before;
    };

    // Takes rules in either direction as if they were lying.
    static double ChooseThickness(const GRect& edges, double least, std::vector<Track>& tracks, int32_t begin,
                                  int32_t end);

    GprPixelRect area_;
    std::vector<Track> rows_, columns_;
};
