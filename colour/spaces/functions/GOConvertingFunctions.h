#pragma once

#include "colour/management/GCConversionInfo.h"
#include "colour/spaces/GOColorConversion.h"
#include "foundation/geometry/GFunction.h"

// The conversion between two colour spaces as a function: what a shading's own functions are followed by when its
// colours move to another space. It is prepared once, for any number of colours.
class GOColorConvertorFunction : public GFunction {
  public:
    // Throws GOSimpleException 1112023 for spaces that can't be converted, and 1121011 to 1121014 where a managed
    // conversion lacks a profile. The functions in the settings are borrowed.
    GOColorConvertorFunction(GOColorSpaceResource& source, GOColorSpaceResource& target,
                             const GOConversionSettings& settings);
    ~GOColorConvertorFunction() override;

    void Evaluate(const GArray<double>& in, GArray<double>& out) override;
    int32_t GetInputCount() override { return domain_.GetCount() / 2; }
    int32_t GetOutputCount() override { return range_.GetCount() / 2; }
    int32_t GetDomainSize() override { return domain_.GetCount(); }
    int32_t GetRangeSize() override { return range_.GetCount(); }
    const GArray<double>* GetDomain() override { return &domain_; }
    const GArray<double>* GetRange() override { return &range_; }

  private:
    GSharedObject<GOColorSpaceResource> source_;
    GArray<double> domain_, range_;
    GCConversionInfo conversion_;
    GCConverterRef converter_;  // null when there is nothing to convert
};

// From a gray to the tint of an ink that is as dark.
class GOTintCreatorFunction : public GFunction {
  public:
    void Evaluate(const GArray<double>& in, GArray<double>& out) override { out = {1 - in[0]}; }
    int32_t GetInputCount() override { return 1; }
    int32_t GetOutputCount() override { return 1; }
    int32_t GetDomainSize() override { return 2; }
    int32_t GetRangeSize() override { return 2; }
    const GArray<double>* GetDomain() override { return &unit_; }
    const GArray<double>* GetRange() override { return &unit_; }

  private:
    const GArray<double> unit_{0, 1};
};
