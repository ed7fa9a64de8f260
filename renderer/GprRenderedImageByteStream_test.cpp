#include "renderer/GprRenderedImageByteStream.h"

#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

TEST(GprRenderedImageByteStream, KeepsAnEvenImageEven) {
    const GCTestSettings settings;
    GprInitialize();
    for (const char level : {'\xff', 'A'}) {
        GTestDocument document(GMakePageText(
            "100 0 0 100 0 0 cm /I Do", "/XObject << /I 10 0 R >>",
            "10 0 obj << /Subtype /Image /Width 97 /Height 89 /BitsPerComponent 8 /ColorSpace /DeviceGray /Length @ >> "
            "stream\n" +
                std::string(97 * 89, level) + "\nendstream endobj\n"));
        const GSharedObject<GOPage> page = document->GetPage(0);
        GOProcessingScope documentScope(*document);
        GOProcessingScope pageScope(*page);
        GOVSelectOperator selector(GOVSelectOperator::kSelectAll);
        page->Accept(selector);
        GprRenderedImage image(page, {0, 0, 100, 100}, 13, 11,
                               GSharedObject<GOColorSpaceResource>(GOObjectFactory::Get()->GetDeviceRGB()),
                               std::make_unique<GORGBValue>(0.0, 0.0, 0.0), true);
        GBuffer bytes;
        GprRenderedImageOutputPreviewStream(image).Read(bytes, 1000);
        EXPECT_EQ(bytes.GetView(), std::string(13 * 11 * 3, level));
    }
    GprTerminate();
}
