#include "foundation/streams/GBin2TextStream.h"

#include <gmock/gmock.h>

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "foundation/streams/GText2BinStream.h"
#include "foundation/text/GDictionaryText.h"

namespace {

using namespace std::string_view_literals;

// A text as UTF-8 and as UTF-16 of both byte orders.
std::vector<GBuffer> InAllForms(std::string_view ascii) {
    std::vector<GBuffer> forms(4);
    forms[0] = GBuffer(ascii);
    forms[1] = GBuffer("\xEF\xBB\xBF") + forms[0];
    forms[2].AppendUnit16(0xFEFF);
    for (char c : ascii) forms[2].AppendUnit16(static_cast<uint8_t>(c));
    forms[3] = forms[2];
    GStringSwapBytes(forms[3]);
    return forms;
}

struct GBin2TextStreamTest : testing::Test {
    void SetUp() override { GSetLineEndMode(true, false); }
};

TEST_F(GBin2TextStreamTest, ReadsLinesAndWords) {
    for (const GBuffer& bytes : InAllForms("one\r\ntwo\nsix\n\r  a\tb")) {
        GMemoryInStream source(bytes);
        GBin2TextStream stream(source);
        GString text;
        for (const char* line : {"one", "two", "six", ""}) {
            EXPECT_TRUE(stream.ReadLine(text));
            EXPECT_EQ(text, line);
        }
        EXPECT_TRUE(stream.ReadWord(text));
        EXPECT_EQ(text, "a");
        EXPECT_TRUE(stream.ReadChars(1, text));
        EXPECT_EQ(text, "\t");
        EXPECT_TRUE(stream.ReadWord(text));
        EXPECT_EQ(text, "b");
        EXPECT_FALSE(stream.ReadWord(text));
        EXPECT_FALSE(stream.ReadLine(text));
        EXPECT_EQ(text, "");
    }
}

TEST_F(GBin2TextStreamTest, ReadsQuotedTexts) {
    std::string longText(1000, 'x');
    const struct {
        std::string text;
        bool isRead;
        std::string result;
        std::string rest;
    } cases[] = {
        {R"("a\"b\\c\td\ne" f)", true, "a\"b\\c\td\re", " f"},
        {R"("\q\'")", true, "\\q'", ""},
        {R"("open)", false, "open", ""},
        {R"("open\)", false, "open\\", ""},
        {"x\"\"", false, "", "x\"\""},
        {"\"" + longText + "\\\\\"\"", true, longText + "\\", "\""},
    };
    for (const auto& c : cases) {
        for (const GBuffer& bytes : InAllForms(c.text)) {
            GMemoryInStream source(bytes);
            GBin2TextStream stream(source);
            GString text;
            EXPECT_EQ(stream.ReadQuoted(text), c.isRead);
            EXPECT_EQ(text, c.result.c_str());
            stream.ReadLine(text);
            EXPECT_EQ(text, c.rest.c_str());
        }
    }
}

TEST_F(GBin2TextStreamTest, DropsHalfUnitsAndDamagedText) {
    GMemoryInStream odd(
        GBuffer("\xFF\xFE"
                "a\0b\0c"sv));
    GBin2TextStream stream(odd);
    GString text;
    EXPECT_TRUE(stream.ReadLine(text));
    EXPECT_EQ(text, "ab");

    GMemoryInStream damaged(GBuffer("a\xFF b"));
    GBin2TextStream utf8(damaged, GUTF8Encoding::GetGlobal());
    EXPECT_TRUE(utf8.ReadWord(text));
    EXPECT_EQ(text, "");
    EXPECT_TRUE(utf8.ReadWord(text));
    EXPECT_EQ(text, "b");
}

TEST_F(GBin2TextStreamTest, ReadsBackWhatADictionaryWrites) {
    GDictionary dictionary;
    dictionary.Put("key", "a \"quoted\" \\ value\t\n");
    dictionary.Put(GString("f\xC3\xBCr", GUTF8Encoding::GetGlobal(), true), "");
    GBuffer bytes;
    GText2BinStream out(std::make_unique<GMemoryOutStream>(bytes), GUnicodeEncoding::GetGlobal());
    GWriteDictionaryBlock(dictionary, out);

    GMemoryInStream source(bytes);
    GBin2TextStream stream(source);
    GDictionary read;
    EXPECT_TRUE(GReadDictionaryBlock(read, stream));
    EXPECT_EQ(read.GetCount(), 2);
    EXPECT_EQ(*read.Find("key"), "a \"quoted\" \\ value\t\r");
    EXPECT_TRUE(read.Contains(GString("f\xC3\xBCr", GUTF8Encoding::GetGlobal(), true)));
}

TEST_F(GBin2TextStreamTest, AcceptsOnlySoundDictionaries) {
    const struct {
        const char* text;
        bool isRead;
        int32_t count;
    } cases[] = {
        {"#BEGINDICT\n\n\"a\" \"b\"\n#ENDDICT\n", true, 1},
        {"#BEGINDICT\r\"a\" \"b\" rest\r\"a\"\t\"c\"\r#OTHER\r", true, 1},
        {"#BEGINDICT\n\"a\" \"b\"\n\n\"c\" \"d\"\n#ENDDICT", false, 1},
        {"#BEGINDICT\n\"a\" \"b\"\n\"c\"\n#ENDDICT", false, 1},
        {"#BEGINDICT\n\"a\" \"b\"\n", false, 1},
        {"#ENDDICT", false, 0},
    };
    for (const auto& c : cases) {
        GMemoryInStream source{GBuffer(c.text)};
        GBin2TextStream stream(source);
        GDictionary dictionary;
        EXPECT_EQ(GReadDictionaryBlock(dictionary, stream), c.isRead) << c.text;
        EXPECT_EQ(dictionary.GetCount(), c.count) << c.text;
    }
}

TEST_F(GBin2TextStreamTest, ReadsListsOfDictionaries) {
    const struct {
        const char* text;
        bool isRead;
        int32_t count;
    } cases[] = {
        {"#BEGIN\n\"one\"\n#BEGINDICT\n#ENDDICT\n\"two\"\n#BEGINDICT\n\"a\" \"b\"\n#ENDDICT\n#END", true, 2},
        {"#BEGIN\n\"one\"\n#BEGINDICT\n#ENDDICT\n\"two\"\n#BEGINDICT\n\"a\"\n#ENDDICT\n#END", true, 1},
        {"#BEGIN\n\"one\"\n#BEGINDICT\n#ENDDICT\n", true, 1},
        {"#BEGIN\n\"one\"\n#BEGINDICT\n#ENDDICT\nwrong", false, 1},
        {"#OTHER\n\"one\"\n#BEGINDICT\n#ENDDICT\n#END", false, 0},
    };
    for (const auto& c : cases) {
        GMemoryInStream source{GBuffer(c.text)};
        GDictListReader::Blocks blocks;
        EXPECT_EQ(GDictListReader(blocks, "#BEGIN", "#END").ReadStream(source), c.isRead) << c.text;
        EXPECT_EQ(blocks.GetCount(), c.count) << c.text;
    }
}

}  // namespace
