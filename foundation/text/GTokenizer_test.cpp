#include "foundation/text/GTokenizer.h"

#include <gmock/gmock.h>

#include "foundation/streams/GMemoryInStream.h"

namespace {

GTokenizer MakeTokenizer(const GBuffer& text) {
    GTokenizer::Keywords keywords;
    keywords.Put("xref", 1);
    keywords.Put("%%EOF", 2);
    return GTokenizer(std::make_unique<GMemoryInStream>(GBuffer(text)), keywords, GTokenizer::GetWhiteSpace());
}

TEST(GTokenizer, DeliversEveryByteOnce) {
    GTokenizer tokenizer = MakeTokenizer("xref\n0 6\r\n%%EOF xrefs");
    const int32_t expected[] = {1, -1, 252, -1, 252, -1, -1, 2, -1, -3, -2, -2};
    for (int32_t token : expected) EXPECT_EQ(tokenizer.NextToken(), token);
    EXPECT_EQ(tokenizer.GetBytesDelivered(), 21);
    EXPECT_EQ(MakeTokenizer("").NextToken(), -2);
}

TEST(GTokenizer, CountsUpToTheTokenOnly) {
    GTokenizer tokenizer = MakeTokenizer("12 34");
    tokenizer.NextToken();
    EXPECT_EQ(tokenizer.GetBytesDelivered(), 2);
}

TEST(GTokenizer, ReadsNumbers) {
    const struct {
        const char* text;
        int32_t token;
        int64_t integer;
        double fraction;
    } cases[] = {
        {"0000000123", 252, 123, 0},
        {"-12", 252, -12, 0},
        {"+.5", 251, 0, 0.5},
        {".25", 251, 0, 0.25},
        {"3.25", 251, 3, 0.25},
        {"3.", 251, 3, 0},
        {"12a", 253, 12, 0},
        {"1.5x", 253, 1, 0.5},
        {"1.2.3", 253, 1, 0.2},
        {"-", 252, 0, 0},
        {"5000000000", 252, 5000000000, 0},
        {"99999999999999999999", 252, INT64_MAX, 0},
    };
    for (const auto& c : cases) {
        GTokenizer tokenizer = MakeTokenizer(c.text);
        EXPECT_EQ(tokenizer.NextToken(), c.token) << c.text;
        EXPECT_EQ(tokenizer.GetInteger64(), c.integer) << c.text;
        EXPECT_DOUBLE_EQ(tokenizer.GetFraction(), c.fraction) << c.text;
    }
    GTokenizer tokenizer = MakeTokenizer("-5000000000");
    tokenizer.NextToken();
    EXPECT_EQ(tokenizer.GetInteger(), INT32_MIN);
}

TEST(GTokenizer, JoinsWordsAcrossReads) {
    std::string word(5000, 'w');
    GTokenizer tokenizer = MakeTokenizer((std::string(1000, ' ') + word + "\n").c_str());
    while (tokenizer.NextToken() == GTokenizer::kDelimiter) {
    }
    EXPECT_EQ(tokenizer.GetText().GetView(), word);
    EXPECT_EQ(tokenizer.NextToken(), GTokenizer::kDelimiter);
}

}  // namespace
