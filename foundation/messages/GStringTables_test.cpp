#include "foundation/messages/GStringTables.h"

#include <gmock/gmock.h>

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/messages/GLocalizedString.h"
#include "foundation/messages/GStringFileReader.h"
#include "foundation/streams/GBin2TextStream.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GDateTime.h"
#include "platform/files/GPathName.h"

namespace {

class GStringTables : public testing::Test {
  protected:
    void SetUp() override { GStringTablesTerminate(); }
    void TearDown() override { GStringTablesTerminate(); }

    static void ReadFile(const GBuffer& text) {
        GMemoryInStream bytes(text);
        GBin2TextStream stream(bytes);
        GStringFileReader(GPathName()).ReadStream(stream);
    }
};

TEST_F(GStringTables, NumbersTextsInSequence) {
    static const GDefaultString table[] = {{100, "A"}, {-1, "B"}, {200, "C"}, {-1, "D\x80"}};
    static const GDefaultString later[] = {{201, "late"}, {202, "E"}, {300, "5C74"}};
    EXPECT_EQ(GRegisterDefaultStrings("enUS", "WinAnsiEncoding", table, 4), 4);
    EXPECT_EQ(GRegisterDefaultStrings("enUS", "WinAnsiEncoding", later, 2), 2);
    EXPECT_EQ(GRegisterDefaultStrings("enUS", "WinAnsiEncoding", later + 2, 1, true), 1);
    const struct {
        uint32_t id;
        GString text;
    } cases[] = {{100, "A"}, {101, "B"},  {200, "C"}, {201, GString("D\x80", GWinAnsiEncoding::GetGlobal(), true)},
                 {202, "E"}, {300, "\t"}, {102, ""}};
    for (const auto& c : cases) {
        GString text = "before";
        EXPECT_EQ(GFindString(c.id, text), !c.text.IsEmpty());
        EXPECT_EQ(text, c.text);
        EXPECT_EQ(GGetString(c.id), c.text);
    }
}

TEST_F(GStringTables, SearchesNeutralThenCurrentThenEnglish) {
    GSetString("enUS", 1, "one");
    GSetString("enUS", 2, "two");
    GSetString("frFR", 1, "un");
    GSetString("frFR", 3, "trois");
    GSetString("Neutral", 3, "3");
    EXPECT_EQ(GGetString(1), "one");
    EXPECT_TRUE(GSetCurrentLanguage("frFR"));
    EXPECT_EQ(GGetString(1), "un");
    EXPECT_EQ(GGetString(2), "two");
    EXPECT_EQ(GGetString(3), "3");
    EXPECT_EQ(GGetStringForLanguage("frFR", 2), "");
    EXPECT_EQ(GGetAvailableLanguages(), (GArray<GString>{"enUS", "frFR"}));

    EXPECT_FALSE(GSetCurrentLanguage("deDE"));
    GString language;
    GGetCurrentLanguage(language);
    EXPECT_EQ(language, "enUS");
}

TEST_F(GStringTables, HasTheTextsOfTheFoundation) {
    GRegisterFoundationStrings();
    GDateTime::RegisterStrings();
    EXPECT_EQ(GGetString(2451), "Out of memory");
    EXPECT_EQ(GGetString(40270), "Random generator already initialised");
    EXPECT_EQ(GGetString(2412), "December");
}

TEST_F(GStringTables, ResolvesMessagesWithArguments) {
    GRegisterFoundationStrings();
    GLocalizedString moving(40075);
    moving.AddArgument(GPathName("/a/b"));
    moving.AddArgument(GString("%1"));
    EXPECT_EQ(moving.ToString(), "Moving /a/b to %1");

    GSetString("frFR", 40012, "Fichier");
    GSetCurrentLanguage("frFR");
    GLocalizedString both;
    both.Append(moving);
    both.Append(GLocalizedString());
    both.Append(GString(": "));
    both.Append(GLocalizedString(40012));
    GString text;
    EXPECT_FALSE(both.Resolve("frFR", text));
    EXPECT_EQ(text, "");
    EXPECT_EQ(both.ToString(), "Moving /a/b to %1: File is locked");
    EXPECT_EQ(GLocalizedString(40012).ToString(), "Fichier");
    EXPECT_EQ(GLocalizedString(1).ToString(), "");
}

TEST_F(GStringTables, ReadsFiles) {
    GSetString("enUS", 1, "old");
    ReadFile(R"(ignored words
StringTable English WinAnsiEncoding
String Next, "one" more on the line
  "and \"more\""
// String 2, "comment"
/* String 3, "comment"
 over lines */
String 10, "ten"
#ifdef TQ_OS_LINUX
String Next, "eleven"
#endif
#ifndef TQ_OS_LINUX
#ifdef WIN
String 12, "hidden"
#endif
String 13, "hidden too"
#endif
String 14,
"on the next line, which ends the table"
String 15, "lost"
StringTable deDE UTF8Encoding
String 1, "für"
StringTable swallowed
String 2, "lost"
StringTable "Neutral" WinAnsiEncoding
String 20, "neutral"
#ifdef WIN
String 21, "a block without an end")");
    const struct {
        const char* language;
        uint32_t id;
        const char* text;
    } cases[] = {{"enUS", 1, "oneand \"more\""},
                 {"enUS", 2, ""},
                 {"enUS", 3, ""},
                 {"enUS", 10, "ten"},
                 {"enUS", 11, "eleven"},
                 {"enUS", 12, ""},
                 {"enUS", 13, ""},
                 {"enUS", 14, ""},
                 {"enUS", 15, ""},
                 {"deDE", 2, ""},
                 {"Neutral", 20, "neutral"},
                 {"Neutral", 21, ""}};
    for (const auto& c : cases) EXPECT_EQ(GGetStringForLanguage(c.language, c.id), c.text) << c.language << c.id;
    EXPECT_EQ(GGetStringForLanguage("deDE", 1), GString("f\xFCr", GWinAnsiEncoding::GetGlobal(), true));
}

}  // namespace
