#include "model/content/processing/GOProcessingContext.h"

#include <gtest/gtest.h>

#include "model/content/elements/GOUnknownObject.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormContent.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GTestDocument.h"

namespace {

using Context = GOProcessingContext;

void ExpectNear(const GMatrix& a, const GMatrix& b) {
    for (double GMatrix::*number : {&GMatrix::a, &GMatrix::b, &GMatrix::c, &GMatrix::d, &GMatrix::e, &GMatrix::f}) {
        EXPECT_NEAR(a.*number, b.*number, 1e-9);
    }
}

std::string MakePage(const std::string& attributes) {
    std::string text = GMakePageText("");
    return text.replace(text.find("/MediaBox"), 0, attributes + " ");
}

TEST(GOProcessingContextTest, TurnsAndScalesPages) {
    const struct {
        const char* attributes;
        GMatrix matrix;
    } cases[] = {
        {"", {1, 0, 0, 1, 0, 0}},
        {"/Rotate -720", {1, 0, 0, 1, 0, 0}},
        {"/UserUnit 2", {2, 0, 0, 2, 0, 0}},
        {"/Rotate 90", {0, -1, 1, 0, 0, 100}},
        {"/Rotate -90 /UserUnit 2", {0, 2, -2, 0, 200, 0}},
    };
    for (const auto& c : cases) {
        GTestDocument document(MakePage(c.attributes));
        GOProcessingScope scope(*document->GetPage(0));
        ExpectNear(Context::GetDeviceMatrix(), c.matrix);
        ExpectNear(Context::GetPageLevelMatrix(), GMatrix());
    }
}

constexpr char kForms[] = R"(
10 0 obj << /Type /XObject /Subtype /Form /BBox [0 0 10 10] /Matrix [2 0 0 2 0 0] /Length @ >> stream
0 0 1 1 re f
endstream endobj
11 0 obj << /S /Luminosity /G 10 0 R >> endobj
)";

TEST(GOProcessingContextTest, MultipliesMatricesOfContentInContent) {
    GTestDocument document(GMakePageText("q 1 0 0 1 100 200 cm /F Do Q", "/XObject << /F 10 0 R >>", kForms));
    GOPage& page = *document->GetPage(0);
    auto& form = static_cast<GOForm&>(*page.GetContent()->GetAt(0));
    GOProcessingScope pageScope(page);
    {
        GOProcessingScope contentScope(*form.GetContent());
        ExpectNear(Context::GetPageLevelMatrix(), {2, 0, 0, 2, 100, 200});
        GOProcessingScope matrixScope(GMatrix{1, 0, 0, 1, 1, 1});
        ExpectNear(Context::GetDeviceMatrix(), {2, 0, 0, 2, 102, 202});
    }
    ExpectNear(Context::GetPageLevelMatrix(), GMatrix());
    EXPECT_EQ(Context::GetCurrentContent(), nullptr);
    EXPECT_EQ(Context::GetCurrentPage(), &page);
}

TEST(GOProcessingContextTest, MasksLieWhereTheyWereSet) {
    GTestDocument document(GMakePageText("2 0 0 2 5 5 cm /G gs 9 0 0 9 9 9 cm 0 0 1 1 re f",
                                         "/ExtGState << /G << /SMask 11 0 R >> >>", kForms));
    auto& path = static_cast<GOElement&>(*document->GetPage(0)->GetContent()->GetAt(0));
    GOUnknownObject other;
    GOProcessingScope ownerScope(static_cast<GOContentObject&>(path));
    {
        GOProcessingScope contentScope(*path.GetSoftMask()->GetContent());
        ExpectNear(Context::GetPageLevelMatrix(), {2, 0, 0, 2, 5, 5});
        EXPECT_EQ(Context::GetNestedContentDepth(), 1);
        EXPECT_EQ(Context::GetSoftMaskDepth(), 1);
        EXPECT_EQ(Context::GetPatternDepth(), 0);
    }
    EXPECT_EQ(Context::GetNestedContentDepth(), 0);
    EXPECT_EQ(Context::GetCurrentElement(), &path);
}

}  // namespace
