#pragma once

#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOColorValue.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "renderer/GprRenderedImage.h"
#include "visitors/GOVSelect.h"

// A page of 100 x 100 units with everything selected, ready to be painted for as long as this lives.
class GprTestPage {
  public:
    GprTestPage(GODocument& document, const GSharedObject<GOPage>& page)
        : page_(page), documentScope_(document), pageScope_(*page) {
        GOVSelectOperator selector(GOVSelectOperator::kSelectAll);
        page->Accept(selector);
    }
    explicit GprTestPage(GTestDocument& document) : GprTestPage(*document, document->GetPage(0)) {}

    // On white, in the device space of so many components.
    GprRenderedImage GetImage(int32_t width, int32_t height, int32_t components = 3,
                              GprSpotChannels spots = GprSpotChannels::All, bool tolerateMissingGlyphs = true) {
        GOObjectFactory& factory = *GOObjectFactory::Get();
        GSharedObject<GOColorSpaceResource> space(factory.GetDeviceRGB());
        if (components == 1) space = factory.GetDeviceGray();
        if (components == 4) space = factory.GetDeviceCMYK();
        GArray<double> white;
        for (int32_t i = 0; i < components; ++i) white.Append(components == 4 ? 0 : 1);
        return {page_,
                {0, 0, 100, 100},
                width,
                height,
                space,
                std::make_unique<GOColorNValue>(white),
                tolerateMissingGlyphs,
                spots};
    }

  private:
    GSharedObject<GOPage> page_;
    GOProcessingScope documentScope_, pageScope_;
};

// Red, green and blue of each pixel, from 0 to 1, as a thumbnail has them.
inline std::vector<double> GprPaintPage(GODocument& document, const GSharedObject<GOPage>& page, int32_t width,
                                        int32_t height) {
    std::vector<double> samples;
    GprTestPage(document, page)
        .GetImage(width, height, 3, GprSpotChannels::ForOverprint)
        .ReadSamples(0, int64_t{width} * height, samples);
    return samples;
}

inline std::vector<double> GprPaintTestPage(GTestDocument& document, int32_t width, int32_t height) {
    return GprPaintPage(*document, document->GetPage(0), width, height);
}
