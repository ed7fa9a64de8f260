#pragma once

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "raster/functions/FunctionFactory.h"
#include "raster/shadings/CreateShading.h"
#include "renderer/coverage/GprScanlines.h"

class GOShadingResource;

// The shading made last, ready to be evaluated. A text or a drawing may use one for each of its thousand parts.
class GprShadingCache {
  public:
    GprShadingCache();
    ~GprShadingCache();

    // For at least the wanted pixels. The first use prepares only those, the second one the whole area. Throws what
    // PDFTools::CreateShading does.
    const PDFTools::ShadingResult& Get(const GSharedObject<GOShadingResource>& shading, const GMatrix& matrix,
                                       const GprPixelRect& wanted, const GprPixelRect& area, float tolerance);

  private:
    PDFTools::FunctionFactory functions_;
    GSharedObject<GOShadingResource> shading_;
    GMatrix matrix_;
    float tolerance_ = 0;
    GprPixelRect covered_;
    PDFTools::ShadingResult result_;
};
