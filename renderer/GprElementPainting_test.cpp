#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

// Four bands from the top: green, two in a colour that can't be worked out, blue.
TEST(ElementPainting, GoesOnAfterAColourWithoutMeaning) {
    GCTestSettings settings;
    GprInitialize();
    for (const char* space : {
             "[/Separation /Spot /DeviceRGB null]",
             "[/Separation /Spot /DeviceRGB << /FunctionType 3 /Domain [0 1] /Functions [] >>]",
             "[/Indexed 10 0 R 1 <0001>]",
             "[/Indexed /Pattern 1 <0001>]",
         }) {
        SCOPED_TRACE(space);
        GTestDocument document(
            GMakePageText("0 1 0 rg 0 75 100 25 re f /Bad cs 1 sc 0 50 100 25 re f 0 25 100 25 re f "
                          "0 0 1 rg 0 0 100 25 re f",
                          "/ColorSpace << /Bad 10 0 R >>", std::string("10 0 obj ") + space + " endobj\n"));
        EXPECT_EQ(GprPaintTestPage(document, 1, 4), (std::vector<double>{0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}));
    }
    GprTerminate();
}
