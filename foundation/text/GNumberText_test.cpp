#include "foundation/text/GNumberText.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/memory/GBuffer.h"

TEST(GNumberText, WritesPDFNumbers) {
    const struct {
        double value;
        const char* text;
    } kCases[] = {
        {0, "0"},
        {-0.0, "0"},
        {1e-17, "0"},
        {1.5e-8, "0.000000015"},
        {2e-16, "0.0000000000000002"},
        {0.001234567, "0.00123456"},
        {-0.012345678, "-0.0123456"},
        {0.05, "0.05"},
        {0.0999999999, "0.0999999"},
        {0.1, "0.1"},
        {3.14159265, "3.14159"},
        {-3.14159265, "-3.14159"},
        {100.000004, "100"},
        {100.000005, "100.00001"},
        {9999.99999, "9999.99999"},
        {9999.999995, "10000"},
        {-123456.5, "-123456.5"},
        {1200, "1200"},
        {NAN, "0"},
    };
    for (const auto& c : kCases) {
        GBuffer out("before");
        GFormatPDFReal(c.value, out, false);
        EXPECT_EQ(out, c.text) << c.value;
    }
    GBuffer out;
    GFormatPDFReal(0, out, true);
    EXPECT_EQ(out, "0 ");
    GFormatPDFReal(-1e60, out, false);
    EXPECT_EQ(out.GetLength(), 52);
}

TEST(GNumberText, WritesRealsWithDecimals) {
    const struct {
        double value;
        uint32_t digits;
        const char* text;
    } kCases[] = {
        {1.5, 6, "1.5"},
        {2, 6, "2"},
        {100, 0, "100"},
        {2.0 / 3, 6, "0.666667"},
        {0.9999996, 6, "1"},
        {-0.0000004, 6, "0"},
        {0.00005, 6, "0.00005"},
        {-1.25, 1, "-1.3"},
        {0.1, 20, "0.1"},
        {-0.0, 6, "0"},
        {std::copysign(NAN, -1), 6, "-nan"},
        {9007199254740992, 2, "9007199254740992"},
        {1e20, 2, "100000000000000000000"},
    };
    for (const auto& c : kCases) {
        GBuffer out;
        out.SetRealDigits(c.value, c.digits);
        EXPECT_EQ(out, c.text) << c.value;
    }
    GBuffer largest(INFINITY);
    EXPECT_EQ(largest.GetLength(), 309);
    EXPECT_EQ(GBuffer(1.50, "%f"), "1.5");
    EXPECT_EQ(GBuffer(1e300, "%.0f").GetLength(), 301);
}

TEST(GNumberText, WritesIntegers) {
    EXPECT_EQ(GBuffer(INT32_MIN), "-2147483648");
    EXPECT_EQ(GBuffer(UINT32_MAX), "4294967295");
    EXPECT_EQ(GBuffer(INT64_MIN), "-9223372036854775808");
    GBuffer padded;
    padded.SetIntPadded(-7, 3);
    EXPECT_EQ(padded, "-007");
}

TEST(GNumberText, ReadsNumbers) {
    EXPECT_EQ(GBuffer(" \t-42abc").ToInt64(), -42);
    EXPECT_EQ(GBuffer("+").ToInt64(), 0);
    EXPECT_EQ(GBuffer("\f5").ToInt64(), 0);
    EXPECT_EQ(GBuffer("99999999999999999999").ToInt64(), 7766279631452241919);
    EXPECT_EQ(GBuffer("-99999999999999999999").ToLong(), INT32_MIN);
    EXPECT_EQ(GBuffer().ToDouble(), 0);
    EXPECT_EQ(GBuffer(" 1.5").ToDouble(), 0);
    EXPECT_EQ(GBuffer("1.5e3x").ToDouble(), 1500);
    EXPECT_EQ(GBuffer("+.5").ToDouble(), 0.5);
    EXPECT_EQ(GBuffer("+-5").ToDouble(), 0);
    EXPECT_EQ(GBuffer("-1e999").ToDouble(), -INFINITY);
    EXPECT_EQ(GBuffer::Borrow("12345", 2).ToDouble(), 12);
}
