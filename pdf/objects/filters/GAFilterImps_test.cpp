#include "pdf/objects/filters/GAFilterImps.h"

#include <cerrno>

#include "filters/GTestStreams.h"
#include "filters/bilevel/GCCITTDecode.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/bilevel/GJBIG2Decode.h"
#include "filters/bilevel/GTestJBIG2.h"
#include "filters/ciphers/GAESEnDeCrypt.h"
#include "filters/ciphers/GRC4EnDeCrypt.h"
#include "filters/general/GASCII85Decode.h"
#include "filters/general/GASCII85Encode.h"
#include "filters/general/GFlateDecode.h"
#include "filters/general/GFlateEncode.h"
#include "filters/general/GLZWDecode.h"
#include "filters/general/GLZWTestEncoder.h"
#include "filters/general/GPNGEncode.h"
#include "filters/general/GPNGOptiDecode.h"
#include "filters/general/GRunLengthDecode.h"
#include "filters/general/GRunLengthEncode.h"
#include "filters/general/GTIFFPredictor.h"
#include "filters/jpeg/GDCTDecode.h"
#include "filters/jpeg/GTestJPEG.h"
#include "foundation/streams/GHexDecode.h"
#include "foundation/streams/GHexEncode.h"
#include "pdf/objects/filters/GANativeJPXDecodeStream.h"
#include "pdf/objects/filters/GANativeJPXEncodeStream.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

constexpr int32_t kSide = 200;

// The first half of some data, then a failure at every Read.
class FailingStream : public GMemoryInStream {
  public:
    FailingStream(std::string_view data, std::exception_ptr failure)
        : GMemoryInStream(GBuffer(data.substr(0, data.size() / 2))), failure_(std::move(failure)) {}
    std::unique_ptr<GInStream> Clone() override { return nullptr; }
    int32_t Read(GBuffer& out, int32_t max) override {
        const int32_t count = GMemoryInStream::Read(out, max);
        if (count <= 0) std::rethrow_exception(failure_);
        return count;
    }

  private:
    std::exception_ptr failure_;
};

struct Decoder {
    const char* name;
    std::string data;
    std::function<GStreamPtr(GStreamPtr)> open;
    // Whether half of the data gives half of the bytes, and not a worse picture.
    bool isSequential = true;
};

template <class Encoder, class... Args>
std::string Encode(const std::string& bytes, Args... args) {
    return GReadAll(*std::make_unique<Encoder>(GStreamOf(bytes), args...));
}

template <class Filter, class... Args>
std::function<GStreamPtr(GStreamPtr)> Open(Args... args) {
    return [=](GStreamPtr source) { return std::make_unique<Filter>(std::move(source), args...); };
}

std::vector<Decoder> MakeDecoders() {
    std::string bytes;
    for (int i = 0; i < kSide * kSide; ++i) bytes += static_cast<char>(i % 401 * (i % 53) / 7 + i);
    const GBuffer key("0123456789abcdef");
    const GCCITTParameters fax{.K = -1, .Columns = kSide, .BlackIs1 = true};
    const std::string rows = bytes.substr(0, kSide * kSide / 8), faxData = Encode<GCCITTEncode>(rows, fax);
    GJPXHeader header;
    header.width = header.height = kSide;
    header.components = 1;
    header.bitDepth = 8;
    header.SetColorSpecs(17, {});
    return {
        {"hexadecimal", Encode<GHexEncode>(bytes, true), Open<GHexDecode>()},
        {"base 85", Encode<GASCII85Encode>(bytes), Open<GASCII85Decode>()},
        {"Flate", Encode<GFlateEncode>(bytes, 6), Open<GFlateDecode>()},
        {"LZW", std::string(GEncodeLZW(bytes, 1, 4094).GetView()), Open<GLZWDecode>(true)},
        {"run lengths", Encode<GRunLengthEncode>(bytes), Open<GRunLengthDecode>()},
        {"PNG predictor", GReadAll(*std::make_unique<GPNGEncode>(GPNGFilter::Paeth, GStreamOf(bytes), kSide, 1, 8)),
         Open<GPNGOptiDecode>(kSide, 1, 8)},
        {"TIFF predictor", Encode<GTIFFPred2Encode>(bytes, kSide, 1, 8), Open<GTIFFPred2Decode>(kSide, 1, 8)},
        {"fax", faxData, Open<GCCITTDecode>(fax)},
        {"JBIG2", GJBIG2Page(kSide, kSide) + GJBIG2Segment(2, 38, 0, GJBIG2Region(kSide, kSide) + "\x01" + faxData),
         Open<GJBIG2Decode>(), false},
        {"JPEG", GTestJPEG{.components = 1, .space = JCS_GRAYSCALE, .width = kSide, .height = kSide}.Compress(bytes),
         Open<GDCTDecode>(-1)},
        {"JPEG 2000", Encode<GANativeJPXEncodeStream>(bytes, header, GJPXEncodeParams()),
         Open<GANativeJPXDecodeStream>(), false},
        {"AES", Encode<GAESEnDeCrypt>(bytes, key, 0, 1, GBuffer()), Open<GAESEnDeCrypt>(key, 1, 1, GBuffer())},
        {"RC4", Encode<GRC4EnDeCrypt>(bytes, key), Open<GRC4EnDeCrypt>(key)},
    };
}

// Reads until the stream throws, and whether it goes on throwing.
std::string ReadUpToFailure(GInStream& stream, int32_t step) {
    std::string all;
    GBuffer part;
    try {
        while (stream.Read(part, step) > 0) all += part.GetView();
        ADD_FAILURE() << "ends";
    } catch (const GException&) {
        EXPECT_THROW(stream.Read(part, step), GException);
    }
    return all;
}

TEST(GAFilterImps, DecodersDeliverWhatPrecedesAFailureAndThenFail) {
    const auto damage = std::make_exception_ptr(GSimpleException(kErrorInvalidData));
    for (const Decoder& decoder : MakeDecoders()) {
        const std::string whole = GReadAll(*decoder.open(GStreamOf(decoder.data)));
        for (const int32_t step : {1, 1 << 20}) {
            SCOPED_TRACE(std::string(decoder.name) + " by " + std::to_string(step));
            const GStreamPtr stream = decoder.open(std::make_unique<FailingStream>(decoder.data, damage));
            const std::string part = ReadUpToFailure(*stream, step);
            EXPECT_GT(part.size(), whole.size() / 4);
            EXPECT_TRUE(!decoder.isSequential || whole.starts_with(part));
        }
    }
}

TEST(GAFilterImps, AFailureOfTheSystemIsNeverTakenForTheEnd) {
    const auto failure = std::make_exception_ptr(PUNIXSystemException(EIO));
    for (const Decoder& decoder : MakeDecoders()) {
        const std::string whole = GReadAll(*decoder.open(GStreamOf(decoder.data)));
        for (const int32_t step : {1, 1 << 20}) {
            SCOPED_TRACE(std::string(decoder.name) + " by " + std::to_string(step));
            try {
                const GStreamPtr stream = decoder.open(std::make_unique<FailingStream>(decoder.data, failure));
                EXPECT_TRUE(whole.starts_with(ReadUpToFailure(*stream, step)));
            } catch (const PUNIXSystemException&) {
                // Some need all of their data before they can be opened.
            }
        }
    }
}

}  // namespace
