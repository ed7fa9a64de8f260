#include "colour/management/engines/BCMEngineManager.h"

#include <gmock/gmock.h>
#include <lcms2.h>

#include <array>
#include <functional>

#include "colour/management/GCTestSettings.h"

static void PrintTo(BCMEngineId engine, std::ostream* out) {
    *out << (engine == BCMEngineId::ColorSync ? "ColorSync" : "LittleCMS");
}

namespace {

class ColorEngine : public testing::TestWithParam<BCMEngineId> {
  protected:
    BCMEngineProfileRef Open(const char* family) const {
        const GCICCProfile profile(GCTestSettings::GetProfilePath(family));
        return engine_.OpenProfile(profile.GetData().GetData(), profile.GetData().GetLength());
    }

    static std::string ErrorOf(const std::function<void()>& action) {
        try {
            action();
        } catch (const BCMException& exception) {
            return exception.what();
        }
        return "";
    }

    static BCMBaseEngine& GetEngine(BCMEngineId id) {
        BCMEngineManager::Get()->SelectEngine(id == BCMEngineId::ColorSync ? BCMEngineManager::kColorSync
                                                                           : BCMEngineManager::kLittleCMS);
        return BCMEngineManager::Get()->GetEngine();
    }

    BCMBaseEngine& engine_ = GetEngine(GetParam());
};

TEST_P(ColorEngine, SaysInItsOwnWordsWhatIsWrong) {
    const bool isColorSync = GetParam() == BCMEngineId::ColorSync;
    const BCMBaseEngine& other = GetEngine(isColorSync ? BCMEngineId::LittleCMS : BCMEngineId::ColorSync);
    const BCMEngineProfileRef rgb = Open("RGB"), cmyk = Open("CMYK");
    EXPECT_EQ(ErrorOf([&] { engine_.OpenProfile("no profile", 10); }),
              isColorSync ? "created profile is invalid" : "Could not open profile");
    EXPECT_EQ(ErrorOf([&] { other.CreateLink(rgb, cmyk, 0, 16, false); }), "Profiles do not match");
    EXPECT_EQ(ErrorOf([&] { engine_.CreateLink(nullptr, cmyk, 0, 16, false); }), "profile invalid");
    EXPECT_EQ(ErrorOf([&] { engine_.CreateLink(rgb, cmyk, 9, 16, false); }),
              isColorSync ? "invalid rendering intent" : "");
    EXPECT_EQ(ErrorOf([&] { engine_.CreateLink(rgb, cmyk, 0, 12, false); }),
              isColorSync ? "bits per sample wrong" : "bitsPerSample not 8 or 16");
}

TEST_P(ColorEngine, SaysInItsOwnWordsWhatIsWrongWithADeviceLink) {
    const bool isColorSync = GetParam() == BCMEngineId::ColorSync;
    const BCMBaseEngine& other = GetEngine(isColorSync ? BCMEngineId::LittleCMS : BCMEngineId::ColorSync);
    // No link can be made of it: its other side is Lab.
    const GBuffer data = GCICCProfile(GCTestSettings::GetProfilePath("CMYK")).GetData();
    const auto errorOfLink = [&](const BCMBaseEngine& opener, int32_t intent) {
        const auto link = opener.OpenDeviceLinkProfile(data.GetData(), data.GetLength());
        return ErrorOf([&] { engine_.CreateLinkFromDeviceLink(link, intent, 16, false); });
    };
    EXPECT_EQ(errorOfLink(other, kBCMNoIntent), isColorSync ? "Error misMatchingTypes" : "Profiles do not match");
    EXPECT_EQ(errorOfLink(engine_, kBCMNoIntent), isColorSync ? "Error Creating Link" : "Error creating Link");
    engine_.SetUseAdobeCMM(true);
    EXPECT_EQ(errorOfLink(other, kBCMNoIntent), "Profiles do not match");
    EXPECT_EQ(errorOfLink(engine_, kBCMNoIntent), isColorSync ? "ErrorCreatingLink" : "Error creating Link");
    EXPECT_EQ(errorOfLink(engine_, kBCMRelative), isColorSync ? "Error Creating Link" : "Error creating Link");
    engine_.SetUseAdobeCMM(false);
}

TEST_P(ColorEngine, ConvertsThroughADeviceLinkAndThroughSeveralProfiles) {
    const BCMEngineProfileRef rgb = Open("RGB"), cmyk = Open("CMYK");
    const cmsHTRANSFORM transform =
        cmsCreateTransform(rgb->GetHandle(), TYPE_RGB_16, cmyk->GetHandle(), TYPE_CMYK_16, INTENT_PERCEPTUAL, 0);
    const cmsHPROFILE made = cmsTransform2DeviceLink(transform, 4.3, 0);
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(made, nullptr, &size);
    std::vector<uint8_t> data(size);
    ASSERT_TRUE(cmsSaveProfileToMem(made, data.data(), &size));
    cmsCloseProfile(made);
    cmsDeleteTransform(transform);

    const auto opened = engine_.OpenDeviceLinkProfile(data.data(), static_cast<int32_t>(size));
    EXPECT_EQ(opened->GetInputChannelCount(), 3);
    EXPECT_EQ(opened->GetOutputChannelCount(), 4);
    const std::array<double, 6> colors{0.7, 0.4, 0.3, 0.2, 0.5, 0.6};
    std::array<double, 8> expected{}, inks{};
    EXPECT_TRUE(
        engine_.CreateLink(rgb, cmyk, kBCMPerceptual, 16, false)->MatchColors(2, colors.data(), expected.data()));
    const auto link = engine_.CreateLinkFromDeviceLink(opened, kBCMNoIntent, 16, false);
    EXPECT_TRUE(link->MatchColors(2, colors.data(), inks.data()));
    EXPECT_THAT(inks, testing::Pointwise(testing::DoubleNear(0.01), expected));

    const std::array<uint8_t, 3> pixel{179, 102, 77};
    std::array<uint8_t, 4> inkPixel{};
    EXPECT_TRUE(engine_.CreateLinkFromDeviceLink(opened, kBCMPerceptual, 8, false)
                    ->MatchBitmap(1, pixel.data(), inkPixel.data()));
    EXPECT_NEAR(inkPixel[1], expected[1] * 255, 3);

    std::array<double, 6> back{};
    const auto round = engine_.CreateMultiLink({rgb, cmyk, cmyk, rgb}, kBCMRelative, 16, false);
    EXPECT_EQ(round->GetProfileCount(), 4);
    EXPECT_TRUE(round->MatchColors(2, colors.data(), back.data()));
    EXPECT_THAT(back, testing::Pointwise(testing::DoubleNear(0.05), colors));
}

TEST_P(ColorEngine, RefusesABitmapThatTheLibraryCannotCount) {
    const BCMEngineLinkRef link = engine_.CreateLink(Open("RGB"), Open("CMYK"), 0, 8, false);
    EXPECT_EQ(ErrorOf([&] { EXPECT_FALSE(link->MatchBitmap(int64_t{1} << 32, nullptr, nullptr)); }),
              GetParam() == BCMEngineId::ColorSync ? "unable to match colors" : "");
}

TEST_P(ColorEngine, RefusesEmptyHandles) {
    EXPECT_EQ(ErrorOf([] { BCMEngineLinkRef()->GetProfileCount(); }), "Link invalid");
    EXPECT_EQ(ErrorOf([] { BCMEngineProfileRef()->GetColorSpace(); }), "profile invalid");
    EXPECT_EQ(ErrorOf([] { BCMEngineDLProfileRef()->GetInputColorSpace(); }), "profile invalid");
}

TEST_P(ColorEngine, NamesColorants) {
    EXPECT_EQ(Open("CMYK")->GetColorantName(3), "Black");
    EXPECT_EQ(Open("CMYK")->GetColorantName(4), "INVALID");
    EXPECT_EQ(ErrorOf([&] { Open("RGB")->GetColorantName(0); }),  // version 4 has to name them itself
              GetParam() == BCMEngineId::ColorSync ? "could not find colourant names" : "unable to get colorant names");
    // Lab isn't known in a device link, and only one engine minds.
    const GBuffer data = GCICCProfile(GCTestSettings::GetProfilePath("CMYK")).GetData();
    const auto link = engine_.OpenDeviceLinkProfile(data.GetData(), data.GetLength());
    EXPECT_EQ(link->GetInputColorantName(0), "Cyan");
    EXPECT_EQ(ErrorOf([&] { EXPECT_EQ(link->GetOutputColorantName(0), "INVALID"); }),
              GetParam() == BCMEngineId::ColorSync ? "could not find colourant names" : "");
}

TEST_P(ColorEngine, WritesPostScript) {
    std::string text;
    const auto take = [](int32_t count, const void* bytes, void* context) {
        static_cast<std::string*>(context)->assign(static_cast<const char*>(bytes), static_cast<size_t>(count));
        return count;
    };
    EXPECT_TRUE(engine_.GetPostScriptCSA(Open("RGB"), kBCMRelative, take, &text));
    EXPECT_NE(text.find("/CIEBasedABC"), std::string::npos);
    EXPECT_TRUE(engine_.GetPostScriptCRD(Open("CMYK"), kBCMRelative, take, &text, true));
    EXPECT_NE(text.find("/ColorRenderingType"), std::string::npos);
    const auto refuse = [](int32_t, const void*, void*) { return 0; };
    EXPECT_FALSE(engine_.GetPostScriptCSA(Open("RGB"), kBCMRelative, refuse, nullptr));
}

INSTANTIATE_TEST_SUITE_P(Both, ColorEngine, testing::Values(BCMEngineId::ColorSync, BCMEngineId::LittleCMS),
                         testing::PrintToStringParamName());

}  // namespace
