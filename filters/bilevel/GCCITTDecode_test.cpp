#include "filters/bilevel/GCCITTDecode.h"

#include "filters/GTestStreams.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/ciphers/GMD5.h"

namespace {

constexpr int32_t kColumns = 5397;
constexpr int32_t kRowSize = (kColumns + 7) / 8;

// Every run that has a code of its own, in both colours, and beside it something that changes a little from row to row.
std::string DrawRuns() {
    std::string image;
    for (int32_t i = 0; i < 105; i++) {
        const int32_t run = i < 64 ? i : i < 104 ? (i - 63) * 64 : 2623;
        std::string row(kRowSize, '\0');
        const auto blacken = [&row](int32_t from, int32_t to) {
            for (int32_t x = from; x < to; x++) row[x / 8] = static_cast<char>(row[x / 8] | 0x80 >> x % 8);
        };
        blacken(run, 2 * run);
        blacken(5300, 5300 + i * i % 17);
        if (i % 3 == 0) blacken(5350, 5351);
        image += row;
    }
    return image;
}

std::string Digest(const std::string& bytes) {
    GBuffer digest;
    GBuffer hex;
    MD5DigestBuffer(GBuffer(bytes), digest);
    GHexEncodeText(digest, hex);
    return std::string(hex.GetView());
}

std::string Encode(std::string_view image, const GCCITTParameters& parameters) {
    return GReadAll(*std::make_unique<GCCITTEncode>(GStreamOf(image), parameters), 100);
}

GStreamPtr Decoder(std::string_view data, const GCCITTParameters& parameters) {
    return std::make_unique<GCCITTDecode>(GStreamOf(data), parameters);
}

// The digests are those of what tiffcp 4.5.0 makes of the same image, with -c g4, g3:1d, g3:2d, g3:1d:fill, g3:2d:fill.
TEST(GCCITTEncode, WritesWhatLibtiffWrites) {
    const struct {
        GCCITTParameters parameters;
        const char* digest;
    } cases[] = {
        {{.K = -1, .EndOfBlock = true}, "ebe1ce5af6cfdc32a018a310b275123e"},
        {{.K = 0, .EndOfLine = true, .EndOfBlock = false}, "3744566ebfbf89393d28676e4d0a7b2f"},
        {{.K = 4, .EndOfLine = true, .EndOfBlock = false}, "f553ef8acba737184fe67d76dd16c7ea"},
        {{.K = 0, .EndOfLine = true, .EncodedByteAlign = true, .EndOfBlock = false},
         "ed9cba9870a7cb791ff56d4ebc217dec"},
        {{.K = 4, .EndOfLine = true, .EncodedByteAlign = true, .EndOfBlock = false},
         "f5b3e04a0dcb7ad33fe2a4be34612eee"},
    };
    for (const auto& c : cases) {
        GCCITTParameters parameters = c.parameters;
        parameters.Columns = kColumns;
        parameters.BlackIs1 = true;
        EXPECT_EQ(Digest(Encode(DrawRuns(), parameters)), c.digest) << parameters.K;
    }
}

TEST(GCCITTDecode, ReadsAllKindsOfRows) {
    std::string expected = DrawRuns();
    // The bits behind the last column are set.
    for (size_t i = kRowSize - 1; i < expected.size(); i += kRowSize) expected[i] |= 0x07;
    for (int options = 0; options < 32; options++) {
        for (int32_t K : {-1, 0, 1, 4}) {
            GCCITTParameters parameters{
                K, bool(options & 1), bool(options & 2), kColumns, options & 4 ? 105 : 0, bool(options & 8), true, 0};
            std::string image = DrawRuns();
            if (options & 16) {
                parameters.BlackIs1 = false;
                for (char& byte : image) byte = static_cast<char>(~byte);
            }
            std::string decoded = GReadAll(*Decoder(Encode(image, parameters), parameters));
            if (options & 16) {
                for (size_t i = 0; i < decoded.size(); i++) {
                    decoded[i] = static_cast<char>(~decoded[i]);
                    if (i % kRowSize == kRowSize - 1) decoded[i] |= 0x07;
                }
            }
            EXPECT_TRUE(decoded == expected) << "K " << K << " options " << options;
        }
    }
    const GCCITTParameters group4{.K = -1, .Columns = kColumns, .BlackIs1 = true};
    GExpectSteady(Decoder(Encode(DrawRuns(), group4), group4), expected);
}

TEST(GCCITTDecode, SetsTheBitsBehindTheLastColumn) {
    const GCCITTParameters parameters{.K = 0, .Columns = 10, .EndOfBlock = false};
    // White 10; white 0, black 10.
    EXPECT_EQ(GReadAll(*Decoder(GBytesOfHex("3CD404"), parameters)).substr(0, 2), GBytesOfHex("FFFF"));
    EXPECT_EQ(GReadAll(*Decoder(GBytesOfHex("3508"), parameters)), GBytesOfHex("003F"));
}

// The data are those of another encoder, which other readers take too.
TEST(GCCITTDecode, TakesLineEndsInGroup4) {
    const std::string rows = GBytesOfHex("F0 C0");
    const struct {
        bool aligned;
        const char* data;
    } cases[] = {{false, "00136C004280080080"}, {true, "000136C0010A001001"}};
    for (const auto& c : cases) {
        const GCCITTParameters parameters{.K = -1, .EndOfLine = true, .EncodedByteAlign = c.aligned, .Columns = 8};
        EXPECT_EQ(GReadAll(*Decoder(GBytesOfHex(c.data), parameters)), rows) << c.aligned;
        EXPECT_EQ(Encode(rows, parameters), GBytesOfHex(c.data)) << c.aligned;
    }
}

TEST(GCCITTDecode, GoesOnWithTheLastGoodRowWhereDataEnd) {
    const GCCITTParameters parameters{.K = -1, .Columns = kColumns, .BlackIs1 = true};
    const std::string data = Encode(DrawRuns(), parameters);
    const std::string decoded = GReadAll(*Decoder(data.substr(0, data.size() / 2), parameters));
    ASSERT_GT(decoded.size(), 20u * kRowSize);
    EXPECT_EQ(decoded.size() % kRowSize, 0u);
    EXPECT_EQ(decoded.substr(0, kRowSize - 1), DrawRuns().substr(0, kRowSize - 1));
}

TEST(GCCITTDecode, DeliversTheRowsBeforeAnInvalidCode) {
    const GCCITTParameters parameters{.K = -1, .Columns = 8};
    // Two white rows, then the code of an extension.
    GStreamPtr stream = Decoder(GBytesOfHex("C0FFFFFF"), parameters);
    GBuffer out;
    EXPECT_EQ(stream->Read(out, 100), 2);
    EXPECT_EQ(GFailureOf([&] { return Decoder(GBytesOfHex("03FFFFFF"), parameters); }), kErrorTIFF);
}

TEST(GCCITTDecode, EndsOnHostileData) {
    for (int32_t columns : {0, -1, INT32_MAX}) {
        EXPECT_THROW(Decoder("x", {.Columns = columns}), GSimpleException);
    }
    uint32_t seed = 3;
    for (int i = 0; i < 400; i++) {
        std::string data(200, '\0');
        for (char& byte : data) byte = static_cast<char>((seed = seed * 1664525 + 1013904223) >> (i % 2 ? 24 : 28));
        const GCCITTParameters parameters{i % 3 - 1, i % 5 == 0, i % 7 == 0, 1 + i, 0, i % 4 == 0, true, 0};
        GFailureOf([&] { return Decoder(data, parameters); });
    }
}

}  // namespace
