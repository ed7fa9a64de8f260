#include "colour/spaces/patterns/GOShadingRecoloring.h"

#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "colour/spaces/GTestColors.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingFunctionStitcher.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "model/content/processing/GOProcessingContext.h"

namespace {

// Entries 0 to 2 of the palette are red, green and blue.
constexpr char kPalette[] = "/ColorSpace [/Indexed /DeviceRGB 2 <ff000000ff000000ff>] ";
constexpr char kObjects[] =
    "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0] /C1 [2] >> endobj\n"
    "7 0 obj << /FunctionType 0 /Domain [0 1] /Range [0 2] /Size [2] /BitsPerSample 8 /Length @ >> stream\n"
    "AA\nendstream endobj\n"
    "8 0 obj << /FunctionType 3 /Domain [0 1] /Functions [6 0 R 6 0 R] /Bounds [0.5] /Encode [0 1 1 0] >> endobj\n"
    "9 0 obj << /FunctionType 4 /Domain [0 1 0 1] /Range [0 2] /Length @ >> stream\n{ pop 2 mul }\nendstream endobj\n";

struct Case {
    const char* name;
    std::string shading;
    GPoint point;
    const char* color;
};

class RecoloringTest : public testing::TestWithParam<Case> {
  protected:
    const GCTestSettings settings_;
};

TEST_P(RecoloringTest, GivesThisColor) {
    const Case& test = GetParam();
    GTestObject object(test.shading, kObjects);
    GCGetColorManipulation()->SetEngineType(GCEngineType::None);
    GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(object.Get());
    GOColorSpaceResource& rgb = *GOObjectFactory::Get()->GetDeviceRGB();
    EXPECT_TRUE(GOConvertShadingColors(shading, rgb, true).IsNull()) << "without an element";
    GOShading element(&shading);
    const GOProcessingScope scope(static_cast<GOContentObject&>(element));
    const GAObject converted = GOConvertShadingColors(shading, rgb, true);
    GOShadingResource& result = *GOObjectFactory::Get()->GetShadingResource(converted);
    EXPECT_EQ(result.GetColorSpace()->GetType(), GOColorSpaceType::DeviceRGB);
    GOColor color(&rgb, rgb.CreateInitialValue());
    EXPECT_TRUE(result.GetColorAt(test.point, *color.GetValue(), false));
    EXPECT_EQ(GPrintColor(&color), test.color);
    EXPECT_EQ(shading.GetColorSpace()->GetType(), GOColorSpaceType::Indexed);
}

std::string Axial(const std::string& entries) {
    return std::string("<< /ShadingType 2 /Coords [0 0 100 0] ") + kPalette + entries + " >>";
}

INSTANTIATE_TEST_SUITE_P(
    FromPalette, RecoloringTest,
    testing::Values(
        Case{"Exponential", Axial("/Function 6 0 R"), {25, 0}, "DeviceRGB 0.75 0 0.25"},
        Case{"Stitched", Axial("/Function 8 0 R"), {75, 0}, "DeviceRGB 0.5 0 0.5"},
        Case{"Sampled", Axial("/Function 7 0 R"), {25, 0}, "DeviceRGB 1 0 0"},
        Case{"Background", Axial("/Function 6 0 R /Background [1]"), {-1, 0}, "DeviceRGB 0 1 0"},
        Case{"BackgroundThatDoesNotFit", Axial("/Function 6 0 R /Background [1 1 1]"), {-1, 0}, "DeviceRGB 1 0 0"},
        Case{"OfPoints",
             std::string("<< /ShadingType 1 /Function 9 0 R ") + kPalette + ">>",
             {0.9, 0.5},
             "DeviceRGB 0 1 0"},
        Case{"Mesh",
             std::string("<< /ShadingType 4 /BitsPerFlag 8 /BitsPerCoordinate 8 /BitsPerComponent 8 "
                         "/Decode [0 255 0 255 0 255] /Filter /ASCIIHexDecode /Length @ ") +
                 kPalette + ">> stream\n00 00 00 02  00 64 00 00  00 00 64 00  01 64>\nendstream",
             {50, 50},
             "DeviceRGB 1 0 0"}),
    [](const auto& test) { return test.param.name; });

TEST(ShadingStops, FollowTheFunction) {
    const std::string axial = "<< /ShadingType 2 /Coords [0 0 1 0] /ColorSpace /DeviceGray /Function ";
    struct {
        std::string function;
        int32_t mostStops;
        double tolerance;
    } const cases[] = {
        {"<< /FunctionType 2 /Domain [0 1] /N 1 >>", 2, 1e-9},
        {"<< /FunctionType 2 /Domain [0 1] /N 2 >>", 2, 1e-9},
        {"<< /FunctionType 2 /Domain [0 1] /N 0.25 >>", 2, 1e-9},
        {"10 0 R", 40, 0.02},
    };
    for (const auto& test : cases) {
        GTestObject object(axial + test.function + " >>",
                           "10 0 obj << /FunctionType 4 /Domain [0 1] /Range [0 1] /Length @ >> stream\n"
                           "{ 360 mul sin 2 div 0.5 add }\nendstream endobj");
        GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(object.Get());
        const GOShadingFunctionStitcher stitcher(shading);
        EXPECT_LE(stitcher.GetStops().GetCount(), test.mostStops);
        const auto function = stitcher.CreateFunction(object.GetDocument().GetGADoc());
        for (double t = 0; t <= 1; t += 0.125) {
            GOTintValue gray;
            GArray<double> fitted;
            shading.GetColorAt({t, 0}, gray, true);
            function->Evaluate({t}, fitted);
            EXPECT_NEAR(fitted[0], gray.GetTint(), test.tolerance) << test.function << " at " << t;
        }
    }
}

}  // namespace
