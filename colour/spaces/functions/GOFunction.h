#pragma once

#include <cstdint>
#include <memory>

#include "foundation/geometry/GFunction.h"
#include "foundation/memory/GRefCount.h"
#include "pdf/objects/values/GAObject.h"

class GAArray;
class GADict;
class GOCloneStrategy;

enum class GOFunctionKind : int32_t { Sampled = 1, Exponential, Stitching, Calculator, Identity };

// A PDF function: the object factory makes one for each PDF object and hands it out again. Everything but the PDF
// object is read on first use and kept. One that lacks what it needs, or contains itself, throws GAExWrongObjectType at
// every use.
class GOFunction : public GRefCount, public GFastAllocatable, public GFunction {
  public:
    // The function that stands for this one in a copy.
    virtual GSharedObject<GOFunction> Clone(GOCloneStrategy& strategy) const;

    virtual GOFunctionKind GetKind() const = 0;
    const GAObject& GetPDFObject() const { return object_; }

    int32_t GetInputCount() override { return GetDomainSize() / 2; }
    int32_t GetOutputCount() override { return GetRangeSize() / 2; }
    int32_t GetDomainSize() override { return GetDomain()->GetCount(); }
    int32_t GetRangeSize() override { return GetRange() ? GetRange()->GetCount() : 0; }
    // These throw GAExWrongObjectType for arrays that aren't there or hold something else than numbers.
    const GArray<double>* GetDomain() override;
    const GArray<double>* GetRange() override;

  protected:
    explicit GOFunction(const GAObject& object) : object_(object) {}

    void SetPDFObject(const GAObject& object) { object_ = object; }
    // The function's dictionary, or that of its stream; not set for a name.
    GADict GetDict() const;
    // Calls Load before the first use.
    void Prepare();
    virtual void Load() {}
    // As if it had been loaded.
    void SetLoaded() { state_ = State::Loaded; }
    // For functions of one input: the whole domain has two numbers at least.
    const GArray<double>& GetInterval();
    // Cuts the range, where there is one, to that many outputs, or lengthens it by 0 to 1; in the dictionary too.
    void FitRange(int32_t outputs);

  private:
    enum class State { Unloaded, Bad, Loaded };

    GAObject object_;
    State state_ = State::Unloaded;
    std::unique_ptr<GArray<double>> domain_;
    std::unique_ptr<GArray<double>> range_;
    bool rangeRead_ = false;
};

// What the name "Identity" stands for. It answers for no inputs and outputs, and passes any number of them.
class GOFunctionIdentity : public GOFunction {
  public:
    explicit GOFunctionIdentity(const GAObject& name) : GOFunction(name) {}

    GOFunctionKind GetKind() const override { return GOFunctionKind::Identity; }
    void Evaluate(const GArray<double>& in, GArray<double>& out) override { out = in; }
};

// Each value within its pair of limits, as far as there are pairs.
void GOClampToPairs(GArray<double>& values, const GArray<double>* pairs);
GArray<double> GOReadNumbers(const GAArray& array);
