#pragma once

#include "colour/spaces/functions/GOFunction.h"

// Several functions of one input, each for a part of the domain. A value on a bound belongs to the part above it.
//
// Functions may be shared and nested: a small file can name billions of parts. What a function consists of is counted
// when it is loaded, so that nobody who walks through it need fear for its end.
class GOFunctionType3 : public GOFunction {
  public:
    using Functions = GArray<GSharedObject<GOFunction>>;

    explicit GOFunctionType3(const GAObject& object) : GOFunction(object) {}

    GOFunctionKind GetKind() const override { return GOFunctionKind::Stitching; }
    void Evaluate(const GArray<double>& in, GArray<double>& out) override;
    // Those of the first part.
    int32_t GetOutputCount() override;
    int32_t GetRangeSize() override;
    bool CanSetOutputCount(int32_t count) override;
    // Changes the parts, for all who use them.
    bool SetOutputCount(int32_t count) override;

    // The ends of the domain and what lies between: part i goes from bound i to the next.
    const GArray<double>& GetBounds();
    // Two numbers for each part.
    const GArray<double>& GetEncode();
    // A part that is no function is null.
    const Functions& GetFunctions();

  protected:
    void Load() override;

  private:
    void CountParts(const Functions& functions);

    GArray<double> bounds_, encode_;
    Functions functions_;
    int64_t parts_ = 0;  // with those of parts
    int32_t depth_ = 1;  // of stitching functions in one another, from this one down
};
