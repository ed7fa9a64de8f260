#include "filters/jpeg/GJPEGBlockMeans.h"

#include <random>

#include "filters/GTestStreams.h"
#include "filters/jpeg/GDCTDecode.h"
#include "filters/jpeg/GTestJPEG.h"

namespace {

// Blocks of any brightness, from flat ones to those of pure noise, in which no coefficient is 0. The other components
// change slowly, so that their resolution hardly matters.
std::string Draw(const GTestJPEG& format) {
    std::minstd_rand random;
    std::string samples;
    for (int y = 0; y < format.height; y++) {
        for (int x = 0; x < format.width; x++) {
            const int block = y / 8 * 31 + x / 8, noise = 1 << block % 9;
            samples += static_cast<char>(block * 37 + random() % noise);
            for (int c = 1; c < format.components; c++) samples += static_cast<char>(40 * c + (x + y) / 4);
        }
    }
    return samples;
}

// Leaves the decoder nothing but libjpeg.
class UniqueStream : public GMemoryInStream {
  public:
    using GMemoryInStream::GMemoryInStream;
    GStreamPtr Clone() override { return nullptr; }
};

GStreamPtr Eighth(GStreamPtr source) {
    auto decoder = std::make_unique<GDCTDecode>(std::move(source), -1);
    decoder->SetReduction(8);
    return decoder;
}

std::string EighthByLibjpeg(const std::string& data) {
    return GReadAll(*Eighth(std::make_unique<UniqueStream>(GBuffer(data))));
}

bool HasMeans(const std::string& data) {
    return GJPEGBlockMeans::Read(*GStreamOf(data)) != nullptr;
}

int LargestDifference(const std::string& a, const std::string& b) {
    int largest = a.size() == b.size() ? 0 : 256;
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++) {
        largest = std::max(largest, std::abs(static_cast<uint8_t>(a[i]) - static_cast<uint8_t>(b[i])));
    }
    return largest;
}

TEST(GJPEGBlockMeans, AreTheEighthThatLibjpegMakes) {
    const struct {
        int components;
        J_COLOR_SPACE space;
        int across, down;
        int tolerance;  // libjpeg gets more out of colours that are coarser in both directions
    } layouts[] = {
        {1, JCS_GRAYSCALE, 1, 1, 0}, {1, JCS_GRAYSCALE, 2, 2, 0}, {3, JCS_RGB, 1, 1, 0},   {3, JCS_YCbCr, 1, 1, 0},
        {3, JCS_YCbCr, 2, 1, 0},     {3, JCS_YCbCr, 1, 2, 0},     {3, JCS_YCbCr, 4, 1, 0}, {3, JCS_YCbCr, 3, 2, 0},
        {3, JCS_YCbCr, 2, 2, 6},     {3, JCS_YCbCr, 2, 4, 8},     {4, JCS_CMYK, 1, 1, 0},  {4, JCS_YCCK, 1, 1, 0},
    };
    const GTestJPEG codings[] = {
        {.quality = 100},
        {.quality = 100, .optimized = true, .restartInterval = 1},
        {.quality = 2, .restartInterval = 7},
        {.quality = 80, .scanForEach = true},
        {.progressive = true},
        {.progressive = true, .restartInterval = 5, .scanForEach = true},
    };
    for (const auto& layout : layouts) {
        for (GTestJPEG format : codings) {
            SCOPED_TRACE(testing::Message() << "layout " << &layout - layouts << ", quality " << format.quality
                                            << ", interval " << format.restartInterval);
            format.components = layout.components;
            format.space = layout.space;
            format.adobe = true;
            format.across = layout.across;
            format.down = layout.down;
            format.width = 263;
            format.height = 209;
            const std::string data = format.Compress(Draw(format));
            ASSERT_TRUE(HasMeans(data));
            EXPECT_LE(LargestDifference(GReadAll(*Eighth(GStreamOf(data))), EighthByLibjpeg(data)), layout.tolerance);
        }
    }
}

TEST(GJPEGBlockMeans, AreDeliveredSteadily) {
    const GTestJPEG format{.across = 1, .down = 1};
    const std::string data = format.Compress(Draw(format));
    GExpectSteady(Eighth(GStreamOf(data)), EighthByLibjpeg(data));
}

TEST(GJPEGBlockMeans, LeaveToLibjpegWhatIsUnusualOrDamaged) {
    const GTestJPEG format{.restartInterval = 2};
    const std::string sound = format.Compress(Draw(format));
    const size_t restart = sound.find("\xff\xd1");
    const std::string cases[] = {
        GTestJPEG{.arithmetic = true}.Compress(Draw(format)),
        sound.substr(0, sound.size() - 100),
        sound.substr(0, sound.size() - 20) + "\xff\xd9",
        std::string(sound).erase(restart, 2),
        std::string(sound).erase(restart - 30, 30),
        std::string(sound).insert(restart + 2, GBytesOfHex("ff00 ff00 ff00")),
    };
    for (const std::string& data : cases) {
        EXPECT_FALSE(HasMeans(data)) << &data - cases;
        EXPECT_EQ(GReadAll(*Eighth(GStreamOf(data))), EighthByLibjpeg(data)) << &data - cases;
    }
}

// The sanitizers are the judges.
TEST(GJPEGBlockMeans, SurviveAnyWrongByte) {
    for (const bool progressive : {false, true}) {
        const GTestJPEG format{.progressive = progressive, .width = 33, .height = 17, .optimized = true};
        const std::string sound = format.Compress(Draw(format));
        for (size_t i = 0; i < sound.size(); i++) {
            for (const int change : {0x01, 0x30, 0xff}) {
                std::string data = sound;
                data[i] = static_cast<char>(data[i] ^ change);
                const auto means = GJPEGBlockMeans::Read(*GStreamOf(data));
                for (int32_t y = 0; means && y < means->GetHeight(); y++) {
                    means->GetRow(y, std::vector<uint8_t>(means->GetWidth() * means->GetComponentCount()).data());
                }
            }
        }
    }
}

}  // namespace
