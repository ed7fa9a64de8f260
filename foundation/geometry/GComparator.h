#pragma once

#include <cmath>
#include <cstdint>

enum class GComparison : int32_t { Less = 1, LessOrEqual, Equal, NotEqual, GreaterOrEqual, Greater };

class GComparatorBase {
  public:
    virtual ~GComparatorBase() = default;
};

// A comparison that is chosen at run time.
template <class T>
class GComparator : public GComparatorBase {
  public:
    explicit GComparator(GComparison comparison) : comparison_(comparison) {}

    virtual bool Compare(const T& a, const T& b) const {
        switch (comparison_) {
            case GComparison::Less:
                return a < b;
            case GComparison::LessOrEqual:
                return a <= b;
            case GComparison::Equal:
                return a == b;
            case GComparison::NotEqual:
                return a != b;
            case GComparison::GreaterOrEqual:
                return a >= b;
            case GComparison::Greater:
                return a > b;
        }
        return false;
    }

  protected:
    GComparison comparison_;
};

// Each test is widened by the tolerance: numbers that lie within it are equal, and pass for less and for greater.
class GToleranceComparator final : public GComparator<double> {
  public:
    GToleranceComparator(GComparison comparison, double tolerance) : GComparator(comparison), tolerance_(tolerance) {}

    bool Compare(const double& a, const double& b) const override {
        if (comparison_ == GComparison::Equal || comparison_ == GComparison::NotEqual) {
            return (std::abs(a - b) <= tolerance_) == (comparison_ == GComparison::Equal);
        }
        const bool asksForLess = comparison_ == GComparison::Less || comparison_ == GComparison::LessOrEqual;
        return GComparator::Compare(a, asksForLess ? b + tolerance_ : b - tolerance_);
    }

  private:
    double tolerance_;
};
