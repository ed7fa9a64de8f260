#include "filters/general/GASCII85Decode.h"

#include "filters/GTestStreams.h"
#include "filters/general/GASCII85Encode.h"

namespace {

std::string Decode(std::string_view text) {
    return GReadAll(*std::make_unique<GASCII85Decode>(GStreamOf(text)));
}
std::string Encode(std::string_view bytes) {
    return GReadAll(*std::make_unique<GASCII85Encode>(GStreamOf(bytes)));
}

TEST(GASCII85, TextAndBytesStandForEachOther) {
    const std::pair<std::string, std::string> cases[] = {
        {"9jqo^Bla~>", "Man is"},        {"~>", ""},
        {"z~>", std::string(4, '\0')},   {"!!!!~>", std::string(3, '\0')},
        {"s8W-!~>", "\xff\xff\xff\xff"}, {"87cURD]i,\"Ebo80~>", "Hello World!"},
    };
    for (const auto& [text, bytes] : cases) {
        EXPECT_EQ(Decode(text), bytes) << text;
        EXPECT_EQ(Encode(bytes), text);
    }
}

TEST(GASCII85, DecodesWhatOthersWrite) {
    EXPECT_EQ(Decode("9jq\r\no^ Bla~\n>rest"), "Man is");
    EXPECT_EQ(Decode({"9j\fq\0o^Bla~\f>", 13}), "Man is");
    EXPECT_EQ(Decode("9jqo^Bla"), "Man is");
    EXPECT_EQ(Decode("!!~>"), std::string(1, '\0'));
}

TEST(GASCII85, RefusesWhatIsNoBase85) {
    const std::pair<const char*, int32_t> cases[] = {
        {"!z~>", kErrorInvalidData},  {"uuuuu~>", kErrorInvalidData}, {"t!!!!~>", kErrorInvalidData},
        {"v!!!!", kErrorInvalidData}, {"~x", kErrorInvalidData},      {"\x7f", kErrorInvalidData},
        {"!~>", kErrorUnexpectedEnd}, {"!", kErrorUnexpectedEnd},
    };
    for (const auto& [text, code] : cases) {
        EXPECT_EQ(GFailureOf([&] { return std::make_unique<GASCII85Decode>(GStreamOf(text)); }), code) << text;
    }
}

TEST(GASCII85, DeliversWhatComesBeforeDamage) {
    GASCII85Decode stream(GStreamOf("9jqo^v"));
    GBuffer out;
    EXPECT_EQ(stream.Read(out, 100), 4);
    EXPECT_EQ(out, "Man ");
    EXPECT_THROW(stream.Read(out, 100), GSimpleException);
    EXPECT_THROW(stream.Read(out, 100), GSimpleException);
}

TEST(GASCII85, IsSteady) {
    std::string bytes(10000, '\0');
    for (size_t i = 0; i < bytes.size(); i++) bytes[i] = static_cast<char>(i % 9 < 5 ? 0 : i * i / 7);
    GExpectSteady(std::make_unique<GASCII85Encode>(GStreamOf(bytes)), Encode(bytes));
    GExpectSteady(std::make_unique<GASCII85Decode>(GStreamOf(Encode(bytes))), bytes);
}

}  // namespace
