#include <gtest/gtest.h>

#include <algorithm>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

struct Transparency : testing::Test {
    Transparency() { GprInitialize(); }
    ~Transparency() override { GprTerminate(); }
    GCTestSettings settings;
};

// The darkest pixel.
double PaintDarkest(const std::string& content, const std::string& resources, const std::string& objects = "") {
    GTestDocument document(GMakePageText(content, resources, objects));
    const std::vector<double> samples = GprPaintTestPage(document, 10, 10);
    return *std::min_element(samples.begin(), samples.end());
}

// Two glyphs at one place. No font is at hand, so they are frames.
double PaintGlyphs(const std::string& state) {
    return PaintDarkest("/G gs 2 Tr 20 w BT /F 50 Tf 30 20 Td [(A) 1000 (A)] TJ ET",
                        "/Font << /F << /Subtype /Type1 /BaseFont /X /FirstChar 65 /Widths [1000] >> >> "
                        "/ExtGState << /G << " +
                            state + " >> >>");
}

}  // namespace

TEST_F(Transparency, TextsPaintNoPlaceTwice) {
    EXPECT_NEAR(PaintGlyphs("/ca 0.5 /CA 0.5"), 0.5, 0.01);
    EXPECT_NEAR(PaintGlyphs("/ca 0.5 /CA 0.5 /TK false"), 0.25, 0.01);
}

TEST_F(Transparency, ColouredGlyphsReplaceEachOther) {
    const auto paint = [](const std::string& state) {
        return PaintDarkest(
            "/G gs BT /F 50 Tf 30 20 Td [(A) 1000 (A)] TJ ET",
            "/Font << /F 10 0 R >> /ExtGState << /G << /ca 0.5 " + state + " >> >>",
            "10 0 obj << /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /FontBBox [0 0 1 1] /FirstChar 65\n"
            "    /Widths [1] /Encoding << /Differences [65 /a] >> /CharProcs << /a 11 0 R >> >> endobj\n"
            "11 0 obj << /Length @ >> stream\n1 0 d0 0 g 0 0 1 1 re f\nendstream endobj\n");
    };
    EXPECT_NEAR(paint(""), 0.5, 0.01);
    EXPECT_NEAR(paint("/TK false"), 0.25, 0.01);
}

TEST_F(Transparency, NothingIsMoreThanOpaque) {
    for (const char* const state : {"/ca 2", "/ca 2 /AIS true"}) {
        const std::string resources = std::string("/ExtGState << /G << ") + state + " >> >>";
        EXPECT_NEAR(PaintDarkest("/G gs 0.5 g 0 0 100 100 re f", resources), 0.5, 0.01) << state;
    }
}

TEST_F(Transparency, MaskedFormsHaveTheirAlphaOnce) {
    const std::string form = " 0 obj << /Subtype /Form /BBox [0 0 100 100] /Length @ ";
    const std::string square = ">> stream\n0 0 100 100 re f\nendstream endobj\n";
    const std::string objects = "10" + form + square + "11" + form + "/Group << /S /Transparency >> " + square;
    const std::string resources =
        "/XObject << /X 10 0 R >> /ExtGState << /G << /ca 0.5 /SMask << /S /Alpha /G 11 0 R >> >> >>";
    EXPECT_NEAR(PaintDarkest("/G gs /X Do", resources, objects), 0.5, 0.01);
}

// Of a group, the mask takes the whole; of a plain form, each of the two squares.
TEST_F(Transparency, MasksReachIntoPlainForms) {
    const auto paint = [](const std::string& group) {
        const std::string form = " 0 obj << /Subtype /Form /BBox [0 0 100 100] /Length @ ";
        return PaintDarkest(
            "/G gs /X Do", "/XObject << /X 10 0 R >> /ExtGState << /G << /SMask << /S /Luminosity /G 11 0 R >> >> >>",
            "10" + form + group + ">> stream\n0 0 100 100 re f 0 0 100 100 re f\nendstream endobj\n11" + form +
                "/Group << /S /Transparency /CS /DeviceGray >> >> stream\n"
                "0.5 g 0 0 100 100 re f\nendstream endobj\n");
    };
    EXPECT_NEAR(paint("/Group << /S /Transparency >> "), 0.5, 0.01);
    EXPECT_NEAR(paint(""), 0.25, 0.01);
}

// White multiplied by nothing is white, and lets all through. What lies behind the mask is black.
TEST_F(Transparency, MasksBlendOnlyWhatTheyPaint) {
    EXPECT_NEAR(
        PaintDarkest("/G gs 0 0 100 100 re f", "/ExtGState << /G << /SMask << /S /Luminosity /G 10 0 R >> >> >>",
                     "10 0 obj << /Subtype /Form /BBox [0 0 100 100] /Group << /S /Transparency /CS /DeviceGray >>"
                     " /Resources << /ExtGState << /M << /BM /Multiply >> >> >> /Length @ >> stream\n"
                     "/M gs 1 g 0 0 100 100 re f\nendstream endobj\n"),
        0, 0.01);
}

// White multiplied with the gray of the page, through a group that has painted nothing there itself.
TEST_F(Transparency, GroupsInGroupsBlendWithThePage) {
    const auto paint = [](const std::string& outer) {
        const std::string form = " 0 obj << /Subtype /Form /BBox [0 0 100 100] /Length @ /Group << /S /Transparency ";
        return PaintDarkest("0.5 g 0 0 100 100 re f /X Do",
                            "/XObject << /X 10 0 R /Y 11 0 R >> /ExtGState << /G << /BM /Multiply >> >>",
                            "10" + form + outer + ">> >> stream\n/Y Do\nendstream endobj\n11" + form +
                                ">> >> stream\n/G gs 1 g 0 0 100 100 re f\nendstream endobj\n");
    };
    EXPECT_NEAR(paint(""), 0.5, 0.01);
    EXPECT_NEAR(paint("/I true "), 1, 0.01);
}
