#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"

// A function of m numbers to n numbers. Evaluate may use scratch space of the object: one caller at a time.
class GFunction {
  public:
    virtual ~GFunction() = default;

    // Replaces the contents of out. in and out must differ.
    virtual void Evaluate(const GArray<double>& in, GArray<double>& out) = 0;
    virtual int32_t GetInputCount() = 0;
    virtual int32_t GetOutputCount() = 0;
    // How many numbers the domain and the range hold: two for each input and output, none for a missing range.
    virtual int32_t GetDomainSize() = 0;
    virtual int32_t GetRangeSize() = 0;
    virtual const GArray<double>* GetDomain() = 0;
    // May be null.
    virtual const GArray<double>* GetRange() = 0;
    virtual bool CanSetOutputCount(int32_t /*count*/) { return false; }
    // Whether the function has that many outputs now.
    virtual bool SetOutputCount(int32_t /*count*/) { return false; }
};

// The second of two borrowed functions, applied to what the first gives.
class GFunctionPair : public GFunction {
  public:
    GFunctionPair(GFunction& first, GFunction& second) : first_(first), second_(second) {}

    void Evaluate(const GArray<double>& in, GArray<double>& out) override;
    int32_t GetInputCount() override { return first_.GetInputCount(); }
    int32_t GetOutputCount() override { return second_.GetOutputCount(); }
    int32_t GetDomainSize() override { return first_.GetDomainSize(); }
    int32_t GetRangeSize() override { return second_.GetRangeSize(); }
    const GArray<double>* GetDomain() override { return first_.GetDomain(); }
    const GArray<double>* GetRange() override { return second_.GetRange(); }

  private:
    GFunction& first_;
    GFunction& second_;
    GArray<double> between_;
};

// The functions of a shading as one: a single function, or one borrowed function for each component.
class GShadingFunctionAdapter : public GFunction {
  public:
    // At least one.
    explicit GShadingFunctionAdapter(const GArray<GFunction*>& functions);

    void Evaluate(const GArray<double>& in, GArray<double>& out) override;
    int32_t GetInputCount() override { return functions_[0]->GetInputCount(); }
    int32_t GetOutputCount() override;
    int32_t GetDomainSize() override { return 2 * GetInputCount(); }
    int32_t GetRangeSize() override { return 2 * GetOutputCount(); }
    const GArray<double>* GetDomain() override { return &domain_; }
    const GArray<double>* GetRange() override { return range_; }
    bool CanSetOutputCount(int32_t count) override;
    bool SetOutputCount(int32_t count) override;

    const GArray<GFunction*>& GetFunctions() const { return functions_; }

  private:
    GArray<GFunction*> functions_;
    GArray<double> domain_;
    const GArray<double>* range_;  // of a single function
    GArray<double> scratch_;
};
