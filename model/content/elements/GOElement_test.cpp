#include "model/content/elements/GOElement.h"

#include <gtest/gtest.h>

#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClipSequences.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/paths/GOSubPathEditable.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/values/GAStream.h"

namespace {

GOPath& GetPath(GOContent& content, int32_t index = 0) {
    return static_cast<GOPath&>(*content.GetAt(index));
}

GOClipPath& GetFirstClip(GOElement& element) {
    GOClippingObject* clip = element.GetClipGroup();
    while (GOClippingGroup* group = GOAsPlainGroup(clip)) clip = group->GetAt(0);
    return static_cast<GOClipPath&>(*clip);
}

// A page that draws a form with one twice clipped path.
class GOElementClipTest : public testing::Test {
  protected:
    GOElementClipTest() { form_.GetContent(); }

    GTestDocument document_{GMakePageText("/A Do", "/XObject << /A 10 0 R >>",
                                          "10 0 obj << /Subtype /Form /BBox [0 0 10 10] /Length @ >> stream\n"
                                          "0 0 9 9 re W n 0 0 8 8 re W n 0 0 2 2 re f\nendstream endobj\n")};
    GSharedObject<GOPage> page_ = document_->GetPage(0);
    GOContent& content_ = *page_->GetContent();
    GOForm& form_ = static_cast<GOForm&>(*content_.GetAt(0));
    GOCloneStrategyShallow sharing_;
};

TEST_F(GOElementClipTest, ACopyOutlivesItsOriginal) {
    const auto copy = GOCloneOf(form_, sharing_);
    content_.DeleteAt(0);
    GOPath& path = GetPath(*copy->GetContent());
    EXPECT_TRUE(path.RemoveClip(GetFirstClip(path)));
    EXPECT_TRUE(copy->GetContent()->IsChanged());
}

TEST_F(GOElementClipTest, ACopyFindsItsPageOutsideAWalk) {
    content_.Append(GOCloneOf(form_, sharing_));
    EXPECT_EQ(static_cast<GOForm*>(content_.GetAt(1))->GetResourceManager()->GetParent(), page_->GetResourceManager());
}

TEST_F(GOElementClipTest, MovesWithItsElement) {
    content_.Append(form_.GetContent()->RemoveAt(0));
    content_.DeleteAt(0);
    content_.ClearChanged();
    GetFirstClip(GetPath(content_)).GetSubPath(0)->SetRect({0, 0, 5, 5});
    EXPECT_TRUE(content_.IsChanged());
}

TEST_F(GOElementClipTest, AnEditMarksAllContentsThatShareIt) {
    const auto copy = GOCloneOf(form_, sharing_);
    GOPath& path = GetPath(*copy->GetContent());
    path.AddClip(*GMakeShared<GOClipPath>(path));
    copy->GetContent()->ClearChanged();
    ASSERT_FALSE(form_.GetContent()->IsChanged());
    GetFirstClip(path).SetWindingRule(kGOEvenOdd);
    EXPECT_TRUE(copy->GetContent()->IsChanged());
    EXPECT_TRUE(form_.GetContent()->IsChanged());
}

TEST(GOElementTest, RemovingAClipSparesElementsWithAnotherGroup) {
    std::string text;
    for (int i = 0; i < 10; ++i) text += "0 0 9 9 re W n 0 0 2 2 re f ";
    GTestDocument document(GMakePageText(text));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOPath &ninth = GetPath(*page->GetContent(), 8), &tenth = GetPath(*page->GetContent(), 9);
    EXPECT_TRUE(tenth.RemoveClip(GetFirstClip(tenth)));
    EXPECT_EQ(GOClipSequences().Get(tenth.GetClipGroup()).length, 9);
    EXPECT_EQ(GOClipSequences().Get(ninth.GetClipGroup()).length, 9);
}

TEST(GOElementTest, ACopiedContentKeepsItsSequencesWhole) {
    GTestDocument document(GMakePageText("/P <</MCID 0>> BDC 0 0 1 1 re f /Span BMC 0 0 2 2 re f EMC EMC"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOCloneStrategyShallow sharing;
    const auto copy = GOCloneOf(*page->GetContent(), sharing), other = GOCloneOf(*page->GetContent(), sharing);
    const auto outermost = [](GOContent& content, int32_t index) { return content.GetAt(index)->GetItems()[0].Get(); };
    EXPECT_EQ(outermost(*copy, 0), outermost(*copy, 1));
    EXPECT_NE(outermost(*copy, 0), outermost(*other, 0));
    EXPECT_NE(outermost(*copy, 0), outermost(*page->GetContent(), 0));
}

TEST(GOElementTest, ACopyWritesOneSequenceAroundAClipThatItShares) {
    GTestDocument document(GMakePageText("/P <</MCID 0>> BDC 0 0 1 1 re f 0 0 5 5 re W n 0 0 2 2 re f EMC"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOContent& content = *page->GetContent();
    GOCloneStrategyShallow sharing;
    const auto copy = GOCloneOf(content, sharing);
    while (content.GetCount() > 0) content.DeleteAt(0);
    while (copy->GetCount() > 0) content.Append(copy->RemoveAt(0));
    page->WriteBack(content);
    GBuffer written;
    GGetWrittenPage(*document)->GetPageDict().GetStream(GNameKey("Contents")).GetData(written);
    ASSERT_GE(written.Find("MCID"), 0);
    EXPECT_EQ(written.Find("MCID", written.Find("MCID") + 1), -1) << written.GetView();
}

// Takes out everything that it is shown, also while a walk inside it isn't over.
class Remover : public GOVPrintTree {
  public:
    using GOVPrintTree::GOVPrintTree;
    void BeginForm(GOForm& form) override {
        GOVPrintTree::BeginForm(form);
        form.GetParent()->Delete(form);
    }
    void VisitPath(GOPath& path) override {
        GOVPrintTree::VisitPath(path);
        path.GetParent()->Delete(path);
    }
};

TEST(GOElementTest, AVisitorMayDeleteWhatItIsShown) {
    GTestDocument document(GMakePageText(
        "0 0 1 1 re f /A Do 0 0 2 2 re f", "/XObject << /A 10 0 R >>",
        "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n0 0 3 3 re f 0 0 4 4 re f\nendstream "
        "endobj"));
    const std::string tree = GPrintPage(*document);
    const GSharedObject<GOPage> page = document->GetPage(0);
    std::string shown;
    Remover remover(shown);
    page->Accept(remover);
    EXPECT_EQ(shown, tree);
    EXPECT_EQ(page->GetContent()->GetCount(), 0);
}

TEST(GOElementTest, APointHitsOnlyWhatIsPaintedThere) {
    GTestDocument document(GMakePageText("0 0 100 100 re 25 25 50 50 re f* 0 0 m 100 100 l S"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    const auto hits = [&](int32_t index, double x, double y) {
        return GetPath(*page->GetContent(), index).IntersectsRect({x, y, x, y}, kContentSpace);
    };
    EXPECT_TRUE(hits(0, 10, 50));
    EXPECT_FALSE(hits(0, 50, 50));
    EXPECT_TRUE(hits(1, 40, 40));
    EXPECT_FALSE(hits(1, 90, 10));
}

TEST(GOElementTest, SubPathsFollowTheirPath) {
    GTestDocument document(GMakePageText("0 0 2 2 re f 10 0 0 10 50 50 cm 0 0 1 1 re f"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOPath &from = GetPath(*page->GetContent(), 0), &to = GetPath(*page->GetContent(), 1);
    GRect bounds;
    from.GetBounds(bounds, kContentSpace);
    to.ReplaceSubPath(0, from.RemoveSubPathAt(0));
    to.GetBounds(bounds, kContentSpace);
    EXPECT_EQ(bounds, (GRect{50, 50, 70, 70}));

    to.ReplaceSubPath(0, std::make_unique<GOSubPathEditable>(*to.GetSubPath(0)));
    GOCloneStrategyShallow sharing;
    EXPECT_TRUE(GOCloneOf(to, sharing)->GetSubPath(0)->IsKindOf(GOType::SubPathEditable));
}

}  // namespace
