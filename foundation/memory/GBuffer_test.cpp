#include "foundation/memory/GBuffer.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "foundation/containers/GArray.h"

TEST(GBuffer, ChangesLikeAString) {
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        std::string expected = "borrowed text";
        GBuffer buffer = GBuffer::Borrow(expected.c_str());
        const std::string original = expected;
        for (int step = 0; step < 50; ++step) {
            int32_t position = random() % (expected.size() + 1);
            int32_t count = random() % (expected.size() - position + 1);
            switch (random() % 5) {
                case 0:
                    buffer.AppendByte('x');
                    expected = expected + 'x';
                    break;
                case 1:
                    buffer.Replace(position, count, "new bytes", 9);
                    expected = std::string(expected).replace(position, count, "new bytes");
                    break;
                case 2:
                    // A piece of itself.
                    buffer.Replace(position, 0, buffer.GetData() + position, count);
                    expected = std::string(expected).insert(position, expected.substr(position, count));
                    break;
                case 3:
                    buffer.Erase(position, count);
                    expected = std::string(expected).erase(position, count);
                    break;
                case 4:
                    if (expected.size() < 1000) {
                        buffer += buffer;
                        expected = expected + expected;
                    }
                    break;
            }
            ASSERT_EQ(buffer.GetView(), expected);
            ASSERT_STREQ(buffer.GetCString(), expected.c_str());
        }
        ASSERT_EQ(original, "borrowed text");
    }
}

TEST(GBuffer, BorrowsUntilItIsChanged) {
    char text[] = "abcd";
    GBuffer borrowed = GBuffer::Borrow(text, 3);
    GBuffer copy = borrowed;
    EXPECT_EQ(copy.GetData(), text);
    copy.AppendByte('x');
    EXPECT_STREQ(text, "abcd");
    EXPECT_EQ(copy, "abcx");
    // The byte behind the borrowed ones is somebody else's.
    EXPECT_STREQ(borrowed.GetCString(), "abc");
    EXPECT_STREQ(text, "abcd");

    GBuffer literal = GBuffer::Borrow("abc");
    literal.GetWritableData()[0] = 'x';
    EXPECT_EQ(literal, "xbc");
    EXPECT_EQ(GBuffer().GetCString()[1], 0);
}

TEST(GBuffer, WritesInPlaceOnlyIntoRoomThatItWasGiven) {
    char text[] = "abcdefgh";
    GBuffer terminated;
    terminated.AttachCString(text);
    EXPECT_EQ(terminated.GetCString(), text);
    for (GBuffer constant : {GBuffer::Borrow(text), terminated}) {
        constant.SetLength(1);
        constant.AppendByte('x');
        EXPECT_EQ(constant, "ax");
        EXPECT_STREQ(text, "abcdefgh");
    }
    GBuffer room;
    room.Attach(text, 1, 8);
    room.AppendByte('x');
    EXPECT_STREQ(text, "axcdefgh");
}

TEST(GBuffer, ComparesUnsignedAndShorterFirst) {
    EXPECT_LT(GBuffer("ab"), GBuffer("abc"));
    EXPECT_GT(GBuffer("b"), GBuffer("abc"));
    EXPECT_GT(GBuffer("\xe4"), GBuffer("z"));
}

TEST(GBuffer, HashesByteByByte) {
    EXPECT_EQ(GBuffer("A").Hash(), 0x51);
    std::string text = "\xff\x80 0123456789 abcdefghijklmnopqrstuvwxyz";
    for (size_t n = 0; n <= text.size(); ++n) {
        uint32_t hash = static_cast<uint32_t>(n);
        for (size_t i = 0; i < n; ++i) hash = (hash << 4 | hash >> 28) ^ static_cast<uint8_t>(text[i]);
        EXPECT_EQ(static_cast<uint32_t>(GBuffer(std::string_view(text).substr(0, n)).Hash()), hash) << n;
    }
}

TEST(GBuffer, Finds) {
    GBuffer text("abcabc");
    EXPECT_EQ(text.Find("ca"), 2);
    EXPECT_EQ(text.Find("ab", 1), 3);
    EXPECT_EQ(text.Find("", 9), 0);
    EXPECT_EQ(text.Find("cb"), -1);
    EXPECT_EQ(text.FindByte('b', 2), 4);
    EXPECT_EQ(text.FindByte('b', 99), -1);
    EXPECT_EQ(text.FindLastByte('b', 3), 1);
    EXPECT_EQ(text.FindByteNotOf(reinterpret_cast<const uint8_t*>("ab"), 2), 2);
    EXPECT_EQ(text.FindByteNotOf(nullptr, 0, 4), 4);
    // 16-bit units: the match at an odd byte is none.
    GBuffer wide(std::string_view("\1\2\3\2\3\0\2\3", 8));
    EXPECT_EQ(wide.Find("\2\3", 0, true), 3);
    EXPECT_EQ(wide.FindUnit16(0x0203), 1);
}

TEST(GBuffer, CutsSubstringsToWhatThereIs) {
    GBuffer text("abc");
    EXPECT_EQ(text.Substring(1), "bc");
    EXPECT_EQ(text.Substring(1, 9), "bc");
    EXPECT_EQ(text.Substring(3), "");
    EXPECT_EQ(text.Substring(9, 1), "");
}

TEST(GBuffer, RefusesMoreThanItsLengthCanSay) {
    GBuffer buffer("abc");
    EXPECT_THROW(buffer.Reserve(INT32_MAX), std::bad_alloc);
    EXPECT_THROW(buffer.AppendBytes("x", INT32_MAX), std::bad_alloc);
    EXPECT_EQ(buffer, "abc");
}

static std::string SplitAndJoin(const char* text, bool keepEmpty) {
    GArray<GBuffer> parts;
    GBufferSplit(text, {',', ';'}, parts, keepEmpty);
    GBuffer joined;
    GBufferJoin(parts, "|", joined);
    return std::to_string(parts.GetCount()) + std::string(joined.GetView());
}

TEST(GBuffer, SplitsAndJoins) {
    EXPECT_EQ(SplitAndJoin("a,;b", true), "3a||b");
    EXPECT_EQ(SplitAndJoin("a,;b", false), "2a|b");
    EXPECT_EQ(SplitAndJoin("a,", true), "2a|");
    EXPECT_EQ(SplitAndJoin("", true), "1");
    EXPECT_EQ(SplitAndJoin("", false), "0");
}

static GBuffer Widen(std::u16string_view text) {
    return GBuffer(text.data(), static_cast<int32_t>(2 * text.size()));
}

TEST(GBuffer, ConvertsLineEndsAndEscapes) {
    GBuffer text("a\r\nb\nc\rd\r\r\n");
    GConvertLineEnds(text);
    EXPECT_EQ(text, "a\rb\rc\rd\r\r");

    GBuffer wide = Widen(u"a\r\n\n\r\t\"\\'");
    GEscapeText16(wide);
    EXPECT_EQ(wide, Widen(u"a\\n\\n\\t\\\"\\\\'"));
    GUnescapeText16(wide);
    EXPECT_EQ(wide, Widen(u"a\r\r\t\"\\'"));
    // What is no escape keeps both characters, also where the second could begin one.
    wide = Widen(u"\\x\\\u00A5n\\");
    GUnescapeText16(wide);
    EXPECT_EQ(wide, Widen(u"\\x\\\u00A5n\\"));

    wide = Widen(std::u16string_view(u"a\u0100\0\0", 4));
    wide.AppendByte('x');
    GBufferTrimTrailingZeros(wide, true);
    EXPECT_EQ(wide, Widen(u"a\u0100"));
    GBufferTrimTrailingZeros(wide, false);
    EXPECT_EQ(wide.GetLength(), 4);
}
