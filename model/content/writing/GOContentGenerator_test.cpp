#include "model/content/writing/GOContentGenerator.h"

#include <gtest/gtest.h>

#include <set>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "foundation/GLimits.h"
#include "model/content/elements/GOPageContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/content/paths/GOPath.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/content/text/GOText.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/resources/fonts/GOType3FontResource.h"
#include "model/resources/images/GOImage.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// What the content of a page is written as.
std::string Write(GODocument& document) {
    const GSharedObject<GOPage> page = document.GetPage(0);
    page->WriteBack(*page->GetContent());
    const GAObject contents = page->GetPageDict().Get(GNameKey("Contents"));
    if (contents.GetType() != GAType::Stream) return "none";
    GBuffer data;
    contents.ToStream().GetData(data);
    return std::string(data.GetView());
}

std::string GetData(const GOForm& form) {
    GBuffer data;
    form.GetResource()->GetStream().GetData(data);
    return std::string(data.GetView());
}

std::string Print(GOPage& page) {
    std::string tree;
    GOVPrintTree printer(tree);
    page.Accept(printer);
    return tree;
}

std::string GetNames(const GADict& resources, const char* category) {
    const GAObject entries = resources.Get(GNameKey(category));
    if (entries.GetType() != GAType::Dict) return "none";
    std::set<std::string> names;
    GNameKey name;
    for (GADictIterator entry(entries.ToDict()); entry.NextKey(name);) names.emplace(name.GetBuffer().GetView());
    std::string out;
    for (const std::string& each : names) out += each + " ";
    return out;
}

TEST(GOContentGeneratorTest, WritesOnlyWhatChanges) {
    const struct {
        const char *content, *written;
    } cases[] = {
        {"q 3 w Q", "none"},
        {"1 0 0 rg 0 0 5 5 re f", "q\n1 0 0 rg\n0 0 5 5 re\nf\nQ\n"},
        {"1 0 0 rg 0 0 5 5 re f 1 1 5 5 re f 0 1 0 rg 2 2 5 5 re f*",
         "q\n1 0 0 rg\n0 0 5 5 re\nf\n1 1 5 5 re\nf\n0 1 0 sc\n2 2 5 5 re\nf*\nQ\n"},
        {"0 0 m 0 0 1 1 2 2 c 3 3 4 4 4 4 c 5 5 6 6 7 7 c h S",
         "q\n0 G\n0 0 m\n1 1 2 2 v\n3 3 4 4 y\n5 5 6 6 7 7 c\nh\nS\nQ\n"},
        {"0 0 9 9 re W n 0 0 1 1 re f q 1 1 3 3 re W* n 0 0 2 2 re f Q 0 0 3 3 re f",
         "q\n0 0 9 9 re\nW\nn\n0 g\n0 0 1 1 re\nf\nq\n1 1 3 3 re\nW*\nn\n0 0 2 2 re\nf\nQ\n0 0 3 3 re\nf\nQ\n"},
        {"q 2 0 0 2 0 0 cm 0 0 1 1 re f Q 0 0 3 3 re f",
         "q\n2 0 0 2 0 0 cm\n0 g\n0 0 1 1 re\nf\nQ\nq\n0 g\n0 0 3 3 re\nf\nQ\n"},
        {"BT /F 12 Tf (a) Tj 0 -9 Td [(b) 50 () 30 (\\(c) 0 (d)] TJ ET BT /F 12 Tf 3 Tr (e) Tj ET",
         "q\n0 g\nBT\n0 Tr\n/F1 12 Tf\n1 0 0 1 0 0 Tm\n[(a)] TJ\n1 0 0 1 0 -9 Tm\n[(b)50 30(\\(cd)] TJ\nET\nBT\n3 "
         "Tr\n1 0 0 1 0 0 Tm\n[(e)] TJ\nET\nQ\n"},
        {"/A BMC /B << /N 1 >> BDC 0 0 1 1 re f EMC 0 0 2 2 re f EMC /C MP /D BMC EMC",
         "q\n/A BMC\n/B << /N 1\n>>\nBDC\n0 g\n0 0 1 1 re\nf\nEMC\n0 0 2 2 re\nf\nEMC\n/C MP\n/D BMC\nEMC\nQ\n"},
        {"BX 0 0 1 1 re f unknown EX 0 0 2 2 re f", "q\nBX\n0 g\n0 0 1 1 re\nf\nEX\n0 0 2 2 re\nf\nQ\n"},
        {"BI /W 2 /H 1 /BPC 8 /CS /G ID ab\nEI", "q\nBI\n/BPC 8\n/H 1\n/W 2\n/CS /DeviceGray\nID\nab\nEI\nQ\n"},
        {"2 0 0 2 0 0 cm 0 0 9 9 re W n q 0 0 0 0 0 0 cm 0 0 5 5 re f Q .5 0 0 .5 0 0 cm 0 0 7 7 re f",
         "q\n2 0 0 2 0 0 cm\n0 0 9 9 re\nW\nn\nq\n0 0 0 0 0 0 cm\n0 g\n0 0 5 5 re\nf\nQ\nq\n0.5 0 0 0.5 0 0 cm\n0 g\n"
         "0 0 7 7 re\nf\nQ\nQ\n"},
        {"BT /G gs (a) Tj ET", "q\n0 g\nBT\n0 Tr\n/F1 7 Tf\n1 0 0 1 0 0 Tm\n[(a)] TJ\nET\nQ\n"},
        {".1234567 0 0 1 -1000000.5 0 cm 8100000 0 5 5 re f",
         "q\n0.1234567 0 0 1 -1000000.5 0 cm\n0 g\n8100000 0 5 5 re\nf\nQ\n"},
        {"q BT /F 9 Tf (a) Tj ET Q BT (b) Tj ET", "q\n0 g\nBT\n0 Tr\n/F1 9 Tf\n1 0 0 1 0 0 Tm\n[(a)] TJ\nET\nQ\n"},
        {"1 0 0 RG 5 w BT /T3 9 Tf (a) Tj ET",
         "q\n0 g\n1 0 0 RG\n5 w\nBT\n0 Tr\n/F1 9 Tf\n1 0 0 1 0 0 Tm\n[(a)] TJ\nET\nQ\n"},
        {"BT /F 9 Tf 5 5 Td ET 1 1 Td (a) Tj", "q\n0 g\nBT\n0 Tr\n/F1 9 Tf\n1 0 0 1 6 6 Tm\n[(a)] TJ\nET\nQ\n"},
        {"/R#20I ri 0 0 1 1 re f", "q\n/R#20I ri\n0 g\n0 0 1 1 re\nf\nQ\n"},
    };
    for (const auto& test : cases) {
        GTestDocument document(GMakePageText(test.content,
                                             "/Font << /F 10 0 R /T3 << /Subtype /Type3 /CharProcs << >> /FontMatrix "
                                             "[1 0 0 1 0 0] >> >> /ExtGState << /G << /Font [10 0 R 7] >> >>",
                                             "10 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj"));
        EXPECT_EQ(Write(*document), test.written) << test.content;
    }
}

// Everything that a page can hold reads the same again, also when forms, masks and patterns are written anew.
TEST(GOContentGeneratorTest, KeepsThePage) {
    const std::string formStart = "<< /Type /XObject /Subtype /Form /BBox [0 0 50 50] /Length @ ";
    GTestDocument document(GMakePageText(
        "/G gs 2 w [3 1] 1 d 0.5 0 0 0.5 3 4 cm 0 0 40 40 re W n 1 0 0 RG 0 0 m 9 9 l S /X Do q 9 0 0 9 0 0 cm /I Do Q "
        "/Pattern cs /P scn 0 0 5 5 re f* BT /T 9 Tf 7 Tr 4 4 Td (clip) Tj 9 0 Td (more) Tj ET 0 0 30 30 re B "
        "/CSP cs 1 0 0 /U scn 0 0 5 5 re f /S sh /Group Do",
        "/ExtGState << /G << /ca 0.5 /BM /Multiply /SMask << /S /Luminosity /G 11 0 R >> >> /One << /ca 1 /BM /Normal "
        ">> >> "
        "/XObject << /X 10 0 R /I 12 0 R /Group 11 0 R >> /Pattern << /P 13 0 R /U 14 0 R >> /Font << /T 15 0 R >> "
        "/ColorSpace << /CSP [/Pattern /DeviceRGB] >> /Shading << /S << /ShadingType 2 /ColorSpace /DeviceGray "
        "/Coords [0 0 9 0] /Function << /FunctionType 2 /Domain [0 1] /N 1 >> >> >>",
        "10 0 obj " + formStart +
            ">> stream\n0 0 5 5 re S /One gs 0 1 0 rg 2 0 0 2 0 0 cm 0 0 3 3 re f\nendstream endobj\n" + "11 0 obj " +
            formStart +
            "/Group << /S /Transparency /CS /DeviceGray >> >> stream\n0 0 5 5 re f\nendstream "
            "endobj\n12 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray "
            "/Length @ >> stream\na\nendstream endobj\n"
            "13 0 obj << /PatternType 1 /PaintType 1 /BBox [0 0 2 2] /XStep 2 /YStep 2 /Resources << >> /Length @ >> "
            "stream\n1 0 1 rg 0 0 1 1 re f\nendstream endobj\n"
            "14 0 obj << /PatternType 1 /PaintType 2 /BBox [0 0 2 2] /XStep 2 /YStep 2 /Resources << >> /Length @ >> "
            "stream\n0 0 1 1 re f\nendstream endobj\n"
            "15 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    const std::string tree = Print(*page);
    GOContent& content = *page->GetContent();
    page->WriteBack(content);
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree);

    int32_t changed = 0;
    for (int32_t i = 0; i < content.GetCount(); ++i) {
        const GOProcessingScope scope(*page);
        auto& element = static_cast<GOElement&>(*content.GetAt(i));
        if (GOSoftMaskDict* mask = element.GetSoftMask()) {
            static_cast<GOForm*>(mask->GetContent()->GetAt(0))->GetContent()->MarkChanged();
            mask->GetContent()->MarkChanged();
        }
        if (!element.IsKindOf(GOType::Form)) continue;
        auto& form = static_cast<GOForm&>(element);
        const GAObject old = form.GetResource()->GetPDFObject();
        form.GetContent()->MarkChanged();
        page->WriteBack(content);
        EXPECT_FALSE(form.GetResource()->GetPDFObject() == old);
        EXPECT_TRUE(form.GetResource()->GetStream().GetDict().Get(GNameKey("Resources")).IsIndirect());
        ++changed;
    }
    EXPECT_EQ(changed, 2);
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree);
    EXPECT_EQ(Print(*page), tree);
    page->WriteBack(content);
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree);

    page->RestoreContents();
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree);
    EXPECT_EQ(GetNames(page->GetPageDict().GetDict(GNameKey("Resources")), "XObject"), "Group I X ");
}

// Elements live outside the undo history, so what was made for them must outlast a step that is undone.
TEST(GOContentGeneratorTest, WritesWhatAnUndoneStepMade) {
    GTestDocument document(GMakePageText(
        "0 0 1 1 re f /X Do /S sh", "/XObject << /X 10 0 R >> /Shading << /S 11 0 R >>",
        "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Resources << >> /Length @ >> stream\n0 0 2 2 re f\nendstream "
        "endobj 11 0 obj << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 9 0] /Function << /FunctionType 2 "
        "/Domain [0 1] /N 1 /C0 [1 0 0] /C1 [0 0 1] >> >> endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    const int32_t step = document->BeginUndoStep();
    GOObjectFactory& factory = *GOObjectFactory::Get();
    GOColorSpaceResource* const palette =
        factory.CreateIndexedSpace(document->GetGADoc(), *factory.GetDeviceGray(), 0, GBuffer("a"));
    static_cast<GOPath*>(content.GetAt(0))->SetFillColor(GOColor(palette, std::make_unique<GOColorNValue>(1)));
    static_cast<GOForm*>(content.GetAt(1))->SetFormMatrix({2, 0, 0, 2, 0, 0});
    static_cast<GOForm*>(content.GetAt(1))->SetIsolated(true);
    static_cast<GOShading*>(content.GetAt(2))->ConvertToColorSpace(*factory.GetDeviceGray());
    GOCloneStrategyDeepRes deep(document->GetGADoc(), true);
    content.Append(GOCloneOf(*content.GetAt(1), deep));
    const std::string tree = Print(*page);
    document->Undo(step);
    page->WriteBack(content);
    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    EXPECT_EQ(Print(*written), tree);
    for (const int32_t index : {1, 3}) {
        const auto& form = static_cast<const GOForm&>(*written->GetContent()->GetAt(index));
        GMatrix matrix;
        form.GetFormMatrix(matrix);
        EXPECT_EQ(matrix.a, 2);
        EXPECT_TRUE(form.IsTransparencyGroup());
    }
    const auto& shading = static_cast<const GOShading&>(*written->GetContent()->GetAt(2));
    EXPECT_EQ(shading.GetColorSpace()->GetType(), GOColorSpaceType::DeviceGray);
}

// Another page draws through the same mask, and so do the page's own contents.
TEST(GOContentGeneratorTest, GivesAChangedSoftMaskADictionaryOfItsOwn) {
    for (const char* const change : {"written", "undone", "copied"}) {
        GTestDocument document(GMakePageText(
            "/M gs 0 0 1 1 re f", "/ExtGState << /M << /SMask 10 0 R >> >>",
            "10 0 obj << /S /Alpha /G 11 0 R >> endobj\n"
            "11 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n0 0 2 2 re f\nendstream endobj"));
        document->InsertPage(1, document->GetPage(0));
        const std::string tree = GPrintPage(*document, 1);
        const GSharedObject<GOPage> page = document->GetPage(0);
        auto& path = static_cast<GOPath&>(*page->GetContent()->GetAt(0));
        GOContent& mask = *path.GetSoftMask()->GetContent();
        static_cast<GOForm*>(mask.GetAt(0))->GetContent()->DeleteAt(0);
        mask.MarkChanged();
        if (change == std::string("undone")) document->Undo(document->BeginUndoStep());
        const GSharedObject<GOTransparencyState> shared(path.GetTransparencyState());
        if (change == std::string("copied")) path.SetFillAlpha(1);
        page->WriteBack(*page->GetContent());
        EXPECT_EQ(Print(*GGetWrittenPage(*document)).find("2 2 re"), std::string::npos) << change;
        page->RestoreContents();
        document->PurgePageCache();
        EXPECT_EQ(GPrintPage(*document, 1), tree) << change;
        EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree) << change;
    }
}

TEST(GOContentGeneratorTest, KeepsTheResourcesThatAreUsed) {
    const char* const resources =
        "/ColorSpace << /DefaultGray /DeviceGray /A [/Separation /Spot /DeviceGray 11 0 R] /B [/Pattern] >> "
        "/XObject << /X 10 0 R >> /ProcSet [/Text /Other]";
    const std::string function = "11 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj ";
    const std::string form = "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ ";
    const std::string data = ">> stream\n/A cs 0.5 scn 0 0 1 1 re f\nendstream endobj";
    {
        GTestDocument document(
            GMakePageText("/A cs 1 scn 0 0 1 1 re f", resources, function + form + "/Resources << >> " + data));
        Write(*document);
        const GADict written = document->GetPage(0)->GetPageDict().GetDict(GNameKey("Resources"));
        EXPECT_EQ(GetNames(written, "XObject"), "none");
        EXPECT_EQ(GetNames(written, "ColorSpace").find("A "), std::string::npos);
        EXPECT_EQ(written.GetArray(GNameKey("ProcSet")).GetCount(), 5);
    }
    // This form finds its colour space among those of the page.
    GTestDocument document(GMakePageText("/X Do", resources, function + form + data));
    const std::string tree = GPrintPage(*document);
    EXPECT_NE(tree.find("Separation 0.5"), std::string::npos);
    Write(*document);
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree);
}

// A page that needs a colour space of its resources which its own content doesn't name.
struct HiddenUseCase {
    const char *name, *content, *resources, *entry;
    const char* page = "";
};

void PrintTo(const HiddenUseCase& test, std::ostream* out) {
    *out << test.name;
}

const HiddenUseCase kHiddenUseCases[] = {
    {"FormThatLacksAName", "/X Do", "/XObject << /X 10 0 R >>", "Spot "},
    {"SoftMask", "/G gs 0 0 1 1 re f", "/ExtGState << /G << /SMask << /S /Alpha /G 10 0 R >> >> >>", "Spot "},
    {"Pattern", "/Pattern cs /P scn 0 0 1 1 re f", "/Pattern << /P 11 0 R >>", "Spot "},
    {"Appearance", "0 0 1 1 re f", "", "Spot ", "/Annots [<< /Subtype /Stamp /Rect [0 0 9 9] /AP << /N 10 0 R >> >>]"},
    {"DefaultUnderPalette", "/I Do", "/XObject << /I 12 0 R >>", "DefaultRGB "},
    {"DefaultUnderSeparation", "/Spot cs 1 scn 0 0 1 1 re f", "", "DefaultRGB "},
    {"DefaultUnderColorant", "/S sh", "/Shading << /S 16 0 R >>", "DefaultRGB "},
    {"DefaultUnderShadingPattern", "/Pattern cs /P scn 0 0 1 1 re f", "/Pattern << /P 14 0 R >>", "DefaultRGB "},
    {"DefaultInForm", "/X Do", "/XObject << /X 15 0 R >>", "DefaultRGB "},
    {"DefaultOfDeviceColor", "1 0 0 rg 0 0 1 1 re f", "", "DefaultRGB "},
};

class GOHiddenUseTest : public testing::TestWithParam<HiddenUseCase> {};

TEST_P(GOHiddenUseTest, KeepsTheEntry) {
    const HiddenUseCase& test = GetParam();
    const std::string resources = std::string("/Resources << ") + test.resources +
                                  " /ColorSpace << /Spot [/Separation /Spot /DeviceRGB 13 0 R] "
                                  "/DefaultRGB [/CalRGB << /WhitePoint [0.9 1 1.1] /Gamma [2 2 2] >>] >> >>";
    const std::string inSpot =
        " /BBox [0 0 9 9] /Resources << >> /Length @ >> stream\n/Spot cs 1 scn 0 0 1 1 re f\nendstream endobj\n";
    for (const bool isInherited : {false, true}) {
        GTestDocument document(
            "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
            "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 " +
            (isInherited ? resources : "") +
            " >> endobj\n"
            "3 0 obj << /Type /Page /Parent 2 0 R /Contents 4 0 R " +
            (isInherited ? "" : resources) + test.page +
            " >> endobj\n"
            "4 0 obj << /Length @ >> stream\n" +
            test.content +
            "\nendstream endobj\n"
            "10 0 obj << /Subtype /Form" +
            inSpot + "11 0 obj << /PatternType 1 /PaintType 1 /XStep 9 /YStep 9" + inSpot +
            "12 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace [/Indexed /DeviceRGB 0 "
            "(abc)] /Length @ >> stream\na\nendstream endobj\n"
            "13 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0] /C1 [1 0 0] >> endobj\n"
            "14 0 obj << /PatternType 2 /Shading << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 9 0] /Function "
            "13 0 R >> >> endobj\n"
            "15 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n1 0 0 rg 0 0 1 1 re f\nendstream endobj\n"
            "16 0 obj << /ShadingType 2 /Coords [0 0 9 0] /Function 17 0 R /ColorSpace [/DeviceN [/Ink] /DeviceGray "
            "17 0 R << /Colorants << /Ink [/Separation /Ink /DeviceRGB 13 0 R] >> >>] >> endobj\n"
            "17 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj\n"
            "trailer << /Root 1 0 R >>");
        Write(*document);
        const GADict written = document->GetPage(0)->GetPageDict().GetDict(GNameKey("Resources"));
        EXPECT_NE(GetNames(written, "ColorSpace").find(test.entry), std::string::npos) << isInherited;
    }
}

INSTANTIATE_TEST_SUITE_P(, GOHiddenUseTest, testing::ValuesIn(kHiddenUseCases),
                         [](const auto& test) { return test.param.name; });

TEST(GOContentGeneratorTest, LeavesAnotherDocumentItsResources) {
    GTestDocument source(GMakePageText("BT /F 9 Tf (a) Tj ET", "/Font << /F 10 0 R >>",
                                       "10 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj"));
    const GSharedObject<GOPage> page = source->GetPage(0);
    const std::string tree = Print(*page);
    {
        GTestDocument target(GMakePageText(""));
        target->GetPage(0)->WriteBack(*page->GetContent());
        GADoc(target->GetGADoc()).Save(GADocSaveParams());
        EXPECT_EQ(Print(*GGetWrittenPage(*target)), tree);
    }
    Write(*source);
    EXPECT_EQ(Print(*GGetWrittenPage(*source)), tree);
}

TEST(GOContentGeneratorTest, WritesACopyInAnotherDocumentLikeItsOriginal) {
    GTestDocument target(GMakePageText(""));
    std::unique_ptr<GOContent> copy;
    {
        GTestDocument source(GMakePageText(
            "/P <</MCID 0>> BDC 0 0 9 9 re W n EMC 0 0 1 1 re f 0 0 5 5 re W n 0 0 2 2 re f /X Do",
            "/Font << /F << /Subtype /Type1 /BaseFont /Helvetica >> >> /XObject << /X 10 0 R >>",
            "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\nBT /F 9 Tf (a) Tj ET /X Do\nendstream "
            "endobj"));
        GOCloneStrategyDeepRes deep(target->GetGADoc(), false);
        copy = GOCloneOf(*source->GetPage(0)->GetContent(), deep);
    }
    const GSharedObject<GOPage> page = target->GetPage(0);
    while (copy->GetCount() > 0) page->GetContent()->Append(copy->RemoveAt(0));
    const std::string written = Write(*target);
    EXPECT_EQ(written.find("MCID"), written.rfind("MCID")) << written;
    EXPECT_NE(Print(*GGetWrittenPage(*target)).find("text 9: a"), std::string::npos);
}

TEST(GOContentGeneratorTest, LeavesAGlyphTheColorOfItsText) {
    GTestDocument document(GMakePageText(
        "BT /F 9 Tf (a) Tj ET",
        "/Font << /F << /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /Encoding << /Differences [97 /a] >> /CharProcs << "
        "/a 10 0 R >> >> >>",
        "10 0 obj << /Length @ >> stream\n1 0 d0 q 1 g 0 0 2 2 re f Q 0 0 1 1 re f\nendstream endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    auto& font = static_cast<GOType3FontResource&>(*static_cast<GOText*>(page->GetContent()->GetAt(0))->GetFont());
    GOResourceManager resources(document->GetGADoc());
    GBuffer written;
    GOContentGenerator generator(written, resources);
    font.GetGlyphContent('a')->Accept(generator);
    EXPECT_EQ(written.GetView(), "1 0 d0\nq\n1 g\n0 0 2 2 re\nf\nQ\nq\n0 0 1 1 re\nf\nQ\n");
}

TEST(GOContentGeneratorTest, TellsDefaultSpacesFromDeviceSpaces) {
    const char* const resources =
        "/ColorSpace << /DefaultRGB [/CalRGB << /WhitePoint [0.9 1 1.1] /Gamma [2 2 2] >>] >> /XObject << /I 10 0 R >>";
    GTestDocument document(GMakePageText(
        "1 0 0 rg 0 0 1 1 re f 0 0 2 2 re f /I Do", resources,
        "10 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Length @ >> "
        "stream\nabc\nendstream endobj\n"));
    const std::string tree = GPrintPage(*document);
    EXPECT_NE(Write(*document).find("1 0 0 rg"), std::string::npos);
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), tree);

    // A path in the device space itself: now the default space needs a name.
    const GSharedObject<GOPage> page = document->GetPage(0);
    static_cast<GOPath*>(page->GetContent()->GetAt(1))->SetFillColorSpace(GOObjectFactory::Get()->GetDeviceRGB());
    const std::string changed = Print(*page);
    EXPECT_NE(changed, tree);
    page->WriteBack(*page->GetContent());
    const GSharedObject<GOPage> written = GGetWrittenPage(*document);
    EXPECT_EQ(Print(*written), changed);
    const auto& image = static_cast<const GOImage&>(*written->GetContent()->GetAt(2));
    EXPECT_EQ(image.GetColorSpace()->GetType(), GOColorSpaceType::CalRGB);
}

// Q takes back what was changed for a form that isn't written anew: it starts from the state that it was made for.
TEST(GOContentGeneratorTest, DrawsFormsInTheirState) {
    GTestDocument document(GMakePageText(
        "BT /T 9 Tf 3 Tr (hidden) Tj ET 0 Tr 1 0 0 rg 5 w /X Do", "/XObject << /X 10 0 R >> /Font << /T 11 0 R >>",
        "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Resources << /Font << /T 11 0 R >> >> /Length @ >> stream\n"
        "0 0 5 5 re B BT /T 9 Tf (shown) Tj ET\nendstream endobj\n"
        "11 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj"));
    const std::string written = Write(*document);
    for (const char* state : {"0 Tr", "1 0 0 rg", "5 w"}) EXPECT_NE(written.find(state), std::string::npos) << state;
    EXPECT_EQ(Print(*GGetWrittenPage(*document)), GPrintPage(*document));
}

// A layer is known by its object, and a form inside itself is nothing.
TEST(GOContentGeneratorTest, KeepsWhatAChangedFormIs) {
    GTestDocument document(GMakePageText("/X Do", "/XObject << /X 10 0 R >>",
                                         "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /OC 11 0 R /Length @ >> stream\n0 "
                                         "0 5 5 re f /X Do\nendstream endobj\n"
                                         "11 0 obj << /Type /OCG /Name (Layer) >> endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    const GOProcessingScope scope(*page);
    auto& form = static_cast<GOForm&>(*page->GetContent()->GetAt(0));
    const auto getLayer = [&] { return form.GetResource()->GetStream().GetDict().Get(GNameKey("OC")); };
    const GAObject layer = getLayer();
    form.GetContent()->MarkChanged();
    Write(*document);
    EXPECT_EQ(getLayer(), layer);
    EXPECT_EQ(GetNames(page->GetPageDict().GetDict(GNameKey("Resources")), "XObject"), "X1 ");
    EXPECT_EQ(GetData(form), "q\n0 g\n0 0 5 5 re\nf\nQ\n");
}

// A page whose last element is a form that is written anew.
struct ChangedFormCase {
    const char *name, *page, *form, *writtenPage, *writtenForm;
};

void PrintTo(const ChangedFormCase& test, std::ostream* out) {
    *out << test.name;
}

const ChangedFormCase kChangedFormCases[] = {
    {"InnerFormAfterHiddenText", "BT /F 9 Tf 3 Tr (a) Tj ET 0 Tr /X Do", "/Inner Do", "ET\n0 Tr\n/X", "Do\nQ\n"},
    {"MaskFromOutside", "/Mask gs /X Do", "q /None gs 0 0 1 1 re f Q 0 0 2 2 re f", "gs\n",
     "f\nQ\nq\n0 g\n0 0 2 2 re\nf\nQ\n"},
    {"PatternFromOutside", "/Pattern cs /P scn 2 0 0 2 5 5 cm /X Do", "0 0 1 1 re f q 1 g 0 0 2 2 re f Q 0 0 3 3 re f",
     " scn\n", "q\n0 0 1 1 re\nf\n1 g\n0 0 2 2 re\nf\nQ\nq\n0 0 3 3 re\nf\nQ\n"},
    {"SamePatternOfItsOwn", "/Pattern cs /P scn 2 0 0 2 5 5 cm /X Do", "/Pattern cs /P scn 0 0 1 1 re f", "Do\n",
     " scn\n0 0 1 1 re\nf\nQ\n"},
};

class GOChangedFormTest : public testing::TestWithParam<ChangedFormCase> {};

TEST_P(GOChangedFormTest, KeepsWhatItTakesFromWhereItIsDrawn) {
    const ChangedFormCase& test = GetParam();
    const std::string start = " /BBox [0 0 9 9] /Length @ >> stream\n", end = "\nendstream endobj\n";
    GTestDocument document(GMakePageText(
        test.page,
        "/XObject << /X 10 0 R /Inner 11 0 R >> /Font << /F << /Subtype /Type1 /BaseFont /Helvetica >> >> /Pattern << "
        "/P 12 0 R >> /ExtGState << /Mask << /SMask << /S /Alpha /G 11 0 R >> >> /None << /SMask /None >> >>",
        "10 0 obj << /Subtype /Form" + start + test.form + end + "11 0 obj << /Subtype /Form" + start +
            "BT /F 9 Tf (b) Tj ET" + end + "12 0 obj << /PatternType 1 /PaintType 1 /XStep 9 /YStep 9" + start +
            "0 0 1 1 re f" + end));
    const GSharedObject<GOPage> page = document->GetPage(0);
    auto& form = static_cast<GOForm&>(*page->GetContent()->GetAt(page->GetContent()->GetCount() - 1));
    for (int round = 0; round < 2; ++round) {
        form.GetContent()->MarkChanged();
        const std::string written = Write(*document);
        EXPECT_NE(written.find(test.writtenPage), std::string::npos) << written;
        EXPECT_TRUE(GetData(form).ends_with(test.writtenForm)) << GetData(form);
    }
}

INSTANTIATE_TEST_SUITE_P(, GOChangedFormTest, testing::ValuesIn(kChangedFormCases), testing::PrintToStringParamName());

// The structure tree finds a sequence by its number, which may stand only once.
TEST(GOContentGeneratorTest, KeepsSequencesWholeThroughEdits) {
    GTestDocument document(GMakePageText(
        "/P <</MCID 0>> BDC 0 0 1 1 re f (code) PS 0 0 2 2 re f EMC BT /F 9 Tf (a) Tj /P <</MCID 1>> BDC (b) Tj EMC ET",
        "/Font << /F << /Subtype /Type1 /BaseFont /Helvetica >> >>"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    GOCloneStrategyShallow sharing;
    for (int32_t i = 0; i < 3; ++i) {
        std::unique_ptr<GOContentObject> copy = GOCloneOf(*content.GetAt(i), sharing);
        content.Replace(*content.GetAt(i), copy);
    }
    static_cast<GOElement*>(content.GetAt(4))->SetMatrix({1, 0, 0, 1, 5, 5});
    const std::string written = Write(*document);
    for (const char* number : {"MCID 0", "MCID 1"}) {
        ASSERT_NE(written.find(number), std::string::npos);
        EXPECT_EQ(written.find(number), written.rfind(number)) << written;
    }
    EXPECT_NE(written.find("(code) PS"), std::string::npos);
}

TEST(GOContentGeneratorTest, LeavesAContentWhoseSavedStatesWereNotAllKept) {
    std::string content;
    for (int32_t i = 0; i <= kMaxSavedStates; ++i) content += "q ";
    content += "1 0 0 rg Q 0 0 1 1 re f";
    GTestDocument document(GMakePageText(content));
    EXPECT_EQ(Write(*document), content);
}

TEST(GOContentGeneratorTest, WritesNoUseOfNothing) {
    GTestDocument document(GMakePageText("/X Do /PS Do", "/XObject << /X 10 0 R /PS 11 0 R >>",
                                         "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\nn\nendstream "
                                         "endobj 11 0 obj << /Subtype /PS /Length @ >> stream\na\nendstream endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    for (int32_t i : {0, 1}) static_cast<GOXObject*>(page->GetContent()->GetAt(i))->SetResource(nullptr);
    EXPECT_EQ(Write(*document), "none");
}

// Images in the pattern count on its default space, which the new pattern has to name, too.
TEST(GOContentGeneratorTest, MakesANewPatternOfAChangedOne) {
    GTestDocument document(GMakePageText(
        "/Pattern cs /P scn 0 0 9 9 re f", "/Pattern << /P 10 0 R >>",
        "10 0 obj << /PatternType 1 /PaintType 2 /BBox [0 0 2 2] /XStep 2 /YStep 2 /Resources << /XObject << /I 11 0 R "
        ">> /ColorSpace << /DefaultGray [/CalGray << /WhitePoint [0.9 1 1.1] >>] >> >> /Length @ >> stream\n"
        "1 0 0 rg 0 0 1 1 re f /I Do\nendstream endobj\n"
        "11 0 obj << /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray /Length @ >> "
        "stream\na\nendstream endobj\n"));
    const auto& path = static_cast<const GOPath&>(*document->GetPage(0)->GetContent()->GetAt(0));
    auto& pattern = static_cast<GOTilingColorSpace&>(*path.GetFillColor().GetColorSpace());
    pattern.GetContent();
    EXPECT_FALSE(pattern.WriteContent(true));
    pattern.GetContent()->MarkChanged();
    const GSharedObject<GOColorSpaceResource> written = pattern.WriteContent(true);
    ASSERT_TRUE(written);
    GBuffer data;
    written->GetPDFObject().ToStream().GetData(data);
    EXPECT_EQ(data, GBuffer("q\n0 0 1 1 re\nf\n/X1 Do\nQ\n"));
    const GADict resources = written->GetPDFObject().ToStream().GetDict().GetDict(GNameKey("Resources"));
    EXPECT_EQ(GetNames(resources, "ColorSpace"), "DefaultGray ");
}

}  // namespace
