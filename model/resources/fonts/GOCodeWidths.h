#pragma once

#include <array>
#include <cstdint>

#include "pdf/objects/values/GADict.h"

// The widths of the 256 codes of a simple font, as the PDF states them.
class GOCodeWidths {
  public:
    GOCodeWidths(const GADict& font, double missingWidth);

    // False when the PDF says nothing and the font itself has to be asked.
    bool AreKnown() const { return areKnown_; }
    double Get(uint8_t code) const { return widths_[code]; }

  private:
    std::array<double, 256> widths_;
    bool areKnown_;
};
