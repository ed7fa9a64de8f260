#include "fonts/formats/encodings/GFEncodingSimple.h"

#include <gtest/gtest.h>

#include "fonts/access/GFTestFonts.h"
#include "fonts/formats/cmaps/GFCMapParser.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUnicodeEncoding.h"

namespace {

// Glyph 1 is "A", 2 is "B", 3 is "C".
GFFont OpenLatinFont() {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom('A', {1, 2, 3})}};
    return font.Open();
}
// The same font with names for its glyphs: ".notdef", ".null", "nonmarkingreturn" and "space".
GFFont OpenNamedFont() {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom('A', {1, 2, 3})}};
    font.tables["post"] = Words({2, 0}) + std::string(28, '\0') + Words({4, 0, 1, 2, 3});
    return font.Open();
}
// The same glyphs at the codes 65 to 67 of a symbol font's map.
GFFont OpenSymbolFont() {
    GFTestFont font;
    font.charmaps = {{3, 0, GFTestFont::MapFrom(0xF041, {1, 2, 3})}};
    return font.Open();
}

GFCMapUnicode ReadToUnicode(const char* text) {
    GMemoryInStream stream{GBuffer(text)};
    return GFCMapUnicode(GFParsedStream(GSharedObject<GFParsedStreamImp>(GFCMapParser().Parse(stream))));
}

// The glyphs of a text, "-" for none.
std::string GlyphsOf(GFEncoding& encoding, const char* text) {
    std::string glyphs;
    for (; *text; ++text) {
        int32_t gid = 0;
        glyphs += encoding.GetGID(GCharCode(static_cast<uint8_t>(*text)), gid) ? std::to_string(gid) : "-";
    }
    return glyphs;
}

std::string TextOf(GFEncoding& encoding, const GBuffer& codes) {
    GBuffer text;
    return encoding.ToWinAnsi(codes, text) == GEncoding::kFailed ? "failed" : std::string(text.GetView());
}

}  // namespace

TEST(GFEncodingSimple, ChoosesTheBaseEncoding) {
    enum : int32_t { kTrueType = 1, kSymbolic = 2, kNonsymbolic = 4, kEmbedded = 8, kDifferences = 16 };
    struct {
        int32_t flags;
        const char* given;
        const char* base;
        int32_t charmapKind;
    } cases[] = {
        {0, "WinAnsiEncoding", "WinAnsiEncoding", 2},
        {0, "", "StandardEncoding", 2},
        {kSymbolic, "", "BuiltInEncoding", 2},
        {kEmbedded, "", "BuiltInEncoding", 2},
        {0, "StandardEncoding", "BuiltInEncoding", 2},
        {0, "MacExpertEncoding", "MacExpertEncoding", 2},
        {kTrueType, "", "BuiltInEncoding", 0},
        {kTrueType | kEmbedded, "", "BuiltInEncoding", 2},
        {kTrueType | kNonsymbolic, "MacExpertEncoding", "NoEncoding", 2},
        {kTrueType | kNonsymbolic, "", "StandardEncoding", 2},
        {kTrueType | kSymbolic, "WinAnsiEncoding", "WinAnsiEncoding", 2},
        {kTrueType | kSymbolic, "MacRomanEncoding", "MacRomanEncoding", 2},
        {kTrueType | kSymbolic | kDifferences, "", "WinAnsiEncoding", 2},
    };
    for (const auto& test : cases) {
        GFSimpleFontDescription description;
        description.baseEncoding = test.given;
        description.isTrueType = test.flags & kTrueType;
        description.isSymbolic = test.flags & kSymbolic;
        description.isNonsymbolic = test.flags & kNonsymbolic;
        description.isEmbedded = test.flags & kEmbedded;
        if (test.flags & kDifferences) description.differences.Put('A', "B");
        GFEncodingSimple encoding;
        encoding.BuildFromBaseEncoding(description);
        EXPECT_EQ(encoding.GetBaseEncodingName(), test.base) << test.flags << test.given;
        EXPECT_EQ(encoding.GetLookupFlags(), test.charmapKind) << test.flags << test.given;
    }
}

TEST(GFEncodingSimple, FindsGlyphs) {
    GFDifferences aIsC, aIsDigits, aIsNumber;
    aIsC.Put('a', "C");
    aIsDigits.Put('a', "uni0043");
    aIsNumber.Put('a', "g3");
    struct {
        const char* what;
        GFFont font;
        bool isSymbolic;
        const char* base;
        GFDifferences differences;
        const char* glyphs;  // of "ABa"
    } cases[] = {
        {"by name", OpenLatinFont(), false, "WinAnsiEncoding", {}, "12-"},
        {"by another name", OpenLatinFont(), false, "WinAnsiEncoding", aIsC, "123"},
        {"by a name of digits", OpenLatinFont(), false, "WinAnsiEncoding", aIsDigits, "123"},
        {"by number, since the font has no names", OpenLatinFont(), false, "WinAnsiEncoding", aIsNumber, "123"},
        {"not by number", OpenNamedFont(), false, "WinAnsiEncoding", aIsNumber, "12-"},
        {"by code", OpenSymbolFont(), true, "", {}, "12-"},
        {"by code, whatever the PDF says", OpenSymbolFont(), true, "WinAnsiEncoding", {}, "12-"},
        {"by name, since the font has no such code", OpenLatinFont(), true, "", aIsC, "123"},
        {"by name, though the font has no symbols", OpenLatinFont(), true, "", {}, "12-"},
        {"by code, though the font has no names", OpenSymbolFont(), false, "WinAnsiEncoding", aIsC, "123"},
    };
    for (const auto& test : cases) {
        GFSimpleFontDescription description;
        description.isEmbedded = true;
        description.isSymbolic = test.isSymbolic;
        description.isNonsymbolic = !test.isSymbolic;
        description.baseEncoding = test.base;
        description.differences = test.differences;
        GFEncodingSimple encoding;
        encoding.BuildFromFont(test.font, description);
        EXPECT_EQ(GlyphsOf(encoding, "ABa"), test.glyphs) << test.what;
    }
}

TEST(GFEncodingSimple, HidesMissingGlyphsIfWanted) {
    GFEncodingSimple encoding;
    encoding.SetFont(OpenLatinFont());
    GFGlyph glyph;
    ASSERT_TRUE(encoding.GetCachedGlyph('a', glyph));
    EXPECT_TRUE(glyph.IsSame(encoding.GetFontRef().GetGlyph(0)));
    ASSERT_TRUE(encoding.GetCachedGlyph('A', glyph));
    EXPECT_EQ(glyph.GetAdvanceWidth(), 110);

    encoding.Reset();
    encoding.HideMissingGlyphs(true);
    encoding.SetFont(OpenLatinFont());
    ASSERT_TRUE(encoding.GetCachedGlyph('a', glyph));
    EXPECT_EQ(glyph.GetAdvanceWidth(), 0);
}

TEST(GFEncodingSimple, KnowsWhatItsCodesMean) {
    GFEncodingSimple encoding;
    encoding.SetDifference('a', "Adieresis");
    EXPECT_EQ(TextOf(encoding, "ab"),
              "\xC4"
              "b");
    encoding.SetToUnicode(ReadToUnicode("2 beginbfchar <62> <0058> <63> <00660069> endbfchar"));
    EXPECT_EQ(TextOf(encoding, "bc"), "Xfi");
    encoding.SetDifference('d', "f_f_i.alt");
    encoding.SetDifference('e', "uni0041");
    EXPECT_EQ(TextOf(encoding, "de"), "ffiA");
    encoding.SetDifference('f', "a65");  // a letter that TeX drew, not a dingbat
    EXPECT_EQ(TextOf(encoding, "f"), "?");
    encoding.SetBaseEncoding("SymbolEncoding");
    GBuffer name;
    EXPECT_TRUE(encoding.GetGlyphNameOfByte('g', name));
    EXPECT_EQ(name, "gamma");
    encoding.SetBaseEncoding("ZapfDingbatsEncoding");
    EXPECT_TRUE(encoding.GetGlyphNameOfByte('!', name));
    EXPECT_EQ(name, "a1");

    uint8_t code = 0;
    encoding.SetBaseEncoding("WinAnsiEncoding");
    EXPECT_TRUE(encoding.GetByteForGlyphName("Adieresis", code));
    EXPECT_EQ(code, 'a');
    EXPECT_FALSE(encoding.GetByteForGlyphName("a", code));
}

TEST(GFEncodingSimple, TakesTextFromOtherEncodings) {
    GFEncodingSimple source, target;
    source.SetDifference('1', "Adieresis");
    target.SetDifference('2', "Adieresis");
    GBuffer out;
    EXPECT_EQ(target.ConvertFrom("1B", &source, out), GEncoding::kExact);
    EXPECT_EQ(out, "2B");
    EXPECT_EQ(target.ConvertFrom("\xC4", GWinAnsiEncoding::GetGlobal(), out), GEncoding::kExact);
    EXPECT_EQ(out, "2");
    EXPECT_EQ(target.ConvertFrom("2", GWinAnsiEncoding::GetGlobal(), out), GEncoding::kSubstituted);
    EXPECT_EQ(out, "?");
    // Between encodings of one font, the glyph counts.
    source.SetFont(OpenLatinFont());
    target.SetFont(source.GetFontRef());
    source.SetDifference('x', "C");
    EXPECT_EQ(target.ConvertFrom("x", &source, out), GEncoding::kExact);
    EXPECT_EQ(out, "C");
}

TEST(GFEncodingSimple, WritesOnlyWhatItReadsAndDraws) {
    // "A" to "D" are the codes "!" to "$". The glyph of the last one is empty.
    GFTestFont font;
    font.glyphs = 5;
    font.tables["loca"] = Words({0, 0, 17, 34, 51, 51});
    font.charmaps = {{1, 0, GFTestFont::MapFrom('!', {1, 2, 3, 4})}};
    GFSimpleFontDescription description;
    description.isTrueType = description.isSymbolic = description.isEmbedded = true;
    description.toUnicode = ReadToUnicode("1 beginbfrange <21> <24> <0041> endbfrange");
    GFEncodingSimple encoding, source;
    encoding.BuildFromFont(font.Open(), description);
    for (GEncoding* from : {static_cast<GEncoding*>(&source), static_cast<GEncoding*>(GWinAnsiEncoding::GetGlobal())}) {
        GBuffer out;
        EXPECT_EQ(encoding.ConvertFrom("BC", from, out), GEncoding::kExact);
        EXPECT_EQ(out, "\"#");
        EXPECT_NE(encoding.ConvertFrom("!", from, out), GEncoding::kExact);
        EXPECT_NE(encoding.ConvertFrom("D", from, out), GEncoding::kExact);
    }
    EXPECT_EQ(encoding.CheckGlyph(GCharCode(uint8_t{'#'})), 0);
    EXPECT_EQ(encoding.CheckGlyph(GCharCode(uint8_t{'$'})), 2);
    EXPECT_EQ(encoding.CheckGlyph(GCharCode(uint8_t{'%'})), 2);
    encoding.SetToUnicode(ReadToUnicode("2 beginbfchar <24> <0020> <25> <0020> endbfchar"));
    EXPECT_EQ(encoding.CheckGlyph(GCharCode(uint8_t{'$'})), 0);
    EXPECT_EQ(encoding.CheckGlyph(GCharCode(uint8_t{'%'})), 0);
}

TEST(GFEncodingSimple, KnowsCharactersThatAreSpeltInDigits) {
    const struct {
        const char* name;
        GBuffer text;
    } cases[] = {{"u1D400", GBuffer("\x35\xD8\x00\xDC", 4)}, {"uni0416", GBuffer("\x16\x04", 2)}};
    for (const auto& c : cases) {
        GFEncodingSimple encoding;
        encoding.SetDifference('a', c.name);
        GBuffer converted;
        encoding.ToUnicode("a", converted);
        EXPECT_EQ(converted, c.text) << c.name;
        EXPECT_EQ(encoding.ConvertFrom(c.text, GUnicodeEncoding::GetGlobal(), converted), GEncoding::kExact) << c.name;
        EXPECT_EQ(converted, "a") << c.name;
    }
}

TEST(GFEncodingSimple, KnowsSymbolByTheFontsOwnName) {
    GFTestFont font;
    font.tables["name"] = Words({0, 1, 18, 1, 0, 0, 6, 6, 0}) + "Symbol";
    GFSimpleFontDescription description;
    description.fontName = "Other";
    description.isEmbedded = true;
    GFEncodingSimple encoding;
    encoding.BuildFromFont(font.Open(), description);
    EXPECT_EQ(encoding.GetLookupFlags(), 1);
}
