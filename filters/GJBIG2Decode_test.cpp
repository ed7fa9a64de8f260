#include "filters/GJBIG2Decode.h"

#include "filters/GCCITTEncode.h"
#include "filters/GTestStreams.h"

namespace {

std::string Number(uint32_t value, int bytes = 4) {
    std::string text;
    for (int i = bytes - 1; i >= 0; i--) text += static_cast<char>(value >> (8 * i));
    return text;
}

// Number, type, the segment referred to (0 for none), page 1, length, data.
std::string Segment(uint32_t number, uint8_t type, uint8_t reference, const std::string& data) {
    std::string text = Number(number) + Number(type, 1);
    text += reference ? Number(0x20, 1) + Number(reference, 1) : Number(0, 1);
    return text + Number(1, 1) + Number(static_cast<uint32_t>(data.size())) + data;
}

std::string PageInformation(uint32_t width, uint32_t height) {
    return Segment(1, 48, 0, Number(width) + Number(height) + std::string(11, '\0'));
}

std::string Region(uint32_t width, uint32_t height) {
    return Number(width) + Number(height) + std::string(9, '\0');
}

// The fax coding that JBIG2 shares, 1 for black.
std::string Fax(int32_t columns, const std::string& rows) {
    const GCCITTParameters parameters{.K = -1, .Columns = columns, .BlackIs1 = true};
    return GReadAll(*std::make_unique<GCCITTEncode>(GStreamOf(rows), parameters));
}

TEST(GJBIG2Decode, DeliversThePageInverted) {
    const std::string rows = GBytesOfHex("F0C0 0140");
    const std::string data = PageInformation(10, 2) + Segment(2, 38, 0, Region(10, 2) + "\x01" + Fax(10, rows));
    GExpectSteady(std::make_unique<GJBIG2Decode>(GStreamOf(data)), GBytesOfHex("0F3F FEBF"));
}

TEST(GJBIG2Decode, FindsSharedSegments) {
    // Two patterns of 8 by 2 pixels, side by side; the page shows the second, then the first.
    const std::string patterns = Segment(0x10, 16, 0, "\x01\x08\x02" + Number(1) + Fax(16, GBytesOfHex("FFF0 000F")));
    const std::string grid = Number(2) + Number(1) + Number(0) + Number(0) + Number(8 * 256, 2) + Number(0, 2);
    const std::string page =
        PageInformation(16, 2) + Segment(0x11, 22, 0x10, Region(16, 2) + "\x01" + grid + Fax(2, "\x80"));
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(page), GStreamOf(patterns))),
              GBytesOfHex("0F00 F0FF"));
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(page))), GBytesOfHex("FFFF FFFF"));
}

TEST(GJBIG2Decode, SurvivesDamage) {
    const std::string data =
        PageInformation(10, 2) + Segment(2, 38, 0, Region(10, 2) + "\x01" + Fax(10, "\xf0\xc0\x01\x40"));
    for (size_t length = 0; length < data.size(); length++) {
        const std::string page = GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(data.substr(0, length))));
        EXPECT_TRUE(page.empty() || page.size() == 4) << length;
    }
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(PageInformation(4000000000, 4000000000)))), "");
    EXPECT_EQ(GReadAll(*std::make_unique<GJBIG2Decode>(GStreamOf(PageInformation(200000, 200000)))), "");
}

}  // namespace
