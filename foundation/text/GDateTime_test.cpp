#include "foundation/text/GDateTime.h"

#include <gmock/gmock.h>
#include <stdlib.h>
#include <time.h>

#include "foundation/memory/GBuffer.h"

namespace {

GBuffer Format(const GDateTime& date) {
    GBuffer text;
    date.FormatPDF(text);
    return text;
}

class InTimeZone {
  public:
    explicit InTimeZone(const char* zone) {
        setenv("TZ", zone, 1);
        tzset();
    }
    ~InTimeZone() {
        unsetenv("TZ");
        tzset();
    }
};

TEST(GDateTime, ReadsPDFDates) {
    // Its clocks skip 02:30 on 28 March 2010, which must not matter to universal time.
    InTimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
    const struct {
        const char* text;
        int32_t result;
        const char* written;
        const char* universal;
    } cases[] = {
        {"D:20100315143000+01'00'", 1, "D:20100315143000+01'00'", "D:20100315133000Z"},
        {"D:20100328023000Z", 1, "D:20100328023000Z", "D:20100328023000Z"},
        {"20100315", 1, "D:20100315000000Z", "D:20100315000000Z"},
        {"D:2010", 1, "D:20100101000000Z", "D:20100101000000Z"},
        {"D:2010-1", 1, "D:20100101000000-01'00'", "D:20100101010000Z"},
        {"D:20101231230000-05'00'", 1, "D:20101231230000-05'00'", "D:20110101040000Z"},
        {"D:20100101000000+0530", 1, "D:20100101000000+05'00'", "D:20091231190000Z"},
        {"D:20100101000000+00'00'", 1, "D:20100101000000Z", "D:20100101000000Z"},
        {"D:191000101120000Z", 2, "D:20000101120000Z", "D:20000101120000Z"},
        {"D:1910", 1, "D:19100101000000Z", "1910"},
        {"D:19100315", 0, "", ""},
        {"D:201", 0, "", ""},
        {"D:201+01'00'", 0, "", ""},
        {"D20100101", 0, "", ""},
        {"D:20101301", 0, "", ""},
        {"D:20100100", 0, "", ""},
        {"D:2010010124", 0, "", ""},
        {"hello", 0, "", ""},
        {"", 0, "", ""},
    };
    for (const auto& c : cases) {
        GDateTime date;
        EXPECT_EQ(date.ParsePDF(c.text), c.result) << c.text;
        EXPECT_EQ(Format(date), c.result ? c.written : "D:19800101000000Z");
        if (!c.result) continue;
        GDateTime universal;
        universal.ParsePDF(c.universal);
        EXPECT_EQ(date.Compare(universal), 0) << c.text;
    }
}

TEST(GDateTime, Compares) {
    GDateTime earlier(31, 12, 2009, 23, 59, 59, 1, 0, 0);
    GDateTime later(1, 1, 2010, 0, 0, 0, 1, 0, 0);
    EXPECT_EQ(earlier.Compare(later), -1);
    EXPECT_EQ(later.Compare(earlier), 1);
}

TEST(GDateTime, KnowsLocalTime) {
    InTimeZone zone("IST-5:30");
    GDateTime date;
    date.SetLocal(1, 1, 2010, 3, 0, 0, false);
    EXPECT_EQ(Format(date), "D:20100101030000+05'30'");
    date.SetDate(1, 1, 2010, true);
    EXPECT_EQ(Format(date), "D:20100101173000+05'30'");
    int32_t day = 31, month = 12, year = 2009, hour = 20, minute = 0, second = 0;
    GDateTime::ShiftFields(day, month, year, hour, minute, second, 1, 5, 30);
    EXPECT_EQ(std::make_tuple(day, month, year, hour, minute), std::make_tuple(1, 1, 2010, 1, 30));
}

}  // namespace
