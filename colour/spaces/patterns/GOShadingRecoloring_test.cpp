#include "colour/spaces/patterns/GOShadingRecoloring.h"

#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "colour/spaces/GTestColors.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingFunctionStitcher.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "model/content/processing/GOProcessingContext.h"

namespace {

// Entries 0 to 2 of the palette are red, green and blue.
constexpr char kPalette[] = "/ColorSpace [/Indexed /DeviceRGB 2 <ff000000ff000000ff>] ";
constexpr char kObjects[] =
    "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0] /C1 [2] >> endobj\n"
    "7 0 obj << /FunctionType 0 /Domain [0 1] /Range [0 2] /Size [2] /BitsPerSample 8 /Filter /ASCIIHexDecode "
    "/Length @ >> stream\n00FF>\nendstream endobj\n"
    "8 0 obj << /FunctionType 3 /Domain [0 1] /Functions [6 0 R 6 0 R] /Bounds [0.5] /Encode [0 1 1 0] >> endobj\n"
    "9 0 obj << /FunctionType 4 /Domain [0 1 0 1] /Range [0 2] /Length @ >> stream\n{ pop 2 mul }\nendstream endobj\n";

struct Case {
    const char* name;
    std::string shading;
    GPoint point;
    const char* color;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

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
        Case{"Sampled", Axial("/Function 7 0 R"), {25, 0}, "DeviceRGB 0.75 0 0.25"},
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
             "DeviceRGB 1 0 0"},
        Case{"MeshOfOneBit",
             "<< /ShadingType 4 /BitsPerFlag 8 /BitsPerCoordinate 8 /BitsPerComponent 1 /Decode [0 255 0 255 0 1] "
             "/ColorSpace [/Indexed /DeviceRGB 1 <000000c08021>] /Filter /ASCIIHexDecode /Length @ >> stream\n"
             "00 00 00 80  00 64 00 80  00 00 64 80>\nendstream",
             {25, 25},
             "DeviceRGB 0.7529 0.502 0.1294"}),
    testing::PrintToStringParamName());

struct StopsCase {
    const char* name;
    std::string function;  // as object 10
    int32_t mostStops;
    double tolerance = 1e-5;
    const char* entries = "";
};

void PrintTo(const StopsCase& test, std::ostream* out) {
    *out << test.name;
}

class ShadingStopsTest : public testing::TestWithParam<StopsCase> {};

TEST_P(ShadingStopsTest, FollowTheFunction) {
    const StopsCase& test = GetParam();
    GTestObject object(std::string("<< /ShadingType 2 /Coords [0 0 1 0] /ColorSpace /DeviceGray /Function 10 0 R ") +
                           test.entries + " >>",
                       "10 0 obj " + test.function + " endobj");
    GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(object.Get());
    const GOShadingFunctionStitcher stitcher(shading);
    EXPECT_LE(stitcher.GetStops().GetCount(), test.mostStops);
    const auto function = stitcher.CreateFunction(object.GetDocument().GetGADoc());
    GArray<double> domain, own, fitted;
    shading.GetImp().GetDomain(domain);
    double worst = 0;
    for (int32_t i = 0; i <= 120; ++i) {
        const double t = domain[0] + (domain[1] - domain[0]) * i / 120;
        shading.GetImp().GetFunctions()[0]->Evaluate({t}, own);
        function->Evaluate({t}, fitted);
        worst = std::max(worst, std::abs(fitted[0] - own[0]));
    }
    EXPECT_LE(worst, test.tolerance);
}

std::string Power(const std::string& exponent) {
    return "<< /FunctionType 2 /Domain [0 1] /N " + exponent + " >>";
}

std::string Stitched(const std::string& parts, const std::string& bounds, const std::string& encode) {
    return "<< /FunctionType 3 /Domain [0 1] /Functions [" + parts + "] /Bounds [" + bounds + "] /Encode [" + encode +
           "] >>";
}

std::string Sampled(const std::string& hex) {
    return "<< /FunctionType 0 /Domain [0 1] /Range [0 1] /BitsPerSample 8 /Size [" + std::to_string(hex.size() / 2) +
           "] /Filter /ASCIIHexDecode /Length @ >> stream\n" + hex + ">\nendstream";
}

const std::string kNested = Stitched(Power("1") + Power("2"), "0.25", "0 1 1 0");

INSTANTIATE_TEST_SUITE_P(
    All, ShadingStopsTest,
    testing::Values(StopsCase{"Linear", Power("1"), 2}, StopsCase{"Square", Power("2"), 2},
                    StopsCase{"Root", Power("0.25"), 2}, StopsCase{"Backwards", Stitched(Power("4"), "", "1 0"), 2},
                    StopsCase{"Nested", Stitched(kNested + kNested, "0.5", "0 1 1 0"), 5},
                    StopsCase{"BeyondItsDomain", Stitched(kNested + Power("1"), "0.5", "-1 1 0 2"), 9, 0.01},
                    StopsCase{"EqualEnds", Sampled("00FF00"), 3}, StopsCase{"FewSamples", Sampled("FF1080F020"), 5},
                    StopsCase{"Stripe", Sampled("FFFFFFFFFF20FFFFFFFFFF"), 5},
                    StopsCase{"SampledRamp", Sampled("00112233445566778899AABBCCDDEEFF"), 2},
                    StopsCase{"SomeOfTheSamples", Sampled("00FF00"), 4, 0.01, "/Domain [0 0.75]"},
                    StopsCase{"Calculated",
                              "<< /FunctionType 4 /Domain [0 1] /Range [0 1] /Length @ >> stream\n"
                              "{ 360 mul sin 2 div 0.5 add }\nendstream",
                              40, 0.008}),
    testing::PrintToStringParamName());

}  // namespace
