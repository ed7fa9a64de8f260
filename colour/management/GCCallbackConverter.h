#pragma once

#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCConverterFactory.h"

// A host's own colour conversion, which takes the place of all others while its engine is selected.
class GCCallbackChangeColor {
  public:
    virtual ~GCCallbackChangeColor() = default;
    // Other results than 0 are failures.
    virtual int32_t ChangeColor(const GCConversionInfo& info, const GArray<double>& input, GArray<double>& output) = 0;
};

// Borrowed; null ends it.
void GCSetColorCallback(GCCallbackChangeColor* callback);

class GCCallbackConverterFactory : public GCConverterFactory {
  public:
    GCEngineType GetEngineType() const override { return GCEngineType::Callback; }
    GCConverterRef CreateUnmanagedConverter(const GCConversionInfo& info) override { return CreateConverter(info); }
    GCConverterRef CreateConverter(const GCConversionInfo& info) override;
};
