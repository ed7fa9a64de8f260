#include "colour/spaces/GOColorConversion.h"

#include <gtest/gtest.h>

#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCICCProfileCache.h"
#include "colour/management/GCTestSettings.h"
#include "colour/spaces/GTestColors.h"
#include "colour/spaces/functions/GOConvertingFunctions.h"
#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"

namespace {

constexpr char kObjects[] =
    "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 1 1] /C1 [0 0 1] >> endobj\n"
    "7 0 obj << /N 4 /Length @ >> stream\nnot a profile\nendstream endobj\n"
    "8 0 obj << /N 2 /Length @ >> stream\nnot a profile\nendstream endobj\n"
    "9 0 obj << /PatternType 1 /PaintType 2 /Length 0 >> stream\n\nendstream endobj\n";

struct Case {
    const char* name;
    const char* space;
    GArray<double> components;
    const char* target;
    const char* result;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

// A failure shows as its code.
std::string Convert(const GOColor& color, GOColorSpaceResource& target, bool managed = false) {
    GOConversionSettings settings;
    settings.managed = managed;
    try {
        return GPrintColor(GOConvertColor(color, target, settings).get());
    } catch (const GException& exception) {
        return "error " + std::to_string(exception.GetCode());
    }
}

class ConversionTest : public testing::TestWithParam<Case> {
  protected:
    GCTestSettings settings_;
};

TEST_P(ConversionTest, GivesThisColor) {
    GCGetColorManipulation()->SetXYZProfile(
        GCICCProfileCache::Get()->GetProfileFromPath(GCTestSettings::GetProfilePath("XYZ")));
    const Case& test = GetParam();
    GTestObject object(test.space, kObjects);
    GTestObject target(test.target, kObjects);
    EXPECT_EQ(Convert(GOColor(object.GetSpace(), GMakeValue(test.components)), *target.GetSpace()), test.result);
}

INSTANTIATE_TEST_SUITE_P(
    Unmanaged, ConversionTest,
    testing::Values(
        Case{"GrayToRGB", "/DeviceGray", {0.25}, "/DeviceRGB", "DeviceRGB 0.25 0.25 0.25"},
        Case{"CMYKToRGB", "/DeviceCMYK", {0.4, 0, 0, 0}, "/DeviceRGB", "DeviceRGB 0.6 1 1"},
        // Without its tint transform, which would give blue.
        Case{"ProcessInk", "[/Separation /Cyan /DeviceRGB 6 0 R]", {0.4}, "/DeviceRGB", "DeviceRGB 0.6 1 1"},
        Case{"Ink", "[/Separation /Spot /DeviceRGB 6 0 R]", {1}, "/DeviceRGB", "DeviceRGB 0 0 1"},
        Case{"ProcessInks",
             "[/DeviceN [/Magenta /None /Black] /DeviceRGB 6 0 R]",
             {0.2, 0.7, 0.4},
             "/DeviceCMYK",
             "DeviceCMYK 0 0.2 0 0.4"},
        Case{"ToInk", "/DeviceGray", {0.25}, "[/Separation /Spot /DeviceRGB 6 0 R]", "Separation 0.75"},
        Case{"ToSameInk",
             "[/Separation /Spot /DeviceRGB 6 0 R]",
             {0.3},
             "[/Separation /Spot /DeviceRGB 6 0 R]",
             "Separation 0.3"},
        Case{"ToIndexed", "/DeviceGray", {0.25}, "[/Indexed /DeviceRGB 0 <000000>]", "none"},
        Case{"ToSeveralInks", "/DeviceGray", {0.25}, "[/DeviceN [/A /B] /DeviceRGB 6 0 R]", "none"},
        Case{"BadProfile", "[/ICCBased 7 0 R]", {0.4, 0, 0, 0}, "/DeviceRGB", "DeviceRGB 0.6 1 1"},
        Case{"BadProfileOfTwoComponents", "[/ICCBased 8 0 R]", {0.4, 0}, "/DeviceRGB", "none"},
        Case{"ValueThatDoesNotFit", "/DeviceRGB", {1}, "/DeviceGray", "none"},
        Case{"CalGrayWhite", "[/CalGray << /WhitePoint [0.9505 1 1.089] >>]", {1}, "/DeviceGray", "DeviceGray 0.9999"},
        Case{"UncoloredPattern",
             "[/UncoloredPattern 9 0 R [/Pattern /DeviceGray]]",
             {0.25},
             "/DeviceRGB",
             "UncoloredTilingPattern 0.25 0.25 0.25"}),
    testing::PrintToStringParamName());

// Figures as in GBCMConverterFactory_test: the same profiles, reached by way of a document's colours.
TEST(Conversion, GoesThroughProfiles) {
    const GCTestSettings start;
    GTestObject object("/DeviceCMYK");
    GOConversionSettings settings;
    settings.managed = true;
    const GOColor ink(object.GetSpace(), GMakeValue({1, 0, 0, 0}));
    const auto converted = GOConvertColor(ink, *GOObjectFactory::Get()->GetDeviceRGB(), settings);
    ASSERT_TRUE(converted);
    double r, g, b;
    static_cast<const GORGBValue*>(converted->GetValue())->GetRGB(r, g, b);
    EXPECT_LT(r, 0.2);
    EXPECT_GT(b, 0.7);
}

TEST(Conversion, NamesTheProfileThatIsMissing) {
    const GCTestSettings start;
    GTestObject object("/DeviceRGB");
    GOConversionSettings settings;
    settings.managed = true;
    GCGetColorManipulation()->SetDefaultProfileState(GCColorFamily::CMYK, false, GCProfileState::None, true);
    GCGetColorManipulation()->SetDefaultProfileState(GCColorFamily::RGB, true, GCProfileState::None, true);
    try {
        GOConvertColor(GOColor(object.GetSpace(), GMakeValue({1, 0, 0})), *GOObjectFactory::Get()->GetDeviceCMYK(),
                       settings);
        ADD_FAILURE();
    } catch (const GException& exception) {
        EXPECT_EQ(exception.GetCode(), 1121013);
    }
    try {
        GOColorConvertorFunction(*object.GetSpace(), *GOObjectFactory::Get()->GetDeviceCMYK(), settings);
        ADD_FAILURE();
    } catch (const GException& exception) {
        EXPECT_EQ(exception.GetCode(), 1121012) << "a function misses that of the source first";
    }
}

TEST(Conversion, ComesBackFromXYZ) {
    const GCTestSettings start;
    GTestObject object("/DeviceRGB");
    GOColorNValue xyz(3);
    for (const GArray<double>& components : {GArray<double>{1, 1, 1}, {0.2, 0.5, 0.7}}) {
        ASSERT_TRUE(GOConvertColorToXYZ(GOColor(object.GetSpace(), GMakeValue(components)), xyz));
        const auto back = GOConvertXYZToColor(xyz, *object.GetSpace());
        ASSERT_TRUE(back);
        for (int32_t i = 0; i < 3; ++i) EXPECT_NEAR(back->GetComponents()[i], components[i], 0.01);
    }
}

}  // namespace
