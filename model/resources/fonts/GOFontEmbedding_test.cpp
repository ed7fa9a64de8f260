#include "model/resources/fonts/GOFontEmbedding.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "fonts/access/GFTestType1Fonts.h"
#include "model/document/errors/GOException.h"
#include "model/resources/fonts/GOPageFonts.h"
#include "model/resources/fonts/GOSimpleFontResource.h"
#include "model/resources/fonts/GTestFontResources.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/TestFolder.h"

namespace {

std::string MakeProtectedFont() {
    GFTestFont font = MakeNamedFont("Protected");
    font.tables["OS/2"] = Words({0, 0, 400, 5, 2}) + std::string(68, '\0');
    return font.Build();
}

// An OpenType font whose glyphs, all empty, stand in the table of variable fonts.
std::string MakeVariableFont() {
    using namespace std::string_literals;
    GFTestFont font = MakeNamedFont("Variable");
    font.tables["CFF2"] =
        "\2\0\5\0\5"            // header
        "\xA3\x0C\x24\x99\x11"  // places of the parts and of the glyphs
        "\0\0\0\0"              // no subroutines
        "\0\0\0\4\1\1\1\1\1\1"  // four glyphs
        "\0\0\0\1\1\1\4\x8B\xAD\x12"s;
    return "OTTO" + font.Build().substr(4);
}

// A document, and beside Helvetica and the fonts of signs these to embed.
class Workshop {
  public:
    explicit Workshop(const std::string& text) : document(text) {
        InstallHelveticaAndSigns();
        for (const GTestFile& file : files_) InstallFonts(file.GetPath());
    }
    bool IsModified() { return document->GetGADoc().GetImp()->IsModified(); }
    // From now on no font is installed.
    void SaveAndUninstall() {
        GADoc(document->GetGADoc()).Save(GADocSaveParams());
        GOFontManager::Get()->PushFileManager(std::make_unique<GFFileManager>(), true);
    }

  private:
    const GTestFile files_[6] = {GTestFile(MakeNamedFont("Squares").Build()),
                                 GTestFile(MakeNamedFont("LiberationSerif").Build()),
                                 GTestFile(MakeProtectedFont()),
                                 GTestFile(GFTestType1Font::MultipleMaster().Build()),
                                 GTestFile(GFTestCIDFont().Build()),
                                 GTestFile(MakeVariableFont())};

  public:
    GTestDocument document;
};

std::string MakeComposite(const std::string& subtype, const std::string& name, const std::string& ordering,
                          const std::string& entries = "/Encoding /Identity-H") {
    return "/Subtype /Type0 " + entries + " /DescendantFonts [<< /Subtype /" + subtype + " /BaseFont /" + name +
           " /CIDSystemInfo << /Registry (Adobe) /Ordering (" + ordering + ") >> >>]";
}

GADict GetDescriptor(GOFontResource& font) {
    return GOFontDescriptor(GOGetDescribedFont(font.GetPDFObject().ToDict())).dict;
}

// The right edge and the width of the glyphs of the first 128 codes.
std::vector<std::pair<double, double>> Measure(GOFontResource& font) {
    const bool isComposite = font.GetFontType() == GOFontType::Type0;
    std::vector<std::pair<double, double>> glyphs;
    for (uint32_t code = 0; code < 128; ++code) {
        double width = 0;
        GRect box;
        if (!isComposite)
            static_cast<GOSimpleFontResource&>(font).GetCodeMetrics(static_cast<uint8_t>(code), width, box);
        glyphs.emplace_back(std::max(SideOf(font, GCharCode(code, isComposite ? 2 : 1)), 0.0), width);
    }
    return glyphs;
}

struct Case {
    const char* name;
    std::string font;
    const char* key = nullptr;  // of the program; null for a font that is refused
    const char* subtype = nullptr;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

const Case kCases[] = {
    {"OpenTypeAsCFF", "/Subtype /Type1 /BaseFont /ABCDEF+Helvetica", "FontFile3", "Type1C"},
    {"Alias", "/Subtype /Type1 /BaseFont /Arial /Encoding /WinAnsiEncoding", "FontFile3", "Type1C"},
    {"Type1", "/Subtype /Type1 /BaseFont /Symbol /FontDescriptor << /Flags 32 >>", "FontFile"},
    {"TrueType", "/Subtype /TrueType /BaseFont /Squares /Encoding /MacRomanEncoding", "FontFile2"},
    {"AliasOfTheRightFormat", "/Subtype /TrueType /BaseFont /TimesNewRoman /Encoding /WinAnsiEncoding", "FontFile2"},
    {"Instance", "/Subtype /MMType1 /BaseFont /ProbeMM_700_", "FontFile3", "Type1C"},
    {"CIDs", MakeComposite("CIDFontType0", "ProbeCID", "Identity"), "FontFile3", "CIDFontType0C"},
    {"GlyphNumbers", MakeComposite("CIDFontType2", "Squares", "Identity"), "FontFile2"},
    {"ThroughUnicode", MakeComposite("CIDFontType2", "Squares", "Identity", "/Encoding /Identity-H /ToUnicode 11 0 R"),
     "FontFile2"},

    {"Type3", "/Subtype /Type3 /BaseFont /Helvetica"},
    {"StandIn", "/Subtype /Type1 /BaseFont /Nobody"},
    {"Forbidden", "/Subtype /TrueType /BaseFont /Protected"},
    {"Variable", "/Subtype /Type1 /BaseFont /Variable"},
    {"CFFForTrueType", "/Subtype /TrueType /BaseFont /Arial"},
    {"TrueTypeForType1", "/Subtype /Type1 /BaseFont /Squares"},
    {"NamesForCIDs", MakeComposite("CIDFontType0", "Helvetica", "Japan1")},
    {"OtherCollection", MakeComposite("CIDFontType0", "ProbeCID", "Japan1")},
    {"GlyphNumbersOfAnotherFont", MakeComposite("CIDFontType2", "TimesNewRoman", "Identity")},
    {"SignsAsLetters", "/Subtype /Type1 /BaseFont /Symbol /Encoding /WinAnsiEncoding"},
};

class GOFontEmbeddingCaseTest : public testing::TestWithParam<Case> {};

TEST_P(GOFontEmbeddingCaseTest, KeepsTheGlyphsOrChangesNothing) {
    const Case& test = GetParam();
    Workshop shop(MakePageWithFont(test.font, MakeStream(11, "1 beginbfchar <0009> <0042> endbfchar")));
    const auto before = Measure(GetFont(shop.document));
    ASSERT_EQ(GetFont(shop.document).EmbedFont(), test.key != nullptr);
    if (!test.key) {
        EXPECT_FALSE(shop.IsModified());
        return;
    }
    ASSERT_GT(std::ranges::max(before).first, 0);
    EXPECT_EQ(Measure(GetFont(shop.document)), before);

    shop.SaveAndUninstall();
    GOFontResource& font = GetFont(shop.document);
    EXPECT_EQ(Measure(font), before);
    EXPECT_FALSE(font.IsSubset());
    const GAStream program = GetDescriptor(font).GetStream(GNameKey(test.key));
    const auto get = [&](const char* key) { return program.GetDict().Get(GNameKey(key)); };
    GBuffer bytes;
    program.GetData(bytes);
    if (test.subtype) {
        EXPECT_TRUE(GAIsName(get("Subtype"), test.subtype));
        EXPECT_EQ(bytes[0], 1);  // bare CFF
    } else {
        EXPECT_EQ(GAAsInt(get("Length1"), 0) + GAAsInt(get("Length2"), 0) + GAAsInt(get("Length3"), 0),
                  bytes.GetLength());
    }
}

INSTANTIATE_TEST_SUITE_P(Fonts, GOFontEmbeddingCaseTest, testing::ValuesIn(kCases), testing::PrintToStringParamName());

// We find glyphs by what their names mean; other readers of an embedded font don't.
TEST(GOFontEmbeddingTest, CallsGlyphsAsTheProgramDoes) {
    GFTestType1Font odd;
    odd.name = "Odd";
    odd.glyphs.emplace_back("uni0041", "0 500 hsbw 0 hmoveto 100 hlineto 100 vlineto closepath endchar");
    const GTestFile file(odd.Build());
    const std::pair<const char*, const char*> cases[] = {
        {"/Helvetica /Encoding << /Differences [1 /uni20AC /A /f_f /f_f_l /m_u] >>", "/Euro/A/ff/ffl/m_u"},
        {"/Odd /Encoding /WinAnsiEncoding", "/uni0041"}};
    for (const auto& [entries, expected] : cases) {
        Workshop shop(MakePageWithFont(std::string("/Subtype /Type1 /BaseFont ") + entries));
        InstallFonts(file.GetPath());
        GOFontResource& font = GetFont(shop.document);
        ASSERT_TRUE(font.EmbedFont());
        const GADict encoding = GAAsDict(font.GetPDFObject().ToDict().Get(GNameKey("Encoding")));
        ASSERT_TRUE(encoding.IsSet()) << entries;
        const GAArray names = encoding.GetArray(GNameKey("Differences"));
        std::string written;
        for (int32_t i = 1; i < names.GetCount(); ++i) (written += '/') += names.Get(i).ToName().GetName().GetView();
        EXPECT_EQ(written, expected);
    }
}

TEST(GOFontEmbeddingTest, LeavesADocumentThatForbidsChanges) {
    const GTestModel model;
    const GTestFile squares(MakeNamedFont("Squares").Build());
    InstallFonts(squares.GetPath());
    const GTestFile file(GMakeTestPdf(
        GMakePageText("",
                      "/Font << /Simple << /Subtype /TrueType /BaseFont /Squares >> /Composite << " +
                          MakeComposite("CIDFontType2", "Squares", "Identity") +
                          " >> /Embedded << /Encoding /WinAnsiEncoding /FontDescriptor << /FontFile2 20 0 R >> >> >>",
                      MakeFontFile(20))));
    GADocSaveParams locked;
    locked.SetSecuritySettings({.level = 3, .printing = 3, .changes = 1, .copying = 2, .metadata = 1});
    locked.SetOwnerPassword("owner");
    GODocument(file.GetPath()).Save(locked);

    GODocument document(file.GetPath());
    GOResourceManager& resources = *document.GetPage(0)->GetResourceManager();
    EXPECT_EQ(CodeThrownBy([&] { resources.GetFont("Simple")->EmbedFont(); }), kGOModifyingForbidden);
    EXPECT_EQ(CodeThrownBy([&] { resources.GetFont("Composite")->EmbedFont(); }), kGOModifyingForbidden);
    EXPECT_EQ(CodeThrownBy([&] { resources.GetFont("Embedded")->UnembedFont(); }), kGOModifyingForbidden);
    EXPECT_FALSE(document.GetGADoc().GetImp()->IsModified());
}

TEST(GOFontEmbeddingTest, SharesProgramsAndLeavesSharedDescriptorsAlone) {
    const std::string font = "<< /Subtype /Type1 /BaseFont /Helvetica /FontDescriptor 10 0 R >>";
    Workshop shop(GMakePageText("", "/Font << /F " + font + " /G " + font + " >>", "10 0 obj << /Flags 32 >> endobj"));
    GOFontResource &first = GetFont(shop.document), &second = GetFont(shop.document, "G");
    ASSERT_TRUE(first.EmbedFont());
    EXPECT_FALSE(second.IsEmbedded());
    ASSERT_TRUE(second.EmbedFont());
    EXPECT_TRUE(GetDescriptor(first).Get(GNameKey("FontFile3")) == GetDescriptor(second).Get(GNameKey("FontFile3")));
}

TEST(GOFontEmbeddingTest, KeepsAProgramThatItCannotRead) {
    Workshop shop(MakePageWithFont("/Subtype /Type1 /BaseFont /Helvetica /FontDescriptor << /FontFile 11 0 R >>",
                                   MakeStream(11, "of a later format")));
    EXPECT_TRUE(GetFont(shop.document).EmbedFont());
    EXPECT_FALSE(shop.IsModified());
}

TEST(GOFontEmbeddingTest, RemovesAProgramAndUndoesThat) {
    GTestDocument document(MakePageWithFont(
        "/Subtype /Type0 /BaseFont /ABCDEF+X /DescendantFonts [<< /Subtype /CIDFontType2 /BaseFont /ABCDEF+X\n"
        "    /CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) >> /CIDToGIDMap /Identity\n"
        "    /FontDescriptor << /FontName /ABCDEF+X /FontFile2 20 0 R >> >>]",
        MakeFontFile(20)));
    const GSharedObject<GOFontResource> font(&GetFont(document));
    EXPECT_TRUE(font->IsSubset() && font->HasFont());
    const int32_t step = document->BeginUndoStep();
    font->UnembedFont();
    EXPECT_FALSE(font->IsEmbedded() || font->IsSubset() || font->HasFont());
    EXPECT_TRUE(GAIsName(GetDescriptor(*font).Get(GNameKey("FontName")), "X"));
    EXPECT_FALSE(GOGetDescribedFont(font->GetPDFObject().ToDict()).Has(GNameKey("CIDToGIDMap")));
    document->Undo(step);
    EXPECT_EQ(SideOf(*font, GCharCode(2, 2)), 200);
}

TEST(GOFontEmbeddingTest, CannotRemoveTheGlyphsOfType3) {
    GTestDocument document(MakePageWithFont("/Subtype /Type3"));
    EXPECT_EQ(CodeThrownBy([&] { GetFont(document).UnembedFont(); }), kGOFontNotUnembedded);
}

TEST(GOFontEmbeddingTest, KeepsTheProgramThatAloneKnowsTheLetters) {
    const std::pair<const char*, bool> cases[] = {
        {"/Subtype /TrueType /BaseFont /ABCDEF+X", true},
        {"/Subtype /TrueType /BaseFont /X", true},
        {"/Subtype /Type1 /BaseFont /Helvetica", false},
        {"/Subtype /Type1 /BaseFont /ABCDEF+Helvetica", true},
        {"/Subtype /TrueType /BaseFont /ABCDEF+X /Encoding /WinAnsiEncoding", false},
        {"/Subtype /TrueType /BaseFont /ABCDEF+X /Encoding << /Differences [1 /A /fi /.notdef] >>", false},
        {"/Subtype /TrueType /BaseFont /ABCDEF+X /Encoding << /Differences [1 /A /f_i] >>", true},
        {"/Subtype /TrueType /BaseFont /ABCDEF+X /Encoding << /Differences [1 /A /g2] >>", true},
        {"/Subtype /TrueType /BaseFont /X /Encoding /MacRomanEncoding /ToUnicode 11 0 R", false},
        {"/Subtype /TrueType /BaseFont /X /Encoding /MacRomanEncoding /ToUnicode 12 0 R", true},
        {"/Subtype /Type0 /BaseFont /X /ToUnicode 11 0 R", true},
        {"/Subtype /Type0 /BaseFont /X /CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) >>", false},
        {"/Subtype /Type0 /BaseFont /X /CIDSystemInfo << /Registry (Other) /Ordering (Japan1) >>", true},
    };
    for (const auto& [entries, isKept] : cases) {
        GTestDocument document(MakePageWithFont(
            std::string("/FontDescriptor << /Flags 4 /FontFile2 20 0 R >> ") + entries,
            MakeFontFile(20) + MakeStream(11, "2 beginbfchar <0001> <0041> <DE> <00660069> endbfchar") +
                MakeStream(12, "1 beginbfchar <21> <0041> endbfchar")));
        GOFontResource& font = GetFont(document);
        if (isKept) {
            EXPECT_EQ(CodeThrownBy([&] { font.UnembedFont(); }), kGOFontNotUnembedded) << entries;
        } else {
            font.UnembedFont();
        }
        EXPECT_EQ(font.IsEmbedded(), isKept) << entries;
    }
}

TEST(GOPageFontsTest, FindsEachFontOnce) {
    const auto holder = [](int number, const std::string& font, const std::string& more = "") {
        return MakeStream(number, "",
                          "/Resources << /Font << /F << /BaseFont /" + font + " >> /G 20 0 R >> " + more + " >>");
    };
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /Resources << /Font << /G 20 0 R /H 7 >> /XObject << /X 10 0 R "
        ">>\n"
        "    /Pattern << /P 11 0 R >> /ExtGState << /S << /SMask << /G 12 0 R >> >> >> >> >> endobj\n"
        "3 0 obj << /Type /Page /Parent 2 0 R /Annots [null << /AP << /N 13 0 R /D << /On 14 0 R >> >> >>] >> endobj\n"
        "20 0 obj << /BaseFont /a >> endobj\n" +
        holder(10, "b", "/XObject << /X 10 0 R >>") + holder(11, "c") + holder(12, "d") + holder(13, "e") +
        holder(14, "f") + "trailer << /Root 1 0 R >>");
    std::string names;
    for (const auto& font : GOGetFontsOfPage(*document->GetPage(0))) {
        names += font->GetPDFObject().ToDict().GetName(GNameKey("BaseFont")).GetName().GetView();
    }
    std::ranges::sort(names);
    EXPECT_EQ(names, "abcdef");
}

}  // namespace
