#include "foundation/encodings/GCharCode.h"

#include <gmock/gmock.h>

#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/memory/GBuffer.h"

namespace {

GCharCode Code(std::string_view bytes) {
    GCharCode code;
    code.Assign(bytes.data(), static_cast<int32_t>(bytes.size()));
    return code;
}

using namespace std::string_view_literals;

TEST(GCharCode, OrdersByLengthThenBytes) {
    const GCharCode ordered[] = {GCharCode(),      Code("\x01"),     Code("\xFF"),     Code("\0\0"sv),
                                 Code("\x01\x02"), Code("\x81\x02"), Code("01234567"), Code("01234568")};
    for (const GCharCode& a : ordered) {
        for (const GCharCode& b : ordered) {
            EXPECT_EQ(a == b, &a == &b);
            EXPECT_EQ(a < b, &a < &b);
            EXPECT_EQ(a <= b, &a <= &b);
            EXPECT_EQ(a > b, &a > &b);
        }
    }
}

TEST(GCharCode, IsANumber) {
    EXPECT_EQ(Code("\x01\x02").GetValue(), 258u);
    EXPECT_EQ(Code("\x01\x05").Difference(Code("\x01\x02")), 3);
    EXPECT_EQ(GCharCode(0x10203, 2), Code("\x02\x03"));
    EXPECT_EQ(GCharCode(0x10203, 4), Code("\0\x01\x02\x03"sv));
    GCharCode code = Code("\xFF");
    code += 1;
    EXPECT_EQ(code, Code("\0"sv));
    GCharCode longCode = Code("01234567");
    EXPECT_EQ(longCode.GetValue(), 0u);
    longCode += 1;
    EXPECT_EQ(longCode, Code("01234567"));
    GCharCode copy = longCode;
    longCode.Clear();
    EXPECT_EQ(copy, Code("01234567"));
    EXPECT_TRUE(longCode.IsEmpty());
}

TEST(GCharCodeRange, CountsItsCodes) {
    EXPECT_EQ(GCharCodeRange(0x8140, 0x84BE, 2).GetSize(), 895);
    GCharCodeRange range;
    range.SetHigh(Code("\x02\x01"));
    range.SetLow(Code("\x01\xFF"));
    EXPECT_EQ(range, GCharCodeRange(0x1FF, 0x201, 2));
    EXPECT_EQ(GCharCodeRange().GetSize(), 0);
}

TEST(GCharCodeRange, HoldsNothingBetweenUnequalBounds) {
    EXPECT_EQ(GCharCodeRange(GBuffer("\1\1\1\1"), GBuffer("\2")), GCharCodeRange());
    GCharCodeRange range;
    range.SetLow(GBuffer("\1\1\1\1"));
    range.SetHigh(GBuffer("\2"));
    EXPECT_EQ(range, GCharCodeRange());
}

}  // namespace
