#pragma once

#include <memory>
#include <string_view>

#include "raster/functions/Function.h"

namespace GraphicsTools {

class ProcProgram;

// Calculator: a program in a part of PostScript, which finds the inputs on its stack and leaves the outputs there.
class FunctionType4 : public Function {
  public:
    FunctionType4();
    ~FunctionType4() override;

    // Throws for a program that can't be read, and then keeps the one that was there.
    void SetProgram(std::string_view text);

    void Validate() override;
    // These throw when the program fails.
    void Evaluate(double x, double* out) override { Evaluate(&x, out); }
    void Evaluate(const double* in, double* out) override;

  private:
    std::unique_ptr<ProcProgram> program_;
    std::vector<double> clamped_;
};

}  // namespace GraphicsTools
