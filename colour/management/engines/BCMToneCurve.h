#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "colour/management/GCProfileTags.h"

// A curve as values at equal distances from 0 to 1, at least two. The last one stands there twice, so that 1 needs no
// care.
class BCMSamples {
  public:
    explicit BCMSamples(std::vector<float> values)
        : values_(std::move(values)), scale_(static_cast<float>(values_.size() - 1)) {
        values_.push_back(values_.back());
    }

    float At(float x) const {
        const float place = x * scale_;
        const auto i = static_cast<int32_t>(place);
        const float* below = values_.data() + i;
        return below[0] + (below[1] - below[0]) * (place - static_cast<float>(i));
    }

  private:
    std::vector<float> values_;
    float scale_;
};

// A tone curve of a profile, from device values to linear light, both 0 to 1.
//
// In the file it is either a table (type "curv", where a single number is a gamma of 8.8 bits) or one of five formulas
// (type "para"), which all are cases of (a x + b)^g + e, and c x + f below d.
class BCMToneCurve {
  public:
    // False for what is no curve that can be followed both ways.
    bool Read(GCProfileBytes tag);

    double Evaluate(double x) const;
    double Invert(double y) const;
    bool operator==(const BCMToneCurve&) const = default;

  private:
    bool ReadTable(GCProfileBytes tag);
    bool ReadFormula(GCProfileBytes tag);

    std::vector<double> table_;  // rising; empty for a formula
    double g_ = 1, a_ = 1, b_ = 0, c_ = 0, d_ = 0, e_ = 0, f_ = 0;
};
