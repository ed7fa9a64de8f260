#include "model/document/GODocument.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/containers/GPair.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GSignal.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GAValues.h"

namespace {

const std::string kCatalog = "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n";
const std::string kTrailer = "\ntrailer << /Root 1 0 R >>";

// The widths of the pages, in the order of the document.
std::string GetWidths(const std::string& objects, int32_t count) {
    GTestDocument document(kCatalog + objects + kTrailer);
    std::string widths;
    for (int32_t i = 0; i < count; ++i) {
        try {
            const GRect box = document->GetPage(i)->GetBox(GOBox::Media, false, GOPageSpace::User);
            widths += std::to_string(int(box.GetWidth())) + " ";
        } catch (const GException& exception) {
            widths += std::to_string(exception.GetCode()) + " ";
        }
    }
    return widths;
}

std::string MakePage(int number, int width, const std::string& more = "") {
    return std::to_string(number) + " 0 obj << /Type /Page /MediaBox [0 0 " + std::to_string(width) + " 9] " + more +
           " >> endobj\n";
}

TEST(GODocumentTest, FindsPages) {
    const std::string pages = MakePage(4, 4) + MakePage(5, 5) + MakePage(6, 6);
    EXPECT_EQ(GetWidths("2 0 obj << /Type /Pages /Kids [3 0 R 6 0 R] /Count 3 >> endobj\n"
                        "3 0 obj << /Type /Pages /Kids [4 0 R 5 0 R] /Count 2 >> endobj\n" +
                            pages,
                        4),
              "4 5 6 1119000 ");
    // Counts and types that are wrong or missing, children that are missing or no pages.
    EXPECT_EQ(GetWidths("2 0 obj << /Kids [null 99 0 R 7 3 0 R 6 0 R] >> endobj\n"
                        "3 0 obj << /Kids [4 0 R 5 0 R] /Count 0 >> endobj\n" +
                            pages,
                        4),
              "4 5 6 1119000 ");
    // Nodes among their own children.
    EXPECT_EQ(GetWidths("2 0 obj << /Type /Pages /Kids [2 0 R 3 0 R 2 0 R 6 0 R] /Count 1000000 >> endobj\n"
                        "3 0 obj << /Type /Pages /Kids [2 0 R 3 0 R 4 0 R] /Count -5 >> endobj\n" +
                            pages,
                        3),
              "4 6 1119000 ");
    EXPECT_EQ(GetWidths("", 1), "1119000 ");
}

TEST(GODocumentTest, KeepsPagesWhileTheyAreUsed) {
    GTestDocument document(GMakePageText(""));
    const GSharedObject<GOPage> page = document->GetPage(0);
    EXPECT_EQ(document->GetPage(0), page);
}

// What was made of a document's objects goes with the last document over them, and when they may have changed.
TEST(GODocumentTest, KeepsResourcesWhileTheyHold) {
    GTestDocument first(GMakePageText("", "/ExtGState << /A 10 0 R >>", "10 0 obj << /LW 3 >> endobj"));
    const GSharedObject<GOPage> page = first->GetPage(0);
    const GSharedObject<GOResource> resource = page->GetResourceManager()->GetExtGState("A");
    const auto isKept = [&] { return page->GetResourceManager()->GetExtGState("A") == resource.Get(); };
    { GODocument second(first->GetGADoc(), false); }
    EXPECT_TRUE(isKept());
    GSignal<GADoc>::Get(GASignalDidUndo).Send(GADoc::GetDefault());
    EXPECT_TRUE(isKept());
    GSignal<GADoc>::Get(GASignalDidUndo).Send(first->GetGADoc());
    EXPECT_FALSE(isKept());
    EXPECT_EQ(first->GetPage(0), page);
}

// The undo makes the factory forget the resource, and the redo changes its object once more.
TEST(GODocumentTest, RefreshesResourcesThatAreKeptOverUndoAndRedo) {
    GTestDocument document(
        GMakePageText("", "/ColorSpace << /A 10 0 R >>", "10 0 obj [/Indexed /DeviceGray 1 <00ff>] endobj"));
    const GSharedObject<GOColorSpaceResource> space =
        document->GetPage(0)->GetResourceManager()->GetColorSpace(GBuffer("A"), true, false);
    const auto getHighest = [&] {
        GODecodeRanges ranges;
        space->GetDefaultDecode(ranges);
        return ranges[0].second;
    };
    EXPECT_EQ(getHighest(), 1);
    const int32_t step = document->BeginUndoStep();
    space->GetPDFObject().ToArray().Put(2, GANumber(document->GetGADoc(), 0, GAStorage::Direct));
    for (int round = 0; round < 2; ++round) {
        document->Undo(step);
        EXPECT_EQ(getHighest(), 1);
        document->Redo(step);
        EXPECT_EQ(getHighest(), 0);
    }
}

struct PageSignals : GReceiver<GPair<GODocument*, long>> {
    PageSignals() {
        for (int32_t id = GOSignalWillDeletePage; id <= GOSignalPageDidChange; ++id) Subscribe(id);
    }
    void OnMessage(int32_t id, const GPair<GODocument*, long>& message) override {
        told += std::to_string(id) + ":" + std::to_string(message.second) + " ";
    }
    std::string told;
};

TEST(GODocumentTest, TellsOfChangedPages) {
    GTestDocument document(GMakePageText(""));
    PageSignals signals;
    const auto change = [&](int32_t kind) {
        GSignal<GADocDidChangePagesMessage>::Get(722).Send({document->GetGADoc(), 2, 4, kind});
        return std::exchange(signals.told, "");
    };
    EXPECT_EQ(change(6), "");
    EXPECT_EQ(change(7), "305:2 305:3 305:4 306:2 306:3 306:4 ");
    document->InsertNewPage(1, {0, 0, 9, 9});
    document->DeletePage(0);
    EXPECT_EQ(signals.told, "303:1 304:1 301:0 302:0 ");
}

TEST(GODocumentTest, FindsPagesThatOthersHaveMoved) {
    GTestDocument document(kCatalog + "2 0 obj << /Type /Pages /Kids [6 0 R 3 0 R] /Count 3 >> endobj\n" +
                           "3 0 obj << /Type /Pages /Parent 2 0 R /Kids [4 0 R 5 0 R] /Count 2 >> endobj\n" +
                           MakePage(4, 4) + MakePage(5, 5) + MakePage(6, 6) + kTrailer);
    const GADict last = document->GetPage(2)->GetPageDict();
    const GAArray kids = document->GetGADoc().GetCatalog().GetDict(GNameKey("Pages")).GetArray(GNameKey("Kids"));
    kids.Append(kids.Get(0));
    kids.Remove(0);
    GSignal<GPair<GADoc, long>>::Get(GASignalDidChangePage).Send({document->GetGADoc(), 1});
    EXPECT_EQ(document->GetPage(1)->GetPageDict(), last);
}

struct BoxCase {
    const char* page;
    GOBox box;
    GRect expected;
};

TEST(GOPageTest, HasBoxes) {
    constexpr GRect media{0, 0, 100, 50};
    for (const auto& [page, box, expected] : std::initializer_list<BoxCase>{
             {"", GOBox::Crop, media},
             {"", GOBox::Trim, media},
             {"/CropBox [20 10 10 20]", GOBox::Art, {10, 10, 20, 20}},
             {"/CropBox [10 10 500 500]", GOBox::Crop, {10, 10, 100, 50}},
             {"/CropBox [200 200 500 500]", GOBox::Crop, {}},
             {"/CropBox [1 2 null 4]", GOBox::Crop, media},
             {"/Rotate 90", GOBox::Crop, {0, 0, 50, 100}},
             {"/Rotate -90 /UserUnit 2", GOBox::Crop, {0, 0, 100, 200}},
             {"/Rotate 99999999999999999999 /UserUnit .5", GOBox::Media, media},
         }) {
        GTestDocument document(
            kCatalog +
            "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 100 50] /BleedBox [0 0 1 1] "
            ">> endobj\n3 0 obj << /Type /Page /Parent 2 0 R " +
            page + " >> endobj" + kTrailer);
        const GRect rect = document->GetPage(0)->GetBox(box, true, GOPageSpace::Page);
        EXPECT_NEAR(rect.x0, expected.x0, 1e-6) << page;
        EXPECT_NEAR(rect.y0, expected.y0, 1e-6) << page;
        EXPECT_NEAR(rect.x1, expected.x1, 1e-6) << page;
        EXPECT_NEAR(rect.y1, expected.y1, 1e-6) << page;
    }
}

TEST(GOPageTest, PassesOverBrokenAnnotations) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
                           "3 0 obj << /Type /Page /MediaBox [0 0 9 9] /Annots [99 0 R 7 << /Rect [0 0 1 1] >> "
                           "<< /Subtype /Link /AP << /N 3 /D 5 0 R >> >> 4 0 R] >> endobj\n"
                           "4 0 obj << /Subtype /Widget /Rect [0 0 1 1] /AP << /N 5 0 R >> >> endobj\n"
                           "5 0 obj << /Length @ >> stream\n/None Do\nendstream endobj" +
                           kTrailer);
    EXPECT_EQ(GPrintPage(*document),
              "page 0 0 9 9\n  content\n  content, ends early\n  annotation Link\n"
              "  content, ends early\n  annotation Widget\n");
}

TEST(GOResourceManagerTest, LooksThroughThePageTree) {
    GTestDocument document(
        kCatalog +
        "2 0 obj << /Type /Pages /Kids [3 0 R] /Parent 3 0 R /Resources << /ExtGState << /A 5 0 R >> "
        ">> >> endobj\n3 0 obj << /Type /Page /Parent 2 0 R /Resources << /ExtGState << /B 5 0 R /C 7 "
        ">> >> >> endobj\n5 0 obj << /LW 3 >> endobj" +
        kTrailer);
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOResourceManager& resources = *page->GetResourceManager();
    EXPECT_EQ(resources.GetExtGState("A"), resources.GetExtGState("B"));
    try {
        resources.GetExtGState("C");
        FAIL();
    } catch (const GException& exception) {
        EXPECT_EQ(exception.GetCode(), 1111000);
    }
}

// One object that a file names as two things must not be taken for the other.
TEST(GOResourceManagerTest, TellsKindsApart) {
    GTestDocument document(
        GMakePageText("", "/ExtGState << /A 10 0 R >> /Properties << /A 10 0 R >>", "10 0 obj << /LW 3 >> endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    EXPECT_TRUE(page->GetResourceManager()->GetExtGState("A"));
    EXPECT_THROW(page->GetResourceManager()->GetProperties("A"), GException);
}

TEST(GOResourceManagerTest, PassesOverBrokenDefaultSpaces) {
    for (const char* space : {"[7]", "[/Pattern]", "/DeviceGray", "[/ICCBased 99 0 R]", "<< >>"}) {
        GTestDocument document(
            GMakePageText("1 0 0 rg 0 0 1 1 re f", "/ColorSpace << /DefaultRGB " + std::string(space) + " >>"));
        EXPECT_NE(GPrintPage(*document).find("fill DeviceRGB 1 0 0"), std::string::npos) << space;
    }
}

TEST(GOResourceManagerTest, NamesResources) {
    GTestDocument document(
        GMakePageText("", "/ExtGState << /GS1 10 0 R /GS2 7 /GS3 7 >>", "10 0 obj << /LW 3 >> endobj"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOResourceManager& resources = *page->GetResourceManager();
    GOExtGStateResource& known = *resources.GetExtGState("GS1");
    EXPECT_EQ(resources.GetResourceName(known), "GS1");

    const auto makeState = [&](double width) {
        GOExtGStateResource* state = resources.CreateExtGState();
        state->GetPDFObject().ToDict().Put(GNameKey("LW"), GANumber(document->GetGADoc(), width, GAStorage::Direct));
        return state;
    };
    // 1 is taken, and so are 2 and 3; numbers behind all names are free.
    const GSharedObject<GOExtGStateResource> first = makeState(8), second = makeState(9);
    EXPECT_EQ(resources.GetResourceName(*first), "GS4");
    EXPECT_EQ(resources.GetResourceName(*second), "GS6");
    EXPECT_EQ(resources.GetResourceName(*makeState(8)), "GS4");
    EXPECT_EQ(resources.GetExtGState("GS6"), second.Get());
    EXPECT_EQ(resources.GetResourceName(*GOObjectFactory::Get()->GetDeviceRGB()), "CS1");
    EXPECT_EQ(resources.GetColorSpace("CS1", true, true)->GetComponentCount(), 3);
}

}  // namespace
