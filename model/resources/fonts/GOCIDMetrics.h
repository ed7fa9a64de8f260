#pragma once

#include <cstdint>
#include <vector>

#include "pdf/objects/values/GADict.h"

// The widths of the glyphs (CIDs) of a composite font, and where they hang in vertical writing, as the PDF states them:
// for single glyphs or for ranges of them, in any order. Of several entries for a glyph the last one counts.
class GOCIDMetrics {
  public:
    explicit GOCIDMetrics(const GADict& descendant);

    double GetWidth(int32_t cid) const;
    // From one glyph down to the next; negative.
    double GetVerticalDisplacement(int32_t cid) const;
    // From the origin of a glyph to the point by which it hangs.
    void GetPositionVector(int32_t cid, double& x, double& y) const;

  private:
    struct Range {
        int32_t first;
        int32_t last;
        double values[3];  // a width; or displacement and position vector
    };
    using Ranges = std::vector<Range>;

    static Ranges Read(const GADict& descendant, const char* key, int32_t valueCount);
    // Sorted, and without overlaps.
    static Ranges Disentangle(Ranges ranges);
    static const Range* Find(const Ranges& ranges, int32_t cid);

    Ranges widths_;
    Ranges verticals_;
    double defaultWidth_;
    double defaultHeight_ = 880;
    double defaultDisplacement_ = -1000;
};
