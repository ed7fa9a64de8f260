#include "renderer/painting/GprShadingCache.h"

#include "colour/spaces/patterns/GOShadingResource.h"
#include "renderer/GprDamage.h"
#include "renderer/GprModule.h"

GprShadingCache::GprShadingCache() = default;
GprShadingCache::~GprShadingCache() = default;

const PDFTools::ShadingResult& GprShadingCache::Get(const GSharedObject<GOShadingResource>& shading,
                                                    const GMatrix& matrix, const GprPixelRect& wanted,
                                                    const GprPixelRect& area, float tolerance) {
    const bool isSame = shading_ == shading && matrix_ == matrix && tolerance_ == tolerance;
    if (isSame && covered_.Contains(wanted)) return result_;
    const GprPixelRect box = isSame ? GprUniteRects(area, wanted) : wanted;
    shading_.Reset();
    result_ = PDFTools::CreateShading(*shading, functions_, matrix, {box.x0, box.y0, box.x1, box.y1}, 1, tolerance);
    if (result_.isCutShort && !isSame) GprReport(GprSimpleException(kGprMeshTooLarge));
    shading_ = shading;
    matrix_ = matrix;
    tolerance_ = tolerance;
    covered_ = box;
    return result_;
}
