#include <gtest/gtest.h>

#include "foundation/messages/GLimitException.h"
#include "foundation/streams/GMemoryInStream.h"
#include "pdf/objects/filters/GANativeJPXDecodeStream.h"
#include "pdf/objects/filters/GANativeJPXEncodeStream.h"

namespace {

GJPXHeader MakeHeader(uint32_t width, uint32_t height, uint16_t components, uint8_t bits) {
    GJPXHeader header;
    header.width = width;
    header.height = height;
    header.components = components;
    header.bitDepth = bits;
    header.SetColorSpecs(components == 3 ? 16 : 17, {});
    return header;
}

GBuffer Encode(const GJPXHeader& header, const GBuffer& samples) {
    GJPXEncodeParams params;
    params.lossy = 0;
    GANativeJPXEncodeStream stream(std::make_unique<GMemoryInStream>(samples), header, params);
    GBuffer file;
    stream.Read(file, INT32_MAX);
    return file;
}

GBuffer MakeSamples(int32_t size, uint8_t mask = 0xff) {
    GBuffer samples;
    for (int32_t i = 0; i < size; ++i) samples.AppendByte(static_cast<uint8_t>((i % 401 * (i % 53) / 7 + i) & mask));
    return samples;
}

TEST(GANativeJPXStreams, KeepSamplesOfEveryDepth) {
    const struct {
        GJPXHeader header;
        GBuffer samples;
    } cases[] = {
        {MakeHeader(10, 3, 1, 1), MakeSamples(3 * 2, 0xc0)},  // rows of 10 bits
        {MakeHeader(7, 5, 1, 4), MakeSamples(5 * 4, 0xf0)},
        {MakeHeader(300, 260, 3, 8), MakeSamples(300 * 260 * 3)},  // more than one tile
        {MakeHeader(9, 9, 1, 16), MakeSamples(9 * 9 * 2)},
    };
    for (const auto& [header, samples] : cases) {
        const GBuffer file = Encode(header, samples);
        GANativeJPXDecodeStream stream(std::make_unique<GMemoryInStream>(file));
        EXPECT_EQ(stream.GetHeader()->bitDepth, header.bitDepth);
        EXPECT_EQ(stream.GetHeader()->GetEnumeratedColorSpace(), header.GetEnumeratedColorSpace());
        GBuffer decoded, again;
        stream.Read(decoded, INT32_MAX);
        EXPECT_EQ(decoded, samples) << int{header.bitDepth} << " bits";

        const std::unique_ptr<GInStream> clone = stream.Clone();
        clone->Reset();
        clone->Read(again, INT32_MAX);
        EXPECT_EQ(again, samples);
    }
}

TEST(GANativeJPXStreams, DecodeSmallerImages) {
    const GBuffer file = Encode(MakeHeader(201, 100, 1, 8), GBuffer(std::string_view(std::string(201 * 100, 'A'))));
    GANativeJPXDecodeStream stream(std::make_unique<GMemoryInStream>(file));
    stream.SetReduction(4);
    EXPECT_EQ(stream.GetDeliveredWidth(), 51);
    EXPECT_EQ(stream.GetDeliveredHeight(), 25);
    EXPECT_EQ(stream.GetHeader()->width, 201u);
    GBuffer decoded;
    EXPECT_EQ(stream.Read(decoded, INT32_MAX), 51 * 25);
    EXPECT_EQ(decoded[600], 'A');
}

// What the small image has of 9000 x 9000 pixels, whose samples would take 486 MB.
TEST(GANativeJPXStreams, HalveImagesThatAreTooLargeToBeHeld) {
    GBuffer file = Encode(MakeHeader(400, 400, 1, 8), GBuffer(std::string_view(std::string(400 * 400, 'A'))));
    file.Replace(static_cast<int32_t>(file.GetView().find("\xff\x4f\xff\x51")) + 8, 8, "\0\0\x23\x28\0\0\x23\x28", 8);
    GBuffer decoded;
    EXPECT_THROW(GANativeJPXDecodeStream(std::make_unique<GMemoryInStream>(file)).Read(decoded, 1), GLimitException);
    GANativeJPXDecodeStream stream(std::make_unique<GMemoryInStream>(file));
    stream.SetReduction(1);
    EXPECT_EQ(stream.GetReduction(), 2);
    EXPECT_EQ(stream.GetDeliveredWidth(), 4500);
    stream.Read(decoded, 1);
    EXPECT_EQ(decoded, GBuffer("A"));
}

TEST(GANativeJPXStreams, ReadWhatIsThere) {
    const GBuffer samples = MakeSamples(400 * 400);
    const GBuffer file = Encode(MakeHeader(400, 400, 1, 8), samples);
    const size_t start = file.GetView().find("\xff\x4f\xff\x51");
    const auto lastPart = static_cast<int32_t>(file.GetView().rfind("\xff\x90"));
    const auto claim = [&](const char* length) {
        GBuffer claiming = file;
        claiming.Replace(lastPart + 6, 4, length, 4);
        return claiming;
    };
    // In two, both of which say that they are the only one of their tile, as some encoders do.
    GBuffer miscounted = claim("\0\0\1\0");
    miscounted.Replace(lastPart + 256, 0, claim("\0\0\0\0").GetData() + lastPart, 14);
    miscounted.Replace(lastPart + 256 + 10, 1, "\1", 1);
    const int32_t mostOfIt = file.GetLength() * 9 / 10;
    const auto read = [](const GBuffer& data, int32_t reduction) {
        GANativeJPXDecodeStream stream(std::make_unique<GMemoryInStream>(data));
        stream.SetReduction(reduction);
        GBuffer decoded;
        stream.Read(decoded, INT32_MAX);
        return decoded;
    };
    const struct {
        const char* name;
        GBuffer data;
    } cases[] = {
        {"without boxes", file.Substring(static_cast<int32_t>(start))},
        {"without its end", file.Substring(0, file.GetLength() - 2)},
        {"cut", file.Substring(0, mostOfIt)},
        {"cut with an open length", claim("\0\0\0\0").Substring(0, mostOfIt)},
        {"that claims much", claim("\x0f\xff\xff\xff")},
        {"with miscounted tile-parts", miscounted},
    };
    const GBuffer small = read(file, 4);
    for (const auto& [name, data] : cases) {
        const GBuffer decoded = read(data, 1);
        ASSERT_EQ(decoded.GetLength(), samples.GetLength()) << name;
        EXPECT_EQ(decoded.Substring(0, 256), samples.Substring(0, 256)) << name;
        // What is missing isn't needed for a small version.
        EXPECT_EQ(read(data, 4), small) << name;
    }

    GBuffer huge = file;
    huge.Replace(static_cast<int32_t>(start) + 8, 8, "\x7f\xff\xff\xff\x7f\xff\xff\xff", 8);
    for (const GBuffer& data :
         {GBuffer(), GBuffer("nothing"), file.Substring(0, static_cast<int32_t>(start) + 20), huge}) {
        EXPECT_THROW(GANativeJPXDecodeStream(std::make_unique<GMemoryInStream>(data)), GSimpleException);
    }
    EXPECT_THROW(Encode(MakeHeader(400, 401, 1, 8), samples), GSimpleException);
}

}  // namespace
