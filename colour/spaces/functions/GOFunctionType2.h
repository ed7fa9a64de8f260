#pragma once

#include "colour/spaces/functions/GOFunction.h"

// C0 + x^N (C1 - C0), for one input.
class GOFunctionType2 : public GOFunction {
  public:
    explicit GOFunctionType2(const GAObject& object) : GOFunction(object) {}

    GOFunctionKind GetKind() const override { return GOFunctionKind::Exponential; }
    // Answers nothing unless there is exactly one input.
    void Evaluate(const GArray<double>& in, GArray<double>& out) override;
    // These count the outputs whether there is a range or not.
    int32_t GetOutputCount() override;
    int32_t GetRangeSize() override { return 2 * GetOutputCount(); }
    bool CanSetOutputCount(int32_t count) override { return count > 0; }
    // Writes the dictionary too. New outputs are 0.
    bool SetOutputCount(int32_t count) override;

    double GetExponent();
    const GArray<double>& GetC1();

  protected:
    void Load() override;

  private:
    void StoreComponents(const char* key, const GArray<double>& components);

    GArray<double> c0_, c1_;  // of the same length
    double exponent_ = 1;
};
