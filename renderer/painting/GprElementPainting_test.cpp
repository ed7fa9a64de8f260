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

namespace {

// How many of the 10 x 10 pixels of a page the ink on it would fill.
double MeasureInk(const std::string& content, const std::string& resources = "", const std::string& objects = "") {
    GCTestSettings settings;
    GprInitialize();
    double ink = 0;
    {
        GTestDocument document(GMakePageText(content, resources, objects));
        for (double sample : GprPaintTestPage(document, 10, 10)) ink += (1 - sample) / 3;
    }
    GprTerminate();
    return ink;
}

}  // namespace

TEST(ElementPainting, ShowsMarksWithoutExtent) {
    const std::pair<const char*, double> cases[] = {
        {"1 J 40 w 50 50 m 50 50 l S", 12.3},
        {"1 J 40 w 50 50 m h S", 12.3},
        {"1 J 40 w 50 50 m S", 0},
        {"0 J 40 w 50 50 m 50 50 l S", 0},
        {"10 55 80 0 re f", 2},
        {"55 10 0 80 re f", 2},
        {"55 55 0 0 re f", 0},
        // Pens that the matrix flattens.
        {"80 0 0 0.01 10 55 cm 0 0 m 1 0 l S", 2},
        {"48 64 -0.008 0.006 10 10 cm 0 w 0 0 m 1 0 l S", 2},
        {"20 0 0 0.01 50 10 cm 0 0 m 0 8000 l S", 16},
    };
    for (const auto& [content, ink] : cases) EXPECT_NEAR(MeasureInk(content), ink, 0.04 * ink) << content;
}

// Strips above each other, each so high and so far above the last.
static std::string MakeStrips(int count, double height, double distance) {
    std::string content;
    for (int i = 0; i < count; ++i) {
        content += "10 " + std::to_string(10 + i * distance) + " 40 " + std::to_string(height) + " re f ";
    }
    return content;
}

TEST(ElementPainting, ShowsRulesAndLeavesFieldsAsTheyAre) {
    const std::pair<std::string, double> cases[] = {
        {"10 55 80 0.4 re f", 2},
        {"10 55 m 10 55.4 l 90 55.4 l 90 55 l f", 2},
        {"0 1 -1 0 100 0 cm 10 55 80 0.4 re f", 2},
        {"10 55 80 0.4 re 10 25 80 0.4 re f", 4},
        {"10 55 40 0.4 re f 50 55 40 0.4 re f 10 55 80 0.4 re f", 2},
        {"10 55 3 0.4 re f", 0.012},
        {"80 0 0 0.4 10 55 cm BI /W 1 /H 1 /BPC 1 /IM true ID 0 EI", 2},
        {"80 0 0 0.4 10 55 cm BI /W 1 /H 1 /BPC 1 /IM true /D [1 0] ID 0 EI", 0},
        {"10 55 80 0 re 10 25 80 0 re f", 4},
        {"10 55 80 0.4 re 40 40 30 30 re f", 10.25},
        {MakeStrips(12, 0.02, 3), 12},
        {"10 55 80 0.4 re 55 90 0.4 -80 re f*", 3.94},
        // Four in a pixel, which isn't filled by them.
        {"10 51 80 0.4 re 10 53 80 0.4 re 10 55 80 0.4 re 10 57 80 0.4 re f", 3.5},
        // Where they would run into each other, what lies beneath or the even-odd rule would tell.
        {"/Half gs " + MakeStrips(100, 0.4, 0.4), 8},
        {"/Half gs 10 55 80 0 re f", 1},
        {"10 55 80 0.4 re 40 40 30 30 re f*", 9.08},
    };
    for (const auto& [content, ink] : cases) {
        EXPECT_NEAR(MeasureInk(content, "/ExtGState << /Half << /ca 0.5 >> >>"), ink, 0.04 * ink)
            << content.substr(0, 80);
    }
}

TEST(ElementPainting, TheInkNoneErasesNothing) {
    EXPECT_NEAR(
        MeasureInk("0 0 100 100 re f /None cs 1 sc 0 0 100 100 re f",
                   "/ColorSpace << /None [/Separation /None /DeviceGray << /FunctionType 2 /Domain [0 1] /N 1 >>] >>"),
        100, 0.01);
}

// The lower half of the page is black, then the object is painted over the upper one.
TEST(ElementPainting, ThePageOutlivesDamagedColours) {
    const auto image = [](const std::string& entries) {
        return "<< /Subtype /Image /W 1 /H 1 /BPC 8 /Filter /ASCIIHexDecode /Length @ " + entries +
               " >> stream\n000000>\nendstream";
    };
    const auto group = [](const std::string& space, const std::string& content) {
        return "<< /Subtype /Form /BBox [0 0 1 1] /Group << /S /Transparency /I true /CS " + space +
               " >> /Length @ >> stream\n" + content + "\nendstream";
    };
    const std::pair<std::string, double> cases[] = {
        {image("/CS /RGB"), 100},
        {image("/ColorSpace 0"), 50},
        {image("/ColorSpace [/CalRGB << >>]"), 50},
        {image("/ColorSpace [/Separation /A /DeviceGray << /FunctionType 2 /Domain [0 1] >>]"), 50},
        {group("[/CalRGB << >>]", "0 0 1 1 re f"), 100},
        {group("/DeviceRGB", "/Transfer gs 0 0 1 1 re f"), 50},
        {group("/DeviceRGB", "/Shading sh"), 50},
    };
    for (const auto& [object, ink] : cases) {
        EXPECT_NEAR(MeasureInk("0 0 100 50 re f 100 0 0 50 0 50 cm /X Do",
                               "/XObject << /X 10 0 R >> /Shading << /Shading << /ShadingType 0 >> >> "
                               "/ExtGState << /Transfer << /TR << /FunctionType 2 /Domain [0 1] >> >> >>",
                               "10 0 obj " + object + " endobj\n"),
                    ink, 1)
            << object;
    }
}
