#include "filters/bilevel/GJBIG2Decode.h"

#include "filters/GTestStreams.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/bilevel/GTestJBIG2.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GLimitException.h"

namespace {

// The fax coding that JBIG2 shares, 1 for black.
std::string Fax(int32_t columns, const std::string& rows) {
    const GCCITTParameters parameters{.K = -1, .Columns = columns, .BlackIs1 = true};
    return GReadAll(*std::make_unique<GCCITTEncode>(GStreamOf(rows), parameters));
}

TEST(GJBIG2Decode, DeliversThePageInverted) {
    const std::string rows = GBytesOfHex("F0C0 0140");
    const std::string data = GJBIG2Page(10, 2) + GJBIG2Segment(2, 38, 0, GJBIG2Region(10, 2) + "\x01" + Fax(10, rows));
    GExpectSteady(std::make_unique<GJBIG2Decode>(GStreamOf(data)), GBytesOfHex("0F3F FEBF"));
}

TEST(GJBIG2Decode, FindsSharedSegments) {
    // Two patterns of 8 by 2 pixels, side by side; the page shows the second, then the first.
    const std::string patterns =
        GJBIG2Segment(0x10, 16, 0, "\x01\x08\x02" + GBigEndianText(1) + Fax(16, GBytesOfHex("FFF0 000F")));
    const std::string grid = GBigEndianText(2) + GBigEndianText(1) + GBigEndianText(0) + GBigEndianText(0) +
                             GBigEndianText(8 * 256, 2) + GBigEndianText(0, 2);
    const std::string page =
        GJBIG2Page(16, 2) + GJBIG2Segment(0x11, 22, 0x10, GJBIG2Region(16, 2) + "\x01" + grid + Fax(2, "\x80"));
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(page), GStreamOf(patterns))),
              GBytesOfHex("0F00 F0FF"));
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(page))), GBytesOfHex("FFFF FFFF"));
}

TEST(GJBIG2Decode, PaysForRegionsThatNeedNoData) {
    const std::string pattern = GJBIG2Segment(0x10, 16, 0, "\x01\xff\xff" + GBigEndianText(0) + Fax(255, ""));
    const std::string grid = GBigEndianText(3000) + GBigEndianText(3000) + std::string(12, '\0');
    const std::string page = GJBIG2Page(8, 1) + GJBIG2Segment(0x11, 22, 0x10, GJBIG2Region(8, 1) + "\x01" + grid);
    const std::string refined = GJBIG2Page(9000, 9000) + GJBIG2Segment(3, 42, 0, GJBIG2Region(9000, 9000) + "\x01");
    for (const std::string& data : {page, refined}) {
        const GWorkBudget budget(0, 1'000'000'000, 0);
        EXPECT_THROW(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(data), GStreamOf(pattern))), GSimpleException);
    }
}

TEST(GJBIG2Decode, SurvivesDamage) {
    const std::string data =
        GJBIG2Page(10, 2) + GJBIG2Segment(2, 38, 0, GJBIG2Region(10, 2) + "\x01" + Fax(10, "\xf0\xc0\x01\x40"));
    for (size_t length = 0; length < data.size(); length++) {
        const std::string page = GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(data.substr(0, length))));
        EXPECT_TRUE(page.empty() || page.size() == 4) << length;
    }
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(GJBIG2Page(4000000000, 4000000000)))), "");
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(GJBIG2Page(200000, 200000)))), "");
    GBuffer out;
    EXPECT_THROW(GJBIG2Decode(GStreamOf(GJBIG2Page(50000, 40000))).Read(out, 1), GLimitException);
}

TEST(GJBIG2Decode, DrawsOnALargeSheetThatIsNearlyEmpty) {
    constexpr int32_t kSide = 10000;
    std::string rows(kSide / 8 * kSide, '\0');
    rows[0] = '\x80';
    const std::string data =
        GJBIG2Page(kSide, kSide) + GJBIG2Segment(2, 38, 0, GJBIG2Region(kSide, kSide) + "\x01" + Fax(kSide, rows));
    GBuffer out;
    GJBIG2Decode(GStreamOf(data)).Read(out, 1);
    EXPECT_EQ(out, GBuffer("\x7f"));
}

// Behind FF AC the arithmetic decoder makes up bits for ever.
TEST(GJBIG2Decode, EndsWhatNeedsNoData) {
    const std::string rowsWithoutSymbols =
        GJBIG2Segment(3, 0, 0, GBytesOfHex("0800 02FF 00000001 00000001 A098E761 FFAC"));
    const std::string oneSymbol = GJBIG2Segment(3, 0, 0, GBytesOfHex("0001 00000001 00000001 5F80 80 0040"));
    const std::string billionsOfThem =
        oneSymbol + GJBIG2Segment(4, 6, 3, GJBIG2Region(8, 1) + GBytesOfHex("0000 FFFFFFFF B573 FFAC"));
    const std::string region = GJBIG2Segment(2, 38, 0, GJBIG2Region(8, 1) + "\x01" + Fax(8, "\xf0"));
    // Such a region ends with two zeros and its number of rows.
    const std::string regionOfUnknownLength =
        std::string(region).replace(7, 4, "\xff\xff\xff\xff") + GBytesOfHex("0000 00000001");
    for (const std::string& segments :
         {region + rowsWithoutSymbols, region + billionsOfThem, regionOfUnknownLength + billionsOfThem}) {
        EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(GJBIG2Page(8, 1) + segments))), "\x0f");
    }
}

}  // namespace
