#include "renderer/painting/GprPaintedBox.h"

#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "model/content/forms/GOSharedForms.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"
#include "renderer/coverage/GprGeometry.h"

namespace {

constexpr int32_t kSide = 100;

struct PaintedBox : testing::Test {
    PaintedBox() { GprInitialize(); }
    ~PaintedBox() override { GprTerminate(); }
    GCTestSettings settings;
};

const std::string kResources =
    "/XObject << /I 10 0 R /F 11 0 R >> /Shading << /S << /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 100 0] "
    "/Function << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0] /C1 [0.5] >> >> >> "
    "/Pattern << /P 12 0 R >> /Font << /F << /Subtype /Type1 /BaseFont /X /FirstChar 65 /Widths [1000] >> >> ";
// Boxes as large as the page, with something small in them.
const std::string kObjects =
    "10 0 obj << /Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8 /Length @ >> stream\n"
    "0\nendstream endobj\n"
    "11 0 obj << /Subtype /Form /BBox [0 0 100 100] /Matrix [0.5 0 0 0.5 30 0] /Length @ >> stream\n"
    "40 40 20 10 re f\nendstream endobj\n"
    "12 0 obj << /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 100 100] /XStep 300 /YStep 300 /Matrix "
    "[0.8 0 0 0.8 5 5] /Resources << >> /Length @ >> stream\n0 g 20 30 10 20 re f\nendstream endobj\n";

GprPixelRect FindInked(const std::vector<double>& samples) {
    GprPixelRect box;
    for (int32_t i = 0; i < kSide * kSide; ++i) {
        if (samples[3 * static_cast<size_t>(i)] == 1) continue;
        box = GprUniteRects(box, {i % kSide, i / kSide, i % kSide + 1, i / kSide + 1});
    }
    return box;
}

}  // namespace

TEST_F(PaintedBox, HoldsWhatIsPaintedAndLittleMore) {
    const struct {
        const char* content;
        int32_t room = 3;
    } cases[] = {
        {"40 40 20 10 re f"},
        {"q 0.7 0.7 -0.7 0.7 50 20 cm 20 0 m 30 30 40 30 50 0 c f Q", 12},
        {"4 w 2 M 30 30 m 50 30 l 50 50 l S", 9},
        {"60 w 10 M 45 45 m 50 45 l 45 46 l S", 100},
        {"q 20 0 0 10 5 80 cm /I Do Q 80 5 1 1 re f"},
        {"/F Do"},
        {"/Pattern cs /P scn 0 0 100 100 re f"},
        {"q 20 20 30 10 re W n /S sh Q"},
        {"BT /F 20 Tf 30 20 Td (A) Tj ET"},
    };
    for (const auto& [content, room] : cases) {
        GTestDocument document(GMakePageText(content, kResources, kObjects));
        const GprPixelRect inked = FindInked(GprPaintTestPage(document, kSide, kSide));
        ASSERT_FALSE(inked.IsEmpty()) << content;

        const GSharedObject<GOPage> page = document->GetPage(0);
        const GprTestPage open(*document, page);
        GOSharedForms forms;
        const GprPixelRect box = GprFindPaintedBox(
            *page->GetContent(), forms, GprBoxToPixelMatrix({0, 0, 100, 100}, kSide, kSide), {0, 0, kSide, kSide});
        EXPECT_TRUE(box.Contains(inked)) << content;
        const GprPixelRect wide{inked.x0 - room, inked.y0 - room, inked.x1 + room, inked.y1 + room};
        EXPECT_TRUE(wide.Contains(box)) << content << ": " << box.x0 << " " << box.y0 << " " << box.x1 << " " << box.y1;
    }
}

// The mask is painted for the first square alone, and then for the page.
TEST_F(PaintedBox, MasksServeWhatComesNextToo) {
    const std::string mask = "/ExtGState << /M << /SMask << /S /Luminosity /G 13 0 R >> >> >> /XObject << /F 11 0 R >>";
    const std::string group =
        "13 0 obj << /Subtype /Form /BBox [0 0 100 100] /Group << /S /Transparency /CS /DeviceGray >> /Length @ >> "
        "stream\n0.5 g 0 0 100 100 re f 1 g 50 0 50 100 re f\nendstream endobj\n";
    GTestDocument document(
        GMakePageText("/M gs 0 g 10 40 10 20 re f 30 40 40 20 re f 80 40 10 20 re f", mask, kObjects + group));
    const std::vector<double> samples = GprPaintTestPage(document, kSide, kSide);
    const auto at = [&](int32_t x) { return samples[3 * static_cast<size_t>(kSide * kSide / 2 + 10 + x)]; };
    EXPECT_NEAR(at(5), 0.5, 0.01);
    EXPECT_NEAR(at(25), 0.5, 0.01);
    EXPECT_EQ(at(55), 0);
    EXPECT_EQ(at(75), 0);
    EXPECT_EQ(at(15), 1);
}
