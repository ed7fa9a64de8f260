#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "colour/management/GCProfileTags.h"
#include "colour/management/engines/BCMToneCurve.h"

// A table of a profile for three or four inputs (types "mft1" and "mft2"): a curve for each input, a grid of colours
// with the last input fastest, and a curve for each output.
//
// Colours between the points of the grid come from the tetrahedron of points around them; of four inputs, the first is
// interpolated linearly between two such colours. That is LittleCMS's way, and so its results.
class BCMColorTable {
  public:
    // Whether a tag is such a table.
    static bool Accepts(GCProfileBytes tag, int32_t inputs, int32_t outputs);
    // Of a tag that is accepted.
    explicit BCMColorTable(GCProfileBytes tag);

    // Whether samples have 16 bits, which gives Lab another scale.
    bool IsWide() const { return isWide_; }
    // Values from 0 to 1; of the result, the first `outputs` count.
    using Point = float __attribute__((vector_size(16)));
    Point Evaluate(const float* values) const;

  private:
    // With the number known, the compiler unrolls the loop over the inputs.
    template <size_t inputs>
    Point EvaluateInputs(const float* values) const;

    bool isWide_;
    size_t inputs_, outputs_;
    int32_t last_;                      // point of the grid along each input
    std::array<int32_t, 4> strides_{};  // between neighbours
    std::vector<BCMSamples> inputCurves_, outputCurves_;
    std::vector<Point> grid_;
};
