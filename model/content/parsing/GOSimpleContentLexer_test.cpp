#include "model/content/parsing/GOSimpleContentLexer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "pdf/file/GTestDoc.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"

namespace {

using enum GOToken;

class GOSimpleContentLexerTest : public testing::Test {
  protected:
    void AddStream(const std::string& data) {
        streams_.Append(GAStream(*doc_, GADict(*doc_, GAStorage::Direct), GBuffer(data), {}, true));
    }

    // Each token with its value: "name:F1", "string:abc", "7", "1.5", or the number of an operator's token.
    static std::string Describe(const GOSimpleContentLexer& lexer, GOToken token) {
        switch (token) {
            case Name:
                return "name:" + std::string(lexer.GetName().GetView());
            case String:
                return "string:" + std::string(lexer.GetString().GetView());
            case Integer:
                return "int:" + std::to_string(lexer.GetInteger());
            case Real:
                return "real:" + std::string(GBuffer(lexer.GetReal()).GetView());
            default:
                return "#" + std::to_string(static_cast<int>(token));
        }
    }

    std::string ReadAll() {
        GOSimpleContentLexer lexer(streams_);
        std::string tokens;
        for (GOToken token; (token = lexer.NextToken()) != End;) tokens += Describe(lexer, token) + " ";
        EXPECT_EQ(lexer.NextToken(), End);
        warnings_ = lexer.GetWarnings();
        return tokens;
    }
    std::string Read(const std::string& data) {
        streams_.RemoveAll();
        AddStream(data);
        return ReadAll();
    }

    GTestDoc doc_{"1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>", true};
    GArray<GAStream> streams_;
    std::bitset<8> warnings_;
};

TEST_F(GOSimpleContentLexerTest, CutsContentIntoTokens) {
    const struct {
        std::string content, tokens;
    } cases[] = {
        {"", ""},
        {"BT/F1 12 Tf", "#49 name:F1 int:12 #55 "},
        {"q[\fB* B b* b W* W f* f F ' \" B*B", "#9 #2 #45 #46 #39 #40 #47 #48 #42 #43 #43 #64 #65 #84 "},
        {"sc scn SCN d0 d1 d null true false truex t*", "#20 #29 #30 #82 #83 #14 #73 #71 #72 #84 #84 "},
        {"12abc 1.5.2 --5 1e5 5-3 ) } Tjx", "#84 #84 #84 #84 #84 #84 #84 #84 "},
        {"-.5 + . -7 007 0.1234567891 2147483647", "real:-0.5 int:0 real:0 int:-7 int:7 real:0.123457 int:2147483647 "},
        {"% text\nq % more", "#9 "},
        {"<</A>>>a", "#4 name:A #5 #84 "},
        {"/A#42 /A#4 /# / /#4x/#zz", "name:AB name:A#4 name:# name: name:#4x name:#zz "},
        {"(a(b)c)(a\\)b)(\\101\\12x)", "string:a(b)c string:a)b string:A\nx "},
        {"(line\\\r\nnext)(a\r\nb\rc\\q)", "string:linenext string:a\nb\ncq "},
        {"<48656C6C6F><4 8 6><4G>", "string:Hello string:H` string:\xFF "},
        {"(open", "string:open "},
    };
    for (const auto& c : cases) EXPECT_EQ(Read(c.content), c.tokens) << c.content;
}

TEST_F(GOSimpleContentLexerTest, KeepsZeroBytes) {
    EXPECT_EQ(Read(std::string("q\0Q(a\0b)", 8)), "#9 #8 string:" + std::string("a\0b", 3) + " ");
}

TEST_F(GOSimpleContentLexerTest, Warns) {
    EXPECT_EQ(Read("3000000000 (open"), "real:3000000000 string:open ");
    EXPECT_EQ(warnings_, std::bitset<8>(1 << kIntegerTooLarge | 1 << kUnterminatedString));
    Read("/" + std::string(129, 'n') + " (" + std::string(65536, 's') + ")");
    EXPECT_EQ(warnings_, std::bitset<8>(1 << kNameTooLong | 1 << kStringTooLong));
}

TEST_F(GOSimpleContentLexerTest, SeparatesStreams) {
    for (const char* data : {"q 10", "20 m", "", "Q"}) AddStream(data);
    EXPECT_EQ(ReadAll(), "#9 int:10 int:20 #36 #8 ");
}

// Whatever lies on the edge between two chunks, the tokens are the same.
TEST_F(GOSimpleContentLexerTest, ReadsAcrossChunks) {
    const std::string content = "12.75 /Na#41me (s\\(t\\\r\nr\\101\r\ni) <4a4B> << >> scn T* false -3 % c\nq";
    const std::string tokens = Read(content);
    for (size_t blanks = 65536 - content.size(); blanks <= 65536; ++blanks) {
        ASSERT_EQ(Read(std::string(blanks, ' ') + content), tokens) << blanks;
    }
}

}  // namespace
