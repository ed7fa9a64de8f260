#include "filters/general/GPNGOptiDecode.h"

#include "filters/GTestStreams.h"
#include "filters/general/GPNGEncode.h"
#include "filters/general/GTIFFPredictor.h"

namespace {

GStreamPtr Decoder(std::string_view data, int32_t columns, int32_t colors, int32_t bits) {
    return std::make_unique<GPNGOptiDecode>(GStreamOf(data), columns, colors, bits);
}

// Worked out by hand from the definition of the filters, for a first row and one below it.
TEST(GPNGOptiDecode, UndoesEachFilter) {
    const std::string above = "00 0A141E 28323C ";
    const std::pair<std::string, std::string> cases[] = {
        {"01 010101 020304", "010101 030405"},
        {"02 010101 020304", "0B151F 2A3540"},
        {"03 010101 020304", "060B10 19212A"},
        // The second pixel's nearest neighbour is the one above.
        {"04 010101 020304", "0B151F 2A3540"},
        {"00 010101 020304", "010101 020304"},
    };
    for (const auto& [row, samples] : cases) {
        EXPECT_EQ(GReadAll(*Decoder(GBytesOfHex(above + row), 2, 3, 8)), GBytesOfHex("0A141E 28323C " + samples))
            << row;
    }
}

template <class Encoder>
void ExpectRoundTrip(std::string_view samples, int32_t columns, int32_t colors, int32_t bits) {
    GStreamPtr encoder = std::make_unique<Encoder>(GStreamOf(samples), columns, colors, bits);
    const std::string encoded = GReadAll(*encoder, 11);
    EXPECT_TRUE(GReadAll(*Decoder(encoded, columns, colors, bits)) == samples)
        << columns << " " << colors << " " << bits;
    GExpectSteady(Decoder(encoded, columns, colors, bits), samples);
}

TEST(GPNGEncode, AndDecoderAgreeForAllPixels) {
    std::string samples(5003, '\0');
    uint32_t seed = 5;
    for (char& byte : samples) byte = static_cast<char>((seed = seed * 1664525 + 1013904223) >> 24);
    const int32_t formats[][3] = {{10, 1, 1}, {37, 1, 8}, {21, 2, 8},  {31, 3, 8},
                                  {2, 4, 8},  {9, 5, 8},  {17, 3, 16}, {13, 4, 16}};
    for (const auto& [columns, colors, bits] : formats) {
        ExpectRoundTrip<GPNGNoneEncode>(samples, columns, colors, bits);
        ExpectRoundTrip<GPNGSubEncode>(samples, columns, colors, bits);
        ExpectRoundTrip<GPNGUpEncode>(samples, columns, colors, bits);
        ExpectRoundTrip<GPNGAvgEncode>(samples, columns, colors, bits);
        ExpectRoundTrip<GPNGPaethEncode>(samples, columns, colors, bits);
    }
}

TEST(GPNGOptiDecode, StopsAtAnUnknownFilterBehindTheRowsBeforeIt) {
    GStreamPtr stream = Decoder(GBytesOfHex("00 41 42  05 43 44"), 2, 1, 8);
    GBuffer out;
    EXPECT_EQ(stream->Read(out, 100), 2);
    EXPECT_EQ(out, "AB");
    EXPECT_THROW(stream->Read(out, 100), GSimpleException);
}

TEST(GTIFFPredictor, StoresDifferencesOfSamples) {
    const struct {
        int32_t columns, colors, bits;
        const char* samples;
        const char* differences;
    } cases[] = {
        {2, 3, 8, "0A141E 0F1923 010203 020305", "0A141E 050505 010203 010102"},
        {2, 1, 16, "FFFF 0001", "FFFF 0002"},
        {8, 1, 1, "CF", "A8"},
        {4, 1, 2, "1B", "15"},
        {3, 1, 4, "1F20 0100", "1E3E 01F0"},
        // A row that the data cut off.
        {4, 1, 8, "0102", "0101"},
    };
    for (const auto& c : cases) {
        const std::string samples = GBytesOfHex(c.samples);
        const std::string differences = GBytesOfHex(c.differences);
        EXPECT_EQ(GReadAll(*std::make_unique<GTIFFPred2Encode>(GStreamOf(samples), c.columns, c.colors, c.bits)),
                  differences);
        GExpectSteady(std::make_unique<GTIFFPred2Decode>(GStreamOf(differences), c.columns, c.colors, c.bits), samples);
    }
}

TEST(Predictors, RefuseRowsThatNoImageHas) {
    const int32_t formats[][3] = {{INT32_MAX, 4, 16}, {0, 1, 8}, {10, 0, 8}, {10, 1, 0}, {-5, 1, 8}, {65536, 65536, 8}};
    for (const auto& [columns, colors, bits] : formats) {
        EXPECT_THROW(Decoder("x", columns, colors, bits), GSimpleException);
        EXPECT_THROW(GTIFFPred2Decode(GStreamOf("x"), columns, colors, bits), GSimpleException);
    }
    EXPECT_THROW(GTIFFPred2Decode(GStreamOf("x"), 1, 1, 3), GSimpleException);
}

}  // namespace
