#include "model/content/forms/GOForm.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "foundation/GLimits.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GTestDocument.h"
#include "pdf/objects/values/GAName.h"
#include "visitors/GOVisitorBase.h"

namespace {

std::string MakeForm(int number, const std::string& content, const std::string& entries = "") {
    return std::to_string(number) + " 0 obj << /Type /XObject /Subtype /Form /BBox [0 0 10 10] " + entries +
           " /Length @ >> stream\n" + content + "\nendstream endobj\n";
}

GOForm& GetForm(GODocument& document, int32_t index) {
    return static_cast<GOForm&>(*document.GetPage(0)->GetContent()->GetAt(index));
}

size_t Count(const std::string& text, const std::string& what) {
    size_t count = 0;
    for (size_t at = text.find(what); at != text.npos; at = text.find(what, at + 1)) ++count;
    return count;
}

TEST(GOFormTest, DrawsNothingInsideItself) {
    GTestDocument document(GMakePageText(
        "/A Do 0 0 1 1 re f", "/XObject << /A 10 0 R /B 11 0 R >>",
        MakeForm(10, "0 0 2 2 re f /B Do 0 0 3 3 re f") + MakeForm(11, "0 0 4 4 re f /A Do 0 0 5 5 re f")));
    const std::string tree = GPrintPage(*document);
    for (const char* rect : {"1 1 re", "2 2 re", "3 3 re", "4 4 re", "5 5 re"}) EXPECT_EQ(Count(tree, rect), 1) << rect;
}

// Thirty forms that each draw the next one twice would be a billion.
TEST(GOFormTest, EndsWhereFormsMultiply) {
    std::string names, forms;
    for (int i = 0; i < 30; ++i) {
        names += "/F" + std::to_string(i) + " " + std::to_string(10 + i) + " 0 R ";
        const std::string next = "/F" + std::to_string(i + 1) + " Do ";
        forms += MakeForm(10 + i, i < 29 ? next + next : "0 0 1 1 re f");
    }
    GTestDocument document(GMakePageText("/F0 Do 0 0 7 7 re f", "/XObject << " + names + ">>", forms));
    // Most of the work counts as done.
    GOProcessingScope page(*document->GetPage(0));
    for (int32_t i = 1000; i < kMaxFormsPerPage; ++i) GOProcessingContext::CountNestedForm();
    const std::string tree = GPrintPage(*document);
    EXPECT_EQ(Count(tree, "7 7 re"), 1);
    EXPECT_TRUE(GOProcessingContext::WasFormLeftOut());
}

TEST(GOFormTest, TheLimitSparesThePagesOwnFormsAndOtherWork) {
    GTestDocument document(GMakePageText("/A Do /B Do", "/XObject << /A 10 0 R /B 11 0 R >>",
                                         MakeForm(10, "0 0 2 2 re f") + MakeForm(11, "/A Do")));
    const GSharedObject<GOPage> page = document->GetPage(0);
    {
        GOProcessingScope scope(*page);
        while (GOProcessingContext::CountNestedForm()) {
        }
        std::string tree;
        GOVPrintTree printer(tree);
        GetForm(*document, 0).Accept(printer);
        EXPECT_EQ(Count(tree, "2 2 re"), 1);
    }
    std::string tree;
    GOVPrintTree printer(tree);
    GetForm(*document, 1).Accept(printer);
    EXPECT_EQ(Count(tree, "2 2 re"), 1);
}

// B has resources, but not the one that it names.
TEST(GOFormTest, FormsFindTheResourcesOfTheirPageWhicheverIsOpen) {
    GTestDocument other(GMakePageText(""));
    const GSharedObject<GOPage> otherPage = other->GetPage(0);
    for (GOPage* const open : {static_cast<GOPage*>(nullptr), otherPage.Get()}) {
        GTestDocument document(GMakePageText(
            "/A Do", "/XObject << /A 10 0 R /B 11 0 R >> /ExtGState << /G << /ca 0.5 >> >>",
            MakeForm(10, "/B Do") +
                MakeForm(11, "/G gs 0 0 2 2 re f", "/Resources << /ColorSpace << /DefaultGray /DeviceGray >> >>")));
        const GSharedObject<GOPage> page = document->GetPage(0);
        GOForm& outer = GetForm(*document, 0);
        const GOProcessingScope walk(open);
        while (GOProcessingContext::CountNestedForm()) {
        }
        GOForm& inner = static_cast<GOForm&>(*outer.GetContent()->GetAt(0));
        EXPECT_EQ(static_cast<GOElement*>(inner.GetContent()->GetAt(0))->GetFillAlpha(), 0.5);
        EXPECT_FALSE(GOProcessingContext::CountNestedForm()) << "the limit begins anew";
    }
}

// Reads the pattern that a path is filled with.
struct TileReader : GOVisitorBase {
    void VisitPath(GOPath& path) override {
        GOColorSpaceResource* const pattern = path.GetFillColor().GetColorSpace();
        GOContent& tile = *static_cast<GOTilingColorSpace*>(pattern)->GetContent();
        alpha = tile.GetCount() ? static_cast<GOElement*>(tile.GetAt(0))->GetFillAlpha() : -1;
    }
    double alpha = 0;
};

TEST(GOFormTest, PatternsFindTheResourcesOfTheirPageOutsideAnyWalk) {
    GTestDocument document(
        GMakePageText("/Pattern cs /P scn 0 0 9 9 re f", "/Pattern << /P 10 0 R >> /ExtGState << /G << /ca 0.5 >> >>",
                      "10 0 obj << /PatternType 1 /PaintType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9 /Length @ >> stream\n"
                      "/G gs 0 0 9 9 re f\nendstream endobj\n"));
    TileReader reader;
    document->GetPage(0)->GetContent()->Accept(reader);
    EXPECT_EQ(reader.alpha, 0.5);
}

TEST(GOFormTest, ShowsWhatStandsAroundAFailure) {
    GTestDocument document(
        GMakePageText("/A Do 0 0 1 1 re f", "/XObject << /A 10 0 R >>", MakeForm(10, "0 0 2 2 re f foo 0 0 3 3 re f")));
    const std::string tree = GPrintPage(*document);
    for (const char* rect : {"1 1 re", "2 2 re", "3 3 re"}) EXPECT_EQ(Count(tree, rect), 1) << rect;
}

TEST(GOFormTest, ChangesOneUseAlone) {
    GTestDocument document(GMakePageText("/A Do /A Do", "/XObject << /A 10 0 R >>",
                                         MakeForm(10, "0 0 2 2 re f", "/Group 12 0 R /OC 11 0 R") +
                                             "11 0 obj << /Type /OCG /Name (Hidden) >> endobj\n"
                                             "12 0 obj << /S /Transparency /K true >> endobj"));
    GOForm &changed = GetForm(*document, 0), &other = GetForm(*document, 1);
    ASSERT_EQ(changed.GetResource(), other.GetResource());
    changed.SetFormMatrix({2, 0, 0, 2, 0, 0});
    changed.SetIsolated(true);
    EXPECT_TRUE(changed.GetIsolated());
    EXPECT_TRUE(changed.GetKnockout());
    EXPECT_FALSE(other.GetIsolated());
    GMatrix matrix;
    other.GetFormMatrix(matrix);
    EXPECT_EQ(matrix, GMatrix());
    const auto getLayer = [](GOForm& form) { return form.GetResource()->GetStream().GetDict().Get(GNameKey("OC")); };
    EXPECT_EQ(getLayer(changed), getLayer(other)) << "a copy would be in no list of layers";
}

TEST(GOFormTest, MasksTakeGroupsOfOtherDocuments) {
    const auto makeText = [](const char* name) {
        return GMakePageText("/G gs 0 0 9 9 re f /A Do",
                             "/XObject << /A 10 0 R >> /ExtGState << /G << /SMask << /S /Alpha /G 10 0 R >> >> >>",
                             MakeForm(10, "0 0 2 2 re f", std::string("/Name /") + name));
    };
    GTestDocument document(makeText("Own")), other(makeText("Foreign"));
    GOSoftMaskDict& mask = *static_cast<GOElement*>(document->GetPage(0)->GetContent()->GetAt(0))->GetSoftMask();
    mask.SetGroup(GetForm(*other, 1).GetResource());
    const GADict group = mask.GetGroup()->GetStream().GetDict();
    EXPECT_EQ(group.GetDoc(), document->GetGADoc());
    EXPECT_TRUE(group.GetName(GNameKey("Name")).EqualsText("Foreign"));
}

TEST(GOFormTest, TakesChangesAlsoWithDamagedContent) {
    GTestDocument document(
        GMakePageText("/A Do", "/XObject << /A 10 0 R >>", MakeForm(10, "0 0 2 2 re f foo 0 0 3 3 re f")));
    GOForm& form = GetForm(*document, 0);
    form.SetFillAlpha(0.5);
    EXPECT_EQ(form.GetFillAlpha(), 0.5);
    EXPECT_TRUE(document->GetPage(0)->GetContent()->IsChanged());
    EXPECT_FALSE(form.NeedsRegeneration());
}

TEST(GOFormTest, LiesWhereItIsDrawn) {
    GTestDocument document(GMakePageText("1 0 0 1 5 5 cm /A Do /B Do", "/XObject << /A 10 0 R /B 11 0 R >>",
                                         MakeForm(10, "", "/Matrix [2 0 0 2 0 0]") +
                                             "11 0 obj << /Subtype /Form /Length @ >> stream\nq\nendstream endobj\n"));
    const GOForm& form = GetForm(*document, 0);
    GRect bounds;
    form.GetBounds(bounds, kContentSpace);
    EXPECT_EQ(bounds, (GRect{5, 5, 25, 25}));
    EXPECT_TRUE(form.IntersectsQuadrilateral(GOQuadrilateral({10, 10, 11, 11})));
    EXPECT_FALSE(form.IntersectsQuadrilateral(GOQuadrilateral({0, 0, 4, 4})));
    EXPECT_THROW(GetForm(*document, 1).GetBounds(bounds, kContentSpace), GException);
}

TEST(GOFormTest, GroupsStartWithPlainTransparency) {
    GTestDocument document(GMakePageText(
        "/G gs 3 w 2 0 0 2 0 0 cm 0 0 9 9 re W n /A Do /B Do",
        "/XObject << /A 10 0 R /B 11 0 R >> /ExtGState << /G << /ca 0.5 /BM /Multiply /SMask 12 0 R >> >>",
        MakeForm(10, "") + MakeForm(11, "", "/Group << /S /Transparency >>") +
            "12 0 obj << /S /Alpha /G 10 0 R >> endobj\n"));
    GOGraphicsState plain, group;
    GetForm(*document, 0).GetInitialGraphicsState(plain);
    GetForm(*document, 1).GetInitialGraphicsState(group);
    for (const GOGraphicsState* state : {&plain, &group}) {
        EXPECT_EQ(state->GetMatrix(), GMatrix());
        EXPECT_EQ(state->GetClipGroup(), nullptr);
        EXPECT_EQ(state->GetSoftMask(), nullptr);
        EXPECT_EQ(state->GetLineWidth(), 3);
    }
    EXPECT_EQ(plain.GetFillAlpha(), 0.5);
    EXPECT_EQ(group.GetFillAlpha(), 1);
    EXPECT_NE(GetForm(*document, 0).GetSoftMask(), nullptr);
}

}  // namespace
