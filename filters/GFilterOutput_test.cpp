#include "foundation/streams/GFilterOutput.h"

#include "filters/GTestStreams.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/ciphers/GAESEnDeCrypt.h"
#include "filters/general/GASCII85Decode.h"
#include "filters/general/GASCII85Encode.h"
#include "filters/general/GFlateEncode.h"
#include "filters/general/GPNGOptiDecode.h"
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
    const GStreamPtr stream = Connected();
    GBuffer bytes;
    EXPECT_EQ(stream->Read(bytes, 100), 8);
    EXPECT_THROW(stream->Read(bytes, 100), GSimpleException);
    stream->Reset();
    EXPECT_EQ(stream->Read(bytes, 100), 8);
}

TEST(GFilterOutput, AHalfCodedFaxIsNeverDelivered) {
    GCCITTEncode encoder(GStreamOf(std::string(100, 'U')), {.Columns = 8, .Rows = 101});
    GBuffer bytes;
    EXPECT_THROW(encoder.Read(bytes, 100), GSimpleException);
    EXPECT_THROW(encoder.Read(bytes, 100), GSimpleException);
}

}  // namespace
