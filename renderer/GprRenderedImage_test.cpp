#include "renderer/GprRenderedImage.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "colour/management/GCTestSettings.h"
#include "foundation/GGuards.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "model/document/errors/GOErrorReporter.h"
#include "model/resources/fonts/GTestFontResources.h"
#include "renderer/GprModule.h"
#include "renderer/GprRenderedImageByteStream.h"
#include "renderer/GprTestPage.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;
using Samples = std::vector<double>;

std::string Stream(int number, const std::string& entries, const std::string& data) {
    return std::to_string(number) + " 0 obj << /Length @ " + entries + " >> stream\n" + data + "\nendstream endobj\n";
}

// What differs from page to page: the content, and those of the form X, the glyph "a" of the font T and the cell of the
// pattern P.
struct Page {
    std::string content;
    std::string inner = "";
    std::string entries = "";  // of the form or the pattern

    std::string GetText() const {
        const std::string resources =
            "/ColorSpace << /Ink 10 0 R /Red [/Separation /Red /DeviceRGB << /FunctionType 2 /Domain [0 1] /N 1\n"
            "        /C0 [1 1 1] /C1 [1 0 0] >>] /Palette [/Indexed 10 0 R 1 <00ff>] /None 12 0 R\n"
            "    /Cyan [/Separation /Cyan /DeviceGray 11 0 R] /InkNone [/DeviceN [/Ink /None] /DeviceGray 13 0 R] >>\n"
            "/ExtGState << /Over << /op true /OP true >> /NonZero << /op true /OPM 1 >> /Multiply << /BM /Multiply >>\n"
            "    /Half << /ca 0.5 >>\n"
            "    /Apart << /TK false >> /Mask << /SMask << /S /Luminosity /G 15 0 R >> >>\n"
            "    /Unmasked << /SMask /None >> >>\n"
            "/XObject << /X 14 0 R /Keyed 17 0 R /Soft 22 0 R /Blank 18 0 R >> /Pattern << /P 19 0 R >>\n"
            "/Shading << /Blank << /ShadingType 2 /ColorSpace 12 0 R /Coords [0 0 100 0] /Function 11 0 R >>\n"
            "    /Long << /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 100000 0] /Function << /FunctionType 3\n"
            "        /Domain [0 1] /Bounds [0.001] /Encode [0 1 1 1] /Functions [11 0 R 11 0 R] >> >> >>\n"
            "/Font << /Missing 21 0 R /T 20 0 R /Sans << /Subtype /Type1 /BaseFont /Helvetica >> >>";
        const std::string form = "/Subtype /Form /BBox [0 0 100 100] ", image = "/Subtype /Image /Width 1 /Height 1 ";
        return GMakePageText(
            content, resources,
            "10 0 obj [/Separation /Ink /DeviceGray 11 0 R] endobj\n"
            "11 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >> endobj\n"
            "12 0 obj [/Separation /None /DeviceGray 11 0 R] endobj\n" +
                Stream(13, "/FunctionType 4 /Domain [0 1 0 1] /Range [0 1]", "{ pop 1 exch sub }") +
                Stream(14, form + entries, inner) +
                Stream(15, form + "/Group << /S /Transparency /CS /DeviceGray >>",
                       "/Ink cs 0.75 scn 0 0 100 100 re f") +
                Stream(16, "", "1 0 d0 " + inner) +
                Stream(17, image + "/BitsPerComponent 8 /ColorSpace /DeviceGray /Decode [0 0] /Mask [0 0]", "x") +
                Stream(18, image + "/BitsPerComponent 8 /ColorSpace 12 0 R", "x") +
                Stream(22, image + "/BitsPerComponent 8 /ColorSpace /DeviceGray /Decode [0 0] /SMask 23 0 R", "x") +
                Stream(23, image + "/BitsPerComponent 8 /ColorSpace /DeviceGray /Decode [1 1]", "x") +
                Stream(19, "/PatternType 1 /PaintType 1 " + entries, inner) +
                "20 0 obj << /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /FirstChar 97 /Widths [0]\n"
                "    /Encoding << /Differences [97 /a] >> /CharProcs << /a 16 0 R >> >> endobj\n"
                "21 0 obj << /Subtype /Type1 /BaseFont /X /FirstChar 97 /Widths [1000] >> endobj\n");
    }
};

const std::string kAll = " 0 0 100 100 re f ";
const std::string kPaper = "1 g" + kAll;
const std::string kRed = "1 0 0 rg" + kAll;
const std::string kGlyph = " BT /T 1 Tf (a) Tj ET ";
const std::string kTiled = "/Pattern cs /P scn" + kAll;
const std::string kImage = " 100 0 0 100 0 0 cm ";

struct Reporter : GOErrorReporter {
    explicit Reporter(std::vector<std::string>& told) : lines(told) {}
    void Report(const GString& message) override { lines.push_back(GToUTF8(message)); }
    std::vector<std::string>& lines;
};

struct RenderedImage : testing::Test {
    RenderedImage() {
        GprInitialize();
        GOErrorReporter::Set(std::make_unique<Reporter>(reports));
        GCColorManipulation& colors = *GCGetColorManipulation();
        for (const auto& [family, name] :
             {std::pair(GCColorFamily::Gray, "Gray"), std::pair(GCColorFamily::RGB, "RGB"),
              std::pair(GCColorFamily::CMYK, "CMYK"), std::pair(GCColorFamily::Lab, "Lab")}) {
            for (const int role : {0, 1, 2, 3}) {
                colors.SetDefaultProfilePath(family, GCTestSettings::GetProfilePath(name), role & 1, role & 2);
                colors.SetDefaultProfileState(family, role & 1, GCProfileState::Set, role & 2);
            }
        }
    }
    ~RenderedImage() override {
        GOErrorReporter::Set(nullptr);
        GprTerminate();
    }

    GCTestSettings settings;
    std::vector<std::string> reports;
};

Samples Read(GprRenderedImage&& image, int64_t first, int64_t end) {
    Samples samples;
    image.ReadSamples(first, end, samples);
    return samples;
}

// In gray.
Samples Paint(const Page& page, int32_t width, int32_t height) {
    GTestDocument document(page.GetText());
    return Read(GprTestPage(document).GetImage(width, height, 1), 0, int64_t{width} * height);
}

struct ColorCase {
    const char* name;
    Page page;
    int32_t components;
    Samples expected;  // in the middle of the page
    bool isFolded = false;
};
void PrintTo(const ColorCase& c, std::ostream* out) {
    *out << c.name;
}

const std::string kLab = "/Group << /S /Transparency /I true /CS [/Lab << /WhitePoint [0.9642 1 0.8249] >>] >>";
const std::string kCMYK = "/Group << /S /Transparency /I true /CS /DeviceCMYK >>";

// The pixel in the middle is covered by half: by the inside of a shape, and by the edge of its box.
const std::string kCorner = " 0 0 m 100 100 l 100 0 l f ", kHalf = " 0 0 50 100 re f ";
const std::string kBlend = "q /Multiply gs 0 0 1 1 re f Q ";

const ColorCase kColors[] = {
    // Targets
    {"Gray", {"0.25 g" + kAll}, 1, {0.25}},
    {"CMYK", {"0.1 0.2 0.3 0.4 k" + kAll}, 4, {0.1, 0.2, 0.3, 0.4}},
    {"GrayInCMYK", {"0.25 g" + kAll}, 4, {0, 0, 0, 0.75}},
    {"GroupInLab", {"/X Do", "1 1 0 rg" + kAll, kLab}, 3, {1, 1, 0}},

    // Inks
    {"SpotKnocksOut", {"1 0 0 0 k" + kAll + "/Ink cs 0.5 scn" + kAll}, 4, {0, 0, 0, 0, 0.5}},
    {"SpotOverprints", {"1 0 0 0 k" + kAll + "/Over gs /Ink cs 0.5 scn" + kAll}, 4, {1, 0, 0, 0, 0.5}},
    {"ProcessOverprints", {"/Ink cs" + kAll + "1 0 0 0 k /Over gs" + kAll + "0 1 0 0 k" + kAll}, 4, {0, 1, 0, 0, 1}},
    {"ZerosOverprint", {"1 1 0 0 k" + kAll + "/NonZero gs 0 0.5 1 0 k" + kAll}, 4, {1, 0.5, 1, 0}},
    {"ProcessInkOverprints", {"1 1 0 0 k" + kAll + "/Over gs /Cyan cs 0.5 scn" + kAll}, 4, {0.5, 1, 0, 0}},
    {"SpotInPalette", {kPaper + "/Over gs /Palette cs 1 scn" + kAll}, 3, {1, 1, 1, 1}},
    {"SpotBesideNone", {kPaper + "/Over gs /InkNone cs 1 0 scn" + kAll}, 3, {0, 0, 0}, true},
    {"FoldedSpot", {"/Red cs" + kAll}, 3, {1, 0, 0}, true},
    {"FoldedSpotOverGray", {"0.5 g" + kAll + "/Over gs /Red cs" + kAll}, 3, {0.5, 0, 0}, true},
    {"NoneInImage", {kRed + kImage + "/Blank Do"}, 3, {1, 0, 0}},
    {"NoneInShading", {kRed + "/Blank sh"}, 3, {1, 0, 0}},

    // Black over a half of the pixel. To the eye no less of the other ink is left beside it.
    {"BlackBesideSpot", {"/Ink cs" + kAll + "0 g" + kCorner}, 3, {0.5, 0.5, 0.5, 1}},
    {"BlackEdgeBesideSpot", {"/Ink cs" + kAll + "0 g" + kHalf}, 3, {0.5, 0.5, 0.5, 1}},
    {"SpotBesideBlack", {"0 g" + kAll + "/Ink cs" + kCorner}, 3, {0.5, 0.5, 0.5, 1}},
    {"BlackBesideYellow", {kBlend + "/X Do", "0 0 1 0 k" + kAll + "0 0 0 1 k" + kCorner, kCMYK}, 3, {0.62, 0.58, 0.17}},
    {"BlackBesideInksForPrint", {"/Ink cs" + kAll + "0 0 0 1 k" + kCorner}, 4, {0, 0, 0, 0.5, 0.5}},
    {"TransparentBlackOverSpot", {"/Ink cs" + kAll + "/Half gs 0 g" + kAll}, 3, {0.5, 0.5, 0.5, 0.5}},

    // Masks, which let a quarter through
    {"SpotInMask", {"/Over gs /Ink cs 0 0 1 1 re f /Mask gs 0 g" + kAll}, 1, {0.75, 0}},
    {"KeyedImageIgnoresItsMask", {"/Mask gs" + kImage + "/Keyed Do"}, 1, {0}},
    {"KeyedImageInMaskedForm", {"/Mask gs /X Do", kImage + "/Keyed Do"}, 1, {0.75}},
    {"SoftImageInMaskedForm", {"/Mask gs /X Do", kImage + "/Soft Do"}, 1, {0}},
    {"MaskEndsInMaskedForm", {"/Mask gs /X Do", "/Unmasked gs 0 g" + kAll}, 1, {0}},

    // Glyphs
    {"SpotInGlyph", {kPaper + kGlyph, "/Over gs /Ink cs" + kAll}, 3, {1, 1, 1, 1}},
    {"GlyphKeepsItsColor", {"0 0 1 rg" + kGlyph, "0 0 9 9 re f " + kRed}, 3, {1, 0, 0}},
    {"GlyphInheritsBesideItsColor", {"0 0 1 rg" + kGlyph, "q " + kRed + "Q" + kAll}, 3, {0, 0, 1}},
    {"GlyphInheritsItsFill", {"0 0 1 rg" + kGlyph, "1 0 0 RG 0 0 100 100 re B"}, 3, {0, 0, 1}},
    {"GlyphKeepsItsStroke", {"0 0 1 rg" + kGlyph, "1 0 0 RG 40 w 0 0 50 50 re B"}, 3, {1, 0, 0}},
    {"GlyphOverprints", {"/Ink cs" + kAll + "/Over gs" + kGlyph, kRed}, 3, {1, 0, 0, 1}},
    {"SpotInGlyphOverprints", {kRed + "/Over gs" + kGlyph, "/Ink cs" + kAll}, 3, {1, 0, 0, 1}},
    {"GlyphsMultiplyOnce", {"0.5 g /Multiply gs BT /T 1 Tf (aa) Tj ET", kAll}, 1, {0.5}},
    {"GlyphsApartMultiplyTwice", {"0.5 g /Multiply gs /Apart gs BT /T 1 Tf (aa) Tj ET", kAll}, 1, {0.25}},

    // Black in the last of the ten steps that a cell covers
    {"CellsOverManyOthers",
     {kTiled, "0 0 1 1 re f 0 90 100 10 re f", "/BBox [0 0 100 100] /XStep 10 /YStep 10"},
     1,
     {0}},
};

struct RenderedColor : RenderedImage, testing::WithParamInterface<ColorCase> {};

TEST_P(RenderedColor, IsInTheChannelsOfTheTarget) {
    const ColorCase& c = GetParam();
    GTestDocument document(c.page.GetText());
    GprTestPage page(document);
    GprRenderedImage image = page.GetImage(5, 5, c.components);
    Samples samples;
    image.ReadSamples(12, 13, samples);
    if (c.isFolded) {
        GBuffer bytes;
        GprRenderedImageOutputPreviewStream(image).Read(bytes, 13 * c.components);
        samples.clear();
        for (const char byte : bytes.GetView().substr(12 * c.components)) samples.push_back(uint8_t(byte) / 255.0);
    }
    EXPECT_THAT(samples, Pointwise(DoubleNear(0.02), c.expected));
    EXPECT_THAT(reports, ElementsAre());
}
INSTANTIATE_TEST_SUITE_P(Pages, RenderedColor, testing::ValuesIn(kColors), testing::PrintToStringParamName());

TEST_F(RenderedImage, OutlineGlyphsApartMultiplyTwice) {
    const std::string text = "0.5 g /Multiply gs BT /Missing 90 Tf [(a) 1000 (a)] TJ ET";
    EXPECT_NEAR(std::ranges::min(Paint({text}, 50, 50)), 0.5, 0.01);
    EXPECT_NEAR(std::ranges::min(Paint({"/Apart gs " + text}, 50, 50)), 0.25, 0.01);
}

TEST_F(RenderedImage, TextsOfOneBlockClipTogether) {
    InstallFonts(GPathName(kStandardFontsFolder).Combine("NimbusSans-Regular.t1"));
    const std::string texts = " /Sans 60 Tf 5 5 Td (A) Tj 45 40 Td (B) Tj ET ";
    const Samples filled = Paint({"BT 0 Tr" + texts}, 100, 100);
    EXPECT_EQ(std::ranges::min(filled), 0);
    EXPECT_THAT(Paint({"BT 7 Tr" + texts + kAll}, 100, 100), Pointwise(DoubleNear(0.15), filled));
}

TEST_F(RenderedImage, ALineThatLosesItsDashesIsReportedOnce) {
    const std::string line = "100 w [25] 0 d 0 50 m ";
    EXPECT_THAT(Paint({line + "1000 50 l S"}, 4, 1), ElementsAre(0, 1, 0, 1));
    EXPECT_THAT(reports, ElementsAre());
    const std::string endless = line + "9000000 50 l S ";
    EXPECT_THAT(Paint({endless + endless}, 4, 1), testing::Each(0));
    EXPECT_THAT(reports, ElementsAre(HasSubstr("too many dashes")));
}

TEST_F(RenderedImage, GlyphsFarLargerThanTheirEmAreWhole) {
    EXPECT_THAT(Paint({kGlyph, kAll}, 400, 1), testing::Each(0));
}

TEST_F(RenderedImage, ShortSegmentsOfWideLinesHaveNoNotch) {
    const Samples samples = Paint({"14 w 85 80 m 87 80 l 87 60 l S"}, 100, 100);
    for (size_t y = 20; y < 40; ++y) {
        EXPECT_THAT(Samples(&samples[y * 100 + 80], &samples[y * 100 + 94]), testing::Each(DoubleNear(0, 0.01))) << y;
    }
}

TEST_F(RenderedImage, LinesWithoutWidthAreOnePixelWideWhereTextCanBeRead) {
    const std::string line = "0.1 0 0 0.1 0 0 cm 0 w 0 52.5 m 1000 52.5 l S";
    const Page cells{kTiled, line, "/BBox [0 0 10 10] /XStep 10 /YStep 10"};
    for (const auto& [page, lines] : {std::pair(Page{line}, 1), std::pair(cells, 10)}) {
        const Samples samples = Paint(page, 200, 200);
        EXPECT_EQ(std::ranges::count_if(samples, [](double gray) { return gray < 0.05; }), 200 * lines);
    }
}

TEST_F(RenderedImage, OutlinesWithoutWidthLeaveSmallTextItsColour) {
    InstallFonts(GPathName(kStandardFontsFolder).Combine("NimbusSans-Regular.t1"));
    const std::string text = " Tr 1 G 0 w /Sans 30 Tf 5 40 Td (Title) Tj ET";
    EXPECT_THAT(Paint({"BT 2" + text}, 10, 10), Pointwise(DoubleNear(0.15), Paint({"BT 0" + text}, 10, 10)));
}

TEST_F(RenderedImage, LargeCellsLeaveNoSeams) {
    for (const std::string matrix : {"1.01 0 0 1.01 0.2 0.3", "0.8 0.6 -0.6 0.8 0 0"}) {
        const Page page{kTiled, "0 0 60 60 re f", "/BBox [0 0 60 60] /XStep 60 /YStep 60 /Matrix [" + matrix + "]"};
        EXPECT_LT(std::ranges::max(Paint(page, 100, 100)), 0.03) << matrix;
    }
}

TEST_F(RenderedImage, GradientsWithALongAxisHaveAllTheirLevels) {
    const Samples samples = Paint({"/Long sh"}, 100, 1);
    for (size_t x = 0; x < 100; ++x) ASSERT_NEAR(samples[x], 1 - (x + 0.5) / 100, 0.006) << x;
}

TEST_F(RenderedImage, StripsAbutBesideManyThinRules) {
    std::string content;
    for (int y = 5; y < 100; ++y) content += "0 " + std::to_string(y) + " 100 0.01 re f ";
    for (int x = 0; x < 100; ++x) content += std::to_string(x - 0.05) + " 0 1 5 re f ";
    const Samples samples = Paint({content}, 1000, 100);
    EXPECT_LT(*std::max_element(samples.end() - 1000, samples.end() - 1), 0.01);
}

// Cells too large for a picture of theirs, of which the last rows alone show only a few.
TEST_F(RenderedImage, IsTheSameWhereverItsBandBegins) {
    const Page pages[] = {
        {kTiled, "0 0 m 30 7 l 9 30 l f 0.1 w 3 3 20 20 re S", "/BBox [0 0 30 30] /XStep 60 /YStep 30"},
        {"/Long sh /Mask gs 1 0 0 rg 5 5 m 95 30 l 40 95 l B /Red cs" + kGlyph, "10 10 33.3 77.7 re f"},
    };
    constexpr int64_t kSide = 200, kEnd = kSide * kSide, kLater = 171 * kSide;
    for (const Page& text : pages) {
        GTestDocument document(text.GetText());
        GprTestPage page(document);
        GprRenderedImage whole = page.GetImage(kSide, kSide);
        whole.RenderBand(0);
        Samples expected;
        ASSERT_EQ(whole.CopyBandSamples(kLater, kEnd + 1, expected), kEnd - kLater);
        const Samples later = Read(page.GetImage(kSide, kSide), kLater, kEnd);
        EXPECT_TRUE(std::ranges::equal(later, expected, [](double a, double b) { return std::abs(a - b) < 0.01; }));
    }
}

TEST_F(RenderedImage, IsTheSameByteByByte) {
    GTestDocument document(Page{"/Long sh /Over gs /Red cs 5 5 m 95 30 l 40 95 l f"}.GetText());
    GprTestPage page(document);
    GprRenderedImage image = page.GetImage(9, 7);
    GprRenderedImageOutputPreviewStream stream(image);
    GBuffer whole, byte, bytes;
    ASSERT_EQ(stream.Read(whole, 1000), 9 * 7 * 3);
    stream.Reset();
    while (stream.Read(byte, 1) == 1) bytes += byte;
    EXPECT_EQ(bytes.GetView(), whole.GetView());
}

TEST_F(RenderedImage, HasTheSpaceOfThePageGroupOnlyIfThatCanBeBlendedIn) {
    for (const auto& [space, components] : {std::pair("/DeviceCMYK", 4), std::pair("10 0 R", 3)}) {
        std::string text = Page{kRed}.GetText();
        text.insert(text.find("/MediaBox"), std::string("/Group << /S /Transparency /CS ") + space + " >> ");
        GTestDocument document(text);
        const GprTestPage page(document);
        const GSharedObject<GOColorSpaceResource> rgb(GOObjectFactory::Get()->GetDeviceRGB());
        EXPECT_EQ(Read({document->GetPage(0), {0, 0, 100, 100}, 1, 1, rgb, nullptr, true}, 0, 1).size(), components);
    }
}

// In the gray space of these groups green is gray.
TEST_F(RenderedImage, TakesColorsThroughTheSpaceOfAGroupOnlyIfSomethingBlends) {
    const std::string green = "0 1 0 rg" + kAll, small = "0 0 1 1 re f ", gray = "/S /Transparency /CS /DeviceGray ";
    const struct {
        Page page;
        bool blends;
    } cases[] = {
        {{""}, false},
        {{"/Unmasked gs " + small}, false},
        {{"/X Do", small, "/Group << /S /Transparency /K true >>"}, false},
        {{"/Half gs " + small}, true},
        {{"/Multiply gs " + small}, true},
        {{"/Mask gs " + small}, true},
        {{"/Over gs " + small}, true},
        {{"/Soft Do"}, true},
        {{"/X Do", "/Half gs " + small}, true},
        {{"/Pattern cs /P scn " + small, "/Half gs " + small, "/BBox [0 0 9 9] /XStep 9 /YStep 9"}, true},
        {{"BT /T 1 Tf (a) Tj ET", "1 0 0 rg /Half gs " + small}, true},
    };
    for (const auto& [page, blends] : cases) {
        SCOPED_TRACE(page.content + " " + page.inner);
        std::string ofPage = Page{"q " + page.content + " Q " + green, page.inner, page.entries}.GetText();
        ofPage.insert(ofPage.find("/MediaBox"), "/Group << " + gray + ">> ");
        GTestDocument document(ofPage);
        const double red = Read(GprTestPage(document).GetImage(5, 5), 12, 13)[0];
        EXPECT_EQ(red == 0, !blends) << red;
    }
    for (const std::string& before : {std::string(), kBlend}) {
        GTestDocument document(Page{before + "/X Do", green, "/Group << /I true " + gray + ">>"}.GetText());
        const double red = Read(GprTestPage(document).GetImage(5, 5), 12, 13)[0];
        EXPECT_EQ(red == 0, before.empty()) << red;
    }
}

TEST_F(RenderedImage, FailsForWhatIsNoDamageWhereverItHappens) {
    const std::string text = "BT /Missing 9 Tf (a) Tj ET";
    const Page inCell{kTiled, text, "/BBox [0 0 9 9] /XStep 9 /YStep 9 /Resources << /Font << /Missing 21 0 R >> >>"},
        masked{"/Mask gs" + kAll};
    std::string inMask = masked.GetText();
    inMask.insert(inMask.find("/Ink cs 0.75"), text + " ");
    for (const std::string& source : {inCell.GetText(), inMask}) {
        GTestDocument document(source);
        EXPECT_THROW(Read(GprTestPage(document).GetImage(5, 5, 3, GprSpotChannels::All, false), 0, 1),
                     GprSimpleException)
            << source;
    }
}

TEST_F(RenderedImage, ShowsAndReportsAnInkWithoutAColour) {
    GTestDocument document(GMakePageText("/S cs" + kAll, "/ColorSpace << /S [/Separation /S /DeviceRGB null] >>"));
    GprTestPage page(document);
    GprRenderedImage image = page.GetImage(1, 2, 1);
    GprRenderedImageOutputPreviewStream stream(image);
    for (GBuffer byte; stream.Read(byte, 1) == 1;) EXPECT_EQ(byte.GetView()[0], 0);
    EXPECT_EQ(reports.size(), 1u);
}

TEST_F(RenderedImage, ReportsOnceWhatIsNestedTooDeeply) {
    const std::string cell = "/BBox [0 0 9 9] /XStep 9 /YStep 9 /Resources << /Pattern << /P 19 0 R >> >>";
    Paint({kTiled + kTiled, kTiled, cell}, 5, 5);
    EXPECT_THAT(reports, ElementsAre(HasSubstr("nested too deeply")));
}

TEST_F(RenderedImage, TellsThatItWasCutShort) {
    GTestDocument document(Page{"0.5 g" + kAll + "0 g" + kAll}.GetText());
    GprTestPage page(document);
    GprRenderedImage image = page.GetImage(100, 100, 1);
    const GWorkBudget budget(1000, 1000, 2 * 16 * 100 * 100 + 1000);  // for the raster and the first square
    Samples samples;
    image.ReadSamples(0, 1, samples);
    EXPECT_THAT(samples, ElementsAre(0.5));
    EXPECT_TRUE(image.IsCutShort());
    EXPECT_THAT(reports, ElementsAre("Action has been canceled"));
}

}  // namespace
