#pragma once

#include <cstddef>

struct GprColorContext;

// Makes one colour of two that lie side by side in a pixel.
//
// Whoever looks at them sees the mean of their light. For gray and for red, green and blue that is the mean of the
// components. Inks are filters, and half a black and half a yellow all over a pixel let more light through than the two
// side by side: black letters would make a yellow area lighter. So black counts by area, and every other ink by area
// and by the light that the process colour beside it leaves it to filter. In a picture that is to be printed all inks
// count by area.
class GprInkMixer {
  public:
    explicit GprInkMixer(const GprColorContext& context);

    // Otherwise the mean of the components is right.
    bool IsNeeded() const { return isNeeded_; }
    // The share is that of b. The result may be one of the two.
    void Mix(const double* a, const double* b, double share, double* out) const;

  private:
    double GetLight(const double* color) const;

    size_t processCount_, channels_;
    size_t firstByArea_;  // of the process components; the others are inks
    bool isNeeded_;
};
