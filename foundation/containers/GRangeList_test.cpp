#include "foundation/containers/GRangeList.h"

#include <gmock/gmock.h>

#include "foundation/text/GString.h"

namespace {

GString Write(const GRangeList& list) {
    GString text;
    list.ToString(text, 0, ",", "-");
    return text;
}

TEST(GRangeList, ReadsWhatUsersType) {
    const struct {
        const char* text;
        int32_t result;
        const char* ranges;
    } cases[] = {
        {" 1-3, 5 ,7-", 0, "1-3,5,7-"},
        {"-", 0, "-"},
        {"-5", 0, "-5"},
        {"--5", 0, "--5"},
        {"5-3", 0, "3-5"},
        {"1,2,3", 0, "1-3"},
        {"5--3", 0, "-3-5"},
        {"9999999999", 0, "2147483647"},
        {"1-3x", 1, "8"},
        {"1,,2", 2, "1"},
        {"", 2, ""},
        {"1,", 2, "1"},
        {"1--", 2, ""},
        {"1-2-3", 2, ""},
        {"---5", 2, ""},
    };
    for (const auto& c : cases) {
        GRangeList list;
        list.AddValue(8);
        EXPECT_EQ(list.ParseString(c.text), c.result) << c.text;
        EXPECT_EQ(Write(list), c.ranges) << c.text;
    }
}

TEST(GRangeList, MergesRanges) {
    const struct {
        int32_t a, b;
        int32_t result;
        const char* ranges;
    } cases[] = {
        {3, 12, 3, "1-20,30"},     {12, 6, 3, "1-20,30"},
        {2, 4, 0, "1-5,10-20,30"}, {7, 8, 1, "1-5,7-8,10-20,30"},
        {6, 6, 3, "1-6,10-20,30"}, {-9, 99, 3, "-9-99"},
        {21, 29, 3, "1-5,10-30"},  {INT32_MIN, INT32_MAX, 3, "-2147483648-2147483647"},
    };
    for (const auto& c : cases) {
        GRangeList list;
        list.Parse("1-5,10-20,30");
        EXPECT_EQ(list.Add(c.a, c.b), c.result);
        EXPECT_EQ(Write(list), c.ranges);
    }
}

TEST(GRangeList, Counts) {
    GRangeList list;
    list.Parse("1-3,5");
    EXPECT_EQ(list.GetTotalCount(), 4);
    EXPECT_TRUE(list.Contains(3));
    EXPECT_FALSE(list.Contains(4));
    list.AddCount(9, -2);
    EXPECT_EQ(Write(list), "1-3,5,8-9");
    int32_t start = 0, count = 0;
    list.GetRange(2, start, count);
    EXPECT_EQ(std::make_pair(start, count), std::make_pair(8, 2));
    list.Parse("-");
    EXPECT_EQ(list.GetTotalCount(), INT32_MAX);
}

TEST(GRangeList, ShortensLongLists) {
    GRangeList list;
    list.Parse("1-3,7-9");
    GString text;
    list.Format(text, 1, "-", 1, ",", "-");
    EXPECT_EQ(text, "2-10");
    list.Format(text, 2, "...", 0, ", ", "-");
    EXPECT_EQ(text, "1-3, 7-9");
}

}  // namespace
