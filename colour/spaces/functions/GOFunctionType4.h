#pragma once

#include <memory>

#include "colour/spaces/functions/GOFunction.h"

class GOCalculator;

// A program in a small part of PostScript: it finds the inputs on its stack and leaves the outputs there. Whatever is
// wrong with it throws GOSimpleException 1122000, at every use.
class GOFunctionType4 : public GOFunction {
  public:
    explicit GOFunctionType4(const GAObject& stream);
    ~GOFunctionType4() override;

    GOFunctionKind GetKind() const override { return GOFunctionKind::Calculator; }
    void Evaluate(const GArray<double>& in, GArray<double>& out) override;

  private:
    void Compile();

    bool compiled_ = false;
    std::unique_ptr<GOCalculator> calculator_;  // null for a program that can't be compiled
};
