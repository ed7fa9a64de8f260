#include "colour/management/engines/BCMDirectTransform.h"

#include <gmock/gmock.h>

#include <random>

#include "colour/management/GCTestSettings.h"
#include "colour/management/engines/BCMLittleCMS.h"

namespace {

// With another major version in its header, unless that is 0.
BCMEngineProfileRef Open(const GPathName& path, uint8_t version = 0) {
    GBuffer data = GCICCProfile(path).GetData();
    if (version) data.GetWritableData()[8] = static_cast<char>(version);
    return BCMLittleCMS().OpenProfile(data.GetData(), data.GetLength());
}

// Bitmaps always go through the library; colours have to come out the same without it.
TEST(BCMDirectTransform, GivesTheLibrarysColors) {
    const GCTestSettings start;
    const BCMEngineProfileRef screen = Open(GCTestSettings::GetProfilePath("RGB"));
    const std::pair<GPathName, uint8_t> sources[] = {
        {GCTestSettings::GetProfilePath("Gray"), 0},
        {GSpecialFolder(kFolderICCProfiles).Combine("AdobeRGB1998.icc"), 0},
        {GCTestSettings::GetProfilePath("CMYK"), 0},
        {GCTestSettings::GetProfilePath("CMYK"), 4},
        {GCTestSettings::GetProfilePath("XYZ"), 0},
        {GCTestSettings::GetProfilePath("Lab"), 0}};
    constexpr int kCount = 2000;
    for (const auto& [path, version] : sources) {
        const BCMEngineProfileRef source = Open(path, version);
        const BCMColorSpace space = source->GetColorSpace();
        for (int32_t settings = 0; settings < 6; ++settings) {
            const int32_t intent = settings / 2;
            const bool compensate = settings % 2;
            SCOPED_TRACE(testing::Message()
                         << path.GetFileName().GetBytes().GetView() << ", version " << source->GetVersion()
                         << ", intent " << intent << (compensate ? ", compensated" : ""));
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
