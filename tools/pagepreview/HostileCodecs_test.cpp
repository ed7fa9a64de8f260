#include "filters/GTestStreams.h"
#include "filters/bilevel/GTestJBIG2.h"
#include "tools/pagepreview/TestHostile.h"

namespace {

std::string CodedPage(const std::string& filter, int side, const std::string& data) {
    const std::string size = std::to_string(side);
    return PageWith("100 0 0 100 0 0 cm /I Do", "/XObject << /I 5 0 R >>",
                    "5 0 obj << /Subtype /Image /Width " + size + " /Height " + size +
                        " /ColorSpace /DeviceGray /BitsPerComponent 8 /Length @ /Filter /" + filter + " >> stream\n" +
                        data + "\nendstream endobj\n");
}

// Of JPEG and JPEG 2000.
std::string Marked(uint32_t marker, const std::string& fields) {
    return GBigEndianText(marker, 2) + GBigEndianText(static_cast<uint32_t>(fields.size() + 2), 2) + fields;
}

// A square JPEG 2000 image with next to no data. Sides of blocks and precincts are powers of 2.
struct JPXClaims {
    uint32_t side = 100;
    uint32_t tileSide = side;
    int components = 1;
    char levels = 0;
    char blockSide = 6;
    char precinctSide = 15;
    bool styleInTile = false;
};

std::string JPXPage(const JPXClaims& claims) {
    const auto square = [](uint32_t side) { return Repeat(GBigEndianText(side), 2) + std::string(8, '\0'); };
    const auto style = [&](char block) {
        const auto code = static_cast<char>(block - 2);
        return Marked(0xff52, std::string{1, 0, 0, 1, 0, claims.levels, code, code, 0, 1} +
                                  std::string(claims.levels + 1, static_cast<char>(claims.precinctSide * 0x11)));
    };
    const std::string sizes = GBigEndianText(0, 2) + square(claims.side) + square(claims.tileSide) +
                              GBigEndianText(claims.components, 2) + Repeat("\7\1\1", claims.components);
    const std::string tile = (claims.styleInTile ? style(claims.blockSide) : "") + "\xff\x93" + std::string(8, '\0');
    const auto tileLength = static_cast<uint32_t>(12 + tile.size());
    return CodedPage("JPXDecode", static_cast<int>(claims.side),
                     "\xff\x4f" + Marked(0xff51, sizes) + style(claims.styleInTile ? 6 : claims.blockSide) +
                         Marked(0xff5c, std::string(3 * claims.levels + 2, '\x40')) +
                         Marked(0xff90, GBigEndianText(0, 2) + GBigEndianText(tileLength) + GBigEndianText(1, 2)) +
                         tile + "\xff\xd9");
}

// A square JPEG in arithmetic coding, whose scans need no data.
std::string JPEGPage(int side, int scans) {
    return CodedPage("DCTDecode", side,
                     "\xff\xd8" + Marked(0xffdb, '\0' + std::string(64, '\1')) +
                         Marked(0xffca, "\x08" + Repeat(GBigEndianText(side, 2), 2) + std::string{1, 1, 0x11, 0}) +
                         Marked(0xffda, {1, 1, 0, 0, 0, 0}) + Repeat(Marked(0xffda, {1, 1, 0, 1, 63, 0x10}), scans) +
                         "\xff\xd9");
}

constexpr const char* kRefused = "Too large to be decoded";

const HostileCase kCodecs[] = {
    {"JPXOfManySamples", 1, [] { return JPXPage({.side = 16000}); }, kRefused},
    {"JPXOfManyTiles", 1, [] { return JPXPage({.side = 255, .tileSide = 1, .components = 9}); }, kRefused},
    {"JPXOfManyBlocks", 1, [] { return JPXPage({.side = 100'000, .levels = 8}); }, kRefused},
    {"JPXOfManyPrecincts", 1, [] { return JPXPage({.side = 1500, .precinctSide = 0}); }, kRefused},
    {"JPXOfManyBlocksInATile", 1, [] { return JPXPage({.side = 6000, .blockSide = 2, .styleInTile = true}); },
     kRefused},
    {"JPEGOfManyCoefficients", 1, [] { return JPEGPage(22000, 1); }, kRefused},
    {"JPEGOfManyScans", 1, [] { return JPEGPage(10000, 190); }, "Action has been canceled"},
};

}  // namespace

using HostileCodecs = HostileFiles;
TEST_P(HostileCodecs, EndsSoon) {
    Check();
}
INSTANTIATE_TEST_SUITE_P(Codecs, HostileCodecs, testing::ValuesIn(kCodecs), NameOfCase);

// One symbol 300 million times in one place. Behind FF AC the data say the same for ever, but have to be long enough for
// so many.
TEST_F(TestPreview, ADecoderThatGoesOnAndOnEndsWithTheProgram) {
    constexpr uint32_t kCount = 300'000'000, kMostPerByte = 16;
    const std::string symbol = GBytesOfHex("0001 00000001 00000001 5F80 80 0040");
    const std::string text = GBytesOfHex("0000") + GBigEndianText(kCount) + GBytesOfHex("B573 FFAC");
    const std::string page =
        GJBIG2Page(120, 120) + GJBIG2Segment(2, 0, 0, symbol) +
        GJBIG2Segment(3, 6, 2, GJBIG2Region(120, 120) + text + std::string(kCount / kMostPerByte, '\0'));
    seconds_ = kIsInstrumented ? 2 : 1;  // the sanitizers alone take half a second to start
    const Result result = Preview(Write("a.pdf", CodedPage("JBIG2Decode", 120, page)), At("out.jpg"));
    EXPECT_EQ(result.code, 1);
    EXPECT_EQ(result.output, "Processing a.pdf\n    Exception: the document takes too long:\n");
}
