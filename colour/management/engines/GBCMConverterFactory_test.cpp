#include "colour/management/engines/GBCMConverterFactory.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCException.h"
#include "colour/management/GCICCBased.h"
#include "colour/management/GCICCProfileCache.h"
#include "colour/management/GCTestSettings.h"
#include "foundation/GLimits.h"
#include "foundation/geometry/GFunction.h"

namespace {

using Colors = std::vector<double>;

class ManagedConversion : public testing::Test {
  protected:
    static GCProfileRef Load(const char* family) {
        return GCICCProfileCache::Get()->GetProfileFromPath(GCTestSettings::GetProfilePath(family));
    }

    static std::unique_ptr<GCColorSpace> Space(const std::string& name) {
        if (name == "CalGray") return std::make_unique<GCCalGray>(D65(), Black(), 2.2);
        if (name == "CalRGB") {
            return std::make_unique<GCCalRGB>(
                D65(), Black(), GArray<double>{2.2, 2.2, 2.2},
                GArray<double>{0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505});
        }
        if (name == "PDFLab")
            return std::make_unique<GCLab>(D50(), Black(), GArray<double>{0, 100, -128, 127, -128, 127});
        if (name == "XYZ") return std::make_unique<GCXYZ>();
        return GCICCBased::Create(Load(name.c_str()));
    }

    static Colors Convert(const std::string& from, const std::string& to, const Colors& colors, int32_t intent = 3,
                          bool compensate = false) {
        const auto source = Space(from), target = Space(to);
        const GCSourceObjectInfo info(1, Array(colors), *source, true, Load("Lab"), intent);
        GCConversionInfo conversion(info, *target, nullptr, intent);
        conversion.SetBlackPointCompensation(compensate);
        conversion.ConvertManaged();
        const GArray<double>& result = conversion.GetDestination().GetComponents();
        return {result.begin(), result.end()};
    }

    static GArray<double> Array(const Colors& values) {
        GArray<double> array;
        array.AppendRange(values.data(), static_cast<int32_t>(values.size()));
        return array;
    }
    static GArray<double> D65() { return {0.9505, 1, 1.089}; }
    static GArray<double> D50() { return {0.9642, 1, 0.82491}; }
    static GArray<double> Black() { return {0, 0, 0}; }

    GCTestSettings settings_;
};

// Figures of transicc -n (liblcms2-utils 2.14) for the profiles in resources/ICCProfiles, clamped.
TEST_F(ManagedConversion, AgreesWithTransicc) {
    const struct {
        const char *from, *to;
        Colors color, expected;
        double unit;  // of the expected figures
        int32_t intent = 3;
        bool compensate = false;
    } kCases[] = {
        {"CMYK", "RGB", {0.2, 1, 0, 0.05}, {192.33, 4.73, 122.66}, 255, 1},
        {"CMYK", "RGB", {0, 0, 0, 1}, {43.09, 42.75, 41.90}, 255},
        {"CMYK", "RGB", {0, 0, 0, 1}, {31.87, 31.41, 30.23}, 255, 3, true},
        {"CMYK", "RGB", {0, 0.5, 1, 0}, {229.88, 139.25, 23.18}, 255, 4},
        {"RGB", "CMYK", {12 / 255., 200 / 255., 90 / 255.}, {71.77, 0, 83.28, 0}, 100},
        {"RGB", "CMYK", {12 / 255., 200 / 255., 90 / 255.}, {70.41, 0, 81.04, 0}, 100, 3, true},
        {"Gray", "RGB", {0.2}, {51, 51, 51}, 255},
        {"Lab", "RGB", {60, 40, -30}, {193.22, 117.12, 198.59}, 255},
        {"PDFLab", "RGB", {60, 40, -30}, {193.22, 117.12, 198.59}, 255},
        {"RGB", "Lab", {1, 0, 0}, {54.29, 80.81, 69.90}, 1},
        {"XYZ", "RGB", {0.2, 0.21, 0.15}, {127.38, 126.84, 116.78}, 255},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(std::string(c.from) + " to " + c.to + ", intent " + std::to_string(c.intent));
        Colors result = Convert(c.from, c.to, c.color, c.intent, c.compensate);
        for (double& value : result) value *= c.unit;
        EXPECT_THAT(result, testing::Pointwise(testing::DoubleNear(0.3), c.expected));
    }
}

TEST_F(ManagedConversion, PassesCalibratedColorsThroughXYZ) {
    // A gray of gamma 2.2 lies close to sRGB; a wrong scale of XYZ would show as 0.6 or more.
    EXPECT_THAT(Convert("CalGray", "RGB", {0.5}), testing::Each(testing::DoubleNear(0.5, 0.01)));
    EXPECT_THAT(Convert("CalRGB", "RGB", {0.8, 0.5, 0.3}),
                testing::Pointwise(testing::DoubleNear(0.012), Colors{0.8, 0.5, 0.3}));
    EXPECT_THAT(Convert("RGB", "CalRGB", {0.8, 0.5, 0.3}),
                testing::Pointwise(testing::DoubleNear(0.012), Colors{0.8, 0.5, 0.3}));
    EXPECT_THAT(Convert("PDFLab", "Gray", {50, 0, 0}), testing::ElementsAre(testing::DoubleNear(0.466, 0.01)));
    EXPECT_THAT(Convert("Lab", "Gray", {50, 0, 0}), testing::ElementsAre(testing::DoubleNear(0.466, 0.01)));
}

TEST_F(ManagedConversion, ConvertsManyColorsLikeOne) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> uniform(0, 1);
    // Into ink the library goes, with tables that are a little off after so many colours.
    for (const auto& [from, to, channels, tolerance] :
         {std::tuple("CMYK", "RGB", 4, 1e-9), std::tuple("RGB", "CMYK", 3, 0.05)}) {
        Colors colors(static_cast<size_t>(channels) * 600);
        for (double& value : colors) value = uniform(random);
        const Colors few = Convert(from, to, colors);
        for (int i = 0; i < 200; ++i) Convert(from, to, colors);  // until the transform has its tables
        const Colors many = Convert(from, to, colors);
        EXPECT_THAT(many, testing::Pointwise(testing::DoubleNear(tolerance), few)) << from;
    }
}

TEST_F(ManagedConversion, ClampsWhatNoProfileKnows) {
    const auto rgb = Space("RGB"), gray = Space("Gray");
    const GCSourceObjectInfo info(3, {}, *rgb, true, nullptr, 3);
    const GCConverterRef converter = GCGetConverterFactory()->CreateConverter({info, *gray, nullptr, 3});
    GArray<double> out;
    converter->Convert({1.5, 7, 1e300, -1, -0.1, 0, NAN, NAN, NAN}, {}, nullptr, nullptr, out);
    EXPECT_THAT(Colors(out.begin(), out.end()), testing::Pointwise(testing::DoubleNear(0.001), Colors{1, 0, 0}));
}

TEST_F(ManagedConversion, LeavesColorsOfTheSameProfileAlone) {
    EXPECT_EQ(Convert("RGB", "RGB", {0.123456789, 0.5, 1}), (Colors{0.123456789, 0.5, 1}));
}

TEST_F(ManagedConversion, SaysWhyItCannot) {
    const auto code = [](const GCConversionInfo& info) {
        try {
            GCGetConverterFactory()->CreateConverter(info);
        } catch (const GCSimpleException& exception) {
            return exception.GetCode();
        }
        return 0;
    };
    const auto rgb = Space("RGB");
    EXPECT_EQ(code({GCSourceObjectInfo(1, {}, GCDeviceGray(), true, nullptr, 0), *rgb, nullptr, 0}),
              kGCEngineNotAccessible);
    GCGetColorManipulation()->SetXYZProfile(Load("RGB"));
    EXPECT_EQ(code({GCSourceObjectInfo(1, {}, *Space("CalGray"), true, nullptr, 0), *rgb, nullptr, 0}),
              kGCNoXYZProfile);
    GCGetColorManipulation()->SetEngineType(GCEngineType::AdobeCMM);
    EXPECT_EQ(code({GCSourceObjectInfo(1, {}, GCDeviceGray(), true, nullptr, 0), *rgb, nullptr, 0}),
              kGCEngineNotAvailable);
}

// Every profile here is broken somewhere; each is refused or converts, and neither takes long nor much memory.
TEST_F(ManagedConversion, SurvivesBrokenProfiles) {
    std::mt19937 random(7);
    int usable = 0, refused = 0;
    for (const char* family : {"Gray", "RGB", "Lab", "XYZ", "CMYK"}) {
        const GBuffer whole = Load(family)->GetData();
        for (int i = 0; i < 60; ++i) {
            GBuffer data = whole;
            for (int n = 0; n < 4; ++n) {
                data.GetWritableData()[128 + static_cast<int>(random() % 600) % (data.GetLength() - 128)] =
                    static_cast<char>(random());
            }
            if (i % 4 == 0) data.SetLength(static_cast<int32_t>(random() % static_cast<uint32_t>(data.GetLength())));
            const auto profile = GMakeShared<GCICCProfile>(std::move(data));
            GString text;
            profile->GetDescription(text);
            if (!GCIsUsableProfile(profile)) {
                ++refused;
                continue;
            }
            ++usable;
            const auto space = GCICCBased::Create(profile);
            if (!space) continue;
            const Colors color(static_cast<size_t>(space->GetRanges().GetCount() / 2), 0.5);
            GCConversionInfo info(GCSourceObjectInfo(1, Array(color), *space, true, nullptr, 1), *Space("RGB"), nullptr,
                                  1);
            EXPECT_TRUE(info.ConvertManaged());
        }
    }
    EXPECT_GT(usable, 30);
    EXPECT_GT(refused, 30);
}

// A host may open documents for days.
TEST_F(ManagedConversion, LetsGoOfProfilesOfLongAgo) {
    const auto make = [] { return GMakeShared<GCICCProfile>(Load("RGB")->GetData()); };
    const GCProfileRef first = make();
    for (int32_t i = 0; i <= kMaxColorWorlds; ++i) {
        const GCICCBasedRGB source(i == 0 ? first : make());
        EXPECT_TRUE(GCIsUsableProfile(source.GetProfile()));
        GCConversionInfo conversion({1, {1, 0, 0}, source, true, nullptr, 0}, *Space("RGB"), nullptr, 0);
        EXPECT_TRUE(conversion.ConvertManaged());
    }
    EXPECT_EQ(first->GetRefCount(), 1);
}

}  // namespace
