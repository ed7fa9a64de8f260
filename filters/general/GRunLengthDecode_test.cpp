#include "filters/general/GRunLengthDecode.h"

#include "filters/GTestStreams.h"
#include "filters/general/GRunLengthEncode.h"

namespace {

std::string Decode(std::string_view hex) {
    return GReadAll(*std::make_unique<GRunLengthDecode>(GStreamOf(GBytesOfHex(std::string(hex)))));
}

TEST(GRunLength, DecodesAlsoWithoutAnEnd) {
    EXPECT_EQ(Decode("02 414243 FE44 80 FF41"), "ABCDDD");
    EXPECT_EQ(Decode("FF41"), "AA");
    EXPECT_EQ(Decode("05 4142"), "AB");
    EXPECT_EQ(Decode("0041 81"), "A");
    EXPECT_EQ(Decode(""), "");
}

TEST(GRunLength, EncodesRunsWhereTheyPay) {
    const std::pair<std::string, const char*> cases[] = {
        {"", "80"},
        {"A", "0041 80"},
        {"AAAB", "FE41 0042 80"},
        {"ABCCC", "014142 FE43 80"},
        {"ABCC", "0341424343 80"},
        {std::string(200, 'A'), "8141 B941 80"},
    };
    for (const auto& [bytes, hex] : cases) {
        EXPECT_EQ(GReadAll(*std::make_unique<GRunLengthEncode>(GStreamOf(bytes))), GBytesOfHex(hex)) << bytes;
    }
}

TEST(GRunLength, IsSteady) {
    std::string bytes;
    for (int i = 0; i < 3000; i++) bytes += static_cast<char>(i % 700 < 300 ? i : i / 60);
    const std::string encoded = GReadAll(*std::make_unique<GRunLengthEncode>(GStreamOf(bytes)));
    GExpectSteady(std::make_unique<GRunLengthEncode>(GStreamOf(bytes)), encoded);
    GExpectSteady(std::make_unique<GRunLengthDecode>(GStreamOf(encoded)), bytes);
}

}  // namespace
