#include "model/document/resources/GODefaultColorSpaces.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOSpecialColorSpace.h"
#include "colour/spaces/patterns/GOShading.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/paths/GOPath.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOImageInterface.h"
#include "model/resources/images/GOImageResource.h"
#include "pdf/objects/document/GADocImp.h"

namespace {

const std::string kNames =
    "/Pattern << /Tile 14 0 R /Ramp << /PatternType 2 /Shading 12 0 R >> >> /Shading << /Ramp 12 0 R /Mesh 15 0 R >> "
    "/XObject << /Image 13 0 R /Form 16 0 R >> /ColorSpace << /Palette 10 0 R /Ink [/Separation /A /DeviceRGB 11 0 R] "
    "/Inks [/Indexed [/DeviceN [/A] /DeviceRGB 11 0 R] 0 <80>] /Tiles [/Pattern /DeviceRGB] ";
const std::string kResources = kNames + "/DefaultRGB [/CalRGB << /WhitePoint [1 1 1] /Gamma [6 6 6] >>] >>";
const std::string kObjects =
    "10 0 obj [/Indexed /DeviceRGB 0 <808080>] endobj\n"
    "11 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0] /C1 [1 1 1] >> endobj\n"
    "12 0 obj << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 1 0] /Function 11 0 R >> endobj\n"
    "13 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace 10 0 R /Length 1 >> stream\n"
    "a\nendstream endobj\n"
    "14 0 obj << /PatternType 1 /PaintType 2 /BBox [0 0 1 1] /XStep 1 /YStep 1 /Length 0 >> stream\n\nendstream "
    "endobj\n"
    "15 0 obj << /ShadingType 5 /ColorSpace 10 0 R /Length 0 >> stream\n\nendstream endobj\n"
    "16 0 obj << /Subtype /Form /BBox [0 0 9 9] /Resources << " +
    kNames + ">> >> /Length @ >> stream\n/Palette cs 0 0 1 1 re f\nendstream endobj\n";

GOColorSpaceResource* GetSpace(GOContentObject& object) {
    if (object.IsKindOf(GOType::Path)) return static_cast<GOPath&>(object).GetFillColor().GetColorSpace();
    if (object.IsKindOf(GOType::Shading)) return static_cast<GOShading&>(object).GetColorSpace();
    return dynamic_cast<GOImageInterface&>(object).GetColorSpace();
}

GOColorSpaceType GetFinalType(GOContent& content, int32_t index) {
    return GetSpace(*content.GetAt(index))->GetProcessSpace()->GetType();
}

struct Case {
    const char* name;
    const char* content;

    friend void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }
};

class GODefaultColorSpacesTest : public testing::TestWithParam<Case> {};

TEST_P(GODefaultColorSpacesTest, HoldBelowOtherSpacesAndAfterWriting) {
    const std::string twice = std::string(GetParam().content) + "\n" + GetParam().content;
    GTestDocument document(GMakePageText(twice + " /Form Do 0 g 0 0 1 1 re f", kResources, kObjects));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    EXPECT_EQ(GetFinalType(content, 0), GOColorSpaceType::CalRGB);
    if (!content.GetAt(0)->IsKindOf(GOType::InlineImage)) {
        EXPECT_EQ(GetSpace(*content.GetAt(0)), GetSpace(*content.GetAt(1)));
    }
    EXPECT_EQ(GetFinalType(*static_cast<GOForm&>(*content.GetAt(2)).GetContent(), 0), GOColorSpaceType::DeviceRGB)
        << "the same palette among resources without defaults";
    EXPECT_FALSE(document->GetGADoc().GetImp()->IsModified());

    page->WriteBack(content);
    GSharedObject<GOPage> written = GGetWrittenPage(*document);
    EXPECT_TRUE(written->GetResourceManager()->GetDefaultRGB());
    EXPECT_EQ(GetFinalType(*written->GetContent(), 0), GOColorSpaceType::CalRGB);
    const GADict resources = page->GetPageDict().GetDict(GNameKey("Resources"));
    const GAObject entry = resources.GetDict(GNameKey("ColorSpace")).Get(GNameKey("DefaultRGB"));
    resources.GetDict(GNameKey("ColorSpace")).Remove(GNameKey("DefaultRGB"));
    EXPECT_EQ(GetFinalType(*GGetWrittenPage(*document)->GetContent(), 0), GOColorSpaceType::DeviceRGB)
        << "what was written names the device space, as before";
    resources.GetDict(GNameKey("ColorSpace")).Put(GNameKey("DefaultRGB"), entry);

    // A palette of colours that are meant for the device: now the default space has to go.
    GOObjectFactory& factory = *GOObjectFactory::Get();
    auto* palette = factory.CreateIndexedSpace(document->GetGADoc(), *factory.GetDeviceRGB(), 0, "abc");
    static_cast<GOPath&>(*content.GetAt(3)).SetFillColor(GOColor(palette, palette->CreateInitialValue()));
    page->WriteBack(content);
    written = GGetWrittenPage(*document);
    EXPECT_EQ(GetFinalType(*written->GetContent(), 0), GOColorSpaceType::CalRGB);
    EXPECT_EQ(GetFinalType(*written->GetContent(), 3), GOColorSpaceType::DeviceRGB);
}

INSTANTIATE_TEST_SUITE_P(All, GODefaultColorSpacesTest,
                         testing::Values(Case{"Palette", "/Palette cs 0 0 1 1 re f"},
                                         Case{"Ink", "/Ink cs 0 0 1 1 re f"},
                                         Case{"PaletteOfInks", "/Inks cs 0 0 1 1 re f"}, Case{"Image", "/Image Do"},
                                         Case{"InlineImage", "BI /W 1 /H 1 /BPC 8 /CS [/I /RGB 0 <808080>] ID a EI"},
                                         Case{"Shading", "/Ramp sh"}, Case{"Mesh", "/Mesh sh"},
                                         Case{"ShadingPattern", "/Pattern cs /Ramp scn 0 0 1 1 re f"},
                                         Case{"UncoloredPattern", "/Tiles cs 1 0 0 /Tile scn 0 0 1 1 re f"}),
                         testing::PrintToStringParamName());

// B leads back to the space that names it, and C can't be read.
TEST(GODefaultColorSpaces, HoldForTheSpacesOfSingleInks) {
    GTestDocument document(GMakePageText(
        "/N cs 0 0 1 1 re f", "/ColorSpace << /N 20 0 R /DefaultRGB [/CalRGB << /WhitePoint [1 1 1] >>] >>",
        kObjects + "20 0 obj [/DeviceN [/C /B /A /D] /DeviceRGB 11 0 R << /Colorants << /C [/Separation /C 1 2]"
                   "/A [/Separation /A /DeviceRGB 11 0 R] /B [/Separation /B 20 0 R 11 0 R]"
                   "/D [/Separation /D /DeviceRGB 11 0 R] >> >>] endobj\n"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    EXPECT_EQ(GetFinalType(content, 0), GOColorSpaceType::CalRGB);
    auto& inks = static_cast<GOSpecialColorSpace&>(*GetSpace(*content.GetAt(0)));
    for (const char* name : {"A", "D"}) {
        EXPECT_EQ(inks.GetColorantSpace(name)->GetProcessSpace()->GetType(), GOColorSpaceType::CalRGB) << name;
    }
    EXPECT_FALSE(document->GetGADoc().GetImp()->IsModified());
}

TEST(GODefaultColorSpaces, SetForAPageStayWithItsOwnResources) {
    for (const bool isSetWhileWritten : {true, false}) {
        GTestDocument document(GMakePageText("0 g 0 0 1 1 re f", "/ColorSpace << >>"));
        const GSharedObject<GOPage> page = document->GetPage(0);
        page->WriteBack(*page->GetContent());
        if (!isSetWhileWritten) page->RestoreContents();
        page->SetDefaultGray(GOObjectFactory::Get()->CreateCalGraySpace(document->GetGADoc()));
        if (isSetWhileWritten) page->RestoreContents();
        EXPECT_TRUE(GGetWrittenPage(*document)->GetDefaultGray()) << isSetWhileWritten;
    }
}

// The image may serve other pages, which never had the default space.
TEST(GODefaultColorSpaces, GoIntoOneCopyOfAnImageWhenTheyAreDropped) {
    GTestDocument document(GMakePageText("/Image Do /Image Do 0 g 0 0 1 1 re f", kResources, kObjects));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    const auto getImage = [](GOContent& of, int32_t i) {
        return static_cast<GOImage&>(*of.GetAt(i)).GetImageResource();
    };
    const GSharedObject<GOImageResource> shared(getImage(content, 0));
    GOColorSpaceResource* const rgb = GOObjectFactory::Get()->GetDeviceRGB();
    static_cast<GOPath&>(*content.GetAt(2)).SetFillColor(GOColor(rgb, rgb->CreateInitialValue()));
    page->WriteBack(content);
    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    EXPECT_EQ(GetFinalType(*written->GetContent(), 1), GOColorSpaceType::CalRGB);
    EXPECT_EQ(getImage(*written->GetContent(), 0), getImage(*written->GetContent(), 1));
    EXPECT_EQ(shared->GetColorSpace()->GetProcessSpace()->GetType(), GOColorSpaceType::DeviceRGB);
}

}  // namespace
