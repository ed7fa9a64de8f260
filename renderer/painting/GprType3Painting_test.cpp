#include <gtest/gtest.h>

#include <cmath>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

struct Type3Painting : testing::Test {
    Type3Painting() { GprInitialize(); }
    ~Type3Painting() override { GprTerminate(); }
    GCTestSettings settings;
};

// One letter for each of four pixels in a row: the red text of codes 1 to 4 in a font of these glyphs.
std::string PaintText(const std::string& glyphs, const std::string& state = "") {
    GTestDocument document(GMakePageText(
        "1 0 0 rg " + state + " BT /F 25 Tf (\001\002\003\004) Tj ET",
        "/Font << /F 10 0 R >> /ExtGState << /Multiply << /BM /Multiply >> >>",
        "10 0 obj << /Subtype /Type3 /FontMatrix [0.01 0 0 0.01 0 0] /FontBBox [0 0 0 0] /FirstChar 1\n"
        "    /Widths [100 100 100 100] /Encoding << /Differences [1 /a /b /c /d] >>\n"
        "    /CharProcs << /a 11 0 R /b 12 0 R /c 13 0 R >> /Resources << /Font << /F 10 0 R >> >> >> endobj\n" +
            glyphs));
    const std::vector<double> samples = GprPaintTestPage(document, 4, 4);
    std::string colors;
    for (size_t pixel = 12; pixel < 16; ++pixel) {
        int bits = 0;
        for (size_t i = 0; i < 3; ++i) bits = bits * 2 + (std::lround(samples[3 * pixel + i] * 255) > 127);
        colors += "KBGCRMYW"[bits];
    }
    return colors;
}

std::string Glyph(int number, const std::string& content) {
    return std::to_string(number) + " 0 obj << /Length @ >> stream\n" + content + "\nendstream endobj\n";
}

}  // namespace

TEST_F(Type3Painting, TakesTheColourOfTheTextUnlessTheGlyphHasOne) {
    const std::string square = " 0 0 100 100 re f";
    const std::string glyphs = Glyph(11, "100 0 0 0 100 100 d1" + square) + Glyph(12, "100 0 d0" + square) +
                               Glyph(13, "100 0 d0 0 0 1 rg" + square);
    EXPECT_EQ(PaintText(glyphs), "RRBW");
    EXPECT_EQ(PaintText(glyphs, "25 0 75 100 re W n"), "WRBW");
}

TEST_F(Type3Painting, ReplacesEarlierGlyphsWhoeverChoseTheirColour) {
    const std::string wide = " 0 0 200 100 re f";
    const std::string glyphs = Glyph(11, "100 0 0 0 200 100 d1" + wide) + Glyph(12, "100 0 d0 0 0 1 rg" + wide) +
                               Glyph(13, "100 0 0 0 100 100 d1 0 0 100 100 re f");
    EXPECT_EQ(PaintText(glyphs, "/Multiply gs"), "RBRW");
}

TEST_F(Type3Painting, EndsWhereAGlyphShowsItself) {
    const std::string itself = "100 0 d0 BT /F 100 Tf (\001) Tj ET 0 0 100 100 re f";
    EXPECT_EQ(PaintText(Glyph(11, itself) + Glyph(12, itself) + Glyph(13, "100 0 d0")), "RRWW");
}
