#include <gtest/gtest.h>

#include "fonts/access/GFTestType1Fonts.h"
#include "fonts/formats/cff/GFCFFToCFF.h"
#include "fonts/formats/cff/GFTestCFF.h"
#include "fonts/formats/encodings/GFEncoding.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GProgress.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOElement.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GOTextIterator.h"
#include "model/resources/fonts/GOFontDescriptor.h"
#include "model/resources/fonts/GOType0FontResource.h"
#include "model/resources/fonts/GOType3FontResource.h"
#include "model/resources/fonts/GTestFontResources.h"

namespace {

TEST(GOFontResourceTest, DrawsWithEmbeddedFonts) {
    const std::string descriptor = "/FontDescriptor << /Flags 4 /FontFile2 20 0 R /Ascent 800 /Descent -200 >> ";
    GTestDocument document(
        GMakePageText("", "/Font << /F 10 0 R /G 11 0 R >>",
                      "10 0 obj << /Subtype /TrueType /BaseFont /X /FirstChar 65 /Widths [500 (x)] " + descriptor +
                          ">> endobj\n" + "11 0 obj << /Subtype /Type1 /Encoding << /Differences [1 /A 300 /B] >> " +
                          descriptor + ">> endobj\n" + MakeFontFile(20)));
    GOFontResource& font = GetFont(document);
    EXPECT_EQ(SideOf(font, 'B'), 200);
    EXPECT_EQ(SideOf(font, 'x'), 0);
    EXPECT_EQ(SideOf(GetFont(document, "G"), 1), 100);

    double width = 0;
    GRect box;
    auto& simple = static_cast<GOSimpleFontResource&>(font);
    simple.GetCodeMetrics('A', width, box);
    EXPECT_EQ(width, 500);
    EXPECT_EQ(box, (GRect{0, -200, 500, 800}));
    simple.GetCodeMetrics('B', width, box);
    EXPECT_EQ(width, 0);
    EXPECT_FALSE(font.LacksGlyphs("A"));
    EXPECT_TRUE(font.LacksGlyphs("AB"));  // would lie on one another
    static_cast<GOSimpleFontResource&>(GetFont(document, "G")).GetCodeMetrics(1, width, box);
    EXPECT_EQ(width, 110);  // the font's own
}

TEST(GOFontResourceTest, GivesGlyphsTheHeightOfALine) {
    const std::pair<const char*, GRect> cases[] = {{"/Ascent 800 /Descent 200", {0, -200, 500, 800}},
                                                   {"/Ascent 0 /Descent -250", {0, -250, 500, 1000}},
                                                   {"/Ascent 9.108 /Descent -2.1", {0, -300, 500, 1000}}};
    for (const auto& [entries, box] : cases) {
        GTestDocument document(MakePageWithFont(std::string("/FontDescriptor << ") + entries + " >>"));
        EXPECT_EQ(GOFontDescriptor(GetFont(document).GetPDFObject().ToDict()).GetGlyphBox(500), box) << entries;
    }
}

TEST(GOFontResourceTest, DrawsWithCompositeFonts) {
    GTestDocument document(
        GMakePageText("", "/Font << /F 10 0 R >>",
                      "10 0 obj << /Subtype /Type0 /Encoding /Identity-V /DescendantFonts [11 0 R] >> endobj\n"
                      "11 0 obj << /Subtype /CIDFontType2 /CIDToGIDMap 12 0 R /FontDescriptor << /FontFile2 20 0 R >>\n"
                      "    /DW 700 /W [5 [510 520] 1 2 300] /DW2 [800 -900] /W2 [2 2 -950 250 700] >> endobj\n"
                      "12 0 obj << /Filter /ASCIIHexDecode /Length @ >> stream\n0000 0003 0002>\nendstream endobj\n" +
                          MakeFontFile(20)));
    auto& font = static_cast<GOType0FontResource&>(GetFont(document));
    EXPECT_EQ(font.GetWritingMode(), 1);
    EXPECT_EQ(SideOf(font, GCharCode(1, 2)), 300);
    EXPECT_EQ(SideOf(font, GCharCode(2, 2)), 200);

    struct {
        int32_t cid;
        double width, displacement, x, y;
    } cases[] = {
        {0, 700, -900, 350, 800}, {2, 300, -950, 250, 700}, {6, 520, -900, 260, 800}, {7, 700, -900, 350, 800}};
    for (const auto& test : cases) {
        double width = 0, x = 0, y = 0;
        GRect box;
        font.GetCIDMetrics(test.cid, width, box);
        font.GetPositionVector(test.cid, x, y);
        EXPECT_EQ(width, test.width) << test.cid;
        EXPECT_EQ(font.GetVerticalDisplacement(test.cid), test.displacement) << test.cid;
        EXPECT_EQ(x, test.x) << test.cid;
        EXPECT_EQ(y, test.y) << test.cid;
    }

    // A stray byte is a place without a character.
    GCharCode code;
    int32_t cid = 1;
    EXPECT_FALSE(font.ReadCode(GBuffer("\0\2\0", 3), 2, code, cid));
    EXPECT_EQ(code.GetLength(), 1);
    EXPECT_EQ(cid, 0);
}

TEST(GOFontResourceTest, TakesNoTextThatOthersCouldNoLongerRead) {
    const std::string descriptor = "/FontDescriptor << /Flags 32 /FontFile2 20 0 R >> ";
    const std::string composite =
        "/Subtype /Type0 /Encoding /Identity-H /DescendantFonts [<< /Subtype /CIDFontType2 " + descriptor + ">>] ";
    GTestDocument document(GMakePageText(
        "BT /F 1 Tf (AB) Tj ET", "/Font << /F 10 0 R /G 11 0 R /H 12 0 R >>",
        "10 0 obj << /Subtype /TrueType /Encoding /WinAnsiEncoding " + descriptor + ">> endobj\n11 0 obj << " +
            composite + ">> endobj\n12 0 obj << " + composite + "/ToUnicode 13 0 R >> endobj\n" +
            MakeStream(13, "1 beginbfrange <0001> <0002> <0041> endbfrange") + MakeFontFile(20)));
    auto& text = static_cast<GOText&>(*document->GetPage(0)->GetContent()->GetAt(0));
    int32_t status = -1;
    EXPECT_FALSE(text.ChangeFont(&GetFont(document, "G"), status));
    EXPECT_EQ(status, GOText::kNotFromUnicode);
    EXPECT_TRUE(text.ChangeFont(&GetFont(document, "H"), status));
    EXPECT_EQ(text.GetAllBytes(), GBuffer("\0\1\0\2", 4));
}

TEST(GOFontResourceTest, DrawsGlyphsThatArePageContent) {
    const auto glyph = [](int number, const std::string& content) {
        return std::to_string(number) + " 0 obj << /Length @ >> stream\n" + content + "\nendstream endobj\n";
    };
    GTestDocument document(GMakePageText(
        "", "/Font << /F 10 0 R >>",
        "10 0 obj << /Subtype /Type3 /FontMatrix [0.01 0 0 0.01 0 0] /FontBBox [0 0 0 0] /FirstChar 1 /Widths [50 60]\n"
        "    /Encoding << /Differences [1 /a /b /c /d /space] >> /CharProcs << /a 11 0 R /b 12 0 R /c 13 0 R >>\n"
        "    /Resources << /Font << /F 10 0 R >> >> >> endobj\n" +
            glyph(11, "50 0 10 20 5 6 d1 0 0 1 1 re f") + glyph(12, "60 0 d0 1 0 0 rg 2 3 4 5 re f") +
            glyph(13, "BT /F 1 Tf (\003) Tj ET")));
    auto& font = static_cast<GOType3FontResource&>(GetFont(document));
    GMatrix matrix;
    font.GetFontMatrix(matrix);
    EXPECT_EQ(matrix.a, 0.01);
    GRect box;
    ASSERT_TRUE(font.GetGlyphContent(1) && font.GetGlyphContent(2));
    EXPECT_FALSE(font.GetGlyphContent(1)->IsColored());
    font.GetGlyphBox(1, box);
    EXPECT_EQ(box, (GRect{5, 6, 10, 20}));
    EXPECT_TRUE(font.GetGlyphContent(2)->IsColored());
    font.GetGlyphBox(2, box);
    EXPECT_EQ(box, (GRect{2, 3, 6, 8}));
    EXPECT_EQ(font.GetGlyphContent(4), nullptr);
    EXPECT_EQ(font.GetGlyphContent('x'), nullptr);
    EXPECT_EQ(font.GetGlyphStatus(GCharCode(uint8_t{4})), 2);
    EXPECT_EQ(font.GetGlyphStatus(GCharCode(uint8_t{5})), 0);

    GOType3GlyphContent& insideItself = *font.GetGlyphContent(3);
    font.GetGlyphBox(3, box);
    const GOType3GlyphUse painting(insideItself);
    EXPECT_EQ(font.GetGlyphContent(3), nullptr);
}

// The font has no resources, and only the second page has what its second glyph names.
TEST(GOFontResourceTest, GlyphsUseTheResourcesOfThePageThatShowsThem) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 9 9] >> endobj\n"
        "3 0 obj << /Type /Page /Parent 2 0 R /Resources << /Font << /F 10 0 R >> >> >> endobj\n"
        "4 0 obj << /Type /Page /Parent 2 0 R /Resources << /ExtGState << /G << /ca 0.5 >> >> >> >> endobj\n"
        "10 0 obj << /Subtype /Type3 /Encoding << /Differences [1 /a /b] >> /CharProcs << /a 11 0 R /b 12 0 R >>\n"
        "    >> endobj\n"
        "11 0 obj << /Length @ >> stream\n9 0 d0 0 0 9 9 re f\nendstream endobj\n"
        "12 0 obj << /Length @ >> stream\n9 0 d0 /G gs 0 0 9 9 re f\nendstream endobj\n"
        "trailer << /Root 1 0 R >>");
    auto& font = static_cast<GOType3FontResource&>(GetFont(document));
    for (const int32_t i : {0, 1}) {
        const GSharedObject<GOPage> page = document->GetPage(i);
        const GOProcessingScope open(*page);
        const GOContent& glyph = *font.GetGlyphContent(static_cast<uint8_t>(i + 1));
        EXPECT_EQ(static_cast<GOElement*>(glyph.GetAt(0))->GetFillAlpha(), i == 0 ? 1 : 0.5);
    }
}

TEST(GOFontResourceTest, ReadsAGlyphAgainAfterACancel) {
    std::string glyph = "9 0 d0 ";
    for (int i = 0; i < 1500; ++i) glyph += "0 0 1 1 re f ";
    GTestDocument document(GMakePageText(
        "", "/Font << /F 10 0 R >>",
        "10 0 obj << /Subtype /Type3 /Encoding << /Differences [1 /a] >> /CharProcs << /a 11 0 R >> >> endobj\n"
        "11 0 obj << /Length @ >> stream\n" +
            glyph + "\nendstream endobj\n"));
    auto& font = static_cast<GOType3FontResource&>(GetFont(document));
    static_cast<GDefaultProgressCenter&>(*GProgressCenter::GetGlobal()).RequestAbort();
    EXPECT_THROW(font.GetGlyphContent(1), GAbortException);
    EXPECT_EQ(font.GetGlyphContent(1)->GetCount(), 1500);
}

// Letters, Greek and dingbats: each font has the glyph of its own encoding, not just any.
TEST(GOFontResourceTest, FindsTheStandardFonts) {
    const std::pair<const char*, double> advances[] = {
        {"Helvetica", 556},   {"Helvetica-Bold", 556}, {"Helvetica-Oblique", 556}, {"Helvetica-BoldOblique", 556},
        {"Times-Roman", 444}, {"Times-Bold", 500},     {"Times-Italic", 500},      {"Times-BoldItalic", 500},
        {"Courier", 600},     {"Courier-Bold", 600},   {"Courier-Oblique", 600},   {"Courier-BoldOblique", 600},
        {"Symbol", 631},      {"ZapfDingbats", 789},   {"ABCDEF+Arial,Bold", 556}, {"NobodyKnowsThisSerif", 444},
    };
    std::string names, fonts;
    for (size_t i = 0; i < std::size(advances); ++i) {
        const std::string number = std::to_string(10 + i);
        names += "/F" + number + " " + number + " 0 R ";
        fonts += number + " 0 obj << /Subtype /Type1 /BaseFont /" + advances[i].first +
                 (i == 15 ? " /FontDescriptor << /Flags 34 >>" : "") + " >> endobj\n";
    }
    GTestDocument document(GMakePageText("", "/Font << " + names + ">>", fonts));
    InstallFonts(GPathName(kStandardFontsFolder));
    for (size_t i = 0; i < std::size(advances); ++i) {
        GFGlyph glyph;
        GOFontResource& font = GetFont(document, ("F" + std::to_string(10 + i)).c_str());
        ASSERT_TRUE(font.FillGlyph(GCharCode(uint8_t{'a'}), glyph)) << advances[i].first;
        EXPECT_EQ(glyph.GetAdvanceWidth(), advances[i].second) << advances[i].first;
        EXPECT_GT(glyph.GetBBox().x1, 0) << advances[i].first;
    }
}

// Names and flags as documents have them that leave the font out.
TEST(GOFontResourceTest, ChoosesASimilarStandardFont) {
    const struct {
        const char* name;
        int32_t flags;
        const char* similar;
    } cases[] = {
        {"HelveticaNeue-Roman", 32, "Helvetica"},
        {"Frutiger-Roman", 32, "Helvetica"},
        {"FrutigerLTStd-BlackItalic", 96, "Helvetica-BoldOblique"},
        {"Verdana-Bold", 32, "Helvetica-Bold"},
        {"Calibri", 32 + (1 << 18), "Helvetica-Bold"},
        {"MonotypeCorsiva", 96, "Helvetica-Oblique"},
        {"MonotypeCorsiva", 8 + 98, "Times-Italic"},
        {"AGaramondPro-Regular", 34, "Times-Roman"},
        {"Garamond-Bold", 32, "Times-Bold"},
        {"Georgia,BoldItalic", 32, "Times-BoldItalic"},
        {"Dutch801BT-Roman", 34, "Times-Roman"},
        {"LucidaSansTypewriter", 33, "Courier"},
        {"DejaVuSansMono-Oblique", 32, "Courier-Oblique"},
        {"Consolas-Bold", 35, "Courier-Bold"},
    };
    std::string names, fonts;
    const auto add = [&](const std::string& number, const std::string& entries) {
        names += "/F" + number + " " + number + " 0 R ";
        fonts += number + " 0 obj << " + entries + " >> endobj\n";
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        add(std::to_string(10 + i), std::string("/Subtype /TrueType /BaseFont /") + cases[i].name +
                                        " /FontDescriptor << /Flags " + std::to_string(cases[i].flags) + " >>");
        add(std::to_string(50 + i), std::string("/Subtype /Type1 /BaseFont /") + cases[i].similar);
    }
    GTestDocument document(GMakePageText("", "/Font << " + names + ">>", fonts));
    InstallFonts(GPathName(kStandardFontsFolder));
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(SideOf(GetFont(document, ("F" + std::to_string(10 + i)).c_str()), 'a'),
                  SideOf(GetFont(document, ("F" + std::to_string(50 + i)).c_str()), 'a'))
            << cases[i].name << " " << cases[i].flags;
    }
}

// The letters of "Narrow" are half as wide as those of the font that stands in for it.
TEST(GOFontResourceTest, FitsOtherFontsToTheText) {
    GTestDocument document(
        GMakePageText("", "/Font << /F 10 0 R /G 11 0 R /H 12 0 R >>",
                      "10 0 obj << /Subtype /TrueType /BaseFont /Helvetica /FirstChar 97 /Widths [700] >> endobj\n"
                      "11 0 obj << /Subtype /TrueType /BaseFont /Narrow /FirstChar 97 /Widths [278] >> endobj\n"
                      "12 0 obj << /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [13 0 R] >> endobj\n"
                      "13 0 obj << /Subtype /CIDFontType2 /BaseFont /Narrow /W [68 [278]] >> endobj\n"));
    InstallFonts(GPathName(kStandardFontsFolder));
    const double side = SideOf(GetFont(document), 'a');
    EXPECT_GT(side, 400);
    EXPECT_DOUBLE_EQ(SideOf(GetFont(document, "G"), 'a'), side / 2);
    EXPECT_DOUBLE_EQ(SideOf(GetFont(document, "H"), GCharCode(68, 2)), side / 2);
}

TEST(GOFontResourceTest, FindsAnEastAsianFont) {
    GTestDocument document(
        GMakePageText("", "/Font << /F 10 0 R >>",
                      "10 0 obj << /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [11 0 R] >> endobj\n"
                      "11 0 obj << /Subtype /CIDFontType0 /BaseFont /Ryumin-Light\n"
                      "    /CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) /Supplement 2 >> >> endobj\n"));
    InstallFonts(GPathName("/usr/share/fonts/truetype/wqy"));
    InstallFonts(GPathName("/usr/share/poppler/cMap/Adobe-Japan1"));
    constexpr int kKanji = 1200;
    EXPECT_GT(SideOf(GetFont(document), GCharCode(kKanji, 2)), 500);
}

std::string MakeComposite(const std::string& cmap, const std::string& entries) {
    return "/Subtype /Type0 /Encoding " + cmap + " /DescendantFonts [<< /Subtype /CIDFontType2 " + entries + " >>]";
}
constexpr char kEmbedded[] = "/FontDescriptor << /Flags 32 /CapHeight 650 /FontFile2 20 0 R >>";

TEST(GOFontResourceTest, FollowsTheGlyphMapOfACFFFont) {
    std::unique_ptr<GBuffer> program;
    GFCFFToCFF(GFTestCFF({"endchar", "0 hmoveto 100 100 hlineto endchar", "0 hmoveto 200 200 hlineto endchar"}))
        .Write(program, nullptr);
    for (const char* subtype : {"/CIDFontType0", "/CIDFontType2"}) {
        GTestDocument document(MakePageWithFont(
            std::string("/Subtype /Type0 /Encoding /Identity-H /DescendantFonts [<< /CIDToGIDMap 12 0 R /Subtype ") +
                subtype + " /FontDescriptor << /Flags 4 /FontFile3 20 0 R >> >>]",
            MakeStream(12, std::string("\0\0\0\2\0\1", 6)) +
                MakeStream(20, std::string(program->GetView()), "/Subtype /CIDFontType0C")));
        GOFontResource& font = GetFont(document);
        EXPECT_EQ(SideOf(font, GCharCode(1, 2)), 200) << subtype;
        EXPECT_EQ(SideOf(font, GCharCode(2, 2)), 100) << subtype;
        // The second glyph is an exclamation mark.
        GBuffer code;
        EXPECT_TRUE(font.GetEncoding()->UnicodeToCodeBytes('!', code));
        EXPECT_EQ(code, GBuffer("\0\1", 2)) << subtype;
    }
}

TEST(GOFontResourceTest, ShowsGlyphZeroForACIDBeyondTheFont) {
    GTestDocument document(MakePageWithFont(MakeComposite("/Identity-H", kEmbedded), MakeFontFile(20)));
    EXPECT_EQ(SideOf(GetFont(document), GCharCode(9, 2)), 0);
}

TEST(GOFontResourceTest, ShowsNothingWithoutItsCMap) {
    GTestDocument document(MakePageWithFont(MakeComposite("/Nonsense-H", kEmbedded), MakeFontFile(20)));
    EXPECT_EQ(SideOf(GetFont(document), GCharCode(1, 4)), -1);
}

TEST(GOFontResourceTest, TakesTheLastOfOverlappingWidths) {
    GTestDocument document(MakePageWithFont(
        MakeComposite("/Identity-H", "/W [0 100 500 5 [600] 99 101 700 65000 70000 800 200 [1 2] 150 200 3]")));
    const std::pair<int32_t, double> widths[] = {{4, 500},    {5, 600}, {6, 500}, {98, 500},   {99, 700},
                                                 {102, 1000}, {200, 3}, {201, 2}, {65535, 800}};
    for (const auto& [cid, expected] : widths) {
        double width = 0;
        GRect box;
        static_cast<GOType0FontResource&>(GetFont(document)).GetCIDMetrics(cid, width, box);
        EXPECT_EQ(width, expected) << cid;
    }
}

TEST(GOFontResourceTest, TakesACodeWithoutANameAsItsCharacter) {
    GTestDocument document(
        MakePageWithFont(std::string("/Subtype /TrueType /Encoding /Identity-H ") + kEmbedded, MakeFontFile(20, 1)));
    EXPECT_EQ(SideOf(GetFont(document), 2), 200);
}

TEST(GOFontResourceTest, MeasuresItsM) {
    const std::string simple = std::string("/Subtype /TrueType ") + kEmbedded;
    const std::tuple<std::string, int32_t, double> cases[] = {{simple, 'L', 200},
                                                              {simple, 'A', 650},
                                                              {MakeComposite("/Identity-H", kEmbedded), 'L', 200},
                                                              {MakeComposite("/Identity-H", kEmbedded), 'A', 650}};
    for (const auto& [entries, first, height] : cases) {
        GTestDocument document(MakePageWithFont(entries, MakeFontFile(20, first, "/TQVM:Origin 1")));
        EXPECT_EQ(GetFont(document).GetMHeight(), height) << entries;
    }
}

TEST(GOFontResourceTest, KeepsType3GlyphsWhenItsTextIsRead) {
    GTestDocument document(MakePageWithFont(
        "/Subtype /Type3 /Encoding << /Differences [1 /g1 /g2] >> /CharProcs << /g2 11 0 R >> /ToUnicode 12 0 R",
        MakeStream(11, "1 0 d0") + MakeStream(12, "1 beginbfchar <02> <0042> endbfchar")));
    auto& font = static_cast<GOType3FontResource&>(GetFont(document));
    GBuffer text;
    font.GetEncoding()->ToASCII("\2", text);
    EXPECT_EQ(text, "B");
    EXPECT_NE(font.GetGlyphContent(2), nullptr);
}

TEST(GOFontResourceTest, KnowsFontsOfSignsByTheirOtherNames) {
    const std::pair<const char*, double> advancesOfA[] = {
        {"/Subtype /TrueType /BaseFont /SymbolMT /FontDescriptor << /Flags 32 >>", 631},
        {"/Subtype /TrueType /BaseFont /Symbol,Bold /Encoding /WinAnsiEncoding", 631},
        {"/Subtype /Type1 /BaseFont /ZapfDingbats-Italic", 789},
        {"/Subtype /Type1 /BaseFont /Symbolic", 556}};
    for (const auto& [entries, advance] : advancesOfA) {
        GTestDocument document(MakePageWithFont(entries));
        InstallHelveticaAndSigns();
        GFGlyph glyph;
        ASSERT_TRUE(GetFont(document).FillGlyph(GCharCode(uint8_t{'a'}), glyph));
        EXPECT_EQ(glyph.GetAdvanceWidth(), advance) << entries;
    }
}

TEST(GOFontResourceTest, DrawsInstancesOfMultipleMasters) {
    const std::string program = GFTestType1Font::MultipleMaster().Build();
    const GTestFile installed(program);
    const std::pair<const char*, double> stems[] = {{"/BaseFont /ProbeMM_700_", 700},
                                                    {"/BaseFont /ProbeMM_500SB_12_", 500},
                                                    {"/BaseFont /ProbeMM", 300},
                                                    {"/BaseFont /X_700 /FontDescriptor << /FontFile 20 0 R >>", 300}};
    for (const auto& [entries, stem] : stems) {
        GTestDocument document(MakePageWithFont(std::string("/Subtype /MMType1 ") + entries, MakeStream(20, program)));
        InstallFonts(installed.GetPath());
        EXPECT_EQ(SideOf(GetFont(document), 'I'), stem) << entries;
    }
}

TEST(GOFontResourceTest, NamesItselfInFailures) {
    GTestDocument document(MakePageWithFont(
        MakeComposite("/Identity-H", std::string("/CIDToGIDMap 12 0 R ") + kEmbedded) + " /BaseFont /ABCDEF+Broken",
        MakeFontFile(20) + "12 0 obj << /F (nowhere) /Length @ >> stream\nx\nendstream endobj\n"));
    try {
        GetFont(document).HasFont();
        ADD_FAILURE();
    } catch (GException& failure) {
        EXPECT_EQ(failure.GetFullMessageText().Find("Broken: "), 0);
    }
}

// Fonts F0 to F59 of one program; a text is shown in the first.
class ManyFontsTest : public testing::Test {
  protected:
    static std::string MakeText() {
        std::string fonts;
        for (int i = 0; i < 60; ++i) {
            fonts += "/F" + std::to_string(i) + " << /Subtype /TrueType /Encoding /WinAnsiEncoding " + kEmbedded + ">>";
        }
        return GMakePageText("BT /F0 1 Tf (A) Tj ET", "/Font << " + fonts + " >>", MakeFontFile(20));
    }
    GOFontResource& Font(int index) { return GetFont(document_, ("F" + std::to_string(index)).c_str()); }
    void Load(int first, int last) {
        for (int i = first; i <= last; ++i) ASSERT_TRUE(Font(i).HasFont());
    }

    GTestDocument document_{MakeText()};
};

// A font that has let go makes a new encoding.
TEST_F(ManyFontsTest, KeepsTheFiftyThatWereUsedLast) {
    const GSharedObject<GFEncoding> used(Font(0).GetEncoding()), unused(Font(1).GetEncoding());
    Load(2, 49);
    SideOf(Font(0), 'A');
    Load(50, 50);
    EXPECT_EQ(Font(0).GetEncoding(), used.Get());
    EXPECT_NE(Font(1).GetEncoding(), unused.Get());
    EXPECT_EQ(SideOf(Font(1), 'A'), 100);
}

TEST_F(ManyFontsTest, ChangesATextToTheFiftyFirst) {
    auto& text = static_cast<GOText&>(*document_->GetPage(0)->GetContent()->GetAt(0));
    ASSERT_TRUE(text.IsKindOf(GOType::Text));
    Load(0, 49);
    int32_t status = -1;
    EXPECT_TRUE(text.ChangeFont(&Font(50), status));
}

}  // namespace
