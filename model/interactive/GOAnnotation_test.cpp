#include "model/interactive/GOAnnotation.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOColor.h"
#include "foundation/containers/GArray.h"
#include "foundation/geometry/GPathData.h"
#include "foundation/signals/GSignal.h"
#include "foundation/text/GString.h"
#include "model/content/paths/GOPath.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/interactive/GOAnnotKinds.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"
#include "visitors/GOVisitorBase.h"

namespace {

std::string Print(const GAObject& object) {
    GBuffer out;
    GAInlineGenerator generator(out);
    GADeepProcessingStrategy everything;
    object.Accept(generator, everything);
    std::string text(out.GetView());
    for (char& c : text) {
        if (c == '\n') c = ' ';
    }
    return text;
}

// An annotation with these entries, for a page whose DefaultGray is a calibrated one.
class TestAnnotation {
  public:
    explicit TestAnnotation(const std::string& entries)
        : document_(GMakePageText("",
                                  "/ColorSpace << /DefaultGray [/CalGray << /WhitePoint [1 1 1] >>] >> /Test 10 0 R",
                                  "10 0 obj << " + entries + " >> endobj")),
          page_(document_->GetPage(0)),
          annotation_(GOObjectFactory::Get()->CreateAnnotation(
              page_->GetResourceManager()->GetResourcesDict().GetDict(GNameKey("Test")))) {
        annotation_->SetPage(page_.Get());
    }
    GOAnnotation* operator->() { return annotation_.get(); }
    template <class Annotation>
    Annotation& As() {
        return dynamic_cast<Annotation&>(*annotation_);
    }
    std::string PrintEntry(const char* key) { return Print(annotation_->GetDict().Get(GNameKey(key))); }
    GOPage& GetPage() { return *page_; }
    GADoc GetDoc() { return document_->GetGADoc(); }

  private:
    GTestDocument document_;
    GSharedObject<GOPage> page_;
    std::unique_ptr<GOAnnotation> annotation_;
};

// Writes down which entry changes, and its value at that time.
class Listener : public GReceiver<GOAnnotChangeMessage> {
  public:
    Listener() {
        Subscribe(GOSignalAnnotationWillChange);
        Subscribe(GOSignalAnnotationDidChange);
    }
    void OnMessage(int32_t id, const GOAnnotChangeMessage& message) override {
        heard += std::to_string(id) + " " + std::to_string(message.pageIndex) + " " +
                 std::string(message.key.GetBuffer().GetView()) + " " + Print(message.dict.Get(message.key)) + "; ";
    }
    std::string heard;
};

std::string Print(const GArray<GPoint>& points) {
    std::string text;
    for (const GPoint& point : points) text += std::to_string(int(point.x)) + "," + std::to_string(int(point.y)) + " ";
    return text;
}

TEST(GOAnnotationTest, TellsOfChanges) {
    TestAnnotation annotation("/Subtype /Text /QuadPoints [1 2 3 4 5 6 7 8] /Border [0 0 1]"), other("/Subtype /Text");
    const GAObject border = annotation->GetDict().Get(GNameKey("Border"));
    Listener listener;
    annotation->SetQuadPoints({});
    EXPECT_EQ(listener.heard, "312 0 QuadPoints [ 1 2 3 4 5 6 7 8 ] ; 313 0 QuadPoints null ; ");
    listener.heard.clear();
    annotation->SetBorder(0, 0, 2, {3});
    EXPECT_EQ(listener.heard, "312 0 Border [ 0 0 1 ] ; 313 0 Border [ 0 0 2 [ 3 ] ] ; ");
    EXPECT_EQ(Print(border), "[ 0 0 1 ] ") << "others may have it too";
    listener.heard.clear();
    EXPECT_THROW(annotation->SetA(other->GetDict()), GAException);
    EXPECT_EQ(listener.heard, "312 0 A null ; 313 0 A null ; ");
}

TEST(GOAnnotationTest, AReferenceToNullIsNoValue) {
    TestAnnotation note(
        "/Subtype /Text /F 99 0 R /Border 99 0 R /M 99 0 R /AP 99 0 R /AS 99 0 R /Name 99 0 R /Open 99 0 R");
    GBuffer bytes;
    GADict looks;
    EXPECT_EQ(note->GetFlags(), 0);
    EXPECT_FALSE(note->GetModificationDate(bytes));
    EXPECT_FALSE(note->GetAppearanceDict(looks));
    EXPECT_FALSE(note->GetAppearanceState(bytes));
    EXPECT_FALSE(note.As<GOAnnotText>().GetIconName(bytes));
    EXPECT_FALSE(note.As<GOAnnotText>().GetOpen());
    note->SetBorder(1, 2, 3, {});
    EXPECT_EQ(note.PrintEntry("Border"), "[ 1 2 3 ] ");
}

// A viewing mode hides an annotation, and neither its real flags nor the document's state show it.
TEST(GOAnnotationTest, KeepsFlagsWhileHidden) {
    for (const char* flags : {"4", "null"}) {
        TestAnnotation annotation("/Subtype /Text /F " + std::string(flags));
        const int32_t real = annotation->GetFlags();
        annotation->ApplyAltFlags();
        annotation->ApplyAltFlags();
        EXPECT_EQ(annotation->GetFlags(), real);
        EXPECT_EQ(annotation.PrintEntry("F"), std::to_string(real | 2) + " ");
        EXPECT_TRUE(annotation->RestoreFlags());
        EXPECT_FALSE(annotation->RestoreFlags());
        EXPECT_EQ(annotation.PrintEntry("F"), std::string(flags) + " ");
        EXPECT_EQ(annotation.PrintEntry("TQVM:ViewModeSupport"), "null ");
        EXPECT_FALSE(annotation.GetDoc().GetImp()->IsModified());

        annotation->ApplyAltFlags();
        annotation->SetFlags(32);
        EXPECT_EQ(annotation->GetFlags(), 32);
        EXPECT_EQ(annotation.PrintEntry("F"), "34 ");
        EXPECT_TRUE(annotation.GetDoc().GetImp()->IsModified());
    }
}

TEST(GOAnnotationTest, RedoesFlagsThatWereHiddenMeanwhile) {
    TestAnnotation annotation("/Subtype /Text");
    GAUndoManager& undo = annotation.GetDoc().GetUndoManager();
    const int32_t step = undo.BeginStep();
    annotation->SetFlags(4);
    annotation->ApplyAltFlags();
    undo.UndoTo(step);
    undo.RedoTo(step);
    EXPECT_EQ(annotation->GetFlags(), 4);
}

TEST(GOAnnotationTest, ShowsAgainWhatWasHiddenBeforeAnUndo) {
    TestAnnotation annotation("/Subtype /Text /F 4");
    GAUndoManager& undo = annotation.GetDoc().GetUndoManager();
    const int32_t step = undo.BeginStep();
    annotation->SetFlags(6);
    annotation->ApplyAltFlags();
    undo.UndoTo(step);
    EXPECT_EQ(annotation->GetFlags(), 4);
    annotation->RestoreFlags();
    EXPECT_EQ(annotation.PrintEntry("F"), "4 ");
}

TEST(GOAnnotationTest, ReadsColorsInThePagesSpaces) {
    struct Case {
        const char* entry;
        GOColorSpaceType space;
        std::vector<double> components;
    };
    for (const auto& [entry, space, components] : std::initializer_list<Case>{
             {"[.5]", GOColorSpaceType::CalGray, {.5}},
             {"[1 0 .5]", GOColorSpaceType::DeviceRGB, {1, 0, .5}},
             {"[0 0 0 1]", GOColorSpaceType::DeviceCMYK, {0, 0, 0, 1}},
         }) {
        TestAnnotation annotation("/Subtype /Square /C " + std::string(entry));
        GOColor color;
        ASSERT_TRUE(annotation->GetColor(color)) << entry;
        EXPECT_EQ(color.GetColorSpace()->GetType(), space) << entry;
        GArray<double> found;
        color.GetValue()->GetComponents(found);
        EXPECT_EQ(std::vector<double>(found.begin(), found.end()), components) << entry;

        auto& square = annotation.As<GOAnnotSquareCircle>();
        square.SetInteriorColor(color);
        EXPECT_EQ(annotation.PrintEntry("IC"), annotation.PrintEntry("C"));
        square.SetInteriorColor(GOColor());
        EXPECT_EQ(annotation.PrintEntry("IC"), "null ");
    }
    for (const char* entry : {"[]", "[0 1]", "/Red"}) {
        TestAnnotation annotation("/Subtype /Square /C " + std::string(entry));
        GOColor color;
        EXPECT_FALSE(annotation->GetColor(color)) << entry;
    }
}

// Notes where on the page the last path lies, and its colour space.
class PathFinder : public GOVisitorBase {
  public:
    PathFinder() { GetProcessingStrategy().AddWantedClasses(GOType::AppearanceContent); }
    void VisitPath(GOPath& path) override {
        path.GetBounds(bounds, kPageSpace);
        space = path.GetFillColor().GetColorSpace()->GetType();
    }
    GRect bounds;
    GOColorSpaceType space{};
};

TEST(GOAnnotationTest, AppearancesFindTheResourcesOfTheirPageOutsideAnyWalk) {
    TestAnnotation annotation(
        "/Subtype /Stamp /Rect [0 0 9 9] /AP << /N 11 0 R >> >> endobj\n"
        "11 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n"
        "/DefaultGray cs 0 0 9 9 re f\nendstream endobj 12 0 obj <<");
    PathFinder finder;
    annotation->Accept(finder);
    EXPECT_EQ(finder.space, GOColorSpaceType::CalGray);
}

TEST(GOAnnotationTest, FitsAppearancesIntoItsRectangle) {
    struct Case {
        const char* form;
        const char* path;
        GRect expected;
    };
    for (const auto& [form, path, expected] : std::initializer_list<Case>{
             {"/BBox [0 0 10 20]", "0 0 5 5 re f", {30, 40, 40, 50}},
             {"/BBox [50 50 60 70]", "50 50 5 5 re f", {30, 40, 40, 50}},
             {"/BBox [0 0 20 10] /Matrix [0 1 -1 0 0 0]", "0 0 5 5 re f", {40, 40, 50, 50}},
             {"/BBox [0 0 0 10]", "0 0 5 5 re f", {30, 40, 35, 45}},
             {"", "0 0 5 5 re f", {30, 40, 35, 45}},
         }) {
        GTestDocument document(
            "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
            "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
            "3 0 obj << /Type /Page /MediaBox [0 0 99 99] /Annots [4 0 R] >> endobj\n"
            "4 0 obj << /Subtype /Stamp /Rect [30 40 50 80] /AP << /N 5 0 R >> >> endobj\n"
            "5 0 obj << /Length @ " +
            std::string(form) + " >> stream\n" + path + "\nendstream endobj\ntrailer << /Root 1 0 R >>");
        PathFinder finder;
        document->GetPage(0)->Accept(finder);
        EXPECT_NEAR(finder.bounds.x0, expected.x0, 1e-4) << form;
        EXPECT_NEAR(finder.bounds.y0, expected.y0, 1e-4) << form;
        EXPECT_NEAR(finder.bounds.x1, expected.x1, 1e-4) << form;
        EXPECT_NEAR(finder.bounds.y1, expected.y1, 1e-4) << form;
    }
}

TEST(GOAnnotationTest, HasOpacityOnlyAsMarkup) {
    TestAnnotation link("/Subtype /Link /CA .5"), note("/Subtype /Text /CA .5");
    EXPECT_EQ(link->GetOpacity(), 1);
    EXPECT_EQ(note->GetOpacity(), .5);
    link->SetOpacity(.25);
    EXPECT_EQ(link.PrintEntry("CA"), "0.5 ");
}

// Only a new annotation gets to know its page: a file may leave the entry out.
TEST(GOAnnotationTest, MakesWidgets) {
    TestAnnotation old("/Subtype /Widget");
    EXPECT_EQ(old.PrintEntry("P"), "null ");
    GOAnnotWidget widget(old.GetDoc(), {3, 4, 1, 2});
    widget.SetPage(&old.GetPage());
    EXPECT_EQ(widget.GetDict().Get(GNameKey("P")), old.GetPage().GetPageDict());
    EXPECT_EQ(widget.GetSubtypeKind(), GOAnnotKind::Widget);
    EXPECT_EQ(Print(widget.GetDict().Get(GNameKey("MK"))), "<< >> ");
    GRect rect;
    widget.GetRect(rect);
    EXPECT_EQ(rect, (GRect{1, 2, 3, 4}));
}

// The page that it names would bring its whole document along.
TEST(GOAnnotationTest, ClonesComeWithoutThePageTheyStoodOn) {
    TestAnnotation link("/Subtype /Link /P 3 0 R /Dest [3 0 R /Fit]");
    GODocument other(GADoc(), true);
    other.EnsureCatalogStructure();
    other.InsertNewPage(0, {0, 0, 10, 10});
    for (GODocument* target : {&link.GetPage().GetDocument(), &other}) {
        GOCloneStrategyDeepRes deep(target->GetGADoc(), false);
        std::unique_ptr<GOAnnotation> copy = GOCloneOf(*link.operator->(), deep);
        const GADict dict = copy->GetDict();
        EXPECT_FALSE(dict.Has(GNameKey("P")));
        const bool isSameDocument = target != &other;
        EXPECT_EQ(dict.GetArray(GNameKey("Dest")).Get(0).IsNull(), !isSameDocument);
        target->GetPage(0)->AddAnnotation(std::move(copy));
        EXPECT_EQ(dict.Get(GNameKey("P")), target->GetPage(0)->GetPageDict());
    }
}

TEST(GOAnnotKindsTest, ReadsAsFarAsItCan) {
    GArray<GPoint> points;
    TestAnnotation polygon("/Subtype /Polygon /Vertices [1 2 3 /x 5 6] /IT 5 /Contents 12");
    polygon.As<GOAnnotPolygon>().GetVertices(points);
    EXPECT_EQ(Print(points), "1,2 3,0 0,0 ");
    GBuffer name, end;
    EXPECT_FALSE(polygon.As<GOAnnotPolygon>().GetIntent(name));
    EXPECT_EQ(name, "Polygon");
    GString text("old");
    EXPECT_FALSE(polygon.As<GOAnnotPolygon>().GetContents(text));
    EXPECT_TRUE(text.IsEmpty());

    TestAnnotation highlight("/Subtype /Highlight /QuadPoints [1 2 3 4 5 6 7 8 9]");
    highlight.As<GOAnnotMarkup>().GetQuadPointList(points);
    EXPECT_EQ(Print(points), "1,2 3,4 5,6 7,8 ");
    GArray<GOQuadrilateral> quads;
    EXPECT_FALSE(highlight->GetQuadPoints(quads));

    TestAnnotation line("/Subtype /Line /L [10 20 30] /LE [/OpenArrow]");
    points.SetCount(2);
    line.As<GOAnnotLine>().GetLine(points[0], points[1]);
    EXPECT_EQ(Print(points), "10,20 30,0 ");
    EXPECT_FALSE(line.As<GOAnnotLine>().GetLineEndings(name, end));
    EXPECT_EQ(name, "OpenArrow");
    EXPECT_EQ(end, "None");

    TestAnnotation ink("/Subtype /Ink /InkList [[10 10 20 20 30 30] [5 5 7] 8 [1 1]]");
    GArray<GPathData> strokes;
    ink.As<GOAnnotInk>().GetInkList(strokes);
    ASSERT_EQ(strokes.GetCount(), 2);
    EXPECT_EQ(strokes[0].CountPoints(), 3);
    EXPECT_EQ(strokes[1].CountPoints(), 1);
}

TEST(GOAnnotKindsTest, ThrowsWhereTheEntryMatters) {
    TestAnnotation note("/Subtype /Text /Name (Comment) /Open 1"), popup("/Subtype /Popup /Contents 12");
    GBuffer name;
    EXPECT_THROW(note.As<GOAnnotText>().GetIconName(name), GAExWrongObjectType);
    EXPECT_EQ(name, "Note");
    EXPECT_THROW(note.As<GOAnnotText>().GetOpen(), GAExWrongObjectType);
    GString text;
    EXPECT_THROW(popup.As<GOAnnotPopup>().GetContents(text), GAExWrongObjectType);
    EXPECT_FALSE(popup.As<GOAnnotPopup>().GetOpen());
}

TEST(GOAnnotKindsTest, TellsSubtypesApart) {
    TestAnnotation lower("/Subtype /text"), strike("/Subtype /StrikeOut"), uri("/Subtype /Link /A << /S /URI >>");
    EXPECT_EQ(lower.As<GOAnnotCustom>().GetSubtypeKind(), GOAnnotKind::Custom);
    EXPECT_EQ(strike.As<GOAnnotMarkup>().GetSubtypeKind(), GOAnnotKind::StrikeOut);
    EXPECT_EQ(uri.As<GOAnnotLink>().GetActionKind(), GOLinkAction::URI);
}

}  // namespace
