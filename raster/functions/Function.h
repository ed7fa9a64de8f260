#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/messages/GException.h"

namespace GraphicsTools {

// The one failure of the shading engine. The code says where it comes from, the text what is wrong.
class Exception : public GCustomException {
  public:
    static constexpr int32_t kCode = 16100;

    explicit Exception(const char* text);

    const std::string& Message() const { return message_; }

  private:
    std::string message_;
};

// A PDF function as numbers, made to be evaluated for every sample of a shading.
//
// Whoever makes one fills in its data and calls Validate, which throws for data that doesn't fit together and may
// replace what is missing or useless, the counts included. After that any number of evaluations may follow, by one
// thread at a time. `in` and `out` may be the same.
class Function {
  public:
    virtual ~Function() = default;

    virtual void Validate() = 0;
    // For functions of one input.
    virtual void Evaluate(double x, double* out) = 0;
    virtual void Evaluate(const double* in, double* out) = 0;
    // Whether the function is affine in each input.
    virtual bool IsLinear() const { return false; }

    int32_t inputs = 0;
    int32_t outputs = 0;
    std::vector<double> domain;  // minimum and maximum of each input
    std::vector<double> range;   // of each output; may be empty where the kind allows it

  protected:
    double ClampInput(double x, size_t input) const { return Clamp(x, domain[2 * input], domain[2 * input + 1]); }
    void ClampToRange(double* out) const;
    // Low for what is no number.
    static double Clamp(double value, double low, double high) {
        return value > low ? value < high ? value : high : low;
    }
};

using FunctionPtr = std::shared_ptr<Function>;

// Sampled: interpolates a grid of values, linearly or along natural cubic splines.
class FunctionType0 : public Function {
  public:
    void Validate() override;
    void Evaluate(double x, double* out) override;
    void Evaluate(const double* in, double* out) override;
    bool IsLinear() const override;

    std::vector<double> encode, decode;
    int32_t order = 1;  // or 3
    std::vector<int32_t> size;
    // From 0 to 1; the outputs of a point stand together, and the first input varies fastest.
    std::vector<double> samples;

  private:
    struct Axis {
        int64_t stride;  // in samples
        int32_t low;
        double fraction;
    };

    double EncodeInput(double x, size_t input) const;
    double Decode(double value, size_t output) const;
    void AddCorners(size_t axis, int64_t index, double weight, double* sums) const;
    double EvaluateCubic(size_t output) const;

    std::vector<double> secondDerivatives_;  // of the only input
    std::vector<Axis> axes_;
    std::vector<double> sums_;
};

// Exponential: from C0 to C1 along a power of x, which is looked up in a table.
class FunctionType2 : public Function {
  public:
    FunctionType2() { inputs = outputs = 1; }

    void Validate() override;
    void Evaluate(double x, double* out) override;
    void Evaluate(const double* in, double* out) override { Evaluate(in[0], out); }
    bool IsLinear() const override { return exponent == 1; }

    std::vector<double> c0, c1;
    double exponent = 1;

  private:
    std::vector<double> powers_;
};

// Stitching: the domain falls into intervals, each with a function of its own.
class FunctionType3 : public Function {
  public:
    FunctionType3() { inputs = 1; }

    // Its functions must be valid already.
    void Validate() override;
    void Evaluate(double x, double* out) override;
    void Evaluate(const double* in, double* out) override { Evaluate(in[0], out); }

    std::vector<FunctionPtr> functions;  // null: passes its input on
    std::vector<double> bounds, encode;

  private:
    void DropEmptyEnds();

    int32_t depth_ = 1;  // of stitched functions in one another
};

}  // namespace GraphicsTools
