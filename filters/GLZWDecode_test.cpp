#include "filters/GLZWDecode.h"

#include <map>

#include "filters/GBitWriter.h"
#include "filters/GTestStreams.h"
#include "foundation/GMemoryOutStream.h"

namespace {

// Clears its table only when told to, so that a full table is used for long.
std::string Encode(std::string_view bytes, int earlyChange, int clearAt) {
    GBuffer out;
    GMemoryOutStream target(out);
    GBitWriter bits(&target);
    std::map<std::string, int> codes;
    int next = 0;
    int width = 9;
    const auto clear = [&] {
        bits.Write(256, width);
        codes.clear();
        for (int i = 0; i < 256; i++) codes[std::string(1, static_cast<char>(i))] = i;
        next = 258;
        width = 9;
    };
    clear();
    std::string text;
    for (char byte : bytes) {
        if (codes.count(text + byte)) {
            text += byte;
            continue;
        }
        bits.Write(static_cast<uint32_t>(codes[text]), width);
        if (next < 4096) codes[text + byte] = next++;
        // The decoder makes the same entry one code later.
        if (next - 1 + earlyChange == 1 << width && width < 12) width++;
        if (next == clearAt) clear();
        text = byte;
    }
    bits.Write(static_cast<uint32_t>(codes[text]), width);
    if (next < 4096 && next + earlyChange == 1 << width && width < 12) width++;
    bits.Write(257, width);
    bits.Flush();
    return std::string(out.GetView());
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
