#include "fonts/formats/charstrings/GFCFFCharStringToType2.h"

#include <gtest/gtest.h>

#include "fonts/formats/cff/GFTestCFF.h"

namespace {

// Subroutines 0 to 4 are the usual ones.
GFTestCFF MakeFont(const std::string& program) {
    std::vector<std::string> subrs;
    for (const auto& [number, text] : GFTestType1Font().subrs) subrs.push_back(text);
    subrs.insert(subrs.end(), {"100 30 hstem return", "30 500 hsbw return"});
    return GFTestCFF({program, "10 400 hsbw 0 20 hstem 0 hmoveto 5 hlineto closepath endchar",
                      "40 300 hsbw 0 25 hstem 0 15 vstem 7 vmoveto 6 hlineto closepath endchar"},
                     1, subrs);
}

std::string GetGlyph(const GFTestCFF& font) {
    GBuffer bytes;
    font.glyphs->GetItem(0, bytes);
    return std::string(bytes.GetView());
}

std::string Stems(int32_t count) {
    std::string text;
    for (int32_t i = 0; i < count; ++i) text += std::to_string(10 * i) + " 4 hstem ";
    return text;
}

const std::string kSixFlexPoints =
    "1 callsubr 50 0 rmoveto 2 callsubr -30 0 rmoveto 2 callsubr 10 5 rmoveto 2 callsubr 20 hmoveto 2 callsubr 20 "
    "hmoveto 2 callsubr 10 -5 rmoveto 2 callsubr ";
// Leaves the output 3, 4 behind the current point, within a path.
const std::string kLag = "0 0 hsbw 0 hmoveto 3 4 setcurrentpoint ";

struct ConvertCase {
    const char* name;
    std::string type1;
    std::string type2;  // without endchar; "fails" when there is none
    Codes codes = {};
};
void PrintTo(const ConvertCase& test, std::ostream* out) {
    *out << test.name;
}
class ToType2 : public testing::TestWithParam<ConvertCase> {};

}  // namespace

TEST_P(ToType2, RewritesTheGlyphOrLeavesTheFont) {
    GFTestCFF font = MakeFont(GetParam().type1 + " endchar");
    const std::string before = GetGlyph(font);
    const bool fails = GetParam().type2 == "fails";
    GFReport report;
    EXPECT_EQ(GFCFFCharStringToType2(font).Convert(report, true), !fails);
    EXPECT_EQ(GetCodes(report), GetParam().codes);
    EXPECT_EQ(GetGlyph(font), fails ? before : AssembleCharString(GetParam().type2 + " endchar"));
    EXPECT_EQ(font.top->FindOperator(GFCFFKey::kCharstringType) >= 0, fails);
    EXPECT_EQ(font.values->FindOperator(GFCFFKey::kSubrs) >= 0, fails);
}
// clang-format off
const ConvertCase kConvertCases[] = {
    {"SidebearingInTheFirstMove", "30 500 hsbw 100 vmoveto 5 hlineto closepath", "500 30 100 rmoveto 5 hlineto"},
    {"SidebearingFromASubr", "6 callsubr 0 9 vstem 0 hmoveto 5 hlineto", "500 30 9 vstem 30 hmoveto 5 hlineto"},
    {"VerticalAdvance", "1 2 500 9 sbw 0 3 hstem 0 hmoveto 5 hlineto", "500 2 3 hstem 1 2 rmoveto 5 hlineto", {700604}},
    {"MovesAddUp", "0 0 hsbw 1 hmoveto 2 vmoveto 5 hlineto 9 hmoveto", "1 2 rmoveto 5 hlineto"},
    {"PathsWithoutMoves", "30 0 hsbw 5 vlineto closepath 6 hlineto", "30 hmoveto 5 vlineto 0 hmoveto 6 hlineto"},
    {"DotSections", "0 500 hsbw dotsection 1 hmoveto 5 hlineto dotsection", "500 1 hmoveto 5 hlineto dotsection"},
    {"Fractions", "0 0 hsbw 1 2 div hmoveto -2000 hlineto", "#ff #00 #00 #80 #00 hmoveto #1c #f8 #30 hlineto"},
    {"NumberTooLarge", "0 0 hsbw 40000 hlineto", "fails", {700605}},
    {"WidthTooLarge", "0 40000 hsbw", "fails", {700605}},
    {"NoNumber", "0 0 hsbw pop hlineto", "fails", {700324}},
    {"HalfALine", "0 0 hsbw 1 2 3 rlineto", "fails", {700324}},
    {"TooManyOperands", "0 0 hsbw " + Repeat("1 ", 49) + "hlineto", "fails", {700324}},
    {"TooManyStemsToCompare", "0 0 hsbw " + Stems(250) + Repeat("2490 4 hstem ", 14000), "fails", {700324}},

    {"LagInLines", kLag + "10 20 30 hlineto", "0 hmoveto 13 4 rlineto 20 30 vlineto"},
    {"LagInParallelCurves", kLag + "10 1 2 5 vvcurveto", "0 hmoveto 3 14 1 2 5 vvcurveto"},
    {"LagInOneCurve", kLag + "10 1 2 5 6 hvcurveto", "0 hmoveto 13 4 1 2 6 5 rrcurveto"},
    {"LagInTwoCurves", kLag + "10 1 2 5 6 7 8 9 1 vhcurveto", "0 hmoveto 3 14 1 2 5 0 rrcurveto 6 7 8 9 1 hvcurveto"},
    {"LagInAShortFlex", kLag + "1 2 3 4 5 6 7 hflex", "0 hmoveto 4 4 2 3 4 0 5 0 6 -3 7 0 50 flex"},
    {"Flex", "10 0 hsbw " + kSixFlexPoints + "20 hmoveto 2 callsubr 40 110 0 0 callsubr 5 vlineto",
     "10 hmoveto 20 0 10 5 20 0 20 0 10 -5 20 0 40 flex 5 vlineto"},
    {"FlexOfSixPoints", "0 0 hsbw 0 hmoveto 5 hlineto " + kSixFlexPoints + "50 85 0 0 callsubr 5 vlineto",
     "0 hmoveto 5 hlineto 80 hmoveto 5 vlineto"},

    {"StemsSortedAndUnique", "10 0 hsbw 50 -22 vstem 0 5 20 5 40 5 hstem3 0 5 hstem 0 hmoveto 5 hlineto",
     "0 5 15 5 15 5 hstem 38 22 vstem 10 hmoveto 5 hlineto"},
    {"SingleEdges", "10 0 hsbw 700 -20 hstem 21 -21 hstem 50 -20 vstem 5 hlineto",
     "21 -21 700 -20 hstem 60 -20 vstem 10 hmoveto 5 hlineto"},
    {"HintReplacement", "0 0 hsbw 110 30 hstem 0 9 vstem 1 hmoveto 5 hlineto 5 4 callsubr 6 vlineto",
     "100 30 -20 30 hstemhm 0 9 vstemhm hintmask #60 1 hmoveto 5 hlineto hintmask #80 6 vlineto"},
    {"HintsReplacedUnused", "0 0 hsbw 110 30 hstem 5 4 callsubr 1 hmoveto 5 hlineto", "100 30 hstem 1 hmoveto 5 hlineto"},
    {"ElevenStems", "0 0 hsbw " + Stems(11) + "5 hlineto", "0 4 " + Repeat("6 4 ", 9) + "hstem 100 4 hstem 0 hmoveto 5 hlineto"},
    {"TooManyStems", "0 0 hsbw " + Stems(96) + "5 hlineto 1 1 vstem 6 vlineto", "0 hmoveto 5 hlineto 6 vlineto", {700603}},
    {"FarTooManyStems", "0 0 hsbw " + Stems(300) + "5 hlineto", "0 hmoveto 5 hlineto", {700603}},
    {"StemTooFar", "0 0 hsbw 40000 5 hstem 5 hlineto", "fails", {700605}},
    {"Counters", "10 0 hsbw 1 30 -10 3 12 callothersubr 1 0 20 100 -20 5 13 callothersubr 0 20 hstem 5 hlineto",
     "0 20 80 20 hstemhm 30 10 vstemhm cntrmask #e0 hintmask #80 10 hmoveto 5 hlineto"},
    {"CountersCutOff", "0 0 hsbw 2000000000 0 20 3 13 callothersubr 5 hlineto", "0 hmoveto 5 hlineto", {700621}},
    {"Accented", "10 450 hsbw 40 100 200 32 33 seac #00",
     "450 0 20 180 25 hstemhm 110 15 vstemhm hintmask #80 10 hmoveto 5 hlineto hintmask #60 95 207 rmoveto 6 hlineto"},
};
// clang-format on
INSTANTIATE_TEST_SUITE_P(Glyphs, ToType2, testing::ValuesIn(kConvertCases), testing::PrintToStringParamName());

TEST(GFCFFCharStringToType2, CountsWidthsFromTheNominalOne) {
    for (const auto& [width, expected] : {std::pair("500", "endchar"), {"620", "20 endchar"}}) {
        GFTestCFF font({std::string("0 ") + width + " hsbw endchar"}, 1);
        AddNumber(*font.values, GFCFFKey::kDefaultWidthX, 500);
        AddNumber(*font.values, GFCFFKey::kNominalWidthX, 600);
        EXPECT_EQ(GFCFFCharStringToType2(font).ConvertGlyphs(), GFCFFCharStringToType2::Result::Converted);
        EXPECT_EQ(GetGlyph(font), AssembleCharString(expected));
    }
}

TEST(GFCFFCharStringToType2, LeavesType2AloneAndRefusesAMixture) {
    GFTestCFF font({"endchar", "0 0 hsbw endchar"});
    EXPECT_EQ(GFCFFCharStringToType2(font).ConvertGlyphs(), GFCFFCharStringToType2::Result::NothingToConvert);

    const GSharedObject<GFCFFDictIndex> fdArray = GMakeShared<GFCFFDictIndex>();
    for (int32_t i = 0; i < 2; ++i) fdArray->AddDict(GMakeShared<GFCFFDict>());
    AddNumber(fdArray->GetDict(1), GFCFFKey::kCharstringType, 1);
    font.top->AddOperator(GFCFFKey::kFDArray, fdArray, GFCFFOperandKind::Offset);
    font.AddData(GFCFFKey::kFDSelect, "00 00 01");
    GFReport report;
    EXPECT_FALSE(GFCFFCharStringToType2(font).Convert(report, false));
    EXPECT_EQ(GetCodes(report), Codes{700603});
}
