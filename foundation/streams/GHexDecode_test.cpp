#include "foundation/streams/GHexDecode.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/messages/GException.h"
#include "foundation/streams/GHexEncode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GHexText.h"

namespace {

std::string ReadAll(GInStream& stream, int32_t step) {
    std::string all;
    for (GBuffer part; stream.Read(part, step) > 0;) {
        EXPECT_LE(part.GetLength(), step);
        all += part.GetView();
    }
    return all;
}

TEST(GHexDecode, ReadsDigitsUpToTheEnd) {
    const std::pair<std::string, const char*> cases[] = {
        {"48656C6C6F>", "Hello"},
        {{"48\f65\0006C6C6F>", 13}, "Hello"},
        {"48 65\t6c\n6C6f > 41", "Hello"},
        {"414>", "A@"},
        {"414", "A"},
        {"41", "A"},
        {"", ""},
    };
    for (const auto& [text, bytes] : cases) {
        for (int32_t step : {1, 2, 100}) {
            const GBuffer digits{std::string_view(text)};
            GMemoryInStream source(digits);
            GHexDecode stream(source);
            EXPECT_EQ(ReadAll(stream, step), bytes) << text;
        }
    }
    const GBuffer wrong("4G>");
    GMemoryInStream source(wrong);
    GHexDecode stream(source);
    GBuffer out;
    EXPECT_THROW(stream.Read(out, 10), GSimpleException);
}

TEST(GHexEncode, NeverDeliversMoreThanAsked) {
    for (int32_t step : {1, 2, 3, 100}) {
        GHexEncode stream(std::make_unique<GMemoryInStream>(GBuffer("\x01\x02\xff")), true);
        EXPECT_EQ(ReadAll(stream, step), "0102ff>");
    }
    GHexEncode plain(std::make_unique<GMemoryInStream>(GBuffer("Hello")), false);
    EXPECT_EQ(ReadAll(plain, 100), "48656c6c6f");
}

TEST(GHexText, ExpandsEscapes) {
    const std::pair<std::string, const char*> cases[] = {
        {"415C7442", "A\tB"}, {"415C6E42", "A\rB"}, {"5C5C74", "\\\t"}, {"5C41", "\\A"}, {"414", "A"}, {"41zz42", "A"},
    };
    GSetLineEndMode(true, false);
    for (const auto& [digits, text] : cases) {
        GBuffer out;
        GHexDecodeText(digits.data(), static_cast<int32_t>(digits.size()), out);
        EXPECT_EQ(out, text) << digits;
    }
}

}  // namespace
