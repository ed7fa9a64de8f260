#include "fonts/formats/encodings/GFEncodingComposite.h"

#include <gtest/gtest.h>

#include "fonts/access/GFTestFonts.h"
#include "fonts/access/finding/GFParsedStreamManager.h"
#include "fonts/formats/cmaps/GFCMapParser.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GString.h"

namespace {

GFParsedStream ReadCMap(const std::string& text) {
    GMemoryInStream stream{GBuffer(std::string_view(text))};
    return GFParsedStream(GSharedObject<GFParsedStreamImp>(GFCMapParser().Parse(stream)));
}

// Glyph 1 is "A", 2 is "B", 3 is "C".
GFFont OpenLatinFont() {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom('A', {1, 2, 3})}};
    return font.Open();
}

GFEncodingComposite MakeIdentity() {
    GFEncodingComposite encoding;
    GFCMapCID cmap;
    GFCMapCID::FindBuiltIn("Identity-H", cmap);
    encoding.SetCMap(cmap);
    encoding.SetCIDSystemInfo("Adobe", "Identity", 0);
    encoding.SetFont(OpenLatinFont());
    return encoding;
}

// -1 for none.
int32_t GIDOf(GFEncodingComposite& encoding, int32_t cid) {
    int32_t gid = 0;
    return encoding.GetGIDForCID(cid, gid) ? gid : -1;
}

// Knows the CMaps of a collection in which the CIDs 34 to 36 are "A" to "C".
class Collection : public GFParsedStreamManager {
  public:
    bool Find(const GString& name, GNameKey, GFParsedStream& out, bool) override {
        asked += std::string(name.EncodeToBuffer(GString("x").GetEncoding()).GetView()) + " ";
        if (!(name == "Adobe-Japan1-UCS2")) return false;
        out = ReadCMap("1 beginbfrange <0022> <0024> <0041> endbfrange");
        return true;
    }
    std::string asked;
};

}  // namespace

TEST(GFEncodingComposite, DrawsNothingWithoutACMap) {
    GFEncodingComposite encoding;
    EXPECT_TRUE(encoding.IsEmptyFallback());
    GBuffer text;
    EXPECT_EQ(encoding.ToUnicode("A", text), GEncoding::kFailed);
    EXPECT_EQ(encoding.ToUnicode("", text), GEncoding::kExact);
    encoding.Reset();
    EXPECT_THROW(encoding.GetWritingMode(), GFException);
}

TEST(GFEncodingComposite, FindsGlyphsByMap) {
    GFEncodingComposite encoding = MakeIdentity();
    EXPECT_EQ(GIDOf(encoding, 3), 3);
    EXPECT_EQ(GIDOf(encoding, 4), -1);  // beyond the font
    encoding.SetCIDToGIDMap(std::make_unique<GFCIDToGIDMap>(GBuffer("\0\0\0\2\0\1\1\0\0", 9)));
    EXPECT_EQ(GIDOf(encoding, 1), 2);
    EXPECT_EQ(GIDOf(encoding, 2), 1);
    EXPECT_EQ(GIDOf(encoding, 3), -1);
    EXPECT_EQ(GIDOf(encoding, 4), -1);
    EXPECT_EQ(GIDOf(encoding, 1 << 30), -1);
    GCharCode code;
    EXPECT_TRUE(encoding.GetCodeForGID(2, code));
    EXPECT_EQ(code, GCharCode(1, 2));
}

TEST(GFEncodingComposite, FindsGlyphsByText) {
    GFEncodingComposite encoding = MakeIdentity();
    encoding.SetGlyphsFromText(true);
    EXPECT_EQ(GIDOf(encoding, 1), -1);
    EXPECT_EQ(GIDOf(encoding, 37), 2);  // where most fonts have their "B"
    encoding.SetToUnicode(GFCMapUnicode(ReadCMap("1 beginbfchar <0001> <0043> endbfchar")));
    EXPECT_EQ(GIDOf(encoding, 1), 3);

    Collection collection;
    encoding.Create(collection, "Adobe", "Japan1", 2, 1);
    EXPECT_EQ(collection.asked, "Adobe-Japan1-UCS2 UniJIS-UTF16-V ");
    EXPECT_EQ(GIDOf(encoding, 35), 2);
    EXPECT_EQ(GIDOf(encoding, 1), -1);
    encoding.BuildCIDToGIDMap();
    EXPECT_EQ(GIDOf(encoding, 36), 3);
    EXPECT_EQ(GIDOf(encoding, 1), 0);

    // Codes that are characters need no collection.
    encoding.SetCIDToGIDMap(nullptr);
    encoding.SetCMap(GFCMapCID(ReadCMap("/CMapName /UniJIS-UCS2-H def 1 begincidrange <0041> <0043> 700 endcidrange")));
    EXPECT_EQ(GIDOf(encoding, 701), 2);
}

TEST(GFEncodingComposite, KnowsWhatItsCodesMean) {
    GFEncodingComposite encoding = MakeIdentity();
    GBuffer text, code;
    EXPECT_EQ(encoding.ToUnicode(GBuffer("\0\1\0\2", 4), text), GEncoding::kExact);  // the font knows
    EXPECT_EQ(text, GBuffer("A\0B\0", 4));
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('B', code));
    EXPECT_EQ(code, GBuffer("\0\2", 2));
    encoding.SetToUnicode(GFCMapUnicode(ReadCMap("1 beginbfchar <0001> <0058> endbfchar")));
    EXPECT_EQ(encoding.ToUnicode(GBuffer("\0\1\0\x9", 4), text), GEncoding::kSubstituted);
    EXPECT_EQ(text, GBuffer("X\0?\0", 4));
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('X', code));
    EXPECT_EQ(code, GBuffer("\0\1", 2));
    EXPECT_FALSE(encoding.UnicodeToCodeBytes('Y', code));
}

TEST(GFEncodingComposite, WritesCodesThatItReadsAgain) {
    GFEncodingComposite encoding = MakeIdentity();
    GBuffer code;
    // The first is no code of two bytes.
    encoding.SetToUnicode(GFCMapUnicode(ReadCMap("2 beginbfchar <07> <0042> <0002> <0042> endbfchar")));
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('B', code));
    EXPECT_EQ(code, GBuffer("\0\2", 2));
    encoding.ClearToUnicode();
    encoding.SetGlyphsFromText(true);
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('B', code));
    EXPECT_EQ(code, GBuffer("\0\x25", 2));
    EXPECT_FALSE(encoding.UnicodeToCodeBytes('X', code));

    // In a collection that has the letter under several numbers.
    Collection collection;
    encoding.Create(collection, "Adobe", "Japan1", 2, 0);
    encoding.SetCMap(
        GFCMapCID(ReadCMap("1 begincodespacerange <00> <7F> endcodespacerange 1 begincidchar <42> 35 endcidchar")));
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('B', code));
    EXPECT_EQ(code, "B");
}

TEST(GFEncodingComposite, WritesOnlyWhatAllCanReadAndSee) {
    GFEncodingComposite encoding = MakeIdentity();
    GBuffer code;
    encoding.SetToUnicode(GFCMapUnicode(ReadCMap("1 beginbfrange <0001> <0002> <0041> endbfrange")));
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('A', code));
    EXPECT_FALSE(encoding.UnicodeToCodeBytes('C', code));  // only the font knows
    encoding.SetCIDToGIDMap(std::make_unique<GFCIDToGIDMap>(GBuffer("\0\0\0\0\0\2", 6)));
    EXPECT_FALSE(encoding.UnicodeToCodeBytes('A', code));  // has the glyph for missing ones
    EXPECT_TRUE(encoding.UnicodeToCodeBytes('B', code));
}

TEST(GFEncodingComposite, CopiesNumbersOnlyWhereTheyMeanTheSame) {
    GFEncodingComposite source = MakeIdentity(), target = MakeIdentity();
    source.SetToUnicode(GFCMapUnicode(ReadCMap("1 beginbfrange <0001> <0003> <0041> endbfrange")));
    target.SetToUnicode(GFCMapUnicode(ReadCMap("1 beginbfrange <0002> <0003> <0041> endbfrange")));
    for (GFEncodingComposite* encoding : {&source, &target}) {
        encoding->SetCIDSystemInfo("Adobe", "UCS", 0);
        encoding->SetCIDToGIDMap(std::make_unique<GFCIDToGIDMap>());
    }
    GBuffer out;
    EXPECT_EQ(target.ConvertFrom(GBuffer("\0\1", 2), &source, out), GEncoding::kExact);
    EXPECT_EQ(out, GBuffer("\0\2", 2));
    EXPECT_EQ(target.ConvertFrom(GBuffer("\0\3", 2), &source, out), GEncoding::kSubstituted);
}

TEST(GFEncodingComposite, KeepsCharactersOfTwoUnitsTogether) {
    GFTestFont font;
    font.charmaps = {{3, 10, Words({12, 0, 0, 28, 0, 0, 0, 1, 2, 0x0B9F, 2, 0x0B9F, 0, 2})}};  // U+20B9F is glyph 2
    const GBuffer pair("\x42\xD8\x9F\xDF");
    GFEncodingComposite encoding = MakeIdentity();
    encoding.SetFont(font.Open());
    const auto expectBothWays = [&](const GBuffer& code) {
        GBuffer converted;
        EXPECT_EQ(encoding.ToUnicode(code, converted), GEncoding::kExact);
        EXPECT_EQ(converted, pair);
        EXPECT_EQ(encoding.ConvertFrom(pair, GUnicodeEncoding::GetGlobal(), converted), GEncoding::kExact);
        EXPECT_EQ(converted, code);
    };
    expectBothWays(GBuffer("\0\2", 2));

    encoding.SetToUnicode(GFCMapUnicode(ReadCMap("1 beginbfchar <0007> <D842DF9F> endbfchar")));
    EXPECT_EQ(GIDOf(encoding, 7), 2);
    expectBothWays(GBuffer("\0\7", 2));

    encoding.ClearToUnicode();
    encoding.SetCIDSystemInfo("Adobe", "Japan1", 4);
    encoding.SetCMap(
        GFCMapCID(ReadCMap("/CMapName /UniJIS-UTF16-H def 1 begincidchar <D842DF9F> 13803 endcidchar "
                           "1 begincodespacerange <D800DC00> <DBFFDFFF> endcodespacerange")));
    EXPECT_EQ(GIDOf(encoding, 13803), 2);
    expectBothWays("\xD8\x42\xDF\x9F");
}
