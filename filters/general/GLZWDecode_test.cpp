#include "filters/general/GLZWDecode.h"

#include "filters/GTestStreams.h"
#include "filters/general/GLZWTestEncoder.h"

namespace {

std::string Encode(std::string_view bytes, int earlyChange, int clearAt) {
    return std::string(GEncodeLZW(bytes, earlyChange, clearAt).GetView());
}

GStreamPtr Decoder(std::string_view data, bool earlyChange = true) {
    return std::make_unique<GLZWDecode>(GStreamOf(data), earlyChange);
}

TEST(GLZWDecode, DecodesThePublishedExample) {
    EXPECT_EQ(GReadAll(*Decoder(GBytesOfHex("800B6050220C0C8501"))), "-----A---B");
}

TEST(GLZWDecode, FollowsTheWidthOfTheCodes) {
    std::string bytes;
    uint32_t seed = 1;
    for (int i = 0; i < 20000; i++) {
        seed = seed * 1103515245 + 12345;
        bytes += static_cast<char>(i % 5000 < 2000 ? 'a' : seed >> 28);
    }
    for (int earlyChange : {0, 1}) {
        for (int clearAt : {300, 512, 4095, 9999}) {
            const std::string data = Encode(bytes, earlyChange, clearAt);
            EXPECT_TRUE(GReadAll(*Decoder(data, earlyChange)) == bytes) << earlyChange << " " << clearAt;
        }
    }
    GExpectSteady(Decoder(Encode(bytes, 1, 4094)), bytes);
}

TEST(GLZWDecode, KeepsWhatPrecedesDamage) {
    const auto failure = [](const char* hex) { return GFailureOf([hex] { return Decoder(GBytesOfHex(hex)); }); };
    EXPECT_EQ(failure(""), kErrorInvalidData);
    EXPECT_EQ(failure("80"), kErrorInvalidData);
    EXPECT_EQ(failure("9600"), kErrorInvalidData);      // 300 first
    EXPECT_EQ(failure("80106580"), kErrorInvalidData);  // 256 65 300
    EXPECT_EQ(failure("8080"), 0);                      // 257 at once
    EXPECT_EQ(GReadAll(*Decoder(GBytesOfHex("800B6050220C0C"))), "-----A---");
}

}  // namespace
