#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

struct SplitPixels : testing::Test {
    SplitPixels() { GprInitialize(); }
    ~SplitPixels() override { GprTerminate(); }
    GCTestSettings settings;
};

// Each paints its unit square black.
const char* const kSquares[] = {
    "0 0 1 1 re f",
    "0 0 1 1 re W n -500 -500 1000 1000 re f",
    "BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 00> EI",
    "BI /W 1 /H 1 /IM true /F /AHx ID 00> EI",
    "/Form Do",
    "/Group Do",
    "/Isolated Do",
};

// The red of each pixel of a page of 4 x 4, each 25 units wide.
std::vector<double> Paint(const std::string& content, const std::string& formContent = "0 0 1 1 re f") {
    const auto form = [&](const std::string& number, const std::string& group) {
        return number + " 0 obj << /Subtype /Form /BBox [0 0 1 1] /Length @ " + group + " >> stream\n" + formContent +
               "\nendstream endobj\n";
    };
    GTestDocument document(GMakePageText(
        content, "/XObject << /Form 10 0 R /Group 11 0 R /Isolated 12 0 R >> /ExtGState << /Half << /ca 0.5 >> >>",
        form("10", "") + form("11", "/Group << /S /Transparency >>") +
            form("12", "/Group << /S /Transparency /I true >>")));
    const std::vector<double> samples = GprPaintTestPage(document, 4, 4);
    std::vector<double> reds;
    for (size_t i = 0; i < samples.size(); i += 3) reds.push_back(samples[i]);
    return reds;
}

std::string Place(const std::string& square, double x, double y, double width, double height) {
    return "q " + std::to_string(width) + " 0 0 " + std::to_string(height) + " " + std::to_string(x) + " " +
           std::to_string(y) + " cm " + square + " Q\n";
}

std::string Tile(const std::string& square, int columns, int rows) {
    std::string content;
    const double width = 100.0 / columns, height = 100.0 / rows;
    for (int i = 0; i < columns * rows; ++i) {
        const int column = i % columns, row = i / columns;
        content += Place(square, column * width, row * height, width, height);
    }
    return content;
}

constexpr size_t kLowerLeft = 12;

}  // namespace

TEST_F(SplitPixels, NothingShinesThroughBetweenShapesThatAbut) {
    for (const std::string square : kSquares) {
        for (const auto& [columns, rows] : {std::pair{5, 1}, {1, 200}, {10, 10}}) {
            SCOPED_TRACE(square + " " + std::to_string(columns) + " x " + std::to_string(rows));
            for (double red : Paint(Tile(square, columns, rows))) EXPECT_NEAR(red, 0, 0.01);
            for (double red : Paint("/Half gs " + Tile(square, columns, rows))) EXPECT_NEAR(red, 0.5, 0.01);
        }
    }
}

TEST_F(SplitPixels, ShapesCountWhereTheyAre) {
    const std::string dot = Place(kSquares[0], 5, 5, 10, 10);
    const struct {
        std::string content;
        double red;
    } cases[] = {
        {dot + dot + dot, 0.84},
        {dot + "1 g " + dot, 1},
        {dot + Place(kSquares[0], 10, 5, 10, 10), 0.76},
        {dot + "1 g " + Place(kSquares[0], 15, 0, 10, 25), 0.84},
        {dot + "1 g 0 0 100 100 re f 0 g " + dot, 0.84},
        {"/Half gs " + dot + dot, 0.88},
    };
    for (const auto& [content, red] : cases) EXPECT_NEAR(Paint(content)[kLowerLeft], red, 0.01) << content;
}

TEST_F(SplitPixels, ASymbolLosesNothingToItsOwnBox) {
    const std::string triangle = "0 0 m 1 0 l 0 1 l f";
    for (const std::string& symbol : {triangle, "0 0 1 1 re W n " + triangle, std::string("/Form Do"),
                                      std::string("/Group Do"), "0 0 m 1 0 l 0 1 l W n " + std::string(kSquares[0])}) {
        EXPECT_NEAR(Paint(Place(symbol, 5, 5, 10, 10), triangle)[kLowerLeft], 0.92, 0.01) << symbol;
    }
}

TEST_F(SplitPixels, AnOutlineLeavesNoGapBesideItsFill) {
    EXPECT_NEAR(Paint("20 w -20 -20 45 200 re B")[kLowerLeft], 0, 0.01);
}
