#pragma once

#include "colour/management/GCConverterFactory.h"
#include "colour/management/GCICCProfile.h"

// Conversions through profiles by a colour engine.
//
// The spaces of both sides decide which profiles stand at the ends; what the engine doesn't know (calibrated spaces,
// transfer functions) is done by formulas before and after it. Transforms are kept by profiles and intents until
// another factory is made.
class GBCMConverterFactory : public GCConverterFactory {
  public:
    // Throws GCSimpleException 1200012 for types that aren't a colour engine.
    explicit GBCMConverterFactory(GCEngineType engine);
    ~GBCMConverterFactory() override;

    GCEngineType GetEngineType() const override { return engine_; }
    // Throws 1200003 when a profile is missing or can't be used.
    GCConverterRef CreateConverter(const GCConversionInfo& info) override;
    void ClearCache() override;

  private:
    GCEngineType engine_;
};

// Whether the engine gets colours out of a profile. A header may promise a profile whose tables are missing or broken.
bool GCIsUsableProfile(const GSharedObject<GCICCProfile>& profile);
