#include "colour/spaces/patterns/GOShading.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOColorValue.h"
#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOContent.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"

namespace {

// Painted twice: the second time at (5, 5), twice as large, and cut off at x = 20.
const std::string kPage = GMakePageText(
    "/Ramp sh q 0 0 20 100 re W n 2 0 0 2 5 5 cm /Ramp sh Q", "/Shading << /Ramp 10 0 R >>",
    "10 0 obj << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 10 0] /BBox [0 0 10 10] /Function 11 0 R >> "
    "endobj\n"
    "11 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0] /C1 [1 1 1] >> endobj\n");

GOShading& GetShading(GOPage& page, int32_t index) {
    return static_cast<GOShading&>(*page.GetContent()->GetAt(index));
}

TEST(ShadingElement, LiesWhereItsMatrixPutsIt) {
    GTestDocument document(kPage);
    const GSharedObject<GOPage> page = document->GetPage(0);
    const GOShading& second = GetShading(*page, 1);
    GRect bounds;
    second.GetBounds(bounds, 0);
    EXPECT_EQ(bounds, (GRect{5, 5, 20, 25}));
    GORGBValue color;
    EXPECT_TRUE(second.GetColorAt({10, 15}, color, false));
    EXPECT_TRUE(color.IsEqual(GORGBValue(0.25, 0.25, 0.25)));
    EXPECT_FALSE(second.GetColorAt({4, 15}, color, false));
}

TEST(ShadingElement, MovesToAnotherSpaceAlone) {
    GTestDocument document(kPage);
    const GSharedObject<GOPage> page = document->GetPage(0);
    EXPECT_EQ(GetShading(*page, 0).GetShadingResource(), GetShading(*page, 1).GetShadingResource());
    EXPECT_TRUE(GetShading(*page, 0).ConvertToColorSpace(*GOObjectFactory::Get()->GetDeviceCMYK()));
    page->WriteBack(*page->GetContent());
    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    EXPECT_EQ(GetShading(*written, 0).GetColorSpace()->GetType(), GOColorSpaceType::DeviceCMYK);
    EXPECT_EQ(GetShading(*written, 1).GetColorSpace()->GetType(), GOColorSpaceType::DeviceRGB);
    GORGBValue color;
    EXPECT_TRUE(GetShading(*written, 1).GetColorAt({15, 15}, color, false));
    EXPECT_TRUE(color.IsEqual(GORGBValue(0.5, 0.5, 0.5)));
}

}  // namespace
