#include "colour/spaces/patterns/GOShadingResource.h"

#include <gtest/gtest.h>

#include "colour/spaces/GTestColors.h"
#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOShadingImp.h"

namespace {

constexpr char kObjects[] =
    "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj\n"
    "7 0 obj << /FunctionType 4 /Domain [0 1 0 1] /Range [0 1] /Length @ >> stream\n{ pop }\nendstream endobj\n"
    "8 0 obj << /FunctionType 2 /Domain [0 1] /N 0 /C0 [1 1 1 1] /C1 [0 0 0 1] >> endobj\n";

struct Point {
    double x, y;
    // Gray, or below 0 for nothing.
    double gray;
};

struct Case {
    const char* name;
    std::string shading;
    GRect box;
    std::vector<Point> points;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

constexpr double kInfinity = std::numeric_limits<double>::infinity();

class ShadingTest : public testing::TestWithParam<Case> {};

TEST_P(ShadingTest, HasBoxAndColors) {
    const Case& test = GetParam();
    GTestObject object(test.shading, kObjects);
    GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(object.Get());
    GRect box;
    shading.GetBBox(box);
    EXPECT_EQ(box, test.box) << box.x0 << " " << box.y0 << " " << box.x1 << " " << box.y1;
    for (const Point& point : test.points) {
        GOTintValue gray(-1);
        EXPECT_EQ(shading.GetColorAt({point.x, point.y}, gray, false), point.gray >= 0);
        EXPECT_NEAR(gray.GetTint(), point.gray, 0.001) << "at " << point.x << " " << point.y;
    }
}

std::string Shading(int type, const std::string& entries) {
    return "<< /ShadingType " + std::to_string(type) + " /ColorSpace /DeviceGray /Function " + (type == 1 ? "7" : "6") +
           " 0 R " + entries + " >>";
}

// Flags, coordinates from 0 to 255 and a gray, one byte each; the patches' data in hexadecimal.
std::string Mesh(int type, const std::string& data) {
    return "<< /ShadingType " + std::to_string(type) +
           " /ColorSpace /DeviceGray /BitsPerFlag 8 /BitsPerCoordinate 8 /BitsPerComponent 8 /VerticesPerRow 2"
           " /Decode [0 255 0 255 0 1] /Filter /ASCIIHexDecode /Length @ >> stream\n" +
           data + ">\nendstream";
}

constexpr GRect kWhole{0, 0, 255, 255};

INSTANTIATE_TEST_SUITE_P(
    Functions, ShadingTest,
    testing::Values(
        Case{"OfPoints", Shading(1, "/Matrix [2 0 0 2 10 10]"), {10, 10, 12, 12}, {{11, 11, 0.5}, {13, 11, -1}}},
        Case{"OfPointsTurned",
             Shading(1, "/Matrix [1 1 -1 1 0 0] /Background [0.25]"),
             {-1, 0, 1, 2},
             {{0.9, 0.2, 0.25}}},
        Case{"Axial",
             Shading(2, "/Coords [0 0 100 0] /Extend [true false]"),
             {-kInfinity, -kInfinity, 100, kInfinity},
             {{50, 30, 0.5}, {-10, 0, 0}, {150, 0, -1}}},
        Case{"AxialDownwards",
             Shading(2, "/Coords [0 100 0 0] /Extend [false true]"),
             {-kInfinity, -kInfinity, kInfinity, 100},
             {{0, 75, 0.25}}},
        Case{"AxialWithBox", Shading(2, "/Coords [0 0 100 0] /BBox [200 5 50 1]"), {50, 1, 100, 5}, {{60, 2, 0.6}}},
        Case{"BoxThatMisses", Shading(2, "/Coords [0 0 100 0] /BBox [200 5 300 1]"), {0, 0, 0, 0}, {}},
        Case{"Rings", Shading(3, "/Coords [0 0 0 0 0 10]"), {-10, -10, 10, 10}, {{5, 0, 0.5}, {11, 0, -1}}},
        Case{"Cone", Shading(3, "/Coords [0 0 10 50 0 5] /Extend [false true]"), {-10, -10, 100, 10}, {{99, 0, 1}}},
        Case{"Tube",
             Shading(3, "/Coords [0 0 10 50 0 10]"),
             {-kInfinity, -kInfinity, kInfinity, kInfinity},
             {{35, 0, 0.9}, {45, 0, 0.7}, {0, 11, -1}}}),
    testing::PrintToStringParamName());

INSTANTIATE_TEST_SUITE_P(
    Meshes, ShadingTest,
    testing::Values(
        // The second triangle continues the first one's last edge.
        Case{"Triangles",
             Mesh(4, "00 00 00 00  00 64 00 ff  00 00 64 00  01 64 64 ff"),
             kWhole,
             {{25, 25, 0.25}, {75, 75, 0.75}, {101, 5, -1}}},
        Case{"Lattice", Mesh(5, "00 00 00  64 00 ff  00 64 00  64 64 ff"), kWhole, {{25, 70, 0.25}, {75, 10, 0.75}}},
        // Thirds along straight edges; the second patch goes on from the edge on the right.
        Case{"Patches",
             Mesh(6,
                  "00 0000 001e 003c 005a 1e5a 3c5a 5a5a 5a3c 5a1e 5a00 3c00 1e00 00 00 ff ff"
                  "02 785a 965a b45a b43c b41e b400 9600 7800 00 00"),
             kWhole,
             {{45, 45, 0.5}, {9, 80, 0.1}, {135, 45, 0.5}, {200, 45, -1}}}),
    testing::PrintToStringParamName());

TEST(Shading, RefusesWhatItCannotBe) {
    for (const std::string& text : {
             std::string("<< /ShadingType 8 /ColorSpace /DeviceGray >>"),
             std::string("<< /ShadingType 2 /ColorSpace /Pattern /Coords [0 0 1 1] >>"),
             std::string("<< /ShadingType 4 /ColorSpace /DeviceGray >>"),
             std::string("<< /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 1] >>"),
             std::string("<< /ShadingType 5 /ColorSpace /DeviceGray /BitsPerCoordinate 0 /BitsPerComponent 0 "
                         "/Decode [0 1 0 1 0 1] /VerticesPerRow 2 /Length 3 >> stream\nabc\nendstream"),
         }) {
        GTestObject object(text);
        GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(object.Get());
        for (int use = 0; use < 2; ++use) {
            GOTintValue gray;
            EXPECT_THROW((shading.GetColorSpace(), shading.GetColorAt({0, 0}, gray, true)), GAException) << text;
        }
    }
}

TEST(Shading, KnowsItsInks) {
    GTestObject object(
        "<< /ShadingType 2 /ColorSpace /DeviceCMYK /Coords [0 0 1 0] /Function 8 0 R /Background [1 0 0 0] >>",
        kObjects);
    GOShadingImp& shading = GOObjectFactory::Get()->GetShadingResource(object.Get())->GetImp();
    GArray<uint8_t> flags;
    shading.GetUsedComponents(flags, true);
    EXPECT_EQ(flags, (GArray<uint8_t>{1, 0, 0, 1}));
}

std::string PrintEntry(const GAObject& dict, const char* key) {
    return GPrintNumbers(GOReadNumbers(dict.ToDict().GetArray(GNameKey(key))));
}

// The function follows, in a copy: others may use it too.
TEST(Shading, MovesToAnotherSpace) {
    GTestObject object(
        "[<< /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 1 0] /Background [0.5] /Function 9 0 R >> 10 0 R]",
        "9 0 obj << /FunctionType 3 /Domain [0 1] /Range [0 0.5] /Functions [10 0 R] /Bounds [] /Encode [0 1] >> "
        "endobj\n"
        "10 0 obj << /FunctionType 2 /Domain [0 1] /Range [0 1] /N 1 /C1 [1] >> endobj");
    const GAObject dict = object.Get().ToArray().Get(0), shared = object.Get().ToArray().Get(1);
    GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(dict);
    EXPECT_TRUE(shading.ConvertToColorSpace(*GOObjectFactory::Get()->GetDeviceRGB()));
    GORGBValue first, last;
    shading.GetEndColors(first, last);
    EXPECT_TRUE(last.IsEqual(GORGBValue(0.5, 0, 0)));
    EXPECT_TRUE(dict.ToDict().GetName(GNameKey("ColorSpace")).EqualsText("DeviceRGB"));
    EXPECT_EQ(PrintEntry(dict, "Background"), "0.5 0 0");
    const GADict function = dict.ToDict().GetDict(GNameKey("Function"));
    EXPECT_EQ(PrintEntry(function, "Range"), "0 0.5 0 1 0 1");
    EXPECT_EQ(PrintEntry(function.GetArray(GNameKey("Functions")).Get(0), "Range"), "0 1 0 1 0 1");
    EXPECT_EQ(PrintEntry(shared, "C1"), "1");
}

TEST(Shading, StaysWithAFunctionForEachComponent) {
    GTestObject object("<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 1 0] /Function [6 0 R 6 0 R 6 0 R] >>",
                       kObjects);
    GOShadingResource& shading = *GOObjectFactory::Get()->GetShadingResource(object.Get());
    EXPECT_FALSE(shading.ConvertToColorSpace(*GOObjectFactory::Get()->GetDeviceCMYK()));
    EXPECT_EQ(shading.GetColorSpace()->GetType(), GOColorSpaceType::DeviceRGB);
    EXPECT_EQ(shading.GetImp().GetFunctions()[2]->GetOutputCount(), 1);
}

TEST(ShadingPattern, LooksThroughItsMatrix) {
    struct {
        const char* matrix;
        GPoint point;
    } const cases[] = {{"[2 0 0 4 10 20]", {10.5, 24}}, {"[0 1 1 0 0 0]", {5, 0.25}}, {"[0 0 0 0 5 5]", {0.25, 0}}};
    for (const auto& test : cases) {
        GTestObject object("<< /PatternType 2 /Matrix " + std::string(test.matrix) + " /Shading " +
                               Shading(2, "/Coords [0 0 1 0]") + " >>",
                           kObjects);
        GOTintValue gray;
        EXPECT_TRUE(static_cast<GOShadingColorSpace&>(*object.GetSpace()).GetColorAt(test.point, gray, false));
        EXPECT_NEAR(gray.GetTint(), 0.25, 1e-6) << test.matrix;
    }
}

}  // namespace
