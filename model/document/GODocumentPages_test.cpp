#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "foundation/signals/GSignal.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPageImp.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"

namespace {

using Pages = std::vector<GSharedObject<GOPage>>;

// Pages are known by their widths: 1 to 5 in the objects 11 to 15.
std::string MakeText(const std::string& tree) {
    std::string text = "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n" + tree;
    for (const std::string width : {"1", "2", "3", "4", "5"}) {
        text += "\n1" + width + " 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 " + width + " 9] >> endobj";
    }
    return text + "\ntrailer << /Root 1 0 R >>";
}

const char* const kFivePages = "2 0 obj << /Type /Pages /Kids [11 0 R 12 0 R 13 0 R 14 0 R 15 0 R] /Count 5 >> endobj";
const char* const kWrongCount =
    "2 0 obj << /Type /Pages /Kids [3 0 R 13 0 R 14 0 R] /Count 3 >> endobj\n"
    "3 0 obj << /Type /Pages /Parent 2 0 R /Kids [11 0 R 12 0 R] /Count 1 >> endobj";
constexpr GRect kNewPage{0, 0, 9, 9};

int32_t GetWidth(const GOPage& page) {
    return int32_t(page.GetBox(GOBox::Media, false, GOPageSpace::User).GetWidth());
}

void Save(GODocument& document) {
    GADoc(document.GetGADoc()).Save(GADocSaveParams());
}

int32_t GetCodeThrownBy(const std::function<void()>& work) try {
    work();
    return 0;
} catch (const GException& exception) {
    return exception.GetCode();
}

struct CacheCase {
    const char* name;
    void (*change)(GODocument& document, const Pages& held);
    const char* widths;
    // Of the pages that were held, or "-".
    const char* places;
    const char* tree = kFivePages;

    friend void PrintTo(const CacheCase& c, std::ostream* out) { *out << c.name; }
};

const CacheCase kCacheCases[] = {
    {"Save", [](GODocument& document, const Pages&) { Save(document); }, "12345", "-----"},
    {"UndoneInsertion",
     [](GODocument& document, const Pages&) {
         const int32_t step = document.BeginUndoStep();
         document.InsertNewPage(0, kNewPage);
         const GSharedObject<GOPage> inserted = document.GetPage(0);
         document.Undo(step);
         EXPECT_EQ(inserted->GetIndex(), -1);
         document.Redo(step);
         EXPECT_EQ(document.GetPage(0), inserted);
     },
     "912345", "12345"},
    {"UndoneDeletionAndMove",
     [](GODocument& document, const Pages& held) {
         const int32_t step = document.BeginUndoStep();
         document.DeletePage(1);
         document.DeletePage(0);
         document.InsertPage(2, held[0]);
         EXPECT_EQ(document.GetPage(2), held[0]);
         document.Undo(step);
     },
     "12345", "01234"},
    {"RedoneDeletion",
     [](GODocument& document, const Pages& held) {
         const int32_t step = document.BeginUndoStep();
         document.DeletePage(1);
         document.Undo(step);
         EXPECT_EQ(document.GetPage(2), held[2]);
         document.Redo(step);
     },
     "1345", "0-123"},
    {"LinkToDeletedPage",
     [](GODocument& document, const Pages& held) {
         const GAArray link(document.GetGADoc(), GAStorage::Direct);
         link.Append(held[2]->GetPageDict());
         EXPECT_EQ(document.GetPageForDestination(link), held[2]);
         document.DeletePage(2);
         EXPECT_FALSE(document.GetPageForDestination(link));
     },
     "1245", "01-23"},
    {"NegativeIndices",
     [](GODocument& document, const Pages&) {
         EXPECT_EQ(GetCodeThrownBy([&] { document.DeletePage(-1); }), kGOPageNotRemoved);
         EXPECT_EQ(GetCodeThrownBy([&] { document.InsertNewPage(-1, kNewPage); }), kGOPageNotInserted);
     },
     "12345", "01234"},
    {"BeyondTheEnd",
     [](GODocument& document, const Pages& held) {
         document.DeletePage(0);
         document.InsertPage(9, held[0]);
     },
     "23451", "40123"},
    {"PageInsertedAgain",
     [](GODocument& document, const Pages& held) {
         document.InsertPage(4, held[1]);
         held[1]->GetImp().SetRotate(90);
         EXPECT_EQ(document.GetPage(4)->GetRotate(), 0);
     },
     "123425", "01235"},
    {"PageInsertedAsAnotherObject",
     [](GODocument& document, const Pages& held) {
         document.DeletePage(1);
         const int32_t step = document.BeginUndoStep();
         const GSharedObject<GOPage> newer = new GOPage(document, held[1]->GetPageDict(), -1);
         document.InsertPage(1, newer);
         const int32_t last = document.BeginUndoStep();
         document.InsertNewPage(0, kNewPage);
         document.Undo(last);
         EXPECT_EQ(document.GetPage(1), newer);
         document.Undo(step);
         document.Redo(last);
         EXPECT_EQ(document.GetPage(2), newer);
     },
     "912345", "1-345"},
    {"DeadAndMissingPages",
     [](GODocument& document, const Pages& held) {
         Save(document);
         EXPECT_EQ(GetCodeThrownBy([&] { document.InsertPage(0, held[1]); }), kGOPageNotInserted);
         EXPECT_EQ(GetCodeThrownBy([&] { document.InsertPage(0, nullptr); }), kGOPageNotInserted);
     },
     "12345", "-----"},
    {"ThroughAnotherDocument",
     [](GODocument& document, const Pages&) { GODocument(document.GetGADoc(), false).DeletePage(0); }, "2345", "-0123"},
    {"MovedThroughAnotherDocument",
     [](GODocument& document, const Pages&) {
         GODocument other(document.GetGADoc(), false);
         const GSharedObject<GOPage> moved = other.GetPage(0);
         other.DeletePage(0);
         other.InsertPage(2, moved);
     },
     "23145", "20134"},
    {"DeletionUnderWrongCount", [](GODocument& document, const Pages&) { document.DeletePage(1); }, "124", "0-2",
     kWrongCount},
    {"InsertionUnderWrongCount", [](GODocument& document, const Pages&) { document.InsertNewPage(1, kNewPage); },
     "12934", "034", kWrongCount},
    {"DeletionOfRepeatedKid", [](GODocument& document, const Pages&) { document.DeletePage(2); }, "12", "01-",
     "2 0 obj << /Type /Pages /Kids [11 0 R 12 0 R 11 0 R] /Count 3 >> endobj"},
};

class GOPageCacheTest : public testing::TestWithParam<CacheCase> {};

TEST_P(GOPageCacheTest, HeldPagesFollowTheTree) {
    GTestDocument document(MakeText(GetParam().tree));
    Pages held;
    for (int32_t i = 0; i < document->GetPageCount(); ++i) held.push_back(document->GetPage(i));
    GetParam().change(*document, held);

    std::string widths, places;
    for (int32_t i = 0; i < document->GetPageCount(); ++i) widths += std::to_string(GetWidth(*document->GetPage(i)));
    for (const GSharedObject<GOPage>& page : held) {
        const int32_t place = page->GetIndex();
        places += place < 0 ? "-" : std::to_string(place);
        if (place < 0) continue;
        EXPECT_EQ(document->GetPage(place), page);
    }
    EXPECT_EQ(widths, GetParam().widths);
    EXPECT_EQ(places, GetParam().places);
}

INSTANTIATE_TEST_SUITE_P(, GOPageCacheTest, testing::ValuesIn(kCacheCases), testing::PrintToStringParamName());

struct WithoutFirstPage : GOPageIndexMap {
    int32_t ToPDFIndex(int32_t index) const override { return index + 1; }
    int32_t ToDocumentIndex(int32_t pdfIndex) const override { return pdfIndex - 1; }
};

TEST(GODocumentPagesTest, KeepsPagesUnderAnIndexMapUntilASave) {
    GTestDocument document(MakeText(kFivePages));
    const GSharedObject<GOPage> third = document->GetPage(2);
    const WithoutFirstPage map;
    document->SetPageIndexMap(&map);
    EXPECT_EQ(document->GetPage(1), third);
    document->DeletePage(0);
    EXPECT_EQ(document->GetPage(0), third);
    EXPECT_EQ(third->GetIndex(), 1);
    Save(*document);
    EXPECT_EQ(GetWidth(*document->GetPage(0)), 3);
    document->SetPageIndexMap(nullptr);
}

struct PageWatcher : GReceiver<GSharedObject<GOPage>> {
    PageWatcher() { Subscribe(GOSignalPageChanged); }
    void OnMessage(int32_t, const GSharedObject<GOPage>& page) override {
        EXPECT_EQ(page->GetDocument().GetPage(page->GetIndex()), page);
        page->GetDocument().GetPage(0);
        told += std::to_string(GetWidth(*page));
    }
    std::string told;
};

TEST(GODocumentPagesTest, TellsOfAPageWhileItIsAtItsPlace) {
    GTestDocument document(MakeText(kFivePages));
    PageWatcher watcher;
    { const Pages held = {document->GetPage(1), document->GetPage(2)}; }
    document->GetPage(3);
    EXPECT_EQ(watcher.told, "23");
    document->DeletePage(3);
    EXPECT_EQ(watcher.told, "234");
    const GSharedObject<GOPage> first = document->GetPage(0);
    for (const int32_t index : {4, 5}) document->InsertPage(index, first);
    EXPECT_EQ(watcher.told, "2341") << "nobody holds the first copy";
}

struct ImportWatcher : GReceiver<GADocInsertPagesMessage> {
    ImportWatcher() {
        Subscribe(GASignalWillInsertPages);
        Subscribe(GASignalDidInsertPages);
    }
    void OnMessage(int32_t, const GADocInsertPagesMessage& message) override {
        told.insert(told.end(), {message.afterPage, message.firstSourcePage, message.lastSourcePage});
    }
    std::vector<int32_t> told;
};

TEST(GODocumentPagesTest, TellsOfThePagesThatAreImported) {
    GTestDocument source(MakeText(kFivePages)), document(MakeText(kFivePages));
    ImportWatcher watcher;
    document->ImportPages(99, *source, 3, INT32_MAX);
    EXPECT_EQ(watcher.told, (std::vector{4, 3, 4, 4, 3, 4}));
}

}  // namespace
