#include "model/resources/images/GOImage.h"

#include <gmock/gmock.h>

#include <ostream>
#include <string>
#include <vector>

#include "model/content/elements/GOContent.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GTestDocument.h"
#include "model/resources/images/GOImageFilterSource.h"
#include "model/resources/images/GOInlineImage.h"

namespace {

// Each shows one yellow pixel in the space C or DefaultRGB.
struct Case {
    const char* name;
    const char* content;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

const Case kCases[] = {
    {"Object", "/I Do"},
    {"Inline", "BI /W 1 /H 1 /BPC 8 /CS /C /F /AHx ID FFFF00> EI"},
    {"InlineInTheDefaultSpace", "BI /W 1 /H 1 /BPC 8 /CS /RGB /F /AHx ID FFFF00> EI"},
    {"InlineWithAPalette", "BI /W 1 /H 1 /BPC 8 /CS [/I /C 1 <000000 FFFF00>] /F /AHx ID 01> EI"},
};

std::string MakeImagePage(const std::string& content) {
    return GMakePageText(content, "/ColorSpace << /C 11 0 R /DefaultRGB 11 0 R >> /XObject << /I 10 0 R >>",
                         "10 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB\n"
                         "    /Filter /ASCIIHexDecode /Length @ >> stream\nFFFF00>\nendstream endobj\n"
                         "11 0 obj [/CalRGB << /WhitePoint [1 1 1] >>] endobj\n");
}

class GOImageCopyTest : public testing::TestWithParam<Case> {};

TEST_P(GOImageCopyTest, OutlivesTheDocumentThatItCameFrom) {
    GTestDocument target(GMakePageText(""));
    const GSharedObject<GOPage> page(target->GetPage(0));
    {
        GTestDocument source(MakeImagePage(GetParam().content));
        GOCloneStrategyDeepRes intoTarget(target->GetGADoc(), false);
        page->GetContent()->Append(GOCloneOf(*source->GetPage(0)->GetContent()->GetAt(0), intoTarget));
    }
    const auto& copy = dynamic_cast<GOImageInterface&>(*page->GetContent()->GetAt(0));
    EXPECT_TRUE(copy.GetColorSpace()->GetPDFObject().GetDoc() == target->GetGADoc());
    page->WriteBack(*page->GetContent());

    const GSharedObject<GOPage> written = GGetWrittenPage(*target);
    ASSERT_EQ(written->GetContent()->GetCount(), 1);
    GArray<double> pixel;
    GOImageFilterSource(dynamic_cast<GOImageInterface&>(*written->GetContent()->GetAt(0))).ReadPixels(pixel, 1);
    EXPECT_THAT(std::vector(pixel.begin(), pixel.end()), testing::ElementsAre(1, 1, 0));
}

INSTANTIATE_TEST_SUITE_P(Images, GOImageCopyTest, testing::ValuesIn(kCases), testing::PrintToStringParamName());

TEST(GOInlineImageTest, GivesACopyADictionaryOfItsOwn) {
    GTestDocument document(MakeImagePage("BI /W 1 /H 1 /BPC 8 /CS /G ID x EI"));
    const auto& image = dynamic_cast<GOInlineImage&>(*document->GetPage(0)->GetContent()->GetAt(0));
    GOCloneStrategyShallow sharing;
    GOCloneOf(image, sharing)->GetDictionary().Remove(GNameKey("BPC"));
    EXPECT_EQ(image.GetBitsPerComponent(), 8);
}

}  // namespace
