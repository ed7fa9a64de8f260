#include "fonts/access/programs/GFFont.h"

#include <freetype/freetype.h>
#include <gtest/gtest.h>

#include <cmath>

#include "fonts/access/GFModule.h"
#include "fonts/access/GFTestFonts.h"
#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "fonts/access/programs/GFFontImp.h"
#include "fonts/access/programs/GFFontPrograms.h"
#include "fonts/access/programs/GFFontTrueType.h"
#include "fonts/access/programs/GFFontType1.h"
#include "foundation/encodings/GCharCode.h"
#include "platform/files/TestFolder.h"

namespace {

const GPathName kHelvetica = "/usr/share/fonts/type1/urw-base35/NimbusSans-Regular.t1";
const GPathName kHelveticaOpenType = "/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf";
const GPathName kDejaVu = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";

int32_t GetGID(const GFFont& font, uint16_t unicode, int32_t charmapKind = 0) {
    int32_t gid = 0;
    font.GetGIDForUnicode(GCharCode(unicode), charmapKind, gid);
    return gid;
}

// The end points of all segments, which stay where they are when a curve is written in another form.
std::vector<GPoint> GetEndPoints(const GPathData& path) {
    std::vector<GPoint> points;
    for (GPathDataIterator i(path); i.Next();) {
        if (i.GetOpcode() == GPathOpcode::MoveTo || i.GetOpcode() == GPathOpcode::LineTo)
            points.push_back(i.GetPoint());
        if (i.GetOpcode() == GPathOpcode::CurveTo) points.push_back(i.GetPoint3());
    }
    return points;
}

struct FontCase {
    const char* name;
    GPathName path;
};
void PrintTo(const FontCase& test, std::ostream* out) {
    *out << test.name;
}
class AllGlyphs : public testing::TestWithParam<FontCase> {};

}  // namespace

// Every point that the font puts on a curve lies in the outline.
TEST_P(AllGlyphs, HaveTheOutlinesAndAdvancesOfTheFont) {
    constexpr double kTolerance = 2;
    FT_Library library;
    FT_Face face;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    ASSERT_EQ(FT_New_Face(library, GetParam().path.GetSystemPath(), 0, &face), 0);
    const double scale = 1000.0 / face->units_per_EM;

    const GFFont font{GFParsedStream(GetParam().path)};
    ASSERT_EQ(font.GetGlyphCount(), face->num_glyphs);
    int32_t drawn = 0;
    for (int32_t gid = 0; gid < font.GetGlyphCount(); ++gid) {
        const GFGlyph glyph = font.GetGlyph(gid);
        ASSERT_EQ(FT_Load_Glyph(face, static_cast<FT_UInt>(gid), FT_LOAD_NO_SCALE), 0);
        ASSERT_NEAR(glyph.GetAdvanceWidth(), static_cast<double>(face->glyph->metrics.horiAdvance) * scale, kTolerance);
        const std::vector<GPoint> points = GetEndPoints(glyph.GetOutline());
        const FT_Outline& outline = face->glyph->outline;
        for (int32_t i = 0, contour = 0; i < outline.n_points; ++i) {
            // Points that stand alone are marks for the hinting.
            const int32_t start = contour > 0 ? outline.contours[contour - 1] + 1 : 0;
            const bool isAlone = outline.contours[contour] == start;
            if (i == outline.contours[contour]) ++contour;
            if (isAlone || FT_CURVE_TAG(outline.tags[i]) != FT_CURVE_TAG_ON) continue;
            const double x = static_cast<double>(outline.points[i].x) * scale;
            const double y = static_cast<double>(outline.points[i].y) * scale;
            const bool found = std::any_of(points.begin(), points.end(), [&](GPoint p) {
                return std::fabs(p.x - x) <= kTolerance && std::fabs(p.y - y) <= kTolerance;
            });
            ASSERT_TRUE(found) << "glyph " << gid << " at " << x << ", " << y;
        }
        drawn += !points.empty();
    }
    EXPECT_GT(drawn, font.GetGlyphCount() / 2);
    FT_Done_FreeType(library);
}
INSTANTIATE_TEST_SUITE_P(Fonts, AllGlyphs,
                         testing::Values(FontCase{"Type1", kHelvetica}, FontCase{"OpenType", kHelveticaOpenType},
                                         FontCase{"TrueType", kDejaVu}),
                         testing::PrintToStringParamName());

TEST(GFFont, KnowsItsFormat) {
    const GFKinds& kinds = GFKinds::Get();
    const GFFont type1{GFParsedStream(kHelvetica)};
    const GFFont openType{GFParsedStream(kHelveticaOpenType)};
    EXPECT_TRUE(type1.GetKind() == kinds.fontType1);
    EXPECT_TRUE(openType.GetKind() == kinds.fontOTFCFF);
    EXPECT_TRUE(GFTestFont().Open().GetKind() == kinds.fontTrueType);
    EXPECT_TRUE(GFFontCFF::IsCompatible(openType));
    EXPECT_FALSE(GFFontCFF::IsCompatible(type1));
    EXPECT_EQ(CodeThrownBy([&] { GFFontOTFCFF{type1}; }), kGFNotCFF);
    EXPECT_EQ(CodeThrownBy([] { GFFont().GetGlyphCount(); }), kGFNoData);
}

TEST(GFFont, HandlesKeepWhatTheyCannotReplace) {
    GFFont font = GFTestFont().Open();
    EXPECT_EQ(CodeThrownBy([&] { font.Assign(GFParsedStream(GPathName())); }), kGFFormatNotSupported);
    EXPECT_EQ(font.GetGlyphCount(), 4);
    font = *&font;
    EXPECT_EQ(font.GetUseCount(), 1);
    font.Assign(GFParsedStream());
    EXPECT_TRUE(font.IsEmpty());
}

TEST(GFFont, GivesGlyphsOfRestrictedFontsOnlyUnderAnUnlock) {
    const GFFont font = GFTestFont().Open();
    font.GetGlyph(1);
    const GFFont restricted(font, true);
    EXPECT_EQ(CodeThrownBy([&] { font.GetGlyph(1); }), kGFGlyphAccessNotAllowed);
    {
        GFGlyphAccessUnlock unlock(font);
        EXPECT_EQ(restricted.GetGlyph(1).GetAdvanceWidth(), 110);
    }
    EXPECT_EQ(CodeThrownBy([&] { font.GetGlyph(1); }), kGFGlyphAccessNotAllowed);
    EXPECT_EQ(font.GetMaxWidth(), 1000);
}

TEST(GFFont, ReplacesGlyphsThatCannotBeRead) {
    GFTestFont damaged;
    damaged.tables["loca"] = Words({0, 0, 17, 34, 36});
    const GFFont font = damaged.Open();
    EXPECT_TRUE(font.GetGlyph(3).IsSame(font.GetGlyph(0)));
    EXPECT_EQ(CodeThrownBy([&] { font.GetGlyph(4); }), kGFGlyphNotFound);
    EXPECT_EQ(CodeThrownBy([&] { font.GetGlyph(-1); }), kGFGlyphNotFound);
}

TEST(GFFont, MeasuresStems) {
    EXPECT_EQ(GFFont(GFParsedStream(kHelvetica)).GetStemV(), 93);
    EXPECT_EQ(GFFont(GFParsedStream(kHelveticaOpenType)).GetStemV(), 93);
    EXPECT_EQ(GFTestFont().Open().GetStemV(), 100) << "no letter to measure";
}

// FreeType gives this font no units to the font size.
TEST(GFFontCFF, ToleratesASenselessMatrix) {
    using namespace std::literals;
    const std::string real = "\x1E\x1A\x52\x58\x78\x90\x62\x5C\x5F"s;  // 1.52587890625E-5
    const std::string matrix = real + "\x8B\x8B" + real + "\x8B\x8B\x0C\x07";
    const std::string square = "\x8B\x8B\x15\xEF\x06\xEF\x07\x27\x06\x0E";  // from the origin, with the side 100
    const auto list = [](const std::string& item) { return "\0\1\1\1"s + static_cast<char>(item.size() + 1) + item; };
    const std::string start = "\1\0\4\1"s + list("Tiny");
    const size_t glyphsAt = start.size() + list(matrix + "\x8B\x11").size() + 4;
    std::string font = start + list(matrix + static_cast<char>(glyphsAt + 139) + "\x11") + "\0\0\0\0"s;
    font += "\0\2\1\1\2"s + static_cast<char>(square.size() + 2) + "\x0E" + square;
    GMemoryInStream stream(GBuffer{std::string_view(font)});
    const GFFontCFF opened(GFFont{GFParsedStream(stream)});
    EXPECT_FALSE(opened.IsCIDFont());
    EXPECT_EQ(opened.GetGlyph(1).GetBBox(), (GRect{0, 0, 100, 100}));
}

TEST(GFFont, RefusesUsesByItsFlags) {
    struct {
        int32_t flags;
        const char* allowed;  // for the uses 1 to 5
    } const cases[] = {
        {0x0000, "yyyyy"}, {0x0002, "nnnny"}, {0x0004, "ynyny"}, {0x0008, "yyyyy"}, {0x000C, "yyyyy"},
        {0x0100, "yynny"}, {0x0200, "nnnny"}, {0x0102, "yynny"}, {0x0006, "ynyny"}, {0x0011, "yyyyy"},
    };
    for (const auto& [flags, allowed] : cases) {
        std::string answers;
        for (uint32_t use = 1; use <= 5; ++use) answers += GFIsEmbeddingAllowed(flags, use) ? 'y' : 'n';
        EXPECT_EQ(answers, allowed) << flags;
    }
}

TEST(GFFontTrueType, ChoosesBetweenItsMaps) {
    // Of the Macintosh map, a few contradictions are taken for mistakes, many for another font.
    const auto open = [](int32_t contradictions) {
        GFTestFont font;
        font.glyphs = 200;
        std::vector<int32_t> windows, macintosh;
        for (int32_t i = 0; i < 60; ++i) {
            windows.push_back(1 + i);
            macintosh.push_back(i < contradictions ? 1 + (i + 1) % contradictions : 1 + i);
        }
        macintosh.push_back(100);  // "}", which only this map has
        font.charmaps = {{1, 0, GFTestFont::MapFrom('A', macintosh)}, {3, 1, GFTestFont::MapFrom('A', windows)}};
        return font.Open();
    };
    for (const int32_t kind : {0, 1, 2}) {
        EXPECT_EQ(GetGID(open(25), 'A', kind), 1);
        EXPECT_EQ(GetGID(open(25), '}', kind), 100);
    }
    const GFFont apart = open(26);
    EXPECT_EQ(GetGID(apart, 'A', 0), 1);
    EXPECT_EQ(GetGID(apart, 'A', 1), 2);
    EXPECT_EQ(GetGID(apart, 'A', 2), 1);
    EXPECT_EQ(GetGID(apart, '}', 0), -1);
    EXPECT_EQ(GetGID(apart, '}', 2), 100);
    EXPECT_EQ(apart.GetCharmapKind(), 1);
}

// Glyph 1 is an "A" that is called "B". Only the name of glyph 2 tells its character.
TEST(GFFontTrueType, BelievesItsMapBeforeItsNames) {
    GFTestFont font;
    font.charmaps = {{1, 0, GFTestFont::MapFrom('A', {1})}};
    font.tables["post"] = Words({2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0, 37, 258, 0}) + "\7uni0411";
    const GFFont opened = font.Open();
    EXPECT_EQ(opened.GetCharmapKind(), 2);
    for (const int32_t kind : {0, 1, 2}) {
        EXPECT_EQ(GetGID(opened, 'A', kind), 1) << kind;
        EXPECT_EQ(GetGID(opened, 0x411, kind), 2) << kind;
    }
    GCharCode code;
    ASSERT_TRUE(opened.GetUnicode(1, 0, code));
    EXPECT_EQ(code, GCharCode(uint16_t{'A'}));
}

TEST(GFFontTrueType, PrefersSymbolsInItsOwnEncoding) {
    GFTestFont font;
    font.charmaps = {{1, 0, GFTestFont::MapFrom('a', {1, 2})}, {3, 0, GFTestFont::MapFrom(0xF061, {2, 3})}};
    GArray<int32_t> gids;
    ASSERT_TRUE(font.Open().GetBuiltInEncoding(gids));
    EXPECT_EQ(gids['a'], 2);
    EXPECT_EQ(gids['b'], 3);
    EXPECT_EQ(gids['c'], -1);
    EXPECT_EQ(font.Open().GetCharmapKind(), 2);
    font.charmaps = {{3, 1, GFTestFont::MapFrom('a', {1, 2})}};
    EXPECT_FALSE(font.Open().GetBuiltInEncoding(gids));
}

TEST(GFFontTrueType, GivesGlyphsTheUsualOfTheirCharacters) {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom(0x3A9, {1})}, {0, 3, GFTestFont::MapFrom(0x2126, {1})}};
    const GFFont opened = font.Open();
    GCharCode code;
    ASSERT_TRUE(opened.GetUnicode(1, 0, code));
    EXPECT_EQ(code, GCharCode(uint16_t{0x3A9})) << "the first map decides";
    font.charmaps = {{3, 1, GFTestFont::MapFrom('A', {1, 2, 1})}};
    ASSERT_TRUE(font.Open().GetUnicode(1, 0, code));
    EXPECT_EQ(code, GCharCode(uint16_t{'A'}));
}

// "vert": glyph 1 becomes 2, by a list of substitutes.
TEST(GFFontTrueType, TurnsGlyphsForVerticalWriting) {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom('A', {1})}};
    const std::string features = Words({1, 'v' << 8 | 'e', 'r' << 8 | 't', 8, 0, 1, 0});
    const std::string lookups = Words({1, 4, 1, 0, 1, 8, 2, 8, 1, 2, 1, 1, 1});
    font.tables["GSUB"] = Words({1, 0, 0, 10, 24}) + features + lookups;
    const GFFontTrueType opened(font.Open());
    EXPECT_EQ(opened.GetVerticalGID(1, 1), 2);
    EXPECT_EQ(opened.GetVerticalGID(1, 0), 1);
    EXPECT_EQ(opened.GetVerticalGID(3, 1), 3);
    GCharCode code;
    ASSERT_TRUE(opened.GetUnicode(2, 0, code));
    EXPECT_EQ(code, GCharCode(uint16_t{'A'}));
    EXPECT_EQ(GetGID(opened, 'A'), 1);
}

// Each asks for hours of work or gigabytes.
TEST(GFFontTrueType, EndsWithHostileTables) {
    GFTestFont font;
    // One glyph for each code that 32 bits can write.
    const std::string everything = Words({13, 0, 0, 28, 0, 0, 0, 1, 0, 0, 0xFFFF, 0xFFFE, 0, 1});
    for (int32_t encoding : {1, 10}) font.charmaps.push_back({3, encoding, everything});
    GCharCode code;
    EXPECT_TRUE(font.Open().GetUnicode(1, 0, code));
    EXPECT_EQ(GetGID(font.Open(), 'A'), 1);

    // Each glyph consists of a hundred times the one before.
    GFTestFont tower;
    tower.glyphs = 6;
    std::string glyf;
    std::vector<int32_t> loca = {0, 0};
    for (int32_t gid = 1; gid < tower.glyphs; ++gid) {
        glyf += Words({0xFFFF, 0, 0, 0, 0});
        for (int32_t i = 0; i < 100; ++i) glyf += Words({i < 99 ? 0x22 : 0x02, gid - 1, 0});
        loca.push_back(static_cast<int32_t>(glyf.size()) / 2);
    }
    tower.tables = {{"glyf", glyf}, {"loca", Words(loca)}};
    tower.tables["maxp"] = Words({1, 0, tower.glyphs, 4, 1, 100, 100, 1, 0, 0, 0, 0, 0, 0, 100, 100});
    EXPECT_TRUE(tower.Open().GetGlyph(5).GetOutline().IsEmpty());

    // 30,000 subtables in one place, each with all glyphs.
    std::vector<int32_t> lookup = {1, 4, 1, 0, 30000};
    lookup.resize(lookup.size() + 30000, 60006);
    const std::string subtable = Words({1, 6, 1, 2, 1, 0, 0xFFFF, 0});
    font.charmaps.resize(1);
    font.tables["GSUB"] =
        Words({1, 0, 0, 10, 24, 1, 'v' << 8 | 'e', 'r' << 8 | 't', 8, 0, 1, 0}) + Words(lookup) + subtable;
    EXPECT_EQ(GFFontTrueType(font.Open()).GetVerticalGID(1, 1), 2);
}

TEST(GFFontCollection, OpensItsFontsAndEmbedsThemAlone) {
    using namespace std::literals;
    const std::string file = "ttcf\0\1\0\0\0\0\0\2\0\0\0\24\0\0\0\24"s + GFTestFont().Build(20);
    GMemoryInStream stream(GBuffer{std::string_view(file)});
    const GFFontCollection collection{GFParsedStream(stream)};
    ASSERT_EQ(collection.GetCount(), 2);
    EXPECT_TRUE(collection.GetFont(1).IsSame(collection.GetFont(1)));
    EXPECT_EQ(CodeThrownBy([&] { collection.GetFont(2); }), kGFFontNotFound);
    std::unique_ptr<GInStream> program;
    GNameKey kind;
    collection.GetFont(1).GetFontProgram(program, kind);
    const GFFont alone{GFParsedStream(*program)};
    EXPECT_EQ(alone.GetGlyph(2).GetOutline(), collection.GetFont(0).GetGlyph(2).GetOutline());
}

TEST(GFFont, TakesItsStyleFromTheTables) {
    struct {
        int32_t serifStyle;
        bool isSerif;
        bool isScript;
    } const cases[] = {{0x05, true, false},  {0x0A, false, true},  {0x85, true, false},
                       {0x45, false, false}, {0x0D, false, false}, {0x8D, true, false}};
    for (const auto& [serifStyle, isSerif, isScript] : cases) {
        GFTestFont font;
        font.tables["PCLT"] = Words({1}) + std::string(52, '\0');
        font.tables["PCLT"][52] = static_cast<char>(serifStyle);
        EXPECT_EQ(font.Open().IsSerif(), isSerif) << serifStyle;
        EXPECT_EQ(font.Open().IsScript(), isScript) << serifStyle;
    }
}

TEST(GFFontType1, EmbedsHexadecimalProgramsAsBytes) {
    const std::string zeros = std::string(200, '0') + "\n" + std::string(312, '0') + "\ncleartomark";
    const std::string text = "%!PS-AdobeFont eexec\r\n";
    const std::string clean = "%!PS-AdobeFont eexec\n\xAB\xCD\xEF\x01" + zeros;
    EXPECT_EQ(GFCleanType1(GBuffer(std::string_view(text + "ABcd\nEF01" + zeros))).GetView(), clean);
    EXPECT_EQ(GFCleanType1(GBuffer(std::string_view(clean))).GetView(), clean);
    int32_t lengths[3] = {};
    ASSERT_TRUE(GFGetType1Lengths(GBuffer(std::string_view(clean)), lengths[0], lengths[1], lengths[2]));
    EXPECT_EQ(lengths[0], 21);
    EXPECT_EQ(lengths[1], 4);
}

TEST(GFFontType1, EmbedsWithoutSegmentHeaders) {
    std::unique_ptr<GInStream> program;
    GNameKey kind;
    const GFFont font{GFParsedStream(GPathName("/usr/share/fonts/X11/Type1/NimbusSans-Regular.pfb"))};
    font.GetFontProgram(program, kind);
    int32_t lengths[3] = {};
    ASSERT_TRUE(GFFontType1::GetSegmentLengths(*program, lengths[0], lengths[1], lengths[2]));
    EXPECT_GT(lengths[1], 10000);
    EXPECT_GT(lengths[2], 500);
    EXPECT_TRUE(kind == GFKinds::Get().fontType1);
    const GFFont again{GFParsedStream(*program)};
    EXPECT_EQ(again.GetGlyphCount(), font.GetGlyphCount());
}

TEST(GFFreeTypeException, TellsWhatFreeTypeMeans) {
    ASSERT_TRUE(GFInitialize());
    EXPECT_EQ(GFFreeTypeException(6).GetFullMessageText(), GString("freetype internal error 6, invalid argument"));
    EXPECT_EQ(GFFreeTypeException(-1).GetFullMessageText(), GString("freetype internal error -1"));
    GFTerminate();
}
