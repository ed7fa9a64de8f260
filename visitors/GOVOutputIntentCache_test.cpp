#include "visitors/GOVOutputIntentCache.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "colour/management/GCTestSettings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "model/resources/fonts/GTestFontResources.h"

namespace {

std::string MakeProfile(int number, const char* family) {
    const GBuffer path =
        GCTestSettings::GetProfilePath(family).GetPathString().EncodeToBuffer(GUTF8Encoding::GetGlobal());
    std::ifstream file(std::string(path.GetView()), std::ios::binary);
    return MakeStream(number, {std::istreambuf_iterator<char>(file), {}});
}

TEST(GOVOutputIntentCacheTest, TakesTheFirstUsableProfile) {
    const GCTestSettings settings;
    GTestDocument document(
        "1 0 obj << /Type /Catalog /OutputIntents [7 << >> << /DestOutputProfile 10 0 R >>\n"
        "    << /DestOutputProfile 11 0 R >> << /DestOutputProfile 12 0 R >>] >> endobj\n" +
        MakeStream(10, "no profile") + MakeProfile(11, "Gray") + MakeProfile(12, "RGB") + "trailer << /Root 1 0 R >>");
    GTestDocument plain(GMakePageText(""));
    GOVOutputIntentCache& cache = GOVOutputIntentCache::GetInstance();
    const GSharedObject<GCICCProfile> profile = cache.GetOutputIntentProfile(document->GetGADoc());
    ASSERT_TRUE(profile);
    EXPECT_EQ(profile->GetColorFamily(), GCSpaceKind::Gray);
    EXPECT_FALSE(cache.GetOutputIntentProfile(plain->GetGADoc()));
}

}  // namespace
