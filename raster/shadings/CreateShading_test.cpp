#include "raster/shadings/CreateShading.h"

#include <gtest/gtest.h>

#include <cmath>

#include "colour/spaces/GTestColors.h"
#include "colour/spaces/functions/GOFunction.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "raster/functions/FunctionFactory.h"

namespace PDFTools {
namespace {

constexpr GraphicsTools::RessBounds kClip{0, 0, 100, 100};

// The colours at some places of row 10, each as its components; "-" where nothing is painted.
std::string Paint(const std::string& shading, std::initializer_list<int32_t> places, const std::string& objects = "") {
    GTestObject object(shading, objects);
    FunctionFactory factory;
    const GOShadingResource& resource = *GOObjectFactory::Get()->GetShadingResource(object.Get());
    const ShadingResult result = CreateShading(resource, factory, GMatrix(), kClip, 1, 0);
    std::string text;
    for (const int32_t x : places) {
        if (!text.empty()) text += ", ";
        if (!result.region || !result.region->Contains(x, 10)) {
            text += "-";
            continue;
        }
        GraphicsTools::ColourValue colour;
        result.shading->Resolve(colour, 10, x, x + 1);
        GArray<double> numbers;
        for (const float number : colour.colours) numbers.Append(std::round(number * 20) / 20);
        text += GPrintNumbers(numbers);
    }
    return text;
}

std::string Mesh(int type, const std::string& data, const std::string& entries) {
    return "<< /ShadingType " + std::to_string(type) + " /BitsPerFlag 8 /BitsPerCoordinate 8 /BitsPerComponent 8 " +
           entries + " /Filter /ASCIIHexDecode /Length @ >> stream\n" + data + ">\nendstream";
}

constexpr char kGray[] = "/ColorSpace /DeviceGray /Decode [0 255 0 255 0 1]";
// A triangle, one that goes on from it, and the beginning of another vertex.
constexpr char kTriangles[] = "00 000000 00 5000FF 00 005000 01 5050FF 0260";

TEST(CreateShading, ReadsMeshes) {
    EXPECT_EQ(Paint(Mesh(4, kTriangles, kGray), {0, 40, 79, 80}), "0, 0.5, 1, -");
    EXPECT_EQ(Paint(Mesh(5, "000000 5000FF 005000 5050FF", std::string(kGray) + " /VerticesPerRow 2"), {40}), "0.5");
    // Only the flag's low bits count.
    const std::string square = "0000 1B00 3500 5000 501B 5035 5050 3550 1B50 0050 0035 001B";
    EXPECT_EQ(Paint(Mesh(6, "FC " + square + " 00FFFF00", kGray), {40, 90}), "0.5, -");
    EXPECT_EQ(Paint(Mesh(7, "00 " + square + " 1B1B 351B 3535 1B35 00FFFF00", kGray), {40, 90}), "0.5, -");
    // The colours of a palette, blended; the input of a function.
    EXPECT_EQ(Paint(Mesh(4, "00 000000 00 500001 00 005000",
                         "/ColorSpace [/Indexed /DeviceRGB 1 <FF00000000FF>] /Decode [0 255 0 255 0 255]"),
                    {40}),
              "0.5 0 0.5");
    EXPECT_EQ(Paint(Mesh(4, kTriangles, std::string(kGray) + " /Function 6 0 R"), {0, 40},
                    "6 0 obj << /FunctionType 2 /Domain [0 1] /C0 [1] /C1 [0] /N 1 >> endobj"),
              "1, 0.5");
}

TEST(CreateShading, PaintsAFunctionOfThePlace) {
    const std::string functions =
        "6 0 obj << /FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1] /Length @ >> stream\n{ 1 }\nendstream "
        "endobj\n"
        "7 0 obj << /FunctionType 4 /Domain [0 1 0 1] /Range [0 1] /Length @ >> stream\n{ pop }\nendstream endobj\n";
    const std::string shading = "<< /ShadingType 1 /ColorSpace /DeviceRGB /Matrix [80 0 0 40 10 0] /Function ";
    EXPECT_EQ(Paint(shading + "6 0 R >>", {9, 10, 50, 90}, functions), "-, 0 0.25 1, 0.5 0.25 1, -");
    EXPECT_EQ(Paint(shading + "[7 0 R 7 0 R 7 0 R] /Domain [0 0.5 0 1] >>", {30, 50}, functions), "0.25 0.25 0.25, -");
}

TEST(CreateShading, KeepsWhatFallsBetweenSamples) {
    const std::string function = "/ColorSpace /DeviceGray /Function << /FunctionType 2 /Domain [0 1] /N 0 >> >>";
    EXPECT_EQ(Paint("<< /ShadingType 2 /Coords [20.1 0 20.3 0] " + function, {19, 20, 21}), "-, 1, -");
    EXPECT_EQ(Paint("<< /ShadingType 3 /Coords [20.2 10.2 0 20.2 10.2 0.1] " + function, {19, 20, 21}), "-, 1, -");
}

TEST(CreateShading, RefusesWhatDoesNotFit) {
    const std::string rgb = "/ColorSpace /DeviceRGB /Coords [0 0 9 0] ";
    const std::string function =
        "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj\n"
        "7 0 obj << /FunctionType 3 /Domain [0 1] /Bounds [0.5] /Encode [0 1 0 1]"
        " /Functions [7 0 R 7 0 R] >> endobj\n";
    for (const std::string& shading :
         {Mesh(4, kTriangles, "/ColorSpace /DeviceRGB /Decode [0 255 0 255 0 1]"),
          Mesh(4, "", "/ColorSpace /DeviceGray"), Mesh(5, kTriangles, kGray),
          Mesh(5, kTriangles, std::string(kGray) + " /VerticesPerRow 1"),
          "<< /ShadingType 2 " + rgb + "/Function 6 0 R >>", "<< /ShadingType 2 " + rgb + "/Function /Identity >>",
          "<< /ShadingType 2 " + rgb + "/Function 7 0 R >>",
          "<< /ShadingType 3 " + rgb + "/Function [6 0 R 6 0 R 6 0 R] >>"}) {
        EXPECT_THROW(Paint(shading, {0}, function), GraphicsTools::Exception) << shading;
    }
}

TEST(FunctionFactory, LeavesEmptyIntervalsAtTheEndsUnread) {
    EXPECT_EQ(
        Paint("<< /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 100 0] /Function << /FunctionType 3"
              " /Domain [0 1] /Bounds [-0.000001 1.000001] /Encode [0 1 1 0 0 1] /Functions [7 0 R 6 0 R 7 0 R] >> >>",
              {25},
              "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj\n"
              "7 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0] >> endobj\n"),
        "0.75");
}

TEST(FunctionFactory, ReadsFunctionsOnce) {
    GTestObject object(
        "<< /FunctionType 3 /Domain [0 1] /Bounds [0 0.5] /Encode [0 1 0 1 1 0]"
        " /Functions [6 0 R 6 0 R 6 0 R] >>",
        "6 0 obj << /FunctionType 0 /Domain [0 1] /Range [0 1] /Size [3] /BitsPerSample 8"
        " /Filter /ASCIIHexDecode /Length @ >> stream\n0080>\nendstream endobj\n");
    FunctionFactory factory;
    const auto function = factory.GetFunction(object.GetFunction());
    EXPECT_EQ(factory.GetFunction(object.GetFunction()), function);
    const auto& stitched = dynamic_cast<GraphicsTools::FunctionType3&>(*function);
    EXPECT_EQ(stitched.functions.size(), 2u);  // the first has an interval without a width
    EXPECT_EQ(stitched.functions[0], stitched.functions[1]);
    double y;
    function->Evaluate(0.25, &y);
    EXPECT_NEAR(y, 128 / 255.0, 1e-9);
    function->Evaluate(0.5, &y);
    EXPECT_EQ(y, 0);  // the last sample is missing
}

}  // namespace
}  // namespace PDFTools
