#include <gtest/gtest.h>

#include "colour/management/GCColorManipulation.h"
#include "colour/spaces/GOColorInfoReport.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/text/GString.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOErrorReporter.h"
#include "model/document/errors/GOException.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/images/GOImage.h"
#include "visitors/GOVGatherColorInfo.h"
#include "visitors/GOVModule.h"
#include "visitors/GOVSelect.h"

namespace {

const std::string kSquares = "0 0 1 1 re f 0 0 2 2 re f 0 0 3 3 re f 0 0 4 4 re f";

TEST(GOVModuleTest, StartsAndStopsTheColorModule) {
    ASSERT_TRUE(GOVInitialize());
    EXPECT_NE(GCGetColorManipulation(), nullptr);
    GOVTerminate();
    EXPECT_EQ(GCGetColorManipulation(), nullptr);
}

TEST(GOVSelectOperatorTest, SelectsWhatFormsHoldToo) {
    GTestDocument document(GMakePageText(
        "/F Do /None Do 0 0 1 1 re f", "/XObject << /F 10 0 R >>",
        "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n" + kSquares + "\nendstream endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOVSelectOperator selector(GOVSelectOperator::kSelectAll);
    page->Accept(selector);
    GOContent& content = *page->GetContent();
    ASSERT_EQ(content.GetCount(), 2);
    EXPECT_TRUE(content.GetAt(0)->IsSelected());
    EXPECT_TRUE(content.GetAt(1)->IsSelected());
    GOContent& inner = *static_cast<GOForm&>(*content.GetAt(0)).GetContent();
    for (int32_t i = 0; i < inner.GetCount(); ++i) EXPECT_TRUE(inner.GetAt(i)->IsSelected());
    EXPECT_THROW(GOVSelectOperator(2), GException);
}

TEST(GOVGatherColorInfoTest, FindsEachSpaceOnce) {
    GTestDocument document(GMakePageText(
        "1 g 0 0 1 1 re f 0 g 0 0 1 1 re S 1 0 0 rg 0 0 1 1 re n /A cs 0 0 1 1 re f /B cs 0 0 1 1 re f /F Do",
        "/ColorSpace << /A [/Separation /Spot /DeviceGray 11 0 R] /B [/Separation /Spot /DeviceGray 11 0 R] >> "
        "/XObject << /F 10 0 R >>",
        "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n0 0 0 1 K 0 0 1 1 re S\nendstream endobj\n"
        "11 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj"));
    GOColorInfoReport report(GOColorInfoReport::kSpaces);
    GOVGatherColorInfo gatherer(report);
    document->GetPage(0)->Accept(gatherer);
    std::string families;
    GOColorSpaceResource* space = nullptr;
    for (auto spaces = report.BeginSpaces(); report.NextSpace(spaces, space);) {
        GBuffer family;
        space->GetFamilyName(family);
        families += std::string(family.GetView()) + " ";
    }
    EXPECT_EQ(families, "DeviceGray Separation DeviceCMYK ");
}

// Puts one space in the place of DeviceRGB.
struct SpaceReplacer : GOVisitorBase {
    explicit SpaceReplacer(GOColorSpaceResource& space) : other(space) {
        GetProcessingStrategy().AddWantedClasses(GOType::All);
    }
    void VisitColorSpace(GOColorSpaceResource& space) override {
        if (space.GetType() == GOColorSpaceType::DeviceRGB)
            GetProcessingStrategy().RecordReplacement(space, other, false);
    }
    GOColorSpaceResource& other;
};

// The functions of a shading give as many numbers as its space takes, or nobody can paint it.
TEST(GOShadingTest, TakesTheSpaceThatAVisitorPutsInThePlaceOfItsOwnWhereItsFunctionsCanFollow) {
    const std::string shading = "<< /ShadingType 2 /Coords [0 0 9 0] /ColorSpace /DeviceRGB /Function ";
    GTestDocument document(GMakePageText(
        "/One sh /Three sh /Pattern cs /P scn 0 0 9 9 re f",
        "/Shading << /One 10 0 R /Three 11 0 R >> /Pattern << /P << /PatternType 2 /Shading 12 0 R >> >>",
        "10 0 obj " + shading + "13 0 R >> endobj 11 0 obj " + shading + "[14 0 R 14 0 R 14 0 R] >> endobj 12 0 obj " +
            shading + "13 0 R >> endobj 13 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0] /C1 [1 1 1] >> " +
            "endobj 14 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    for (int32_t i = 0; i < 3; ++i) content.GetAt(i)->Push(true);
    SpaceReplacer replacer(*GOObjectFactory::Get()->GetDeviceCMYK());
    content.Accept(replacer);
    page->WriteBack(content);

    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    const auto get = [&](int32_t i) { return written->GetContent()->GetAt(i); };
    const auto expect = [](GOShadingResource& resource, GOColorSpaceType type, int32_t outputs) {
        EXPECT_EQ(resource.GetColorSpace()->GetType(), type);
        GArray<double> color;
        resource.GetImp().EvaluateAt(1, color);
        EXPECT_EQ(color.GetCount(), outputs);
    };
    expect(*static_cast<GOShading&>(*get(0)).GetShadingResource(), GOColorSpaceType::DeviceCMYK, 4);
    expect(*static_cast<GOShading&>(*get(1)).GetShadingResource(), GOColorSpaceType::DeviceRGB, 3);
    auto* const pattern = static_cast<GOPath&>(*get(2)).GetFillColor().GetColorSpace();
    expect(*static_cast<GOShadingColorSpace&>(*pattern).GetShading(), GOColorSpaceType::DeviceCMYK, 4);
}

TEST(GOIndexedSpaceTest, KeepsItsBaseWhenAVisitorPutsOneInItsPlaceThatThePaletteDoesNotFit) {
    GTestDocument document(GMakePageText("/Palette cs 1 sc 0 0 9 9 re f",
                                         "/ColorSpace << /Palette [/Indexed /DeviceRGB 1 <00000000ff00>] >>"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    page->GetContent()->GetAt(0)->Push(true);
    SpaceReplacer replacer(*GOObjectFactory::Get()->GetDeviceCMYK());
    page->GetContent()->Accept(replacer);
    page->WriteBack(*page->GetContent());
    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    const GOColor color = static_cast<GOPath&>(*written->GetContent()->GetAt(0)).GetFillColor();
    EXPECT_EQ(color.GetColorSpace()->GetBaseSpace()->GetType(), GOColorSpaceType::DeviceRGB);
}

TEST(GOImageTest, TakesTheSpaceThatAVisitorPutsInThePlaceOfItsOwn) {
    GTestDocument document(GMakePageText(
        "/I Do /I Do BI /W 1 /H 1 /BPC 8 /CS /RGB ID abc EI 1 0 0 rg BI /W 8 /H 1 /IM true ID a EI /I Do",
        "/XObject << /I 10 0 R >> /ColorSpace << /Cal [/CalRGB << /WhitePoint [1 1 1] >>] >>",
        "10 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Length @ >> "
        "stream\nabc\nendstream endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    for (int32_t i = 0; i < 4; ++i) content.GetAt(i)->Push(true);
    SpaceReplacer replacer(*page->GetResourceManager()->ResolveColorSpace("Cal"));
    content.Accept(replacer);
    ASSERT_TRUE(content.IsChanged());
    page->WriteBack(content);

    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    const auto get = [&](int32_t i) { return written->GetContent()->GetAt(i); };
    for (int32_t i = 0; i < 5; ++i) {
        EXPECT_EQ(dynamic_cast<GOImageInterface&>(*get(i)).GetColorSpace()->GetType(),
                  i < 4 ? GOColorSpaceType::CalRGB : GOColorSpaceType::DeviceRGB)
            << i;
    }
    EXPECT_EQ(static_cast<GOImage*>(get(0))->GetResource(), static_cast<GOImage*>(get(1))->GetResource());
}

// Visits squares and does something with them meanwhile.
template <class Visit>
struct PathVisitor : GOVisitorBase {
    explicit PathVisitor(Visit visitPath) : visit(visitPath) { GetProcessingStrategy().AddWantedClasses(GOType::All); }
    void VisitPath(GOPath& path) override {
        GRect box;
        path.GetBounds(box, kContentSpace);
        seen += std::to_string(int(box.x1));
        visit(path);
    }
    Visit visit;
    std::string seen;
};

TEST(GOContentTest, MayBeChangedWhileItIsWalked) {
    for (const bool reverse : {false, true}) {
        GTestDocument document(GMakePageText(kSquares));
        const GSharedObject<GOPage> page = document->GetPage(0);
        GOContent& content = *page->GetContent();
        std::vector<std::unique_ptr<GOContentObject>> removed;
        PathVisitor visitor([&](GOPath& path) {
            EXPECT_EQ(content.GetCurrent(), &path);
            removed.push_back(content.Remove(path));
            EXPECT_EQ(content.GetCurrent(), nullptr);
        });
        visitor.GetProcessingStrategy().SetReverseOrder(reverse);
        page->Accept(visitor);
        EXPECT_EQ(visitor.seen, reverse ? "4321" : "1234");
        EXPECT_EQ(content.GetCount(), 0);
        EXPECT_TRUE(content.IsChanged());
    }
}

struct Reporter : GOErrorReporter {
    explicit Reporter(std::string& text) : out(text) {}
    void Report(const GString& message) override { out += std::string(message.GetBytes().GetView()) + "|"; }
    std::string& out;
};

// Runs on failures of single objects; a cancel and a lack of memory end the walk.
TEST(GODefaultExHandlerTest, GoesOnAfterWhatItReports) {
    GTestDocument document(GMakePageText(kSquares));
    std::string reported;
    GOErrorReporter::Set(std::make_unique<Reporter>(reported));
    const auto walk = [&](auto fail) {
        struct Visitor : PathVisitor<decltype(fail)> {
            using PathVisitor<decltype(fail)>::PathVisitor;
            GOExceptionHandler& GetExceptionHandler() override { return handler; }
            GODefaultExHandler handler;
        } visitor(fail);
        try {
            document->GetPage(0)->Accept(visitor);
        } catch (const GException& exception) {
            visitor.seen += " " + std::to_string(exception.GetCode());
        }
        return visitor.seen;
    };
    EXPECT_EQ(walk([](GOPath&) { throw GOSimpleException(1119000); }), "1234");
    EXPECT_EQ(reported.substr(0, 23), "Could not acquire page|");
    EXPECT_EQ(walk([](GOPath&) { throw GAExWrongObjectType(); }), "1234");
    EXPECT_EQ(walk([](GOPath&) { throw GSimpleException(2450); }), "1234");
    EXPECT_EQ(walk([](GOPath&) { throw GAbortException(); }), "1 2459");
    EXPECT_EQ(walk([](GOPath&) { throw GMemoryException(); }), "1 2451");
    GOErrorReporter::Set(nullptr);
}

}  // namespace
