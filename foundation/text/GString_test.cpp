#include "foundation/text/GString.h"

#include <gmock/gmock.h>

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"

void PrintTo(const GString& text, std::ostream* out) {
    *out << '"' << text.EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetView() << '"';
}

namespace {

GString Utf8(const char* text) {
    return GString(text, GUTF8Encoding::GetGlobal(), true);
}

GString InUnicode(GString text) {
    text.MakeUnicode();
    return text;
}

TEST(GString, EqualTextsAreEqualAndHashAlikeInAnyEncoding) {
    const GString ascii = "Aa ~\t\r\n 0123456789";
    const GString latin = GString("M\xFCller", GWinAnsiEncoding::GetGlobal(), true);
    const GString groups[][5] = {
        {ascii, InUnicode(ascii), Utf8("Aa ~\t\r\n 0123456789"),
         GString("Aa ~\t\r\n 0123456789", GMacRomanEncoding::GetGlobal(), true),
         GString("Aa ~\t\r\n 0123456789", GPlatformEncoding::GetSystem(), true)},
        {latin, InUnicode(latin), Utf8("M\xC3\xBCller"), GString("M\xFCller", GPDFDocEncoding::GetGlobal(), true),
         GString("M\x9Fller", GMacRomanEncoding::GetGlobal(), true)},
        {GString(), "", Utf8(""), InUnicode(""), InUnicode(GString())},
    };
    for (const auto& group : groups) {
        for (const GString& a : group) {
            for (const GString& b : group) {
                EXPECT_EQ(a, b);
                EXPECT_EQ(a.Hash(), b.Hash());
                EXPECT_FALSE(a < b);
            }
        }
    }
    EXPECT_NE(ascii, latin);
    EXPECT_NE(InUnicode("AB"), "A");
    // A quote is another character in this encoding.
    EXPECT_EQ(GString("'", GStandardEncoding::GetGlobal(), true), Utf8("\xE2\x80\x99"));
}

TEST(GString, OrderIsThatOfTheBytesInUnicode) {
    EXPECT_LT(GString("ab"), InUnicode("abc"));
    EXPECT_LT(InUnicode("B"), GString("a"));
    // U+0100 has the low byte 0.
    EXPECT_LT(Utf8("\xC4\x80"), GString("a"));
}

TEST(GString, BecomesUnicodeWhenMadeWithoutComposing) {
    const GString text("e\xCC\x81", GUTF8Encoding::GetGlobal(), false);
    EXPECT_EQ(text.GetEncoding(), GUnicodeEncoding::GetGlobal());
    EXPECT_EQ(text.GetCharCount(), 2);
}

TEST(GString, ComposesUnicode) {
    EXPECT_EQ(Utf8("e\xCC\x81"), GString("\xE9", GWinAnsiEncoding::GetGlobal(), true));
    EXPECT_EQ(InUnicode(Utf8("e\xCC\x81")).GetCharCount(), 1);
}

TEST(GString, AppendsAcrossEncodings) {
    GString text;
    text += "caf";
    text += Utf8("\xC3\xA9");
    text += GString();
    text += GString(" \x80", GWinAnsiEncoding::GetGlobal(), true);
    EXPECT_EQ(text, Utf8("caf\xC3\xA9 \xE2\x82\xAC"));

    GString ascii = "a";
    ascii += GString("", 0, GUnicodeEncoding::GetGlobal(), true);
    EXPECT_EQ(ascii.GetEncoding(), GASCIIEncoding::GetGlobal());
    ascii += ascii;
    EXPECT_EQ(ascii, "aa");
}

TEST(GString, SubstitutesArguments) {
    const struct {
        const char* text;
        const char* result;
    } cases[] = {
        {"%2 and %1 (%s, %s, %s)", "b% and %1 (%1, b%, %s)"},
        {"100%", "100%"},
        {"%0 %3 %% %x", "%0 %3 %% %x"},
        {"%%1", "%%1"},
        {"", ""},
    };
    for (const auto& c : cases) {
        GString text = c.text;
        text.Substitute2("%1", "b%");
        EXPECT_EQ(text, c.result);
    }
}

TEST(GString, Replaces) {
    const struct {
        const char* text;
        int32_t from;
        const char* what;
        const char* with;
        const char* result;
    } cases[] = {
        {"aba", 0, "a", "aa", "aabaa"}, {"aba", 1, "a", "", "ab"},   {"aba", 0, "", "x", "aba"},
        {"aaa", 0, "aa", "b", "ba"},    {"abc", 0, "x", "y", "abc"}, {"", 0, "x", "y", ""},
    };
    for (const auto& c : cases) {
        GString text = c.text;
        EXPECT_EQ(text.ReplaceAll(c.from, c.what, c.with), GString(c.text) != c.result);
        EXPECT_EQ(text, c.result);
    }
    GString path = "a.b.c";
    EXPECT_TRUE(path.ReplaceChar(2, '.', '_'));
    EXPECT_EQ(path, "a.b_c");
    EXPECT_FALSE(path.ReplaceChar(0, 'x', 'y'));
}

TEST(GString, EditsByCharacters) {
    GString text = Utf8(
        "\xC3\xA4"
        "bcdef");
    EXPECT_EQ(text.Substring(2, -1), "cdef");
    EXPECT_EQ(text.Substring(2, 2), "cd");
    EXPECT_EQ(text.Substring(4, 100), "ef");
    EXPECT_EQ(text.Substring(9, 1), "");
    EXPECT_EQ(text.Find("cd"), 2);
    EXPECT_EQ(text.Find("cd", 3), -1);
    EXPECT_EQ(text.FindLastChar('f', 100), 5);
    EXPECT_EQ(text.FindLastChar('f', 4), -1);

    text.EraseChars(0, 4);
    text.InsertChar(10, 'x');
    text.InsertChar(1, '-');
    text.Insert(0, Utf8("\xC3\xB6"));
    EXPECT_EQ(text, Utf8("\xC3\xB6"
                         "e-f"));
    text.EraseChars(2, 100);
    EXPECT_EQ(text, Utf8("\xC3\xB6"
                         "e"));
}

TEST(GString, TrimsAllButFormFeeds) {
    GString text = "\t\f a \r\n";
    text.TrimLeft();
    text.TrimRight();
    EXPECT_EQ(text, "\f a");
    GString blank = "\t \r";
    blank.TrimRight();
    EXPECT_EQ(blank.GetEncoding(), nullptr);
}

TEST(GString, ChangesCaseOfLatinLettersOnly) {
    GString text = Utf8("aZ\xC3\xA4");
    text.MakeUpper();
    EXPECT_EQ(text, Utf8("AZ\xC3\xA4"));
    EXPECT_TRUE(GString("Name.PDF").IsEqualNoCase(InUnicode("nAME.pdf")));
}

TEST(GString, SplitsAndJoins) {
    const struct {
        const char* text;
        bool keepEmpty;
        GArray<GString> parts;
    } cases[] = {
        {"a//b", true, {"a", "", "b"}},
        {"a//b", false, {"a", "b"}},
        {"", true, {""}},
        {"", false, {}},
        {"a/", true, {"a", ""}},
        {"/", false, {}},
    };
    for (const auto& c : cases) {
        GArray<GString> parts;
        GString(c.text).Split("/", parts, c.keepEmpty);
        EXPECT_EQ(parts, c.parts) << c.text;
    }
    GString joined;
    GString::Join({"a", "", "b"}, "/", joined);
    EXPECT_EQ(joined, "a//b");
}

TEST(GString, TellsWhetherAnEncodingHoldsAllOfIt) {
    GBuffer out;
    GString text = Utf8("\xE2\x82\xAC");
    EXPECT_EQ(text.Encode(out, GWinAnsiEncoding::GetGlobal()), GEncoding::kExact);
    EXPECT_EQ(out, "\x80");
    EXPECT_EQ(text.Encode(out, GMacRomanEncoding::GetGlobal()), GEncoding::kSubstituted);
    EXPECT_EQ(out, "@");
    for (GEncoding* encoding : {static_cast<GEncoding*>(GUTF8Encoding::GetGlobal()),
                                static_cast<GEncoding*>(GWinAnsiEncoding::GetGlobal())}) {
        EXPECT_EQ(GString("one strange \xE4").Encode(out, encoding), GEncoding::kSubstituted);
        EXPECT_EQ(out, "one strange @");
    }
    EXPECT_TRUE(text.EncodeFirstLossless(out));
    EXPECT_EQ(out, "\x80");
    EXPECT_FALSE(text.EncodeFirstLossless(out, {GASCIIEncoding::GetGlobal(), GMacRomanEncoding::GetGlobal()}));
    EXPECT_TRUE(out.IsEmpty());
}

TEST(GString, DetectsEncodings) {
    using namespace std::string_view_literals;
    const struct {
        std::string_view bytes;
        const char* utf8;
        GEncoding* encoding;
    } cases[] = {
        {"\xFE\xFF\0A\0B"sv, "AB", GUnicodeEncoding::GetGlobal()},
        {"\xFF\xFE"
         "A\0B\0\0\0"sv,
         "AB", GUnicodeEncoding::GetGlobal()},
        {"\xFE\xFF\0\x1B\0e\0n\0\x1B\0A"sv, "A", GUnicodeEncoding::GetGlobal()},
        {"A\0B\0"sv, "AB", GUnicodeEncoding::GetGlobal()},
        {"\0A\0B"sv, "AB", GUnicodeEncoding::GetGlobal()},
        {"AB\0\0"sv, "AB", GASCIIEncoding::GetGlobal()},
        {"\xFC"sv, "\xC3\xBC", GWinAnsiEncoding::GetGlobal()},
        {"\x01\xFC"sv, "\x01\xC2\xB8", GMacRomanEncoding::GetGlobal()},
        {""sv, "", GASCIIEncoding::GetGlobal()},
    };
    for (const auto& c : cases) {
        GString text;
        EXPECT_TRUE(GString::DecodeDetect(GBuffer(c.bytes), text));
        EXPECT_EQ(text, Utf8(c.utf8));
        EXPECT_EQ(text.GetEncoding(), c.encoding) << c.utf8;
    }
    GString text = "before";
    EXPECT_FALSE(GString::DecodeDetect(GBuffer("A\0B"sv), text, {GASCIIEncoding::GetGlobal()}));
    EXPECT_TRUE(text.IsEmpty());
}

}  // namespace
