#include "filters/bits/GBitReader.h"

#include "filters/GTestStreams.h"
#include "filters/bits/GBitWriter.h"
#include "filters/bits/GImageBitExpander.h"
#include "foundation/streams/GMemoryOutStream.h"

namespace {

TEST(GBitReader, ReadsFieldsAcrossBytes) {
    GStreamPtr source = GStreamOf(GBytesOfHex("B5F0 89ABCDEF 01"));
    GBitReader reader(source.get());
    const std::pair<int32_t, uint32_t> fields[] = {{3, 5}, {5, 21}, {4, 15}, {0, 0}, {4, 0}, {32, 0x89abcdef}, {1, 0}};
    for (const auto& [width, expected] : fields) {
        uint32_t value;
        EXPECT_TRUE(reader.Read(width, value));
        EXPECT_EQ(value, expected);
    }
    uint32_t value;
    reader.AlignToByte();
    EXPECT_FALSE(reader.Read(1, value));
}

TEST(GBitWriter, WritesThroughToItsTarget) {
    GBuffer out;
    GMemoryOutStream target(out);
    {
        GBitWriter writer(&target);
        writer.Write(1, 1);
        writer.AlignToByte();
        writer.Write(0xab, 8);
        writer.Flush();
        EXPECT_EQ(out.GetView(), GBytesOfHex("80AB"));
        writer.Write64(0x89abcdef, 0x01234567, 40);
        writer.WriteFill(1, 12);
    }
    EXPECT_EQ(out.GetView(), GBytesOfHex("80AB 6789ABCDEF FFF0"));
    out.SetLength(0);
    {
        GBitWriter writer(&target);
        writer.WriteFill(1, 8200);
        EXPECT_EQ(out.GetLength(), 1024);
    }
    EXPECT_EQ(out.GetLength(), 1025);
}

TEST(GImageBitExpander, DropsTheBitsThatFillUpRows) {
    const struct {
        int32_t size[2], colors, bits;
        const char* rows;
        const char* samples;
    } cases[] = {
        {{10, 2}, 1, 1, "B4FF 8000", "01000101000100000101 01000000000000000000"},
        {{3, 1}, 3, 4, "12345678 9F", "010203040506070809"},
        {{4, 1}, 1, 2, "B4", "02030100"},
        {{2, 1}, 1, 8, "B4FF", "B4FF"},
        {{10, 2}, 1, 1, "B4FF 80", "01000101000100000101 0100000000000000"},
    };
    for (const auto& c : cases) {
        GExpectSteady(std::make_unique<GImageBitExpander>(GStreamOf(GBytesOfHex(c.rows)), c.size, c.colors, c.bits),
                      GBytesOfHex(c.samples));
    }
}

}  // namespace
