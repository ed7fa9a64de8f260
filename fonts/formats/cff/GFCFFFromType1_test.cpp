#include "fonts/formats/cff/GFCFFFromType1.h"

#include <gtest/gtest.h>

#include "fonts/access/GFTestOutlines.h"
#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/access/programs/GFFontMMType1.h"
#include "fonts/formats/cff/GFCFFToCFF.h"
#include "fonts/formats/cff/GFTestCFF.h"
#include "platform/files/TestFolder.h"

namespace {

// A font on its way from Type 1 to CFF, checked.
struct Conversion {
    explicit Conversion(const std::string& program)
        : source(program), font(GFCFFFromType1(source.Get()).Convert(report, true, true)) {
        std::unique_ptr<GBuffer> written;
        if (font && GFCFFToCFF(*font).Write(written, &report)) bytes = written->GetView();
    }
    void ExpectSameGlyphs() const {
        EXPECT_EQ(GetCodes(report), Codes{});
        EXPECT_EQ(source.FindDifference(GFTestFace(bytes)), "");
    }
    const GFCFFDict& GetTop() const { return font->GetTopDicts().GetDict(0); }

    GFTestFace source;
    GFReport report;
    std::unique_ptr<GFCFFFont> font;
    std::string bytes;
};

std::vector<double> GetNumbers(const GFCFFDict& dict, uint16_t code) {
    const GArray<double> numbers = GFCFFGetNumbers(dict.FindOperand(code));
    return {numbers.begin(), numbers.end()};
}

const GFCFFDict& GetPrivate(const GFCFFDict& font) {
    return *GFCFFCast<GFCFFDict>(font.FindOperand(GFCFFKey::kPrivate));
}

std::string GetProgramAsCFF(const GFFont& font) {
    std::unique_ptr<GInStream> stream;
    GNameKey kind;
    font.GetFontProgram(stream, kind);
    EXPECT_TRUE(kind == GFKinds::Get().fontCFF);
    GBuffer bytes;
    stream->Read(bytes, 1 << 20);
    return std::string(bytes.GetView());
}

GFTestType1Font MakeLetters() {
    GFTestType1Font font;
    font.glyphs.insert(
        font.glyphs.end(),
        {{"A",
          "20 600 hsbw 0 hmoveto 1 callsubr 50 hmoveto 2 callsubr -30 hmoveto 2 callsubr 10 5 rmoveto 2 callsubr 20 "
          "hmoveto "
          "2 callsubr 20 hmoveto 2 callsubr 10 -5 rmoveto 2 callsubr 20 hmoveto 2 callsubr 50 120 0 0 callsubr "
          "700 vlineto closepath endchar #00 #00"},
         {"acute", "45 300 hsbw 500 vmoveto 100 3 div 80 rlineto -20 hlineto closepath endchar"},
         {"Aacute", "20 600 hsbw 45 150 220 65 194 seac"},
         {"own.name", "0 100 hsbw endchar"}});
    return font;
}

std::string Replace(std::string text, const std::string& what, const std::string& with) {
    return text.replace(text.find(what), what.size(), with);
}

struct DamageCase {
    const char* name;
    void (*damage)(GFTestCIDFont& font);
    std::pair<std::string, std::string> replacement;
    int32_t code;
};
void PrintTo(const DamageCase& test, std::ostream* out) {
    *out << test.name;
}
class DamagedCIDFont : public testing::TestWithParam<DamageCase> {};

using Type1ToCFF = TestFolder;

}  // namespace

TEST_F(Type1ToCFF, KeepsEveryGlyphOfARealFont) {
    Conversion(Read("/usr/share/fonts/X11/Type1/NimbusRoman-Italic.pfb")).ExpectSameGlyphs();
}

TEST_F(Type1ToCFF, KeepsFlexAndAccentsUnderAnyMatrix) {
    for (const char* matrix : {"0.001 0 0 0.001 0 0", "0.00048828125 0 0 0.00048828125 0 0",
                               "0.001 0 0.000167 0.001 0 0", "0.001 0 0 0.001 0.008 -0.005"}) {
        SCOPED_TRACE(matrix);
        GFTestType1Font font = MakeLetters();
        font.matrix = matrix;
        Conversion(font.Build()).ExpectSameGlyphs();
    }
}

TEST_F(Type1ToCFF, FindsSubroutinesBehindWideGaps) {
    GFTestType1Font font;
    font.subrs[50000] = "100 hlineto 100 vlineto return";
    font.glyphs.emplace_back("A", "0 100 hsbw 0 hmoveto 50000 callsubr closepath endchar");
    Conversion(font.Build()).ExpectSameGlyphs();
}

TEST_F(Type1ToCFF, WritesTheValuesThatAreNotUsual) {
    GFTestType1Font source = MakeLetters();
    source.info =
        "/Weight (Bold) def /FullName (Own) def /ItalicAngle -12 def /UnderlinePosition -100 def /UnderlineThickness "
        "50 def /FSType 4 def\n";
    source.entries = "/PaintType 2 def /StrokeWidth 15 def\n";
    source.hints =
        "/BlueValues [-15 0 700 715] def /BlueShift 8 def /BlueScale 0.05 def /StdHW [40] def /StdVW [80] def "
        "/StemSnapV [80 95] def\n";
    const Conversion converted(source.Build());
    using enum GFCFFKey::Code;
    const auto getOperators = [](const GFCFFDict& dict) {
        Codes codes;
        for (int32_t i = 0; i < dict.GetCount(); ++i) codes.push_back(dict.GetOperator(i));
        return codes;
    };
    const GFCFFDict& top = converted.GetTop();
    EXPECT_EQ(getOperators(top), (Codes{kFullName, kWeight, kItalicAngle, kPaintType, kStrokeWidth, kFontBBox,
                                        kCharStrings, kCharset, kPrivate, kPostScript}));
    EXPECT_EQ(GetNumbers(top, kStrokeWidth), std::vector<double>{15});
    EXPECT_EQ(converted.font->GetStrings().GetCount(), 3) << "Bold is a standard string";
    EXPECT_EQ(getOperators(GetPrivate(top)), (Codes{kBlueValues, kBlueScale, kBlueShift, kStdHW, kStdVW, kStemSnapV}));
    EXPECT_EQ(GetNumbers(GetPrivate(top), kBlueValues), (std::vector<double>{-15, 15, 700, 15}));
    EXPECT_NEAR(GetNumbers(GetPrivate(top), kBlueScale)[0], 0.05, 0.0001);

    const GFFont again(ParseFontBytes(converted.bytes));
    EXPECT_EQ(again.GetStemH(), 40);
    EXPECT_EQ(again.GetStemV(), 80);
    EXPECT_NE(converted.bytes.find("/FSType 4 def"), std::string::npos);
}

TEST_F(Type1ToCFF, GivesAGlyphItsLowestCode) {
    GFTestType1Font source = MakeLetters();
    source.encoding =
        "256 array 0 1 255 {1 index exch /.notdef put} for dup 97 /A put dup 66 /A put dup 200 /own.name put readonly";
    const Conversion converted(source.Build());
    EXPECT_EQ(converted.source->charmap->encoding, FT_ENCODING_UNICODE) << "the face stays as it was";
    const GFTestFace face(converted.bytes);
    ASSERT_EQ(FT_Select_Charmap(face.Get(), FT_ENCODING_ADOBE_CUSTOM), 0);
    EXPECT_EQ(FT_Get_Char_Index(face.Get(), 66), 1);
    EXPECT_EQ(FT_Get_Char_Index(face.Get(), 97), 0);
    EXPECT_EQ(FT_Get_Char_Index(face.Get(), 200), 4);
}

TEST_F(Type1ToCFF, BlendsAnInstanceAtItsWeights) {
    const GFFontMMType1 font(GFTestType1Font::MultipleMaster().Parse());
    for (const int32_t weight : {100, 300, 700}) {
        const GFTestFace face(GetProgramAsCFF(font.CreateInstance({{"Weight", weight}})));
        EXPECT_EQ(face.GetName(1), "I");
        EXPECT_EQ(face.GetGlyph(1), (std::vector<long>{weight + 100, 0, 0, weight, 0, weight, 700, 0, 700}));
    }
}

TEST_F(Type1ToCFF, KeepsTheGlyphsAndDictionariesOfAFontForCIDs) {
    for (const bool isHex : {false, true}) {
        GFTestCIDFont source;
        source.isHex = isHex;
        source.entries = "% StartData in a comment\n/XUID [1 11 99] def\n";
        const GFFontType1 font{GFFont(source.Parse())};
        EXPECT_TRUE(font.IsCIDFont());
        EXPECT_EQ(font.GetStemH(), 40);
        EXPECT_EQ(font.GetStemV(), 80);
        EXPECT_TRUE(font.IsForceBold());

        const Conversion converted(source.Build());
        converted.ExpectSameGlyphs();
        EXPECT_EQ(GetProgramAsCFF(font), converted.bytes);
        EXPECT_EQ(GetNumbers(converted.GetTop(), GFCFFKey::kXUID), (std::vector<double>{1, 11, 99}));
        const GFCFFDict& second =
            GetPrivate(GFCFFCast<GFCFFDictIndex>(converted.GetTop().FindOperand(GFCFFKey::kFDArray))->GetDict(1));
        EXPECT_EQ(GetNumbers(second, GFCFFKey::kStdVW), std::vector<double>{60});
        EXPECT_EQ(second.FindOperator(GFCFFKey::kSubrs), -1);

        const GFFontCFF again{GFFont(ParseFontBytes(converted.bytes))};
        EXPECT_TRUE(again.IsCIDFont());
        EXPECT_EQ(again.GetStemV(), 80);
    }
}

TEST_F(Type1ToCFF, KeepsEachGlyphAtItsCID) {
    GFTestCIDFont source;
    source.glyphs = {{9, "0 1 hsbw endchar"}, {9, "0 2 hsbw endchar"}, {1, ""}, source.glyphs[2]};
    const Conversion converted(source.Build());
    const GFTestFace face(converted.bytes);
    EXPECT_EQ(face.GetGlyph(0), std::vector<long>{0});
    EXPECT_EQ(face.GetGlyph(1), std::vector<long>{});
    EXPECT_EQ(face.GetGlyph(2), std::vector<long>{0});
    EXPECT_EQ(face.GetGlyph(3), converted.source.GetGlyph(3));
}

TEST_F(Type1ToCFF, ReadsSloppyNumbersAsFreeTypeDoes) {
    Conversion(
        Replace(Replace(GFTestCIDFont().Build(), "/FDBytes 1 def", "/FDBytes 1def"), "/GDBytes 4", "/GDBytes 2#100"))
        .ExpectSameGlyphs();
}

TEST(GFFontType1, OpensOnlyFontsForCIDsWithTheUsualProcedure) {
    GFTestCIDFont font;
    font.dicts[0].hints = "/RunInt /CCRun def\n";
    EXPECT_TRUE(GFFont::IsCompatible(font.Parse()));
    font.dicts[1].hints = "/RunInt /Other def\n";
    EXPECT_FALSE(GFFont::IsCompatible(font.Parse()));
}

TEST_P(DamagedCIDFont, FailsWithItsCodeAndLeavesTheStream) {
    GFTestCIDFont source;
    if (GetParam().damage) GetParam().damage(source);
    const GFFont font(
        ParseFontBytes(Replace(source.Build(), GetParam().replacement.first, GetParam().replacement.second)));
    std::unique_ptr<GInStream> stream = std::make_unique<GMemoryInStream>(GBuffer("old"));
    const GInStream* before = stream.get();
    GNameKey kind;
    EXPECT_EQ(CodeThrownBy([&] { font.GetFontProgram(stream, kind); }), GetParam().code);
    EXPECT_EQ(stream.get(), before);
}
// The map begins with the FD 0 and the offset 20 of CID 0.
const std::string kFirstEntry = "StartData " + BigEndian(0, 1) + BigEndian(20, 4);
INSTANTIATE_TEST_SUITE_P(
    Fonts, DamagedCIDFont,
    testing::Values(
        DamageCase{"OffsetsFall", nullptr, {kFirstEntry, "StartData " + BigEndian(0, 1) + BigEndian(90, 4)}, 700618},
        DamageCase{"OffsetOutside", nullptr, {kFirstEntry + '\0' + '\0', kFirstEntry + '\0' + '\x7F'}, 700618},
        DamageCase{"ShorterThanLenIV", nullptr, {"/StdHW", "/lenIV 50 def /StdHW"}, 700618},
        DamageCase{"TooManyGlyphs", [](GFTestCIDFont& font) { font.glyphs.resize(65536); }, {}, 700600},
        DamageCase{"TooManyDicts", [](GFTestCIDFont& font) { font.dicts.resize(257); }, {}, 700600},
        DamageCase{
            "Accented", [](GFTestCIDFont& font) { font.glyphs[1].program = "0 0 hsbw 0 0 0 65 66 seac"; }, {}, 700347}),
    testing::PrintToStringParamName());
