#include "colour/management/engines/BCMDirectTransform.h"

#include <gmock/gmock.h>

#include <random>

#include "colour/management/GCTestSettings.h"
#include "colour/management/engines/BCMLittleCMS.h"

namespace {

BCMEngineProfileRef Open(const GPathName& path) {
    const GCICCProfile profile(path);
    return BCMLittleCMS().OpenProfile(profile.GetData().GetData(), profile.GetData().GetLength());
}

// Bitmaps always go through the library; colours have to come out the same without it.
TEST(BCMDirectTransform, GivesTheLibrarysColors) {
    const GCTestSettings start;
    const BCMEngineProfileRef screen = Open(GCTestSettings::GetProfilePath("RGB"));
    const GPathName sources[] = {GCTestSettings::GetProfilePath("Gray"),
                                 GSpecialFolder(kFolderICCProfiles).Combine("AdobeRGB1998.icc"),
                                 GCTestSettings::GetProfilePath("CMYK"), GCTestSettings::GetProfilePath("XYZ"),
                                 GCTestSettings::GetProfilePath("Lab")};
    constexpr int kCount = 2000;
    for (const GPathName& path : sources) {
        const BCMEngineProfileRef source = Open(path);
        const BCMColorSpace space = source->GetColorSpace();
        for (int32_t settings = 0; settings < 6; ++settings) {
            const int32_t intent = settings / 2;
            const bool compensate = settings % 2;
            SCOPED_TRACE(testing::Message() << path.GetFileName().GetBytes().GetView() << ", intent " << intent
                                            << (compensate ? ", compensated" : ""));
            const auto direct = BCMDirectTransform::Create(*source, *screen, intent, compensate);
            ASSERT_TRUE(direct);
            const auto library = BCMLittleCMS().CreateLink(source, screen, intent, 16, compensate);

            std::mt19937 random(1);
            std::vector<uint16_t> words, expected(3 * kCount);
            std::vector<double> colors, result(3 * kCount);
            for (int i = 0; i < kCount * source->GetChannelCount(); ++i) {
                const uint32_t range = space == BCMColorSpace::XYZ ? 32768 : 65536;
                words.push_back(static_cast<uint16_t>(random() % range));
                const bool isLab = space == BCMColorSpace::Lab;
                colors.push_back(isLab && i % 3 == 0 ? words.back() / 655.35
                                 : isLab             ? words.back() / 257.0 - 128
                                                     : 1.0 * words.back() / std::min(range, 65535u));
            }
            library->MatchBitmap(kCount, reinterpret_cast<const uint8_t*>(words.data()),
                                 reinterpret_cast<uint8_t*>(expected.data()));
            direct->Convert(kCount, colors.data(), result.data());
            double worst = 0;
            for (size_t i = 0; i < result.size(); ++i) {
                worst = std::max(worst, std::abs(result[i] - expected[i] / 65535.0));
            }
            EXPECT_LT(worst * 255, 0.1);
        }
    }
}

}  // namespace
