#include "filters/jpx/GJPXParser.h"

#include "filters/GTestStreams.h"
#include "foundation/streams/GMemoryOutStream.h"

namespace {

std::string Number(uint64_t value, int bytes) {
    std::string text;
    for (int i = bytes - 1; i >= 0; i--) text += static_cast<char>(value >> (8 * i));
    return text;
}

std::string Box(const std::string& type, const std::string& content) {
    return Number(content.size() + 8, 4) + type + content;
}

const std::string kSignature = Box("jP  ", "\x0d\x0a\x87\x0a");
const std::string kCodeStream = Box("jp2c", "code");

std::string ImageHeader(uint8_t depth) {
    return Box("ihdr", Number(20, 4) + Number(30, 4) + Number(3, 2) + Number(depth, 1) + std::string("\7\0\0", 3));
}
std::string Colour(int precedence, uint32_t space) {
    return Box("colr", Number(1, 1) + Number(precedence, 1) + Number(0, 1) + Number(space, 4));
}

struct Parsed {
    explicit Parsed(const std::string& file) {
        GStreamPtr source = GStreamOf(file);
        GStreamPtr stream;
        GJPXParser parser(*source, stream);
        valid = parser.IsValid();
        header = parser.GetHeader();
        if (stream) code = GReadAll(*stream);
    }
    bool valid;
    GSharedObject<GJPXHeader> header;
    std::string code;
};

TEST(GJPXParser, ReadsTheBoxesOfAnImage) {
    const Parsed parsed(
        kSignature + Box("ftyp", "jpx " + Number(0, 4) + "jpx jpxb") +
        Box("jp2h", ImageHeader(0x87) + Colour(0, 17) + Colour(2, 16) + Box("pclr", Number(2, 2) + "\2\7\7" + "abcd") +
                        Box("cmap", Number(0x00000101, 4)) + Box("cdef", Number(1, 2) + Number(0x000000010002, 6))) +
        kCodeStream);
    ASSERT_TRUE(parsed.valid);
    EXPECT_EQ(parsed.code, "code");
    const GJPXHeader& header = *parsed.header;
    EXPECT_EQ(header.height, 20u);
    EXPECT_EQ(header.width, 30u);
    EXPECT_EQ(header.components, 3);
    EXPECT_EQ(header.bitDepth, 8);
    EXPECT_EQ(header.GetEnumeratedColorSpace(), 16);
    EXPECT_EQ(header.paletteData, "abcd");
    ASSERT_EQ(header.componentMappings.GetCount(), 1);
    EXPECT_EQ(header.componentMappings[0].paletteColumn, 1);
    ASSERT_EQ(header.channelDefinitions.GetCount(), 1);
    EXPECT_EQ(header.channelDefinitions[0].type, 1);
}

TEST(GJPXParser, TakesTheCodeStreamHoweverItsLengthIsWritten) {
    EXPECT_EQ(Parsed(kSignature + kCodeStream).code, "code");
    EXPECT_EQ(Parsed(kSignature + Number(0, 4) + "jp2ccode").code, "code");
    EXPECT_EQ(Parsed(kSignature + Number(1, 4) + "jp2c" + Number(20, 8) + "code" + "rest").code, "code");
    EXPECT_EQ(Parsed(kSignature + Number(4000, 4) + "jp2ccode").code, "code");
}

TEST(GJPXParser, StopsAtWhatItDoesNotKnow) {
    EXPECT_FALSE(Parsed("some text that is no image").valid);
    EXPECT_FALSE(Parsed("").valid);
    for (const std::string& box :
         {Box("ftyp", "jpx " + Number(0, 4) + "jpx "), Box("jp2h", ImageHeader(7) + Box("bpcc", "")),
          Box("jp2h", ImageHeader(7) + Box("pclr", Number(257, 2) + "\1\7"))}) {
        const Parsed parsed(kSignature + box + kCodeStream);
        EXPECT_TRUE(parsed.valid);
        EXPECT_EQ(parsed.code, "");
    }
}

TEST(GJPXParser, RefusesLengthsThatCannotBe) {
    const std::string lengths[] = {Number(1, 4) + "colr" + Number(0, 8), Number(1, 4) + "colr" + Number(1ull << 63, 8),
                                   Number(5, 4) + "colr", Number(0xffffffff, 4) + "colr", Number(1, 4) + "colr"};
    for (const std::string& box : lengths) {
        EXPECT_THROW(Parsed(kSignature + Box("jp2h", box)), GSimpleException);
        EXPECT_THROW(Parsed(kSignature + box), GSimpleException);
    }
}

TEST(WriteJP2Header, WritesWhatTheParserReads) {
    GJPXHeader header;
    header.width = 30;
    header.height = 20;
    header.components = 3;
    header.bitDepth = 8;
    header.SetColorSpecs(-1, GBuffer());
    GBuffer out;
    GMemoryOutStream target(out);
    WriteJP2Header(header, target);
    EXPECT_EQ(out.GetLength(), 12 + 28 + 30 + 45 + 8);
    const Parsed plain(std::string(out.GetView()) + "code");
    EXPECT_EQ(plain.code, "code");
    EXPECT_EQ(plain.header->width, 30u);
    EXPECT_EQ(plain.header->GetEnumeratedColorSpace(), 16);

    header.SetColorSpecs(0, "profile");
    header.channelDefinitions.Append({1, 2, 3});
    out.SetLength(0);
    WriteJP2Header(header, target);
    const Parsed rich(std::string(out.GetView()));
    EXPECT_EQ(rich.header->GetICCProfile(), "profile");
    EXPECT_EQ(rich.header->GetEnumeratedColorSpace(), 0);
    EXPECT_EQ(rich.header->channelDefinitions[0].association, 3);
}

TEST(GLeaveJPXTilePartsOpen, ChangesEveryCountAndTheLastLength) {
    // Start, a comment, a tile-part of 14 bytes, and one that claims more than it has.
    GBuffer code(
        GBytesOfHex("FF4F FF640004AABB  FF90000A 0000 0000000E 00 01 FF93  FF90000A 0001 0FFFFFFF 01 02 FF93 31"));
    GLeaveJPXTilePartsOpen(code);
    EXPECT_EQ(
        code.GetView(),
        GBytesOfHex("FF4F FF640004AABB  FF90000A 0000 0000000E 00 00 FF93  FF90000A 0001 00000000 01 00 FF93 31"));
}

}  // namespace
