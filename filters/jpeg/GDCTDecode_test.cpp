#include "filters/jpeg/GDCTDecode.h"

#include "filters/GTestStreams.h"
#include "filters/jpeg/GDCTEncode.h"
#include "filters/jpeg/GTestJPEG.h"
#include "foundation/messages/GLimitException.h"

namespace {

constexpr int32_t kWidth = GTestJPEG().width;
constexpr int32_t kHeight = GTestJPEG().height;

std::string Draw(int components) {
    std::string samples;
    for (int y = 0; y < kHeight; y++) {
        for (int x = 0; x < kWidth; x++) {
            for (int c = 0; c < components; c++) samples += static_cast<char>(60 + 30 * c + x + y);
        }
    }
    return samples;
}

std::string Compress(const std::string& samples, const GTestJPEG& format) {
    return format.Compress(samples);
}

std::unique_ptr<GDCTDecode> Decoder(std::string_view data, int32_t colorTransform = -1) {
    return std::make_unique<GDCTDecode>(GStreamOf(data), colorTransform);
}

// Sets the size in the frame header.
void Resize(std::string& data, uint16_t size) {
    size_t frame = data.find("\xff\xc0");
    if (frame == std::string::npos) frame = data.find("\xff\xc2");
    for (size_t i : {5, 7}) {
        data[frame + i] = static_cast<char>(size >> 8);
        data[frame + i + 1] = static_cast<char>(size);
    }
}

TEST(GDCTDecode, ConvertsColoursAsMarkerAndParameterSay) {
    const struct {
        GTestJPEG format;
        int32_t colorTransform;
        bool converted;
    } cases[] = {
        {{3, JCS_YCbCr}, -1, true},      {{3, JCS_YCbCr}, 1, true},      {{3, JCS_YCbCr}, 0, false},
        {{3, JCS_YCbCr, true}, 0, true}, {{3, JCS_RGB, true}, 1, false}, {{3, JCS_RGB, true}, -1, false},
        {{1, JCS_GRAYSCALE}, -1, false}, {{1, JCS_GRAYSCALE}, 1, false}, {{4, JCS_CMYK}, -1, false},
        {{4, JCS_CMYK}, 0, false},       {{4, JCS_CMYK}, 1, true},       {{4, JCS_CMYK, true}, 1, false},
        {{4, JCS_YCCK, true}, -1, true},
    };
    for (const auto& c : cases) {
        const std::string in = Draw(c.format.components);
        const std::string out = GReadAll(*Decoder(Compress(in, c.format), c.colorTransform));
        ASSERT_EQ(out.size(), in.size());
        int largest = 0;
        for (size_t i = 0; i < in.size(); i++) {
            largest = std::max(largest, std::abs(static_cast<uint8_t>(in[i]) - static_cast<uint8_t>(out[i])));
        }
        EXPECT_EQ(largest > 20, c.converted) << c.format.components << " " << c.format.adobe << " " << c.colorTransform;
    }
}

TEST(GDCTDecode, IsSteady) {
    for (bool progressive : {false, true}) {
        const std::string data = Compress(Draw(3), {.progressive = progressive});
        GExpectSteady(Decoder(data), GReadAll(*Decoder(data)));
    }
}

TEST(GDCTDecode, TellsOfItselfAndDecodesSmaller) {
    const std::string data = Compress(Draw(4), {4, JCS_YCCK, true});
    auto stream = Decoder(data);
    const GDCTDecode::Info info = stream->GetInfo();
    EXPECT_EQ(info.width, kWidth);
    EXPECT_EQ(info.height, kHeight);
    EXPECT_EQ(info.components, 4);
    EXPECT_EQ(info.adobeTransform, 2);
    EXPECT_EQ(Decoder(Compress(Draw(3), {}))->GetInfo().adobeTransform, -1);

    const int32_t sizes[][3] = {{1, 50, 37}, {2, 25, 19}, {3, 25, 19}, {4, 13, 10}, {100, 7, 5}};
    for (const auto& [reduction, width, height] : sizes) {
        stream->Reset();
        stream->SetReduction(reduction);
        EXPECT_EQ(stream->GetDeliveredWidth(), width);
        EXPECT_EQ(stream->GetDeliveredHeight(), height);
        EXPECT_EQ(GReadAll(*stream).size(), static_cast<size_t>(width * height * 4));
        EXPECT_EQ(stream->GetInfo().width, kWidth);
    }
}

TEST(GDCTDecode, GivesAllRowsOfDataThatEndEarly) {
    const std::string data = Compress(Draw(3), {});
    GDCTInputComplete = true;
    const std::string whole = GReadAll(*Decoder(data));
    EXPECT_TRUE(GDCTInputComplete);
    const std::string half = GReadAll(*Decoder(data.substr(0, data.size() - 60)));
    EXPECT_FALSE(GDCTInputComplete);
    EXPECT_EQ(half.size(), whole.size());
    EXPECT_TRUE(half.substr(0, 8 * kWidth * 3) == whole.substr(0, 8 * kWidth * 3));
    EXPECT_FALSE(half == whole);
}

TEST(GDCTDecode, FailsAgainAndAgainOnWhatIsNoJPEG) {
    for (const char* data : {"", "no JPEG", "\xff\xd8"}) {
        auto stream = Decoder(data);
        GBuffer out;
        for (int i = 0; i < 3; i++) EXPECT_THROW(stream->Read(out, 10), GSimpleException);
        EXPECT_THROW(stream->GetInfo(), GSimpleException);
    }
}

TEST(GDCTDecode, HoldsNoHugeImagesInSeveralScans) {
    std::string data = Compress(Draw(3), {.progressive = true});
    Resize(data, 65500);
    EXPECT_EQ(GFailureOf([&] { return Decoder(data); }), GLimitException().GetCode());
    const auto stream = Decoder(data);
    stream->SetReduction(1);
    EXPECT_EQ(stream->GetReduction(), 8);
    EXPECT_EQ(stream->GetDeliveredWidth(), 8188);
}

class FailingStream : public GMemoryInStream {
  public:
    using GMemoryInStream::GMemoryInStream;
    int32_t Read(GBuffer& out, int32_t max) override {
        const int32_t count = GMemoryInStream::Read(out, max);
        if (count <= 0) throw GSimpleException(kErrorFileRead);
        return count;
    }
};

TEST(GDCTDecode, PassesOnWhatItsSourceThrows) {
    const std::string data = Compress(Draw(3), {});
    const GBuffer part(data.data(), static_cast<int32_t>(data.size() / 2));
    EXPECT_EQ(GFailureOf([&] { return std::make_unique<GDCTDecode>(std::make_unique<FailingStream>(part), -1); }),
              kErrorFileRead);
}

TEST(GDCTEncode, WritesTheThumbnailsFormat) {
    const std::string samples = Draw(3);
    GStreamPtr stream = std::make_unique<GDCTEncode>(GStreamOf(samples), kWidth, kHeight, 3, -1, 100);
    const std::string data = GReadAll(*stream, 100);
    EXPECT_EQ(data.substr(0, 4), "\xff\xd8\xff\xee");
    EXPECT_EQ(data.find("JFIF"), std::string::npos);

    // Behind the markers everything is as libjpeg's own program writes it at quality 95.
    jpeg_decompress_struct jpeg{};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(data.data()), data.size());
    jpeg_read_header(&jpeg, TRUE);
    EXPECT_FALSE(jpeg.progressive_mode);
    EXPECT_EQ(jpeg.comp_info[0].h_samp_factor * 10 + jpeg.comp_info[0].v_samp_factor, 22);
    EXPECT_EQ(jpeg.comp_info[1].h_samp_factor * 10 + jpeg.comp_info[1].v_samp_factor, 11);
    jpeg_destroy_decompress(&jpeg);
    const std::string reference = Compress(samples, {});
    const size_t tables = data.find("\xff\xdb");
    const size_t tablesLength = 2 * (2 + 67);
    EXPECT_EQ(data.substr(tables, tablesLength), reference.substr(reference.find("\xff\xdb"), tablesLength));

    const std::string back = GReadAll(*Decoder(data));
    for (size_t i = 0; i < samples.size(); i++) ASSERT_NEAR(uint8_t(samples[i]), uint8_t(back[i]), 12) << i;
}

TEST(GDCTEncode, FailsWhereItsSourceEndsEarly) {
    const auto encode = [](size_t length, int32_t width, int32_t height) {
        return GFailureOf([=] {
            return std::make_unique<GDCTEncode>(GStreamOf(Draw(3).substr(0, length)), width, height, 3, -1, 50);
        });
    };
    EXPECT_EQ(encode(1000, kWidth, kHeight), kErrorUnexpectedEnd);
    EXPECT_EQ(encode(1000, 0, 5), kErrorJPEG);
    EXPECT_EQ(encode(1000, 70000, 5), kErrorJPEG);
}

}  // namespace
