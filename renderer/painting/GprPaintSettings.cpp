#include "renderer/painting/GprPaintSettings.h"

#include <algorithm>

#include "colour/management/GCColorManipulation.h"
#include "colour/spaces/functions/GOFunction.h"
#include "model/content/elements/GOElement.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"

namespace {

int32_t KindOf(const GOElement& element) {
    if (element.IsKindOf(GOType::Path)) return GprPaintSettings::kPath;
    if (element.IsKindOf(GOType::Text)) return GprPaintSettings::kText;
    const bool isStencil = element.IsKindOf(GOType::Image) ? static_cast<const GOImage&>(element).IsImageMask()
                           : element.IsKindOf(GOType::InlineImage)
                               ? static_cast<const GOInlineImage&>(element).IsImageMask()
                               : false;
    return isStencil ? GprPaintSettings::kImageMask : GprPaintSettings::kImage;
}

int32_t IntentFromName(const GBuffer& name) {
    if (name == "AbsoluteColorimetric") return 4;
    if (name == "Saturation") return 2;
    if (name == "Perceptual") return 1;
    return 3;
}

}  // namespace

GprPaintSettings::GprPaintSettings() = default;
GprPaintSettings::GprPaintSettings(const GprPaintSettings&) = default;
GprPaintSettings& GprPaintSettings::operator=(const GprPaintSettings&) = default;
GprPaintSettings::~GprPaintSettings() = default;

GprPaintSettings::GprPaintSettings(const GOElement& element, bool forFill) : kind(KindOf(element)), fill(forFill) {
    const GCColorManipulation& colors = *GCGetColorManipulation();
    managed = colors.IsEnabledForKind(kind);
    intent = colors.GetRenderingIntent(GCIsOtherObjectKind(kind));
    if (intent == 0) intent = IntentFromName(element.GetRenderingIntent());

    GArray<GSharedObject<GOFunction>> functions;
    element.GetTransferFunctions(functions);
    const bool changesAnything = std::any_of(functions.begin(), functions.end(), [](const auto& function) {
        return function && function->GetKind() != GOFunctionKind::Identity;
    });
    if (changesAnything) transfer.assign(functions.begin(), functions.end());
    undercolorRemoval = element.GetUndercolorRemoval();
    blackGeneration = element.GetBlackGeneration();
}

GprPaintSettings GprPaintSettings::ForBackground() {
    const GCColorManipulation& colors = *GCGetColorManipulation();
    GprPaintSettings settings;
    settings.kind = kImage;
    settings.managed = colors.IsEnabledForKind(kImage);
    settings.intent = colors.GetRenderingIntent(GCIsOtherObjectKind(kImage));
    return settings;
}
