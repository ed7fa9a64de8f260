#include "model/resources/images/GOImageFilterSource.h"

#include <gmock/gmock.h>

#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOImageResource.h"
#include "model/resources/images/GOImageSamplePacker.h"

namespace {

using testing::DoubleNear;
using testing::Pointwise;

// An image whose data are written as hexadecimal digits.
class TestImage {
  public:
    TestImage(const std::string& entries, const std::string& hex)
        : document_(GMakePageText("", "/XObject << /I 10 0 R >>",
                                  "10 0 obj << /Subtype /Image " + entries +
                                      " /Filter /ASCIIHexDecode /Length @ >> stream\n" + hex +
                                      ">\nendstream endobj\n")) {
        GOXObjectResource* const resource = document_->GetPage(0)->GetResourceManager()->GetXObject("I");
        image_ = std::make_unique<GOImage>(static_cast<GOImageResource*>(resource));
    }
    GOImage& operator*() { return *image_; }

  private:
    GTestDocument document_;
    std::unique_ptr<GOImage> image_;
};

std::vector<double> ReadAll(GOImageFilter& filter) {
    std::vector<double> all;
    GArray<double> pixels;
    while (filter.ReadPixels(pixels, 3)) all.insert(all.end(), pixels.begin(), pixels.end());
    return all;
}

TEST(GOImageFilterSource, DeliversColorsInTheRangesOfTheirSpace) {
    const struct {
        std::string entries, hex;
        std::vector<double> expected;
    } cases[] = {
        {"/Width 3 /Height 2 /BitsPerComponent 4 /ColorSpace /DeviceGray", "0F30C000", {0, 1, 0.2, 0.8, 0, 0}},
        {"/Width 1 /Height 2 /BitsPerComponent 16 /ColorSpace /DeviceGray", "33330001", {0.2, 1 / 65535.0}},
        {"/Width 3 /Height 1 /BitsPerComponent 1 /ColorSpace /DeviceGray /Decode [1 0.5]", "40", {1, 0.5, 1}},
        {"/Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace [/Lab << /WhitePoint [1 1 1] /Range [-100 100 -50 50] >>]",
         "FF00FF",
         {100, -100, 50}},
        // Indices beyond the palette are its last colour.
        {"/Width 3 /Height 1 /BitsPerComponent 4 /ColorSpace [/Indexed /DeviceRGB 1 <0000FFFF0000>]",
         "01F0",
         {0, 0, 1, 1, 0, 0, 1, 0, 0}},
        // The data end within the fourth pixel.
        {"/Width 2 /Height 9 /BitsPerComponent 8 /ColorSpace /DeviceRGB",
         "FFFFFF000000FF0000FF",
         {1, 1, 1, 0, 0, 0, 1, 0, 0}},
        {"/Width 2 /Height 1 /ImageMask true", "40", {0, 1}},
    };
    for (const auto& [entries, hex, expected] : cases) {
        TestImage image(entries, hex);
        GOImageFilterSource source(*image);
        EXPECT_THAT(ReadAll(source), Pointwise(DoubleNear(1e-9), expected)) << entries;
        source.Reset();
        EXPECT_THAT(ReadAll(source), Pointwise(DoubleNear(1e-9), expected)) << entries << " again";
    }
}

TEST(GOImageFilterSource, AddsTheColorKey) {
    TestImage grey("/Width 3 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Decode [1 0 1 0 1 0]",
                   "0A0A0A0A0AFF000000");
    GOImageFilterSource source(*grey);
    source.SetColorKeyMask({10, 10, 5, 15, 10, 11});
    EXPECT_EQ(source.GetComponentCount(), 4);
    const std::vector<double> all = ReadAll(source);
    EXPECT_EQ(std::vector<double>({all[3], all[7], all[11]}), std::vector<double>({0, 1, 1}));

    TestImage palette("/Width 2 /Height 1 /BitsPerComponent 1 /ColorSpace [/Indexed /DeviceGray 1 <00FF>]", "40");
    GOImageFilterSource colors(*palette);
    colors.SetColorKeyMask({1, 1});
    EXPECT_EQ(ReadAll(colors), std::vector<double>({0, 1, 1, 0}));
}

TEST(GOImageSamplePacker, PacksHighBitsFirst) {
    GTestModel model;
    const GOColorSpaceResource& rgb = *GOObjectFactory::Get()->GetDeviceRGB();
    EXPECT_EQ(GOImageSamplePacker(rgb, 8).Pack({0, 0.5, 7}), GBuffer("\x00\x80\xff", 3));
    EXPECT_EQ(GOImageSamplePacker(rgb, 4).Pack({1, 0, 0.2}), GBuffer("\xf0\x30", 2));
    EXPECT_EQ(GOImageSamplePacker(rgb, 16).Pack({1, -1, 0.2}), GBuffer("\xff\xff\x00\x00\x33\x33", 6));
}

}  // namespace
