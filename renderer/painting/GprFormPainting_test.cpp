#include <gtest/gtest.h>

#include "colour/management/GCTestSettings.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

struct FormPainting : testing::Test {
    FormPainting() { GprInitialize(); }
    ~FormPainting() override { GprTerminate(); }
    GCTestSettings settings;
};

std::string Form(int number, const std::string& content, const std::string& entries = "") {
    return std::to_string(number) + " 0 obj << /Subtype /Form /BBox [0 0 20 20] " + entries + " /Length @ >> stream\n" +
           content + "\nendstream endobj\n";
}

// With the contents of its forms looked at by the selection, or left to the painter.
std::vector<double> Paint(const std::string& text, bool isLeftToPainter) {
    constexpr int32_t kSide = 25;
    GTestDocument document(text);
    const GSharedObject<GOPage> page = document->GetPage(0);
    const GOProcessingScope documentScope(*document), pageScope(*page);
    GOVSelectOperator selector(GOVSelectOperator::kSelectAll);
    if (isLeftToPainter) selector.GetProcessingStrategy().RemoveWantedClasses(GOType::FormContent);
    page->Accept(selector);
    GprRenderedImage image(page, {0, 0, 100, 100}, kSide, kSide,
                           GSharedObject<GOColorSpaceResource>(GOObjectFactory::Get()->GetDeviceRGB()),
                           std::make_unique<GORGBValue>(1.0, 1.0, 1.0), true, GprSpotChannels::ForOverprint);
    std::vector<double> samples;
    image.ReadSamples(0, kSide * kSide, samples);
    EXPECT_FALSE(image.IsCutShort());
    return samples;
}

}  // namespace

// The painter has one content for all uses of a form. It must come out as if each had its own.
TEST_F(FormPainting, EachUseLooksLikeItsPlace) {
    constexpr char kUses[] =
        "1 0 0 rg 0 0 1 RG /X Do 1 0 0 1 30 0 cm /X Do 0 1 0 rg 3 w 1 0 0 1 30 0 cm /X Do /G gs 1 0 0 RG /X Do "
        "1 0 0 1 0 30 cm /X Do [2 1] 0 d q 2 0 0 2 -60 0 cm /X Do Q 1 g /Y Do 0 g 1 0 0 1 -30 30 cm /Y Do";
    const std::string inner = Form(11, "5 5 10 10 re f", "/Group << /S /Transparency >>");
    const char* contents[] = {
        "2 2 9 9 re B",
        "0 1 1 rg 2 2 9 9 re f 0 0 5 5 re f",
        "2 2 9 9 re f 0 1 1 rg 5 5 9 9 re B",
        "3 3 9 9 re W n 0 0 20 20 re f 9 9 9 9 re S",
        "/G gs 2 2 9 9 re f 5 5 9 9 re S",
        "/Y Do 2 2 5 5 re f",
        "/X Do 2 2 5 5 re f",
        "/M gs 2 2 16 16 re f",
        "BI /W 1 /H 1 /IM true ID \x01 EI 2 2 5 5 re S",
        "2 2 9 9 re f foo 5 5 9 9 re S",
    };
    for (const char* content : contents) {
        const std::string page = GMakePageText(kUses,
                                               "/XObject << /X 10 0 R /Y 11 0 R >> /ExtGState << /G << /ca 0.5 >> "
                                               "/M << /SMask << /S /Alpha /G 10 0 R >> >> >>",
                                               Form(10, content) + inner);
        const std::vector<double> samples = Paint(page, true);
        EXPECT_LT(*std::ranges::min_element(samples), 0.5) << content;
        EXPECT_EQ(samples, Paint(page, false)) << content;
    }
}
