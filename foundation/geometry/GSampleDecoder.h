#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"

// Turns raw samples into values by a Decode array: 0 becomes a component's low end, the largest sample its high end.
class GSampleDecoder {
  public:
    GSampleDecoder(const GArray<double>& decode, int32_t bitsPerSample);
    // One value for each pair of the Decode array, in place.
    void Decode(GArray<double>& values) const;

  private:
    GArray<double> offsets_;
    GArray<double> scales_;
};

// The way back, cut to whole samples.
class GSampleEncoder {
  public:
    GSampleEncoder(const GArray<double>& decode, int32_t bitsPerSample);
    void Encode(const GArray<double>& values, GArray<uint32_t>& samples) const;

  private:
    double largest_;
    GArray<double> offsets_;
    GArray<double> scales_;
};
