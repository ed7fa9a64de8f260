#include <gtest/gtest.h>

#include <cmath>

#include "colour/management/GCICCProfile.h"
#include "colour/management/GCTestSettings.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/jpeg/GDCTEncode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GHexText.h"
#include "pdf/objects/filters/GANativeJPXEncodeStream.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

// The picture of these tests: '#' is black. Its size is no multiple of a JPEG block.
constexpr int32_t kSide = 20;
constexpr char kPicture[kSide][kSide + 1] = {
    "#####...............", "#####...............", "#####...............", "#####...............",
    "#####...............", "##########.....#####", "##########.....#####", "##########.....#####",
    "##########.....#####", "##########.....#####", "##########.#.#.#.#.#", "###########.#.#.#.#.",
    "##########.#.#.#.#.#", "###########.#.#.#.#.", "##########.#.#.#.#.#", "...............#####",
    "...............#####", "...............#####", "...............#####", "...............#####",
};

bool IsBlack(int32_t x, int32_t y) {
    return kPicture[y][x] == '#';
}

std::string Hex(const GBuffer& bytes) {
    GBuffer text;
    GHexEncodeText(bytes, text);
    return std::string(text.GetView()) + ">";
}

// The picture's samples, each of the components the same, as an image of that depth stores them.
GBuffer Pack(int32_t bits, int32_t components, uint32_t black, uint32_t white) {
    GBuffer out;
    for (int32_t y = 0; y < kSide; ++y) {
        uint32_t pending = 0;
        int32_t pendingBits = 0;
        for (int32_t i = 0; i < kSide * components; ++i) {
            pending = pending << bits | (IsBlack(i / components, y) ? black : white);
            for (pendingBits += bits; pendingBits >= 8;)
                out.AppendByte(static_cast<uint8_t>(pending >> (pendingBits -= 8)));
        }
        if (pendingBits) out.AppendByte(static_cast<uint8_t>(pending << (8 - pendingBits)));
    }
    return out;
}

GBuffer ReadAll(GInStream&& stream) {
    GBuffer all, chunk;
    while (stream.Read(chunk, 1000) > 0) all += chunk;
    return all;
}

GBuffer EncodeJPEG(int32_t components, uint32_t black, uint32_t white) {
    return ReadAll(GDCTEncode(std::make_unique<GMemoryInStream>(Pack(8, components, black, white)), kSide, kSide,
                              components, -1, 95));
}

// The grey picture with a square of so many pixels for each of its own.
GBuffer Magnify(int32_t scale) {
    GBuffer out;
    for (int32_t i = 0, side = kSide * scale; i < side * side; ++i) {
        out.AppendByte(IsBlack(i % side / scale, i / side / scale) ? 0 : 255);
    }
    return out;
}

GBuffer EncodeFax() {
    GCCITTParameters parameters;
    parameters.K = -1;
    parameters.Columns = kSide;
    parameters.Rows = kSide;
    return ReadAll(GCCITTEncode(std::make_unique<GMemoryInStream>(Pack(1, 1, 0, 1)), parameters));
}

// A page and one region of it, which is coded like a fax.
GBuffer EncodeJBIG2() {
    const auto number = [](uint32_t value) {
        const uint8_t bytes[] = {0, 0, static_cast<uint8_t>(value >> 8), static_cast<uint8_t>(value)};
        return GBuffer(bytes, 4);
    };
    const GBuffer size = number(kSide) + number(kSide), fax = EncodeFax();
    return GBuffer("\0\0\0\0\x30\0\1", 7) + number(19) + size + GBuffer("\0\0\0\0\0\0\0\0\0\0\0", 11) +
           GBuffer("\0\0\0\1\x26\0\1", 7) + number(18 + static_cast<uint32_t>(fax.GetLength())) + size +
           GBuffer("\0\0\0\0\0\0\0\0\0\1", 10) + fax;
}

GBuffer EncodeJPX(GJPXHeader header, const GBuffer& samples, int32_t side = kSide) {
    header.width = header.height = static_cast<uint32_t>(side);
    GJPXEncodeParams params;
    params.lossy = 0;
    return ReadAll(GANativeJPXEncodeStream(std::make_unique<GMemoryInStream>(samples), header, params));
}

GBuffer EncodeJPX(uint16_t components, uint8_t bits) {
    GJPXHeader header;
    header.components = components;
    header.bitDepth = bits;
    header.SetColorSpecs(components == 3 ? 16 : 17, {});
    return EncodeJPX(header, Pack(bits, components, 0, (1u << bits) - 1));
}

GBuffer EncodeJPXWithProfile() {
    GJPXHeader header;
    header.components = 3;
    header.bitDepth = 8;
    header.SetColorSpecs(0, GCICCProfile(GCTestSettings::GetProfilePath("RGB")).GetData());
    return EncodeJPX(header, Pack(8, 3, 0, 255));
}

// Black is 2 and white 0, with red between them.
GBuffer EncodeJPXWithPalette() {
    GJPXHeader header;
    header.components = 1;
    header.bitDepth = 8;
    header.SetColorSpecs(16, {});
    header.paletteEntries = header.paletteColumns = 3;
    header.paletteData = GBuffer("\xff\xff\xff\xff\0\0\0\0\0", 9);
    for (uint8_t i = 0; i < 3; ++i) header.componentMappings.Append({0, 1, i});
    return EncodeJPX(header, Pack(8, 1, 2, 0));
}

// An image as object 10. The data are stored in hexadecimal digits, through which any other filter reads.
std::string Image(const std::string& entries, const GBuffer& data, const std::string& filter = "",
                  int32_t number = 10) {
    return std::to_string(number) + " 0 obj << /Subtype /Image " +
           (entries.starts_with("/Width") ? "" : "/Width 20 /Height 20 ") + entries + " /Filter [/ASCIIHexDecode " +
           filter + "] /Length @ >> stream\n" + Hex(data) + "\nendstream endobj\n";
}

class ImagePainting : public testing::Test {
  protected:
    ImagePainting() { GprInitialize(); }
    ~ImagePainting() override { GprTerminate(); }

    // The grey levels of a page of 100 x 100 units at that size, from 0 to 255.
    std::vector<int> Paint(const std::string& content, const std::string& objects, int32_t width, int32_t height) {
        GTestDocument document(GMakePageText(content, "/XObject << /I 10 0 R >>", objects));
        const std::vector<double> samples = GprPaintTestPage(document, width, height);
        std::vector<int> grey;
        for (size_t i = 0; i < samples.size(); i += 3) {
            grey.push_back(static_cast<int>(std::lround((samples[i] + samples[i + 1] + samples[i + 2]) / 3 * 255)));
        }
        return grey;
    }
    std::vector<int> PaintImage(const std::string& objects, int32_t side = 4) {
        return Paint("q 100 0 0 100 0 0 cm /I Do Q", objects, side, side);
    }

    static void ExpectClose(const std::vector<int>& actual, const std::vector<int>& expected, int tolerance,
                            const std::string& what) {
        ASSERT_EQ(actual.size(), expected.size()) << what;
        for (size_t i = 0; i < actual.size(); ++i)
            EXPECT_NEAR(actual[i], expected[i], tolerance) << what << ", pixel " << i;
    }

    GCTestSettings settings_;
};

TEST_F(ImagePainting, LooksTheSameHoweverItIsStored) {
    const std::vector<int> expected = {0, 255, 255, 255, 0, 0, 255, 0, 0, 0, 133, 122, 255, 255, 255, 0};
    const std::string mask = "/BitsPerComponent 8 /ColorSpace /DeviceGray ";
    const struct {
        const char* name;
        std::string objects;
        int tolerance = 0;
    } cases[] = {
        {"1 bit", Image("/BitsPerComponent 1 /ColorSpace /DeviceGray", Pack(1, 1, 0, 1))},
        {"2 bits", Image("/BitsPerComponent 2 /ColorSpace /DeviceGray", Pack(2, 1, 0, 3))},
        {"4 bits, RGB", Image("/BitsPerComponent 4 /ColorSpace /DeviceRGB", Pack(4, 3, 0, 15))},
        {"8 bits", Image("/BitsPerComponent 8 /ColorSpace /DeviceGray", Pack(8, 1, 0, 255))},
        {"16 bits, RGB", Image("/BitsPerComponent 16 /ColorSpace /DeviceRGB", Pack(16, 3, 0, 65535))},
        {"inverted", Image("/BitsPerComponent 8 /ColorSpace /DeviceGray /Decode [1 0]", Pack(8, 1, 255, 0))},
        {"palette",
         Image("/BitsPerComponent 4 /ColorSpace [/Indexed /DeviceRGB 3 <808080FFFFFF808080000000>]", Pack(4, 1, 3, 1))},
        {"palette of 1 bit",
         Image("/BitsPerComponent 1 /ColorSpace [/Indexed /DeviceGray 1 <FF00>]", Pack(1, 1, 1, 0))},
        {"stencil", Image("/ImageMask true", Pack(1, 1, 0, 1))},
        {"colour key",
         Image("/BitsPerComponent 8 /ColorSpace /DeviceGray /Decode [0 0] /Mask [90 110]", Pack(8, 1, 0, 100))},
        {"explicit mask", Image("/BitsPerComponent 8 /ColorSpace /DeviceGray /Mask 11 0 R", Pack(8, 1, 0, 0)) +
                              Image("/ImageMask true", Pack(1, 1, 0, 1), "", 11)},
        {"soft mask", Image(mask + "/SMask 11 0 R", Pack(8, 1, 0, 0)) + Image(mask, Pack(8, 1, 255, 0), "", 11)},
        {"soft mask with a matte",
         Image(mask + "/SMask 11 0 R", Pack(8, 1, 0, 255)) + Image(mask + "/Matte [1]", Pack(8, 1, 255, 0), "", 11)},
        {"fax", Image("/BitsPerComponent 1 /ColorSpace /DeviceGray /DecodeParms [null << /K -1 /Columns 20 >>]",
                      EncodeFax(), "/CCITTFaxDecode")},
        {"JBIG2", Image("/BitsPerComponent 1 /ColorSpace /DeviceGray", EncodeJBIG2(), "/JBIG2Decode")},
        {"JPEG", Image("/BitsPerComponent 8 /ColorSpace /DeviceGray", EncodeJPEG(1, 0, 255), "/DCTDecode"), 4},
        {"JPEG, RGB", Image("/BitsPerComponent 8 /ColorSpace /DeviceRGB", EncodeJPEG(3, 0, 255), "/DCTDecode"), 4},
        {"grey JPEG said to be RGB",
         Image("/BitsPerComponent 8 /ColorSpace /DeviceRGB", EncodeJPEG(1, 0, 255), "/DCTDecode"), 4},
        {"JPEG 2000", Image("", EncodeJPX(3, 8), "/JPXDecode"), 12},
        {"JPEG 2000 with a profile", Image("", EncodeJPXWithProfile(), "/JPXDecode"), 12},
        {"JPEG 2000 with a palette", Image("", EncodeJPXWithPalette(), "/JPXDecode")},
        {"the same, said to be RGB", Image("/ColorSpace /DeviceRGB", EncodeJPXWithPalette(), "/JPXDecode")},
        {"the same, with a palette of the PDF",
         Image("/ColorSpace [/Indexed /DeviceGray 2 <FF8000>]", EncodeJPXWithPalette(), "/JPXDecode")},
        {"JPEG 2000, 4 bits", Image("/ColorSpace /DeviceGray", EncodeJPX(1, 4), "/JPXDecode"), 12},
    };
    for (const auto& one : cases) ExpectClose(PaintImage(one.objects), expected, one.tolerance, one.name);
}

// Later uses read a copy, which must do for larger ones too.
TEST_F(ImagePainting, LooksTheSameEveryTime) {
    const std::string cover = " 1 g 0 0 100 100 re f ";
    for (const std::string& objects :
         {Image("/BitsPerComponent 1 /ColorSpace [/Indexed /DeviceGray 1 <FF00>]", Pack(1, 1, 1, 0)),
          Image("/BitsPerComponent 8 /ColorSpace /DeviceGray /Mask [90 110]", Pack(8, 1, 0, 100))}) {
        const std::string small = "q 10 0 0 10 0 0 cm /I Do Q ", large = "q 100 0 0 100 0 0 cm /I Do Q ";
        ExpectClose(Paint(small + small + small + cover + large, objects, 10, 10), PaintImage(objects, 10), 2, objects);
        ExpectClose(Paint(large + large + cover + large, objects, 10, 10), PaintImage(objects, 10), 2, objects);
    }
}

// White everywhere that shows, over black that doesn't: on white paper nothing can be seen of it.
TEST_F(ImagePainting, HiddenColorsStayHidden) {
    const std::string grey = "/BitsPerComponent 8 /ColorSpace /DeviceGray ";
    const GBuffer picture = Pack(8, 1, 0, 255);
    const std::string cases[] = {
        Image(grey + "/SMask 11 0 R", picture) + Image(grey, picture, "", 11),
        Image(grey + "/Mask 11 0 R", picture) + Image("/ImageMask true", Pack(1, 1, 1, 0), "", 11),
        Image(grey + "/Mask [0 0]", picture),
        Image("/BitsPerComponent 1 /ColorSpace /DeviceGray /Mask [0 0]", Pack(1, 1, 0, 1)),
        Image("/BitsPerComponent 16 /ColorSpace /DeviceRGB /Mask [0 0 0 0 0 0]", Pack(16, 3, 0, 65535)),
    };
    for (const std::string& objects : cases) {
        const std::string content = "q 100 0 0 100 0 0 cm /I Do /I Do Q 70 20 -15 60 20 5 cm /I Do";
        EXPECT_EQ(Paint(content, objects, 3, 3), std::vector<int>(9, 255)) << &objects - cases;
    }
    // A mask of another depth than bytes or bits is sampled by itself.
    std::vector<int> shown =
        PaintImage(Image(grey + "/SMask 11 0 R", picture) +
                       Image("/BitsPerComponent 16 /ColorSpace /DeviceGray", Pack(16, 1, 0, 65535), "", 11),
                   2);
    shown.pop_back();  // a pattern too fine to be told apart
    EXPECT_EQ(shown, std::vector<int>(3, 255));
}

// Ink has colours of its own, so these are held against each other.
// Taking the white out of black would leave a colour that is darker than any, and hide the paper behind it.
TEST_F(ImagePainting, FadesAlsoWhereColorsWereNeverBlendedWithTheirMatte) {
    const std::string grey = "/BitsPerComponent 8 /ColorSpace /DeviceGray ";
    ExpectClose(PaintImage(Image(grey + "/SMask 11 0 R", Pack(8, 1, 0, 0)) +
                           Image(grey + "/Matte [1]", Pack(8, 1, 128, 128), "", 11)),
                std::vector<int>(16, 127), 1, "black");
}

TEST_F(ImagePainting, InkLooksTheSameHoweverItIsStored) {
    const std::string ink = "/BitsPerComponent 8 /ColorSpace /DeviceCMYK ";
    const std::vector<int> expected = PaintImage(Image(ink, Pack(8, 4, 255, 0)));
    EXPECT_LT(expected[0], 80);
    EXPECT_EQ(expected[1], 255);
    ExpectClose(PaintImage(Image(ink, EncodeJPEG(4, 255, 0), "/DCTDecode")), expected, 4, "JPEG");
    const std::string inverted = ink + "/Decode [1 0 1 0 1 0 1 0]";
    ExpectClose(PaintImage(Image(inverted, EncodeJPEG(4, 0, 255), "/DCTDecode")), expected, 4, "inverted JPEG");
}

// The codecs deliver smaller images there, in which hard edges are a little softer.
TEST_F(ImagePainting, SmallImagesOfCodecsLookLikeTheWholeImage) {
    const std::string grey = "/BitsPerComponent 8 /ColorSpace /DeviceGray";
    const std::vector<int> expected = PaintImage(Image(grey, Pack(8, 1, 0, 255)), 2);
    ExpectClose(PaintImage(Image(grey, EncodeJPEG(1, 0, 255), "/DCTDecode"), 2), expected, 8, "JPEG");
    ExpectClose(PaintImage(Image(grey, EncodeJPX(1, 8), "/JPXDecode"), 1),
                PaintImage(Image(grey, Pack(8, 1, 0, 255)), 1), 8, "JPEG 2000");
}

// A device pixel has 80 or 160 pixels of the image on each side, more than any codec makes one of.
TEST_F(ImagePainting, LargeImagesOfCodecsLieWhereSmallOnesDo) {
    const std::vector<int> expected = PaintImage(Image("/BitsPerComponent 8 /ColorSpace /DeviceGray", Magnify(1)));
    for (const int32_t scale : {16, 32}) {
        const int32_t side = kSide * scale;
        const std::string size = std::to_string(side);
        const std::string grey = "/Width " + size + " /Height " + size + " /BitsPerComponent 8 /ColorSpace /DeviceGray";
        const GBuffer jpeg =
            ReadAll(GDCTEncode(std::make_unique<GMemoryInStream>(Magnify(scale)), side, side, 1, -1, 95));
        ExpectClose(PaintImage(Image(grey, jpeg, "/DCTDecode")), expected, 4, "JPEG " + size);
        GJPXHeader header;
        header.components = 1;
        header.bitDepth = 8;
        header.SetColorSpecs(17, {});
        ExpectClose(PaintImage(Image(grey, EncodeJPX(header, Magnify(scale), side), "/JPXDecode")), expected, 20,
                    "JPEG 2000 " + size);
    }
}

// What a page of 100 x 100 units shows of the picture under a matrix, found by looking at many points of each pixel.
std::vector<int> LookAtPoints(const GMatrix& matrix, int32_t side) {
    constexpr int32_t kPoints = 40;
    const GMatrix inverse = matrix.GetInverse();
    std::vector<int> grey;
    for (int32_t pixel = 0; pixel < side * side; ++pixel) {
        int32_t white = 0;
        for (int32_t i = 0; i < kPoints * kPoints; ++i) {
            const double x = pixel % side + (i % kPoints + 0.5) / kPoints,
                         y = pixel / side + (i / kPoints + 0.5) / kPoints;
            const GPoint p = inverse.Transform({x * 100 / side, 100 - y * 100 / side});
            const bool inside = p.x >= 0 && p.x < 1 && p.y > 0 && p.y <= 1;
            white += !inside || !IsBlack(static_cast<int32_t>(p.x * kSide), static_cast<int32_t>((1 - p.y) * kSide));
        }
        grey.push_back(white * 255 / (kPoints * kPoints));
    }
    return grey;
}

TEST_F(ImagePainting, LiesWhereItsMatrixPutsIt) {
    const std::string objects = Image("/BitsPerComponent 1 /ColorSpace /DeviceGray", Pack(1, 1, 0, 1));
    const std::string bytes = Image("/BitsPerComponent 8 /ColorSpace /DeviceGray", Pack(8, 1, 0, 255));
    const std::string masked = Image("/BitsPerComponent 8 /ColorSpace /DeviceGray /SMask 11 0 R", Pack(8, 1, 0, 0)) +
                               Image("/BitsPerComponent 16 /ColorSpace /DeviceGray", Pack(16, 1, 65535, 0), "", 11);
    const GMatrix matrices[] = {
        {83, 0, 0, 61, 7, 12},        {-83, 0, 0, 61, 92, 12},        {83, 0, 0, -61, 7, 90},
        {0, 83, 61, 0, 7, 12},        {0, -83, 61, 0, 7, 92},         {0, 83, -61, 0, 90, 12},
        {70, 20, -15, 60, 20, 5},     {-40, 40, 35, 45, 50, 5},       {90, 1, -1, 90, 5, 4},
        {60, 0, 30, 70, 5, 5},        {900, 0, 0, 900, -300, -200},   {900, 700, -500, 800, -100, -500},
        {70, 0, 0, 4, 10, 41},        {3, 2, -40, 60, 60, 20},        {1, 0, 0, 1, 33, 33},
        {1e6, 0, 0, 1e6, -4e5, -4e5}, {1e9, 1e9, -1e9, 1e9, 0, -1e9},
    };
    for (const GMatrix& m : matrices) {
        char content[200];
        snprintf(content, sizeof content, "%.0f %.0f %.0f %.0f %.0f %.0f cm /I Do", m.a, m.b, m.c, m.d, m.e, m.f);
        for (const int32_t side : {4, 11, 50}) {
            const std::vector<int> expected = LookAtPoints(m, side);
            ExpectClose(Paint(content, objects, side, side), expected, 10, content);
            ExpectClose(Paint(content, bytes, side, side), expected, 10, content);
        }
        // So large that it is masked in strips.
        ExpectClose(Paint(content, masked, 120, 120), Paint(content, bytes, 120, 120), 20, content);
    }
}

// More rows fall on a pixel than a byte can count, and the page shows neither the first column nor whole words.
TEST_F(ImagePainting, CountsBitsAsItAddsBytes) {
    constexpr int32_t kWidth = 296, kHeight = 700;
    GBuffer bits, bytes;
    for (int32_t i = 0; i < kWidth / 8 * kHeight; ++i) {
        const int32_t column = i % (kWidth / 8);
        const auto byte = static_cast<uint8_t>(column < 12 ? 0 : column < 28 ? 0xff : column * 37 + i / 9000);
        bits.AppendByte(byte);
        for (int32_t bit = 7; bit >= 0; --bit) bytes.AppendByte(byte >> bit & 1 ? 255 : 0);
    }
    const auto paint = [this](const std::string& depth, const GBuffer& data) {
        return Paint("111 0 0 100 -11 0 cm /I Do",
                     Image("/Width 296 /Height 700 /ColorSpace /DeviceGray /BitsPerComponent " + depth, data), 60, 2);
    };
    ExpectClose(paint("1", bits), paint("8", bytes), 1, "bits");
}

TEST_F(ImagePainting, InlineImagesLookTheSame) {
    const std::vector<int> expected =
        PaintImage(Image("/BitsPerComponent 1 /ColorSpace /DeviceGray", Pack(1, 1, 0, 1)));
    const auto paint = [this](const std::string& entries, const GBuffer& data) {
        return Paint("100 0 0 100 0 0 cm BI /W 20 /H 20 " + entries + " ID " + std::string(data.GetView()) + "\nEI Q",
                     "10 0 obj [/Indexed /DeviceRGB 1 <000000FFFFFF>] endobj\n", 4, 4);
    };
    EXPECT_EQ(paint("/IM true /BPC 1", Pack(1, 1, 0, 1)), expected);
    EXPECT_EQ(paint("/CS /RGB /BPC 8 /D [1 0 1 0 1 0]", Pack(8, 3, 255, 0)), expected);
    EXPECT_EQ(paint("/CS [/I /G 3 <FF000000>] /BPC 2 /F /AHx", GBuffer(std::string_view(Hex(Pack(2, 1, 2, 0))))),
              expected);
    // Samples that look like the end of the data.
    GBuffer data = Pack(8, 1, 0, 255);
    data.Replace(30, 4, " EI ", 4);
    const std::vector<int> withEnd = paint("/CS /G /BPC 8", data);
    EXPECT_EQ(std::vector<int>(withEnd.begin() + 4, withEnd.end()),
              std::vector<int>(expected.begin() + 4, expected.end()));
}

// What is there is shown, and the page goes on.
TEST_F(ImagePainting, DamagedImagesShowWhatTheyHave) {
    const std::string grey = "/BitsPerComponent 8 /ColorSpace /DeviceGray ";
    const std::vector<int> whole = PaintImage(Image(grey, Pack(8, 1, 0, 255)));
    const auto cut = [](GBuffer data, int32_t missing) {
        data.SetLength(data.GetLength() - missing);
        return data;
    };
    const std::string fax = "/BitsPerComponent 1 /ColorSpace /DeviceGray /DecodeParms [null << /K -1 /Columns 20 >>]";
    for (const std::string& objects :
         {Image(grey, cut(Pack(8, 1, 0, 255), 200)), Image(grey, cut(EncodeJPEG(1, 0, 255), 60), "/DCTDecode"),
          Image(fax, cut(EncodeFax(), 10), "/CCITTFaxDecode")}) {
        const std::vector<int> shown = PaintImage(objects);
        ExpectClose({shown.begin(), shown.begin() + 4}, {whole.begin(), whole.begin() + 4}, 8, objects);
    }
    // A JPEG of 20 x 20 that is said to be 10 wide shows its left half.
    std::string wrong = Image(grey, EncodeJPEG(1, 0, 255), "/DCTDecode");
    wrong.replace(wrong.find("20"), 2, "10");
    ExpectClose(PaintImage(wrong, 2), {0, 127, 127, 127}, 10, "narrow");
}

TEST_F(ImagePainting, ImpossibleImagesEndAtOnce) {
    const std::string mark = " 0 0 50 100 re f";
    const std::string data = " /Length @ >> stream\nxxxxxxxxxxxxxxxx\nendstream endobj\n";
    const std::string grey = "/ColorSpace /DeviceGray /BitsPerComponent 8 ";
    for (const std::string& entries : std::vector<std::string>{
             "/Width 2000000000 /Height 2000000000 " + grey,
             "/Width 131071 /Height 131071 /BitsPerComponent 16 /ColorSpace /DeviceCMYK",
             "/Width 0 /Height -5 " + grey,
             grey,
             "/Width 4 /Height 4 /BitsPerComponent 8",
             "/Width 4 /Height 4 /BitsPerComponent 99 /ColorSpace /Pattern",
             "/Width 4 /Height 4 /ImageMask true /Decode [-1e9 1e9]",
             "/Width 4 /Height 4 /SMask 10 0 R /Mask 10 0 R " + grey,
             "/Width 4 /Height 4 /Filter /DCTDecode " + grey,
             "/Width 4 /Height 4 /Filter /JPXDecode " + grey,
             "/Width 4 /Height 4 /Filter [/FlateDecode /CCITTFaxDecode] /DecodeParms [null << /Columns 2000000000 "
             ">>] " +
                 grey,
             "/Width 4 /Height 4 /BitsPerComponent 8 /ColorSpace [/Indexed /DeviceRGB 255 <00>]",
         }) {
        const std::vector<int> page =
            Paint("q 50 0 0 100 50 0 cm /I Do Q" + mark, "10 0 obj << /Subtype /Image " + entries + data, 2, 1);
        EXPECT_EQ(page[0], 0) << entries;
    }
}

}  // namespace
