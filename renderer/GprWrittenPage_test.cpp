#include <gtest/gtest.h>

#include <cmath>

#include "colour/management/GCTestSettings.h"
#include "model/content/elements/GOPageContent.h"
#include "renderer/GprModule.h"
#include "renderer/GprTestPage.h"

namespace {

struct WrittenPage : testing::Test {
    WrittenPage() { GprInitialize(); }
    ~WrittenPage() override { GprTerminate(); }
    GCTestSettings settings;
};

// A page looks the same in other viewers after its content was written back: what is clipped, masked or translucent
// there shows which states the stream sets, and when it takes them back.
TEST_F(WrittenPage, LooksTheSame) {
    const std::string form = " 0 obj << /Subtype /Form /BBox [0 0 100 100] /Resources << >> /Length @ ";
    GTestDocument document(GMakePageText(
        "q 10 10 60 60 re W n 1 0 0 rg 0 0 50 50 re f q 30 0 70 100 re W n 0 1 0 rg 0 0 100 30 re f Q "
        "0 0 1 rg 0 40 100 10 re f Q /H gs 0 0 0 rg 60 0 20 100 re f q 0.5 0 0 0.5 20 50 cm /M gs 1 0 1 rg "
        "0 0 100 100 re f Q 0 1 1 rg 4 w 1 0 0 RG /X Do 1 0 0 1 5 5 cm 80 80 10 10 re B",
        "/ExtGState << /H << /ca 0.5 >> /M << /SMask << /S /Luminosity /G 11 0 R >> >> >> /XObject << /X 10 0 R >>",
        "10" + form + ">> stream\n5 80 10 10 re B\nendstream endobj\n11" + form +
            "/Group << /S /Transparency /CS /DeviceGray >> >> stream\n0.5 g 0 0 50 100 re f\nendstream endobj\n"));
    const std::vector<double> before = GprPaintPage(*document, document->GetPage(0), 50, 50);
    document->GetPage(0)->WriteBack(*document->GetPage(0)->GetContent());
    const std::vector<double> after = GprPaintPage(*document, GGetWrittenPage(*document), 50, 50);
    ASSERT_EQ(before.size(), after.size());
    double difference = 0, ink = 0;
    for (size_t i = 0; i < before.size(); ++i) {
        difference = std::max(difference, std::fabs(before[i] - after[i]));
        ink += 1 - before[i];
    }
    EXPECT_LT(difference, 0.001);
    EXPECT_GT(ink, 1000);
}

}  // namespace
