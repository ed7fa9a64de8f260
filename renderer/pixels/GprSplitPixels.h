#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "renderer/pixels/GprInkMixer.h"

// One pixel of a raster, or a part of one.
struct GprPixel {
    double* color;
    double* shape;
    double* opacity;
};

// The pixels of a raster that are painted in one part and not yet in the rest.
//
// A cover tells how much of a pixel a shape takes, but not where. Compositing by covers alone takes all shapes to be
// strewn over the pixel at random, so what lies beneath shines through between two that abut: a quarter of it along a
// seam, a third all over a picture that comes in strips thinner than a pixel. On a thumbnail most things are that thin.
//
// So a pixel at the edge of a shape's box is kept as two: the painted part, with its area and which of 8 x 8 places it
// holds, and the rest. The raster has their mean. The places tell how much of the next box falls on either; areas stay
// exact. Once the painted part is the whole pixel, or something is painted over all of it, the pixel is one again.
class GprSplitPixels {
  public:
    GprSplitPixels(size_t pixels, size_t channels, const GprInkMixer& mixer)
        : pixels_(pixels), channels_(channels), mixer_(mixer) {}

    // Paints the part of a pixel that lies in a box within the unit square. paint(pixel, share) composites into a pixel
    // with that share of the source's shape. backdropAlpha is that behind a non-isolated group, else 0.
    template <class Composite>
    void Paint(size_t index, const GprPixel& whole, const GRect& box, double backdropAlpha, const Composite& paint) {
        const double area = box.GetWidth() * box.GetHeight();
        Split* split = GetSplit(index, whole);
        if (!split) return paint(whole, area);
        const GprPixel painted = GetPart(*split, 0), rest = GetPart(*split, 1);
        const double before = split->area, fresh = Widen(*split, box);
        if (before > 0 && area > fresh) paint(painted, (area - fresh) / before);
        if (fresh > 0) {
            Copy(rest, whole);
            paint(whole, 1);
            Mix(painted, before, whole, fresh, backdropAlpha, painted);
        }
        Mix(painted, split->area, rest, 1 - split->area, backdropAlpha, whole);
        if (split->area == 1) Join(index);
    }

    // For whoever paints over all of a pixel.
    void Join(size_t index) {
        if (numbers_.empty() || !numbers_[index]) return;
        unused_.push_back(numbers_[index]);
        numbers_[index] = 0;
    }

  private:
    // Where the painted part is.
    struct Split {
        double area = 0;
        GRect hull;
        uint64_t places = 0;  // a byte for each row
    };

    // Null when there is no room for one more.
    Split* GetSplit(size_t index, const GprPixel& whole);
    GprPixel GetPart(const Split& split, size_t part);
    // Adds the box to the painted part; answers the area that this gained.
    static double Widen(Split& split, const GRect& box);
    void Copy(const GprPixel& from, const GprPixel& to) const;
    void Mix(const GprPixel& a, double areaOfA, const GprPixel& b, double areaOfB, double backdropAlpha,
             const GprPixel& out) const;

    size_t pixels_, channels_;
    GprInkMixer mixer_;
    std::vector<uint32_t> numbers_;  // for each pixel that of its split, from 1; empty until there is one
    std::vector<uint32_t> unused_;
    std::vector<Split> splits_;
    std::vector<double> parts_;  // two for each split: colour, shape, opacity
};
