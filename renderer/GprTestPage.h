#pragma once

#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOColorValue.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "renderer/GprRenderedImage.h"
#include "visitors/GOVSelect.h"

// A page, 100 x 100 units, painted on white: red, green and blue of each pixel, from 0 to 1.
inline std::vector<double> GprPaintPage(GODocument& document, const GSharedObject<GOPage>& page, int32_t width,
                                        int32_t height) {
    GOProcessingScope documentScope(document);
    GOProcessingScope pageScope(*page);
    GOVSelectOperator selector(GOVSelectOperator::kSelectAll);
    page->Accept(selector);
    GprRenderedImage image(page, {0, 0, 100, 100}, width, height,
                           GSharedObject<GOColorSpaceResource>(GOObjectFactory::Get()->GetDeviceRGB()),
                           std::make_unique<GORGBValue>(1.0, 1.0, 1.0), true);
    std::vector<double> samples;
    image.ReadSamples(0, image.GetPixelCount(), samples);
    return samples;
}

inline std::vector<double> GprPaintTestPage(GTestDocument& document, int32_t width, int32_t height) {
    return GprPaintPage(*document, document->GetPage(0), width, height);
}
