#include <gtest/gtest.h>

#include "fonts/formats/cff/GFTestCFF.h"
#include "fonts/formats/charstrings/GFCFFCharStringChecker.h"
#include "foundation/GGuards.h"
#include "platform/files/TestFolder.h"

namespace {

// Writes down what a glyph draws and declares, with the width in brackets.
class Recorder : public GFCFFCharStringProcessor {
  public:
    using GFCFFCharStringProcessor::GFCFFCharStringProcessor;
    std::ostringstream text;

  protected:
    void OnWidth(double width) override { text << '[' << width << "] "; }
    void OnOperator(uint16_t code) override {
        if (code > UINT8_MAX || code == GFCFFOp::kCallSubr || code == GFCFFOp::kReturn) return;
        for (int32_t i = 0; i < GetOperands().GetCount(); ++i) {
            text << GetOperands()[i] << (GetOperands().GetText(i).IsEmpty() ? " " : "? ");
        }
        GBuffer name;
        GFCFFGetOperatorName(code, name);
        text << name.GetView() << Repeat("#", GetHintMask().GetLength()) << ';';
    }
};

// Subroutine n calls the next so many times; the last draws.
std::vector<std::string> Nest(int32_t depth, int32_t calls) {
    std::vector<std::string> subrs;
    for (int32_t n = 1; n < depth; ++n) subrs.push_back(Repeat(std::to_string(n) + " callsubr ", calls));
    subrs.push_back(calls == 1 ? "1 hlineto" : "return");
    return subrs;
}

struct RunCase {
    const char* name;
    int32_t type;
    std::string program;
    std::string drawn;
    Codes codes = {};
    std::vector<std::string> subrs = {};
};
void PrintTo(const RunCase& test, std::ostream* out) {
    *out << test.name;
}
class CharStringRun : public testing::TestWithParam<RunCase> {};

struct CheckCase {
    const char* name;
    const char* program;
    Codes warnings;
};
void PrintTo(const CheckCase& test, std::ostream* out) {
    *out << test.name;
}
class CharStringCheck : public testing::TestWithParam<CheckCase> {};

}  // namespace

TEST_P(CharStringRun, DrawsOrFails) {
    const RunCase& c = GetParam();
    const GFTestCFF font({c.program, "1 2 hmoveto endchar 99", "3 4 vmoveto endchar", "0 0 32 33 endchar"}, c.type,
                         c.subrs);
    Recorder recorder(font);
    GFReport report;
    recorder.SetTarget(&report);
    recorder.SetWeightVector({0.75, 0.25});
    const bool isGood = recorder.Run(*font.glyphs, 0, Recorder::kNoFD);
    EXPECT_EQ(recorder.text.str(), c.drawn);
    EXPECT_EQ(GetCodes(report), c.codes);
    EXPECT_EQ(isGood, !report.HasErrors());
}
// clang-format off
const RunCase kRunCases[] = {
    {"FixedOfType2", 2, "#ff #00 #01 #80 #00 #1c #80 #00 hlineto", "1.5 -32768 hlineto;"},
    {"LongOfType1", 1, "#ff #00 #01 #80 #00 hlineto", "98304 hlineto;"},
    {"NumberCutOff", 2, "#ff #00", "", {700324}},
    {"OperatorCutOff", 2, "#0c", "", {700324}},
    {"TypeZero", 0, "endchar", "", {700326}},
    {"WidthOnlyOnce", 2, "9 1 2 hstem 8 3 hmoveto", "[9] 1 2 hstem;8 3 hmoveto;"},
    {"MaskOfNineStems", 2, Repeat("1 1 ", 8) + "hstem 2 2 hintmask #ff #ff endchar", Repeat("1 1 ", 8) + "hstem;2 2 vstem;hintmask##;endchar;"},
    {"MaskWithWidth", 2, "9 1 2 hintmask #80", "[9] 1 2 vstem;hintmask#;"},
    {"MaskWithHalfAStem", 2, "1 2 hstem 9 1 2 hintmask #80", "1 2 hstem;", {700324}},
    {"MaskCutOff", 2, "1 2 hintmask", "1 2 vstem;", {700324}},
    {"Arithmetic", 2, "5 6 sub 2 3 add 2 3 mul 1 4 div 9 sqrt 2 neg -2 abs hlineto", "-1 5 6 0.25 3 -2 2 hlineto;"},
    {"Logic", 2, "1 0 and 1 0 or 0 not 2 2 eq 1 2 3 4 ifelse 4 3 2 1 ifelse hlineto", "0 1 1 1 1 3 hlineto;"},
    {"Order", 2, "1 2 exch dup 2 index -5 index drop hlineto 1 2 3 3 -4 roll hlineto", "2 1 1 2 hlineto;2 3 1 hlineto;"},
    {"Storage", 2, "7 30 put 30 get 31 get random 1 add pop hlineto", "7 0? 0? 0? hlineto;"},
    {"IndexTooDeep", 2, "1 1 index", "", {700324}},
    {"RollTooDeep", 2, "1 2147483647 1 roll", "", {700324}},
    {"CurveTooShort", 2, "1 2 3 hvcurveto", "", {700324}},
    {"UnknownOperator", 2, "#0c #08", "", {700345}},
    {"Bias107", 2, "-107 callsubr hlineto", "5 hlineto;", {}, std::vector<std::string>(1239, "5 return 6")},
    {"Bias1131", 2, "-1131 callsubr hlineto", "5 hlineto;", {}, std::vector<std::string>(1240, "5 return")},
    {"NoSubrs", 1, "0 callsubr", "", {700322}},
    {"NoSuchSubr", 1, "1 callsubr", "", {700302}, {"return"}},
    {"RandomSubr", 1, "random callsubr", "", {700324}, {"return"}},
    {"InfiniteSubr", 1, "1 0 div callsubr", "", {700324}, {"return"}},
    {"EndInASubr", 1, "0 callsubr #00", "endchar;", {}, {"endchar #00"}},
    {"TenLevels", 1, "0 callsubr", "1 hlineto;", {}, Nest(10, 1)},
    {"ElevenLevels", 1, "0 callsubr", "", {700324}, Nest(11, 1)},
    {"YearsOfCalls", 1, "0 callsubr", "", {700324}, Nest(10, 100)},
    {"TooManyOperands", 1, Repeat("1 ", 300), "", {700324}},
    {"TooManyForPostScript", 1, Repeat("1 1 9 callothersubr ", 2000), "", {700324}},
    {"TooMuchToRoll", 1, Repeat("1 ", 200) + Repeat("199 1 roll ", 5000), "", {700324}},
    {"Blend", 1, "10 20 40 80 4 15 callothersubr pop pop hlineto", "20 40 hlineto;"},
    {"BlendOfTooMany", 1, "10 40 7 3 14 callothersubr pop hlineto", "20 hlineto;", {700615}},
    {"MasterArithmetic", 1, "1 2 2 20 callothersubr", "", {700345}},
    {"NegativeArgumentCount", 1, "-1 9 callothersubr", "", {700324}},
    {"Accented", 2, "5 6 32 33 endchar #00", "5 6 32 33 endchar;[1] 2 hmoveto;endchar;[3] 4 vmoveto;endchar;"},
    {"AccentedComponent", 2, "0 0 34 33 endchar", "0 0 34 33 endchar;0 0 32 33 endchar;", {700324}},
    {"ComponentWithoutCode", 1, "0 0 hsbw 0 0 0 256 32 seac", "0 0 hsbw;", {700348}},
    {"ComponentWithoutGlyph", 1, "0 0 hsbw 0 0 0 65 32 seac", "0 0 hsbw;", {700349}},
};
// clang-format on
INSTANTIATE_TEST_SUITE_P(Programs, CharStringRun, testing::ValuesIn(kRunCases), testing::PrintToStringParamName());

TEST(GFCFFCharStringProcessor, SpendsTheBudgetOfTheRun) {
    const GFTestCFF font({"0 callsubr"}, 1, Nest(3, 30));
    const GWorkBudget budget(100, 0, 0);
    EXPECT_EQ(CodeThrownBy([&] { Recorder(font).RunAll(); }), kErrorAborted);
}

TEST(GFCFFCharStringProcessor, FindsTheFDOfAGlyph) {
    const struct {
        std::string fdSelect;
        int32_t fdOfGlyph2;
        Codes codes;
    } cases[] = {{"00 00 01 02" + Repeat(" 00", 997), 2, {}},
                 {"03 00 02 00 00 04 00 02 07 FF FF", 7, {}},
                 {"00 00 01", -1, {700329}},
                 {"03 00 02 00 00 04 00 02", -1, {700329}},
                 {"03 01 00" + Repeat(" 00 00 01 FF FF 01", 128) + " 00 00", -1, {700313}},
                 {"01", -1, {700313}}};
    for (const auto& [fdSelect, expected, codes] : cases) {
        GFTestCFF font(std::vector<std::string>(1000));
        font.AddData(GFCFFKey::kFDSelect, fdSelect);
        Recorder recorder(font);
        GFReport report;
        recorder.SetTarget(&report);
        int32_t fdIndex = -1;
        EXPECT_EQ(recorder.GetFDIndex(2, fdIndex), codes.empty());
        EXPECT_EQ(fdIndex, expected);
        EXPECT_EQ(GetCodes(report), codes);
    }
}

TEST_P(CharStringCheck, WarnsOfWhatType2Forbids) {
    const GFTestCFF font({GetParam().program, "1 2 hstem 3 hmoveto 4 hlineto endchar"});
    GFReport report;
    EXPECT_TRUE(GFCFFCharStringChecker2(font).RunAllInto(report));
    EXPECT_EQ(GetCodes(report), GetParam().warnings);
}
// clang-format off
const CheckCase kCheckCases[] = {
    {"Plain", "9 1 2 hstem 1 2 vstem 1 1 rmoveto 1 hlineto 1 hmoveto 1 hlineto endchar", {}},
    {"Masked", "1 2 hstemhm 1 2 cntrmask #c0 hintmask #c0 1 hmoveto hintmask #80 1 hlineto hintmask #40 endchar", {}},
    {"StemsBeforeTheirMask", "1 2 3 4 hintmask #c0 1 hmoveto 1 hlineto endchar", {}},
    {"Accented", "0 0 32 32 endchar", {}},
    {"StemAfterMove", "1 hmoveto 1 2 hstem", {700609}},
    {"MaskedAfterPlain", "1 2 hstem 1 2 vstemhm", {700611}},
    {"PlainAfterMasked", "1 2 hstemhm 1 2 vstem", {700612}},
    {"MaskOfPlainStems", "1 2 hstem hintmask #80", {700613}},
    {"MaskOfUnknownStems", "1 2 3 4 5 6 hstem3 hintmask #80", {700606, 700613, 700614}},
    {"TwoMoves", "1 hmoveto 1 vmoveto", {700610}},
    {"LateWidth", "1 hlineto 9 1 hmoveto", {700607}},
};
// clang-format on
INSTANTIATE_TEST_SUITE_P(Programs, CharStringCheck, testing::ValuesIn(kCheckCases), testing::PrintToStringParamName());
