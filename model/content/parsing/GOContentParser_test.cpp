#include "model/content/parsing/GOContentParser.h"

#include <gtest/gtest.h>

#include "foundation/signals/GProgress.h"
#include "model/content/elements/GOContent.h"
#include "model/document/GTestDocument.h"

namespace {

struct Case {
    const char* name;
    const char* content;
    // What is printed below the page and its content.
    const char* objects;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

std::string GetObjects(const std::string& content, const std::string& resources = "", const std::string& more = "") {
    GTestDocument document(GMakePageText(content, resources, more));
    const std::string tree = GPrintPage(*document);
    std::string objects;
    size_t begin = 0;
    for (int line = 0; begin < tree.size(); ++line) {
        const size_t end = tree.find('\n', begin);
        if (line > 1) objects += tree.substr(begin + 4, end + 1 - begin - 4);
        begin = end + 1;
    }
    return objects;
}

class ContentTest : public testing::TestWithParam<Case> {};

TEST_P(ContentTest, GivesTheseObjects) {
    EXPECT_EQ(GetObjects(GetParam().content), GetParam().objects);
}

INSTANTIATE_TEST_SUITE_P(
    Paths, ContentTest,
    testing::Values(
        Case{"Fill", "1 0 0 rg 0 0 10 10 re f", "path fill DeviceRGB 1 0 0: 0 0 10 10 re\n"},
        Case{"PaintRules", "0 0 9 9 re B* 0 0 9 9 re s",
             "path fill* DeviceGray 0 stroke DeviceGray 0: 0 0 9 9 re\npath stroke DeviceGray 0: 0 0 9 9 re\n"},
        Case{"LineWithoutLength", "0 0 m 0 0 l S", ""},
        Case{"LineWithoutLengthUnderRoundPen", "1 J 0 0 m 0 0 l S", "path stroke DeviceGray 0: 0 0 m 0 0 l\n"},
        Case{"FilledLineWithoutLength", "0 0 m 0 0 l f", "path fill DeviceGray 0: 0 0 m 0 0 l\n"},
        Case{"MovesAlone", "1 1 m 2 2 m 3 3 l S 1 1 m 2 2 l 3 3 m f",
             "path stroke DeviceGray 0: 2 2 m 3 3 l\npath fill DeviceGray 0: 1 1 m 2 2 l\n"},
        Case{"LineAfterClose", "0 0 m 10 0 l 10 10 l h 20 20 l S",
             "path stroke DeviceGray 0: 0 0 m 10 0 l 10 10 l h, 0 0 m 20 20 l\n"},
        Case{"LineWithoutMove", "5 5 l 6 6 l f", "path fill DeviceGray 0: 5 5 l 6 6 l\n"},
        Case{"Clip", "0 0 9 9 re W n 1 1 2 2 re f 0 0 5 5 re W f 1 1 2 2 re f W n 0 0 1 1 re f",
             "path fill DeviceGray 0: 1 1 2 2 re clips 1\npath fill DeviceGray 0: 0 0 5 5 re clips 1\n"
             "path fill DeviceGray 0: 1 1 2 2 re clips 2\npath fill DeviceGray 0: 0 0 1 1 re clips 2\n"}),
    [](const auto& test) { return test.param.name; });

INSTANTIATE_TEST_SUITE_P(
    States, ContentTest,
    testing::Values(Case{"SaveAndRestore", "q 2 0 0 2 5 5 cm 1 g 0 0 1 1 re f Q 0 0 1 1 re f",
                         "path fill DeviceGray 1: 0 0 1 1 re [2 0 0 2 5 5]\npath fill DeviceGray 0: 0 0 1 1 re\n"},
                    Case{"RestoreWithoutSave", "1 g Q 0 0 1 1 re f", "path fill DeviceGray 0: 0 0 1 1 re\n"},
                    Case{"ColorSpaceBeginsWithItsOwnColor", "/DeviceCMYK cs 0 0 1 1 re f .5 .5 0 0 sc 0 0 1 1 re f",
                         "path fill DeviceCMYK 0 0 0 1: 0 0 1 1 re\npath fill DeviceCMYK 0.5 0.5 0 0: 0 0 1 1 re\n"},
                    Case{"OperandsLeftOver", "7 1 0 0 1 3 4 cm 0 0 1 1 re f",
                         "path fill DeviceGray 0: 0 0 1 1 re [1 0 0 1 3 4]\n"},
                    Case{"ColorWithOtherComponents", ".5 1 1 sc 0 0 1 1 re f 7 0 w /DeviceRGB cs 1 1 sc 0 0 1 1 re f",
                         "path fill DeviceGray 0.5: 0 0 1 1 re\npath fill DeviceRGB 1 1 0: 0 0 1 1 re\n"},
                    Case{"Marks", "/A BMC /B << /X [1 (a)] >> BDC 0 0 1 1 re f EMC /C BMC EMC EMC EMC /D MP",
                         "path fill DeviceGray 0: 0 0 1 1 re /A /B\nempty sequence /C /A\nmark /D\n"},
                    Case{"UnknownOperatorInCompatibilitySection", "BX 1 2 foo EX 0 0 1 1 re f",
                         "unknown\npath fill DeviceGray 0: 0 0 1 1 re\n"}),
    [](const auto& test) { return test.param.name; });

// What can't be carried out costs nothing but itself.
TEST(ContentParserTest, PassesOverWhatFails) {
    for (const char* bad : {"foo", "1 cm", "[(a)(b) 1] (x) w 7 d", "[/a] 0 d", "/None gs", "/None Do", "/None cs",
                            "BI /W 9 /H 9 /BPC 8 /CS /G ID x EI", "1 2 3 foo .5 sc", "/F 1 Tf", "/None scn"}) {
        GTestDocument document(GMakePageText("0 0 1 1 re f " + std::string(bad) + " 0 0 2 2 re f"));
        EXPECT_THROW(document->GetPage(0)->GetContent(), GException) << bad;
        EXPECT_FALSE(document->GetPage(0)->GetContent()->IsComplete()) << bad;
        const std::string tree = GPrintPage(*document);
        EXPECT_NE(tree.find(": 0 0 1 1 re\n"), std::string::npos) << bad;
        EXPECT_NE(tree.find(": 0 0 2 2 re\n"), std::string::npos) << bad;
    }
}

TEST(ContentParserTest, ParsesAgainAfterACancel) {
    std::string content;
    for (int i = 0; i < 1500; ++i) content += "0 0 1 1 re f ";
    GTestDocument document(GMakePageText(content));
    const GSharedObject<GOPage> page = document->GetPage(0);
    static_cast<GDefaultProgressCenter&>(*GProgressCenter::GetGlobal()).RequestAbort();
    EXPECT_THROW(page->GetContent(), GAbortException);
    EXPECT_EQ(page->GetContent()->GetCount(), 1500);
}

TEST(ContentParserTest, FindsTheEndOfInlineImages) {
    const std::string head = "BI /W 4 /H 4 /BPC 8 /CS /G ";
    EXPECT_EQ(GetObjects(head + "ID 0123456789abcdef EI 0 0 1 1 re f"),
              "inline image, 16 bytes\npath fill DeviceGray 0: 0 0 1 1 re\n");
    EXPECT_EQ(GetObjects(head + "ID 0123 EI 89abcdef EI"), "inline image, 16 bytes\n");
    EXPECT_EQ(GetObjects(head + "/F /AHx ID 30313233343536373839616263646566> EI"), "inline image, 34 bytes\n");
    EXPECT_EQ(GetObjects("BI /W 9 /H 2 /IM true ID abcd EI"), "inline image, 4 bytes\n");
}

// Two streams read as one, with a space between them; what is no stream is passed over.
TEST(ContentParserTest, ReadsStreamsInARow) {
    GTestDocument document(R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
        2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
        3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Contents [4 0 R 99 0 R null 5 0 R] >> endobj
        4 0 obj << /Length @ >> stream
0 0 1
endstream endobj
        5 0 obj << /Length @ >> stream
2 re f
endstream endobj
        trailer << /Root 1 0 R >>
    )");
    EXPECT_EQ(GPrintPage(*document), "page 0 0 9 9\n  content\n    path fill DeviceGray 0: 0 0 1 2 re\n");
}

TEST(ContentParserTest, TakesFormsAndInheritedResources) {
    EXPECT_EQ(GetObjects("1 0 0 rg /F Do", "/XObject << /F 10 0 R >>",
                         "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n"
                         "0 0 1 1 re f\nendstream endobj"),
              "form\n  content\n    path fill DeviceRGB 1 0 0: 0 0 1 1 re\n");
}

// Each of these would take for ever, or all memory, if it were done as it is written.
TEST(ContentParserTest, SurvivesContentWithoutMeasure) {
    const auto repeat = [](const char* text, int count) {
        std::string out;
        for (int i = 0; i < count; ++i) out += text;
        return out;
    };
    const std::string square = " 0 0 1 1 re f";
    for (const char* text : {"q ", "Q ", "/a BMC ", "BX ", "1 ", "/a ", "0 0 1 1 re W n ", "0 0 m "}) {
        EXPECT_NE(GetObjects(repeat(text, 100000) + square).find("0 0 1 1 re"), std::string::npos) << text;
    }
    for (const char* text : {"[ ", "<< /A ", "/a << /A [ "}) {
        EXPECT_EQ(GetObjects(square + " " + repeat(text, 100000)), "path fill DeviceGray 0: 0 0 1 1 re\n") << text;
    }
    const std::string image = " BI /W 900 /H 900 /BPC 8 /CS /G /F /AHx ID ";
    EXPECT_EQ(GetObjects(square + image + repeat("00 EI ", 20000)), "path fill DeviceGray 0: 0 0 1 1 re\n");
    // Operands that no operator takes cost more than those that one does.
    for (const auto& [text, isTooMuch] : {std::pair{"1 ", true}, {"1 g ", false}}) {
        const GWorkBudget budget(5000, INT64_MAX, INT64_MAX);
        GetObjects(repeat(text, 2000));
        EXPECT_EQ(GWorkBudget::IsSpent(), isTooMuch) << text;
    }
}

}  // namespace
