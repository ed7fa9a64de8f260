#include "foundation/streams/GFilterOutput.h"

#include "filters/GTestStreams.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/ciphers/GAESEnDeCrypt.h"
#include "filters/general/GASCII85Decode.h"
#include "filters/general/GASCII85Encode.h"
#include "filters/general/GFlateDecode.h"
#include "filters/general/GFlateEncode.h"
#include "filters/general/GPNGOptiDecode.h"
#include "filters/general/GRunLengthDecode.h"
#include "filters/general/GRunLengthEncode.h"
#include "foundation/streams/GHexDecode.h"
#include "foundation/streams/GHexEncode.h"
#include "foundation/streams/GInStreamConnector.h"

namespace {

// Eight good bytes, then a failure.
GStreamPtr Damaged() {
    return std::make_unique<GASCII85Decode>(GStreamOf("9jqo^9jqo^v9jqo^9jqo^~>"));
}

GStreamPtr Connected() {
    std::vector<GStreamSource> parts;
    parts.emplace_back(Damaged());
    parts.emplace_back(GStreamOf("next"));
    return std::make_unique<GInStreamConnector>(std::move(parts));
}

TEST(GFilterOutput, DamageIsNeverTakenForTheEnd) {
    const std::pair<const char*, std::function<GStreamPtr()>> readers[] = {
        {"Flate", [] { return std::make_unique<GFlateEncode>(Damaged(), 6); }},
        {"ASCII85", [] { return std::make_unique<GASCII85Encode>(Damaged()); }},
        {"Hex", [] { return std::make_unique<GHexEncode>(Damaged(), true); }},
        {"AES", [] { return std::make_unique<GAESEnDeCrypt>(Damaged(), "0123456789abcdef", 0, 1, GBuffer()); }},
        {"CCITT", [] { return std::make_unique<GCCITTEncode>(Damaged(), GCCITTParameters{.Columns = 24}); }},
        {"connector", Connected},
    };
    for (const auto& [name, make] : readers) EXPECT_EQ(GFailureOf(make), 2452) << name;
}

TEST(GFilterOutput, DamageBehindTheTagOfARowIsSeen) {
    // Four zeros, then a failure: a row of two samples, and the tag of the next.
    GPNGOptiDecode rows(std::make_unique<GASCII85Decode>(GStreamOf("zv~>")), 2, 1, 8);
    GBuffer row;
    EXPECT_EQ(rows.Read(row, 2), 2);
    EXPECT_THROW(rows.Read(row, 2), GSimpleException);
}

TEST(GFilterOutput, GoodBytesComeBeforeTheFailure) {
    // An encoder has read its first block of 102,400 bytes by then, and written the header.
    GStreamPtr zeros = std::make_unique<GASCII85Decode>(GStreamOf(std::string(30000, 'z') + "v"));
    const std::pair<GStreamPtr, int32_t> streams[] = {{Connected(), 8},
                                                      {std::make_unique<GFlateEncode>(std::move(zeros), 6), 2}};
    for (const auto& [stream, count] : streams) {
        GBuffer bytes;
        EXPECT_EQ(stream->Read(bytes, 100), count);
        EXPECT_THROW(stream->Read(bytes, 100), GSimpleException);
        stream->Reset();
        EXPECT_EQ(stream->Read(bytes, 100), count);
    }
}

TEST(GDecoderOutput, TheBudgetHearsOfAllThatIsDecoded) {
    const std::string zeros(200'000, '\0');
    const std::pair<const char*, std::function<GStreamPtr()>> decoders[] = {
        {"ASCII85", [] { return std::make_unique<GASCII85Decode>(GStreamOf(std::string(50'000, 'z'))); }},
        {"damaged", [] { return std::make_unique<GASCII85Decode>(GStreamOf(std::string(50'000, 'z') + "v")); }},
        {"Hex", [] { return std::make_unique<GHexDecode>(GStreamOf(std::string(400'000, '0'))); }},
        {"run length",
         [&] { return std::make_unique<GRunLengthDecode>(std::make_unique<GRunLengthEncode>(GStreamOf(zeros))); }},
        {"Flate", [&] { return std::make_unique<GFlateDecode>(std::make_unique<GFlateEncode>(GStreamOf(zeros), 6)); }},
    };
    for (const auto& [name, make] : decoders) {
        const GWorkBudget budget(0, 199'999, 0);
        EXPECT_EQ(GFailureOf(make), kErrorAborted) << name;
    }
}

TEST(GFilterOutput, AHalfCodedFaxIsNeverDelivered) {
    GCCITTEncode encoder(GStreamOf(std::string(100, 'U')), {.Columns = 8, .Rows = 101});
    GBuffer bytes;
    EXPECT_THROW(encoder.Read(bytes, 100), GSimpleException);
    EXPECT_THROW(encoder.Read(bytes, 100), GSimpleException);
}

}  // namespace
