#include "filters/general/GFlateDecode.h"

#include "filters/GTestStreams.h"
#include "filters/general/GFlateEncode.h"

namespace {

std::string Compress(std::string_view bytes) {
    uLongf length = compressBound(bytes.size());
    std::string out(length, '\0');
    compress(reinterpret_cast<Bytef*>(out.data()), &length, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
    out.resize(length);
    return out;
}

// Long enough for several blocks of input.
std::string Noise(size_t length) {
    std::string bytes(length, '\0');
    uint32_t seed = 7;
    for (char& byte : bytes) byte = static_cast<char>((seed = seed * 1664525 + 1013904223) >> 26);
    return bytes;
}

GStreamPtr Decoder(std::string_view data) {
    return std::make_unique<GFlateDecode>(GStreamOf(data));
}

TEST(GFlateDecode, InflatesWhatZlibWrites) {
    const std::string bytes = Noise(400000);
    GExpectSteady(Decoder(Compress(bytes) + "trailing"), bytes);
    EXPECT_EQ(GReadAll(*Decoder("")), "");
    GBuffer out;
    EXPECT_EQ(Decoder(Compress("a"))->Read(out, 0), -1);
}

TEST(GFlateDecode, DeliversWhatPrecedesDamage) {
    const std::string bytes = Noise(400000);
    const std::string data = Compress(bytes);
    const std::string half = GReadAll(*Decoder(data.substr(0, data.size() / 2)));
    EXPECT_GT(half.size(), 190000u);
    EXPECT_EQ(half, bytes.substr(0, half.size()));

    // A block of three bytes as they are, and one of a kind that doesn't exist.
    GStreamPtr damaged = Decoder(GBytesOfHex("7801 00 0300FCFF 616263 07"));
    GBuffer out;
    EXPECT_EQ(damaged->Read(out, 1000), 3);
    EXPECT_EQ(out, "abc");
    for (int i = 0; i < 2; i++) EXPECT_THROW(damaged->Read(out, 1000), GSimpleException);

    EXPECT_EQ(GFailureOf([] { return Decoder("no zlib header"); }), kErrorZLib);
    EXPECT_EQ(GReadAll(*Decoder("\n")), "");
}

TEST(GFlateEncode, WritesWhatZlibReads) {
    // The middle sizes end exactly on a block of input.
    for (size_t length : {size_t{1}, size_t{102400}, size_t{204800}, size_t{300001}}) {
        for (int32_t level : {-3, 6, 12}) {
            const std::string bytes = Noise(length);
            const std::string data = GReadAll(*std::make_unique<GFlateEncode>(GStreamOf(bytes), level), 5000);
            std::string back(length, '\0');
            uLongf size = length;
            ASSERT_EQ(uncompress(reinterpret_cast<Bytef*>(back.data()), &size,
                                 reinterpret_cast<const Bytef*>(data.data()), data.size()),
                      Z_OK);
            EXPECT_TRUE(back == bytes);
        }
    }
    EXPECT_EQ(GReadAll(*std::make_unique<GFlateEncode>(GStreamOf(""), 6)), "");
}

}  // namespace
