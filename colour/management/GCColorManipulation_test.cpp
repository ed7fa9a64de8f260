#include "colour/management/GCColorManipulation.h"

#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCException.h"
#include "colour/management/GCICCProfileCache.h"
#include "colour/management/GCTestSettings.h"
#include "foundation/streams/GMemoryInStream.h"

namespace {

TEST(ColorModule, CountsItsStarts) {
    GCInitColorManagement();
    GCInitColorManagement();
    GCTermColorManagement();
    EXPECT_NE(GCGetColorManipulation(), nullptr);
    GCTermColorManagement();
    GCTermColorManagement();
    EXPECT_EQ(GCGetColorManipulation(), nullptr);
}

TEST(ColorModule, StartsWithColorSyncAndDefaultProfiles) {
    GCInitColorManagement();
    const GCColorManipulation& settings = *GCGetColorManipulation();
    for (const bool others : {false, true}) {
        EXPECT_TRUE(settings.IsEnabled(others));
        EXPECT_EQ(settings.GetRenderingIntent(others), 0);
        EXPECT_EQ(settings.GetOverrideSource(others), GCSwitch::Off);
        for (const auto family : {GCColorFamily::Gray, GCColorFamily::RGB, GCColorFamily::CMYK, GCColorFamily::Lab}) {
            EXPECT_EQ(settings.GetDefaultProfile(family, true, others)->GetColorFamily(), family);
        }
    }
    EXPECT_EQ(settings.GetDefaultProfile(GCColorFamily::CalRGB, true, true), settings.GetXYZProfile());
    EXPECT_EQ(GCGetConverterFactory()->GetEngineType(), GCEngineType::ColorSync);
    GCTermColorManagement();
}

TEST(ColorModule, ShowsWhatAFrameLeavesOpen) {
    GCInitColorManagement();
    GCColorManipulation& settings = *GCGetColorManipulation();
    settings.PushSettings();
    EXPECT_TRUE(settings.IsEnabled(true));
    settings.SetRenderingIntent(2, false);
    EXPECT_EQ(settings.GetRenderingIntent(false), 2);
    EXPECT_EQ(settings.GetRenderingIntent(true), 0);

    settings.SetBlackPointCompensation(true);
    EXPECT_FALSE(settings.GetBlackPointCompensation()) << "the engine can't";
    settings.SetEngineType(GCEngineType::LittleCMS);
    EXPECT_TRUE(settings.GetBlackPointCompensation());

    settings.SetDefaultProfileState(GCColorFamily::RGB, true, GCProfileState::None, true);
    EXPECT_FALSE(settings.GetDefaultProfile(GCColorFamily::RGB, true, true));
    EXPECT_TRUE(settings.GetDefaultProfile(GCColorFamily::RGB, false, true));

    settings.SetEngineType(GCEngineType::None);
    EXPECT_FALSE(settings.IsEnabled(false));
    settings.PopSettings();
    EXPECT_TRUE(settings.IsEnabled(false));
    EXPECT_EQ(GCGetConverterFactory()->GetEngineType(), GCEngineType::ColorSync);
    GCTermColorManagement();
}

TEST(ColorModule, FindsDeviceLinksByFamiliesAndNames) {
    const GCTestSettings start;
    GCColorManipulation& settings = *GCGetColorManipulation();
    const auto load = [](const char* family) {
        return GCICCProfileCache::Get()->GetProfileFromPath(GCTestSettings::GetProfilePath(family));
    };
    GCConversionKey key, sameKey, otherKey;
    key.SetSource(GCColorFamily::RGB, load("RGB"));
    key.SetDestination(GCColorFamily::CMYK, nullptr);
    sameKey.SetSource(GCColorFamily::RGB, GMakeShared<GCICCProfile>(load("RGB")->GetData()));
    sameKey.SetDestination(GCColorFamily::CMYK, nullptr);
    otherKey.SetSource(GCColorFamily::RGB, nullptr);
    otherKey.SetDestination(GCColorFamily::CMYK, nullptr);
    settings.SetDeviceLink(key, GCProfileState::Set, load("CMYK"), true);
    EXPECT_EQ(settings.FindDeviceLinkForKind(sameKey, 1), load("CMYK"));
    EXPECT_FALSE(settings.FindDeviceLinkForKind(sameKey, 3));
    EXPECT_FALSE(settings.FindDeviceLinkForKind(otherKey, 1));
}

TEST(ICCProfileCache, RefusesAFileThatIsNotThere) {
    const GCTestSettings start;
    GCICCProfileCache& cache = *GCICCProfileCache::Get();
    EXPECT_THROW(cache.GetProfileFromPath(GCTestSettings::GetProfilePath("Missing")), GException);
    GPathName path = GCTestSettings::GetProfilePath("RGB");
    cache.GetProfileFromPath(path);
    path.SetExtension("ICC");
    EXPECT_THROW(cache.GetProfileFromPath(path), GException);
}

TEST(ICCProfileCache, KnowsEmbeddedProfilesByTheirBytes) {
    const GCTestSettings start;
    GCICCProfileCache& cache = *GCICCProfileCache::Get();
    const auto rgb = cache.GetProfileFromPath(GCTestSettings::GetProfilePath("RGB"));
    EXPECT_EQ(cache.GetProfileFromPath(GCTestSettings::GetProfilePath("RGB")), rgb);
    EXPECT_FALSE(rgb->IsLoaded());

    GBuffer data = rgb->GetData();
    data += GBuffer("what a writer left behind the profile");
    GMemoryInStream stream(data);
    EXPECT_EQ(cache.GetProfileFromStream(stream), rgb);

    data.GetWritableData()[100] ^= 1;
    GMemoryInStream changed(data);
    const GCICCProfile* other = cache.GetProfileFromStream(changed).Get();
    EXPECT_NE(other, rgb.Get());
    EXPECT_EQ(cache.GetProfileFromStream(changed).Get(), other);
}

}  // namespace
