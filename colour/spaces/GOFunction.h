#pragma once

#include <cstdint>
#include <memory>

#include "foundation/GFunction.h"
#include "foundation/GRefCount.h"
#include "pdf/objects/GAObject.h"

class GADict;
class GOCloneStrategy;

enum class GOFunctionKind : int32_t { Sampled = 1, Exponential, Stitching, Calculator, Identity };

// A PDF function: the object factory makes one for each PDF object and hands it out again. Everything but the PDF
// object is read on first use and kept.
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

    // The function's dictionary, or that of its stream; not set for a name.
    GADict GetDict() const;

  private:
    GAObject object_;
    std::unique_ptr<GArray<double>> domain_;
    std::unique_ptr<GArray<double>> range_;
};

// What the name "Identity" stands for. It answers for no inputs and outputs, and passes any number of them.
class GOFunctionIdentity : public GOFunction {
  public:
    explicit GOFunctionIdentity(const GAObject& name) : GOFunction(name) {}

    GOFunctionKind GetKind() const override { return GOFunctionKind::Identity; }
    void Evaluate(const GArray<double>& in, GArray<double>& out) override { out = in; }
};
