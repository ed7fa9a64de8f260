#include "foundation/encodings/GEncoding.h"

#include <gmock/gmock.h>

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GSimpleEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GUnits16.h"

namespace {

using Units = std::u16string;

GBuffer ToBuffer(const Units& units) {
    return GBuffer(units.data(), static_cast<int32_t>(2 * units.size()));
}

Units ToUnits(const GBuffer& utf16) {
    Units units;
    GUnits16 view(utf16);
    for (int32_t i = 0; i < view.GetCount(); ++i) units += static_cast<char16_t>(view[i]);
    return units;
}

TEST(GEncoding, DecodesBytes) {
    const struct {
        GEncoding* encoding;
        const char* bytes;
        Units units;
        int32_t status;
    } cases[] = {
        {GWinAnsiEncoding::GetGlobal(), "\x80\x81\xA0\xAD", u"\u20AC\u2022\u0020\u002D", 1},
        {GPDFDocEncoding::GetGlobal(), "\x18\x87\x8A\xA0", u"\u02D8\u2044\u002D\u20AC", 1},
        {GPDFDocEncoding::GetGlobal(), "a\x9F", u"a@", 2},
        {GMacRomanEncoding::GetGlobal(), "\xDB\xCA\x01", u"\u00A4\u0020\u0001", 1},
        {GMacRomanEncoding::GetGlobal(), "\xF0", u"@", 2},
        {GStandardEncoding::GetGlobal(), "'`", u"\u2019\u2018", 1},
        {GMacExpertEncoding::GetGlobal(), "\xBE", u"\uF7E6", 1},
        {GASCIIEncoding::GetGlobal(), "\x05\xC4\x07", u"@@\u0007", 2},
        {GUTF8Encoding::GetGlobal(), "\xC3\xA9\xE2\x82\xAC", u"\u00E9\u20AC", 1},
        {GUTF8Encoding::GetGlobal(), "\xF0\x9F\x98\x80", u"\U0001F600", 1},
        {GUTF8Encoding::GetGlobal(), "\xED\xA0\xBD\xED\xB8\x80", u"\U0001F600", 1},
        {GUTF8Encoding::GetGlobal(), "a\xE9", u"a", 4},
        {GUTF8Encoding::GetGlobal(), "a\xE2\x82", u"a", 4},
        {GUTF8Encoding::GetGlobal(), "a\x80", u"a", 4},
        {GUTF8Encoding::GetGlobal(), "a\xF7\xBF\xBF\xBF", u"a", 4},
        {GPlatformEncoding::GetShiftJIS(), "a\x82\xA0", u"a\u3042", 1},
        {GPlatformEncoding::GetShiftJIS(), "a\x82", u"", 4},
    };
    for (const auto& c : cases) {
        GBuffer out("before");
        EXPECT_EQ(c.encoding->ToUnicode(GBuffer(c.bytes), out), c.status);
        EXPECT_EQ(ToUnits(out), c.units) << c.encoding->GetName().GetView() << testing::PrintToString(c.bytes);
    }
}

TEST(GEncoding, EncodesUnits) {
    const struct {
        GEncoding* encoding;
        Units units;
        const char* bytes;
        int32_t status;
    } cases[] = {
        {GWinAnsiEncoding::GetGlobal(), u"\u2022 -\u20AC", "\x95 -\x80", 1},
        {GWinAnsiEncoding::GetGlobal(), u"a\u0100", "a@", 2},
        {GPDFDocEncoding::GetGlobal(), u"-\u00F7\u02D8", "-\xF7\x18", 1},
        {GMacRomanEncoding::GetGlobal(), u" \u00A4", " \xDB", 1},
        {GMacRomanEncoding::GetGlobal(), u"\u20AC", "@", 2},
        {GASCIIEncoding::GetGlobal(), u"A\u0006\u00E4", "A@@", 2},
        {GUTF8Encoding::GetGlobal(), u"a\u00E9\u20AC\U0001F600", "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80", 1},
        {GUTF8Encoding::GetGlobal(),
         u"\xD83D"
         u"a",
         "\xED\xA0\xBD"
         "a",
         1},
        {GPlatformEncoding::GetShiftJIS(), u"a\u3042", "a\x82\xA0", 1},
        {GPlatformEncoding::GetShiftJIS(), u"ab\u00E3\u3042", "ab", 2},
        {GASCIIEncoding::GetGlobal(), u"", "", 1},
    };
    for (const auto& c : cases) {
        GBuffer out("before");
        EXPECT_EQ(c.encoding->ConvertFrom(ToBuffer(c.units), GUnicodeEncoding::GetGlobal(), out), c.status);
        EXPECT_EQ(out, c.bytes) << c.encoding->GetName().GetView() << " " << c.bytes;
    }
}

TEST(GEncoding, LeadsBackToEveryCode) {
    const struct {
        GCustomEncoding* encoding;
        std::string second;  // codes of characters that have another one
        int32_t count;
    } cases[] = {
        {GStandardEncoding::GetGlobal(), "", 149},
        {GMacExpertEncoding::GetGlobal(), "", 165},
        {GMacRomanEncoding::GetGlobal(), "\xCA", 239},
        {GWinAnsiEncoding::GetGlobal(), "\x7F\x81\x8D\x8F\x90\x9D\xA0\xAD", 219},
        {GPDFDocEncoding::GetGlobal(), "\x8A", 231},
    };
    for (const auto& c : cases) {
        int32_t count = 0;
        for (int32_t i = 0; i < 256; ++i) {
            GBuffer code, utf16, back;
            code.AppendByte(static_cast<uint8_t>(i));
            if (c.encoding->ToUnicode(code, utf16) != GEncoding::kExact) continue;
            EXPECT_EQ(c.encoding->FromUnicode(utf16, back), GEncoding::kExact);
            EXPECT_EQ(back == code, c.second.find(static_cast<char>(i)) == std::string::npos) << i;
            count += back == code;
        }
        EXPECT_EQ(count, c.count) << c.encoding->GetName().GetView();
    }
}

TEST(GEncoding, MatchesByGlyphNamesWhatUnicodeCannotConvert) {
    GSimpleEncoding font("Font");
    font.SetGlyphName(0x41, "alpha.swash");
    font.SetGlyphName(0x42, "Aacute");
    GSimpleEncoding other("Other");
    other.SetGlyphName(0x61, "alpha.swash");
    GBuffer out;
    EXPECT_EQ(other.ConvertFrom("A", &font, out), GEncoding::kExact);
    EXPECT_EQ(out, "a");
    EXPECT_EQ(other.ConvertFrom("AB", &font, out), GEncoding::kSubstituted);
    EXPECT_EQ(GWinAnsiEncoding::GetGlobal()->ConvertFrom("B", &font, out), GEncoding::kExact);
    EXPECT_EQ(out, "\xC1");
}

TEST(GEncoding, TwoStepsAnswerWithBothStatuses) {
    GBuffer out;
    EXPECT_EQ(GASCIIEncoding::GetGlobal()->ToWinAnsi("\x05", out), GEncoding::kExact | GEncoding::kSubstituted);
    EXPECT_EQ(GUTF8Encoding::GetGlobal()->ToWinAnsi("\xFF", out), GEncoding::kFailed);
}

TEST(GEncoding, KnowsGlyphNames) {
    const struct {
        const char* name;
        uint16_t unit;
        const char* usualName;
    } cases[] = {
        {"space", 0x20, "space"},
        {"nonbreakingspace", 0xA0, "nbspace"},
        {"a1", 0x2701, "UPPER BLADE SCISSORS"},
        {"Tcommaaccent", 0x21A, "Tcommaaccent"},
        {"zukatakana", 0x30BA, "zukatakana"},
        {"A", 0x41, "A"},
        {"dalethatafpatah", 0, ""},
        {"uni0041", 0, ""},
        {"", 0, ""},
    };
    for (const auto& c : cases) {
        GCharCode code;
        GBuffer name;
        GUnicodeEncoding::GetGlobal()->CodeOfGlyphName(c.name, code);
        EXPECT_EQ(code, c.unit ? GCharCode(c.unit) : GCharCode()) << c.name;
        EXPECT_EQ(GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(code, name), c.unit != 0);
        EXPECT_EQ(name, c.usualName);
    }
    GArray<GBuffer> names;
    GUnicodeEncoding::GetGlobal()->GetGlyphNames(GCharCode(uint16_t{0xA0}), names);
    EXPECT_EQ(names, (GArray<GBuffer>{"nbspace", "nonbreakingspace"}));

    GBuffer name;
    EXPECT_TRUE(GWinAnsiEncoding::GetGlobal()->GlyphNameOfCode(GCharCode(uint8_t{0x81}), name));
    EXPECT_EQ(name, "bullet");
    EXPECT_FALSE(GWinAnsiEncoding::GetGlobal()->GlyphNameOfCode(GCharCode(uint16_t{0x41}), name));
    EXPECT_TRUE(GUTF8Encoding::GetGlobal()->GlyphNameOfCode(GCharCode(0xC3A9, 2), name));
    EXPECT_EQ(name, "eacute");
    EXPECT_TRUE(GPlatformEncoding::GetShiftJIS()->GlyphNameOfCode(GCharCode(0x82A0, 2), name));
    EXPECT_EQ(name, "ahiragana");
}

TEST(GEncoding, KnowsPlainCharactersOfCompatibilityOnes) {
    const struct {
        uint16_t character;
        uint16_t plain;
    } cases[] = {{0xB5, 0x3BC}, {0xA0, 0x20}, {0xAD, 0x2D}, {0xFE4C, 0x203E}, {0x2160, 0x49}, {0x2007, 0}, {0x41, 0}};
    for (const auto& c : cases) {
        GCharCode alias;
        EXPECT_EQ(GUnicodeEncoding::GetGlobal()->GetAlias(GCharCode(c.character), alias), c.plain != 0);
        EXPECT_EQ(alias.GetValue(), c.plain);
    }
}

TEST(GEncoding, IsFoundByTheNamesOfMessageTables) {
    EXPECT_EQ(GGetEncodingByName("UTF8Encoding"), GUTF8Encoding::GetGlobal());
    EXPECT_EQ(GGetEncodingByName("UTF-8Encoding"), nullptr);
    EXPECT_EQ(GGetEncodingByName("WinAnsiEncoding"), GWinAnsiEncoding::GetGlobal());
    EXPECT_EQ(GPlatformEncoding::GetShiftJIS()->GetName(), "MacPlatformEncoding_TextEncoding1");
}

}  // namespace
