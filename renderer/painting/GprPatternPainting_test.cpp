#include <gtest/gtest.h>

#include <cmath>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

struct PatternPainting : testing::Test {
    PatternPainting() { GprInitialize(); }
    ~PatternPainting() override { GprTerminate(); }
    GCTestSettings settings;
};

constexpr char kFill[] = "/Pattern cs /P scn 0 0 100 100 re f";

std::vector<double> Paint(const std::string& content, const std::string& resources, const std::string& objects,
                          int32_t side) {
    GTestDocument document(GMakePageText(content, resources, objects));
    return GprPaintTestPage(document, side, side);
}

// One letter for each of 4 x 4 pixels, row by row; '+' where a pixel is half one colour and half another.
std::string PaintLetters(const std::string& content, const std::string& resources, const std::string& objects) {
    const std::vector<double> samples = Paint(content, resources, objects, 4);
    std::string colors;
    for (size_t pixel = 0; pixel < 16; ++pixel) {
        int bits = 0;
        bool isMixed = false;
        for (size_t i = 0; i < 3; ++i) {
            const double value = samples[3 * pixel + i];
            isMixed = isMixed || std::abs(value - 0.5) < 0.35;
            bits = bits * 2 + (value > 0.5);
        }
        if (pixel > 0 && pixel % 4 == 0) colors += ' ';
        colors += isMixed ? '+' : "KBGCRMYW"[bits];
    }
    return colors;
}

std::string Tiling(const std::string& entries, const std::string& content) {
    return "10 0 obj << /PatternType 1 /PaintType 1 " + entries + " /Length @ >> stream\n" + content +
           "\nendstream endobj\n";
}
std::string PaintTiling(const std::string& entries, const std::string& content) {
    return PaintLetters(kFill, "/Pattern << /P 10 0 R >>", Tiling(entries, content));
}

}  // namespace

// Cells of 50 units are two pixels wide: a red square with a blue one to its upper right.
TEST_F(PatternPainting, LaysTilesOut) {
    const std::string squares = "1 0 0 rg 0 0 25 25 re f 0 0 1 rg 25 25 25 25 re f";
    EXPECT_EQ(PaintTiling("/BBox [0 0 50 50] /XStep 50 /YStep 50", squares), "WBWB RWRW WBWB RWRW");
    // Steps back lead to the same cells, and missing ones to cells side by side.
    EXPECT_EQ(PaintTiling("/BBox [0 0 50 50] /XStep -50 /YStep -50", squares), "WBWB RWRW WBWB RWRW");
    EXPECT_EQ(PaintTiling("/BBox [0 0 50 50] /XStep 0 /YStep 0", squares), "WBWB RWRW WBWB RWRW");
    EXPECT_EQ(PaintTiling("/BBox [-32768 -32768 32767 32767] /XStep 50 /YStep 50", squares), "WBWB RWRW WBWB RWRW");
    EXPECT_EQ(PaintTiling("/BBox [0 0 25 25] /XStep 50 /YStep 25", squares), "RWRW RWRW RWRW RWRW");
    EXPECT_EQ(PaintTiling("/BBox [0 0 50 50] /XStep 50 /YStep 50 /Matrix [1 0 0 1 25 0]", squares),
              "BWBW WRWR BWBW WRWR");
    EXPECT_EQ(PaintTiling("/BBox [0 0 50 50] /XStep 25 /YStep 50", squares), "BBBB RRRR BBBB RRRR");  // overlapping
    EXPECT_EQ(PaintTiling("/BBox [0 0 100 100] /XStep 100 /YStep 100", "1 0 0 rg 0 0 50 100 re f"),
              "RRWW RRWW RRWW RRWW");
}

TEST_F(PatternPainting, FineHatchesAreEvenTones) {
    for (const double cell : {17.0, 4.0, 0.5, 1e-3}) {
        const std::string size = std::to_string(cell), half = std::to_string(cell / 2);
        const auto samples = Paint(kFill, "/Pattern << /P 10 0 R >>",
                                   Tiling("/BBox [0 0 " + size + " " + size + "] /XStep " + size + " /YStep " + size,
                                          "0 0 " + half + " " + size + " re f"),
                                   20);
        double sum = 0;
        for (const double sample : samples) sum += sample;
        EXPECT_NEAR(sum / static_cast<double>(samples.size()), 0.5, 0.05) << cell;
    }
}

TEST_F(PatternPainting, UncolouredTilesTakeTheColourGiven) {
    const std::string tile =
        "10 0 obj << /PatternType 1 /PaintType 2 /BBox [0 0 50 50] /XStep 50 /YStep 50 /Length @ >> stream\n"
        "1 0 0 rg 0 0 25 50 re f\nendstream endobj\n";
    EXPECT_EQ(PaintLetters("/CS cs 0 1 0 /P scn 0 0 100 50 re f 0 0 1 /P scn 0 50 100 50 re f",
                           "/ColorSpace << /CS [/Pattern /DeviceRGB] >> /Pattern << /P 10 0 R >>", tile),
              "BWBW BWBW GWGW GWGW");
}

TEST_F(PatternPainting, TheirSpaceMayHaveAnotherName) {
    for (const char* const space : {"/Pattern", "[/Pattern]"}) {
        EXPECT_EQ(PaintLetters("/CS cs /P scn 0 0 100 100 re f",
                               "/Pattern << /P 10 0 R >> /ColorSpace << /CS " + std::string(space) + " >>",
                               Tiling("/BBox [0 0 50 50] /XStep 50 /YStep 50", "1 0 0 rg 0 0 25 50 re f")),
                  "RWRW RWRW RWRW RWRW");
    }
}

TEST_F(PatternPainting, TilesWithoutResourcesFindThoseOfThePage) {
    EXPECT_EQ(PaintLetters(kFill, "/Pattern << /P 10 0 R >> /ColorSpace << /Reds [/Indexed /DeviceRGB 0 <ff0000>] >>",
                           Tiling("/BBox [0 0 50 50] /XStep 50 /YStep 50", "/Reds cs 0 0 25 50 re f")),
              "RWRW RWRW RWRW RWRW");
}

// A cell is opaque whatever paints with it, and stays so for whoever paints with it next.
TEST_F(PatternPainting, TilesInAHalfTransparentFormFadeOnce) {
    const std::string form =
        "11 0 obj << /Subtype /Form /BBox [0 0 100 100] /Resources << /Pattern << /P 10 0 R >> >> /Length @ >> "
        "stream\n/Pattern cs /P scn 0 0 50 100 re f\nendstream endobj\n";
    const std::vector<double> samples =
        Paint("q /G gs /X Do Q /Pattern cs /P scn 50 0 50 100 re f",
              "/Pattern << /P 10 0 R >> /XObject << /X 11 0 R >> /ExtGState << /G << /ca 0.5 /BM /Multiply >> >>",
              Tiling("/BBox [0 0 5 5] /XStep 5 /YStep 5", "0 0 5 5 re f") + form, 2);
    EXPECT_NEAR(samples[0], 0.5, 0.01);
    EXPECT_NEAR(samples[3], 0, 0.01);
}

TEST_F(PatternPainting, EndsWhereAPatternPaintsItself) {
    EXPECT_EQ(PaintTiling("/BBox [0 0 50 50] /XStep 50 /YStep 50 /Resources << /Pattern << /P 10 0 R >> >>",
                          "/Pattern cs /P scn 0 0 50 50 re f 1 0 0 rg 0 0 25 50 re f"),
              "RWRW RWRW RWRW RWRW");
}

TEST_F(PatternPainting, ShadingsFillShapesAndClips) {
    const std::string step =
        "/Function << /FunctionType 3 /Domain [0 1] /Bounds [0.5] /Encode [0 1 0 1] /Functions [11 0 R 12 0 R] >> >>";
    const std::string functions =
        " endobj 11 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 0 0] /C1 [1 0 0] >> endobj\n"
        "12 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 1] /C1 [0 0 1] >> endobj\n";
    const std::string axial =
        "<< /ShadingType 2 /ColorSpace /DeviceRGB /Background [0 1 0] /Coords [25 0 75 0] " + step;
    EXPECT_EQ(PaintLetters("0 0 100 75 re W n /S sh", "/Shading << /S 10 0 R >>", "10 0 obj " + axial + functions),
              "WWWW WRBW WRBW WRBW");
    const std::string thin = "<< /BBox [0 38.5 100 39] " + axial.substr(3);
    EXPECT_EQ(PaintLetters("/S sh", "/Shading << /S 10 0 R >>", "10 0 obj " + thin + functions), "WWWW WWWW W++W WWWW");
    const std::string pattern =
        "10 0 obj << /PatternType 2 /Matrix [1 0 0 1 25 0] /Shading " + axial + " >>" + functions;
    EXPECT_EQ(PaintLetters("/Pattern cs /P scn 0 25 100 75 re f", "/Pattern << /P 10 0 R >>", pattern),
              "GGRB GGRB GGRB WWWW");
    const std::string mesh =
        "10 0 obj << /PatternType 2 /Shading 11 0 R >> endobj\n"
        "11 0 obj << /ShadingType 4 /ColorSpace [/Indexed /DeviceRGB 2 <FF000000FF000000FF>] /Background [1]\n"
        "    /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 /Decode [0 255 0 255 0 255]\n"
        "    /Filter /ASCIIHexDecode /Length @ >> stream\n"
        "00000002 00320002 00006402 00320002 00006402 00326402>\nendstream endobj\n";
    EXPECT_EQ(PaintLetters(kFill, "/Pattern << /P 10 0 R >>", mesh), "BBGG BBGG BBGG BBGG");
    // A shading that can't be read leaves the rest of the page alone.
    EXPECT_EQ(
        PaintLetters("/S sh 1 0 0 rg 0 0 50 100 re f", "/Shading << /S 10 0 R >>",
                     "10 0 obj << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0] /Function 11 0 R >>" + functions),
        "RRWW RRWW RRWW RRWW");
}
