#include "model/document/GONativeDocumentImp.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <vector>

#include "model/document/GOCloneStrategy.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPageImp.h"
#include "model/document/pages/GOPageTree.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"

namespace {

const std::string kCatalog = "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n";
const std::string kTrailer = "\ntrailer << /Root 1 0 R >>";

constexpr GRect MakeBox(int32_t width) {
    return {0, 0, double(width), 10};
}

// A page is known by its width.
int32_t GetWidth(GOPage& page) {
    return int32_t(page.GetBox(GOBox::Media, false, GOPageSpace::User).GetWidth());
}

std::vector<int32_t> GetWidths(GODocument& document) {
    std::vector<int32_t> widths;
    while (const GSharedObject<GOPage> page = document.LoadPage(int32_t(widths.size()))) {
        widths.push_back(GetWidth(*page));
    }
    return widths;
}

GADict GetRoot(GODocument& document) {
    return document.GetGADoc().GetCatalog().GetDict(GNameKey("Pages"));
}

// The pages below a node whose counts, parents and numbers of kids are right.
int32_t CheckNode(const GADict& node) {
    const GAArray kids = GOGetPageTreeKids(node);
    EXPECT_LE(kids.GetCount(), 10);
    int32_t pages = 0;
    for (int32_t i = 0; i < kids.GetCount(); ++i) {
        const GADict kid = kids.GetDict(i);
        EXPECT_EQ(GOGetPageTreeParent(kid), node);
        pages += GOIsPage(kid) ? 1 : CheckNode(kid);
    }
    EXPECT_EQ(GOGetDeclaredPageCount(node), pages);
    return pages;
}

TEST(GONativeDocumentImpTest, KeepsPagesInOrder) {
    GTestDocument document(kCatalog + "2 0 obj << >> endobj" + kTrailer);
    document->EnsureCatalogStructure();
    std::vector<int32_t> expected;
    std::vector<GSharedObject<GOPage>> held;
    std::minstd_rand random(1);
    for (int32_t width = 1; width <= 200; ++width) {
        const int32_t index = int32_t(random() % (expected.size() + 1));
        document->InsertNewPage(index, MakeBox(width));
        expected.insert(expected.begin() + index, width);
        if (width % 10 == 0) held.push_back(document->GetPage(index));
    }
    EXPECT_EQ(CheckNode(GetRoot(*document)), 200);
    EXPECT_EQ(GetWidths(*document), expected);
    for (int32_t i = 0; i < 150; ++i) {
        const int32_t index = int32_t(random() % expected.size());
        document->DeletePage(index);
        expected.erase(expected.begin() + index);
    }
    EXPECT_EQ(CheckNode(GetRoot(*document)), 50);
    EXPECT_EQ(GetWidths(*document), expected);
    EXPECT_EQ(document->GetPageCount(), 50);
    for (const GSharedObject<GOPage>& page : held) {
        const auto place = std::find(expected.begin(), expected.end(), GetWidth(*page));
        if (place == expected.end()) continue;
        EXPECT_EQ(document->GetPage(int32_t(place - expected.begin())), page);
    }
}

// Whatever the tree declares, no page is lost, and each keeps what it inherited.
TEST(GONativeDocumentImpTest, MendsTheTreeItEdits) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Kids [2 0 R 3 0 R null 3 0 R 6 0 R] /Count 0 /MediaBox [0 0 7 9] >> endobj\n"
                           "3 0 obj << /Type /Pages /Kids [4 0 R 5 0 R 4 0 R] /Count -9 /Rotate 90 >> endobj\n"
                           "4 0 obj << /Type /Page >> endobj\n"
                           "5 0 obj << /Type /Page /MediaBox [0 0 5 9] >> endobj\n"
                           "6 0 obj << /Type /Page /MediaBox [0 0 6] >> endobj" +
                           kTrailer);
    document->InsertNewPage(1, MakeBox(1));
    EXPECT_EQ(GetWidths(*document), (std::vector{7, 1, 5, 7, 7}));
    EXPECT_EQ(CheckNode(GetRoot(*document)), 5);
    const auto getRotate = [&](int32_t index) { return document->GetPage(index)->GetRotate(); };
    EXPECT_EQ(getRotate(3), 90);
    EXPECT_EQ(getRotate(4), 0);

    const GSharedObject<GOPage> page = document->GetPage(2);
    document->InsertPage(0, page);
    document->DeletePage(3);
    EXPECT_EQ(GetWidths(*document), (std::vector{5, 7, 1, 7, 7}));
}

// After an undo the attributes stand on the nodes again.
TEST(GONativeDocumentImpTest, KeepsAttributesAcrossUndo) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 7 9] >> endobj\n"
                           "3 0 obj << /Type /Page /Parent 2 0 R >> endobj" +
                           kTrailer);
    const int32_t step = document->BeginUndoStep();
    document->InsertNewPage(1, MakeBox(1));
    document->Undo(step);
    EXPECT_EQ(GetWidths(*document), (std::vector{7}));
    EXPECT_TRUE(GetRoot(*document).Has(GNameKey("MediaBox")));
    for (int32_t width = 1; width <= 10; ++width) document->InsertNewPage(0, MakeBox(width));
    EXPECT_EQ(GetWidths(*document), (std::vector{10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 7}));
}

const std::string kSource = kCatalog +
                            "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 /MediaBox [0 0 7 9] "
                            "/Resources << /ExtGState << /A 8 0 R >> >> >> endobj\n"
                            "3 0 obj << /Type /Page /Parent 2 0 R /Annots [<< /Subtype /Link /Dest [4 0 R /Fit] >> "
                            "<< /Subtype /Link /Dest [5 0 R /Fit] >>] >> endobj\n"
                            "4 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 4 9] >> endobj\n"
                            "5 0 obj << /Parent 2 0 R >> endobj\n"
                            "8 0 obj << /LW 3 >> endobj" +
                            kTrailer;

GAObject GetLinkTarget(GOPage& page, int32_t annotation) {
    const GADict link = page.GetPageDict().GetArray(GNameKey("Annots")).GetDict(annotation);
    return link.GetArray(GNameKey("Dest")).Get(0);
}

TEST(GONativeDocumentImpTest, ImportsPagesWithWhatTheyNeed) {
    GTestDocument source(kSource), document(GMakePageText(""));
    const GSharedObject<GOPage> old = document->GetPage(0);
    document->ImportPages(0, *source, 0, 2);
    EXPECT_EQ(GetWidths(*document), (std::vector{7, 4, 100}));
    EXPECT_EQ(document->GetPage(2), old);

    const GSharedObject<GOPage> first = document->GetPage(0), second = document->GetPage(1);
    EXPECT_EQ(GetLinkTarget(*first, 0), second->GetPageDict());
    // The third page stayed where it was.
    EXPECT_TRUE(GetLinkTarget(*first, 1).IsNull());
    const auto getState = [](GOPage& page) {
        return page.GetPageDict().GetDict(GNameKey("Resources")).GetDict(GNameKey("ExtGState")).Get(GNameKey("A"));
    };
    EXPECT_EQ(getState(*first), getState(*second));
    EXPECT_EQ(getState(*first).GetDoc(), document->GetGADoc());

    document->ImportPages(3, *source, 2, 100);
    EXPECT_EQ(GetWidths(*document), (std::vector{7, 4, 100, 7}));
    document->ImportPages(1, *document, 0, 2);
    EXPECT_EQ(GetWidths(*document), (std::vector{7, 7, 4, 4, 100, 7}));
    // Within a document, a page that isn't copied is there all the same.
    document->ImportPages(0, *document, 0, 1);
    EXPECT_EQ(GetLinkTarget(*document->GetPage(0), 0), second->GetPageDict());
}

// Edits, saves, opens the file anew and edits again.
TEST(GONativeDocumentImpTest, KeepsWhatAWrittenPageInherits) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 7 9] "
                           "/Resources << /ExtGState << /A << /LW 3 >> >> >> >> endobj\n"
                           "3 0 obj << /Type /Page /Parent 2 0 R /Contents 4 0 R >> endobj\n"
                           "4 0 obj << /Length @ >> stream\n/A gs 0 0 5 5 re S\nendstream endobj" +
                           kTrailer);
    const std::string tree = GPrintPage(*document);
    document->GetPage(0)->WriteBack(*document->GetPage(0)->GetContent());
    GTestDocument importer(GMakePageText(""));
    importer->ImportPages(0, *document, 0, 1);
    EXPECT_EQ(GPrintPage(*importer), tree);

    document->InsertNewPage(0, MakeBox(1));
    GADoc(document->GetGADoc()).Save(GADocSaveParams());
    GODocument reopened(document->GetPathName());
    reopened.DeletePage(0);
    reopened.GetPage(0)->RestoreContents();
    EXPECT_EQ(GPrintPage(reopened), tree);
}

TEST(GONativeDocumentImpTest, LetsNoUndoOrRedoTouchTheResourcesOfAWrittenPage) {
    for (const bool isWrittenFirst : {true, false}) {
        GTestDocument document(kCatalog +
                               "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 7 9] "
                               "/Resources << /ExtGState << /A << /LW 3 >> >> >> >> endobj\n"
                               "3 0 obj << /Type /Page /Parent 2 0 R /Contents 4 0 R >> endobj\n"
                               "4 0 obj << /Length @ >> stream\n/A gs 0 0 5 5 re S\nendstream endobj" +
                               kTrailer);
        const std::string tree = GPrintPage(*document);
        const GADict page = document->GetPage(0)->GetPageDict();
        const int32_t step = document->BeginUndoStep();
        document->InsertNewPage(1, MakeBox(1));
        if (!isWrittenFirst) document->Undo(step);
        document->GetPage(0)->WriteBack(*document->GetPage(0)->GetContent());
        const GAObject written = page.Get(GNameKey("Resources"));
        isWrittenFirst ? document->Undo(step) : document->Redo(step);
        EXPECT_EQ(document->GetPageCount(), isWrittenFirst ? 1 : 2);
        EXPECT_EQ(page.Get(GNameKey("Resources")), written);
        document->GetPage(0)->RestoreContents();
        document->PurgePageCache();
        EXPECT_EQ(GPrintPage(*document), tree);
    }
}

TEST(GONativeDocumentImpTest, RedoesANewPageAsItWasWritten) {
    GTestDocument source(GMakePageText("/A gs 0 0 5 5 re S", "/ExtGState << /A << /ca .5 >> >>"));
    const std::function<void(GODocument&)> insertions[] = {
        [](GODocument& document) { document.InsertNewPage(0, MakeBox(1)); },
        [](GODocument& document) { document.InsertPage(0, document.GetPage(0)); },
        [&](GODocument& document) { document.ImportPages(0, *source, 0, 1); },
    };
    for (const auto& insert : insertions) {
        GTestDocument document(GMakePageText("/A gs 0 0 5 5 re S", "/ExtGState << /A << /ca .5 >> >>"));
        const int32_t step = document->BeginUndoStep();
        insert(*document);
        document->GetPage(0)->WriteBack(*source->GetPage(0)->GetContent());
        const std::string own = GPrintPage(*document);
        document->Undo(step);
        document->PurgePageCache();
        document->Redo(step);
        EXPECT_EQ(document->GetPageCount(), 2);
        EXPECT_EQ(GPrintPage(*document), own);
        const GADict written = GGetWrittenPage(*document)->GetPageDict().GetDict(GNameKey("Resources"));
        EXPECT_EQ(written.GetDict(GNameKey("ExtGState")).GetCount(), 1);
    }
}

TEST(GONativeDocumentImpTest, LetsNoUndoOrRedoTouchAnAlternativeCropBox) {
    for (const bool isSetFirst : {true, false}) {
        GTestDocument document(kCatalog +
                               "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 9 9] "
                               "/CropBox [0 0 7 7] >> endobj\n3 0 obj << /Type /Page /Parent 2 0 R >> endobj" +
                               kTrailer);
        const GSharedObject<GOPage> page = document->GetPage(0);
        const int32_t step = document->BeginUndoStep();
        document->InsertNewPage(1, MakeBox(1));
        if (!isSetFirst) document->Undo(step);
        page->SetAltCropBox(MakeBox(3));
        const GAObject alternative = page->GetPageDict().Get(GNameKey("CropBox"));
        isSetFirst ? document->Undo(step) : document->Redo(step);
        EXPECT_EQ(page->GetPageDict().Get(GNameKey("CropBox")), alternative);
        page->RestoreCropBox();
        EXPECT_EQ(page->GetBox(GOBox::Crop, false, GOPageSpace::User).GetWidth(), 7);
    }
}

// Each node lists the next one twice, so that one page stands at 2 to the power of levels places.
std::string MakeDoublingTree(int32_t levels) {
    std::string text = kCatalog;
    for (int32_t i = 0; i < levels; ++i) {
        const std::string kid = std::to_string(i + 3) + " 0 R ";
        text += std::to_string(i + 2) + " 0 obj << /Type /Pages /Kids [" + kid + kid + "] /Count " +
                std::to_string(1 << (levels - i)) + " >> endobj\n";
    }
    return text + std::to_string(levels + 2) + " 0 obj << /Type /Page /MediaBox [0 0 7 9] >> endobj" + kTrailer;
}

TEST(GONativeDocumentImpTest, SavesAndEditsATreeThatDeclaresABillionPages) {
    for (const uint32_t flags : {uint32_t{0}, uint32_t{GADocSaveParams::kLinearize}}) {
        GTestDocument document(MakeDoublingTree(30));
        GADocSaveParams params;
        params.flags = flags;
        document->Save(params);
        document->ImportPages(0, *document, 0, 1);
        document->DeletePage(1);
        EXPECT_EQ(GetWidths(*document), (std::vector{7, 7}));
    }
}

TEST(GONativeDocumentImpTest, ImportsRepeatedNodesOnlyWithinReason) {
    GTestDocument document(GMakePageText("")), few(MakeDoublingTree(2)), billion(MakeDoublingTree(30));
    document->ImportPages(1, *few, 0, INT32_MAX);
    EXPECT_THROW(document->ImportPages(1, *billion, 0, INT32_MAX), GOException);
    EXPECT_EQ(document->GetPageCount(), 5);
}

TEST(GONativeDocumentImpTest, TakesNodesThatShareTheirKidsForOne) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 7 9] >> endobj\n"
                           "3 0 obj << /Kids 5 0 R /Count 1 >> endobj 4 0 obj << /Kids 5 0 R /Count 1 >> endobj\n"
                           "5 0 obj [6 0 R] endobj 6 0 obj << /Kids [7 0 R] /Count 1 >> endobj\n"
                           "7 0 obj << /Type /Page >> endobj" +
                           kTrailer);
    document->InsertNewPage(0, MakeBox(1));
    EXPECT_EQ(GetWidths(*document), (std::vector{1, 7}));
    EXPECT_EQ(CheckNode(GetRoot(*document)), 2);
}

// Each node has a page and the next node.
std::string MakeDeepTree(int32_t levels) {
    std::string text = kCatalog;
    for (int32_t i = 0; i < levels; ++i) {
        const std::string next = std::to_string(2 * i + 4), page = std::to_string(2 * i + 3);
        text += std::to_string(2 * i + 2) + " 0 obj << /Type /Pages /Kids [" + page + " 0 R " + next + " 0 R] /Count " +
                std::to_string(levels - i) + " >> endobj\n" + page + " 0 obj << /Type /Page >> endobj\n";
    }
    return text + kTrailer;
}

TEST(GONativeDocumentImpTest, RefusesToEditATreeThatWouldLosePages) {
    const std::string damaged = kCatalog +
                                "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >> endobj\n"
                                "3 0 obj << /Type /Page >> endobj 4 0 obj << /Type /Page /X ) >> endobj" +
                                kTrailer;
    for (const std::string& text : {MakeDeepTree(257), damaged}) {
        GTestDocument document(text);
        EXPECT_THROW(document->InsertNewPage(0, MakeBox(1)), GOException);
        EXPECT_THROW(document->DeletePage(0), GOException);
        EXPECT_FALSE(document->GetGADoc().GetImp()->IsModified());
    }
    GTestDocument document(MakeDeepTree(256));
    document->DeletePage(0);
    EXPECT_EQ(GetWidths(*document).size(), 255u);
}

// The first page makes the import ask the whole tree, where it meets the third.
TEST(GONativeDocumentImpTest, RefusesToImportAPageThatWouldLoseSomething) {
    GTestDocument document(GMakePageText(""));
    GTestDocument source(kCatalog +
                         "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 /MediaBox [0 0 7 9] >> endobj\n"
                         "3 0 obj << /Type /Page /Parent 2 0 R /Absent 9 0 R /Other << /Resources 1 >> >> endobj\n"
                         "4 0 obj << /Type /Page /Parent 2 0 R /Contents 6 0 R /Other << /Resources 1 >> >> endobj\n"
                         "5 0 obj << /Type /Page /X ) >> endobj\n"
                         "6 0 obj << /X ) /Length 1 >> stream\nq\nendstream endobj" +
                         kTrailer);
    EXPECT_THROW(document->ImportPages(1, *source, 1, 1), GOException);
    EXPECT_THROW(document->ImportPages(1, *source, 2, 1), GOException);
    document->ImportPages(1, *source, 0, 1);
    EXPECT_EQ(GetWidths(*document), (std::vector{100, 7}));
}

// Containers that stand alone accept a direct value that another one holds.
TEST(GONativeDocumentImpTest, EncryptsASharedStringForEachObjectThatHoldsIt) {
    GTestDocument document(GMakePageText(""));
    const GADoc doc = document->GetGADoc();
    const GNameKey key("Shared");
    const GAString shared(doc, GBuffer("secret"), GAStorage::Direct);
    const GAArray first(doc, GAStorage::Direct), second(doc, GAStorage::Direct);
    first.Append(shared);
    second.Append(shared);
    doc.GetCatalog().Put(key, first);
    GetRoot(*document).Put(key, second);
    GADocSaveParams params;
    params.SetSecuritySettings({.level = 3, .printing = 3, .changes = 6, .copying = 2, .metadata = 1});
    params.SetUserPassword(GBuffer());
    params.SetOwnerPassword(GBuffer("owner"));
    document->Save(params);
    for (const GADict& holder : {doc.GetCatalog(), GetRoot(*document)}) {
        EXPECT_EQ(holder.GetArray(key).GetString(0).GetBytes().GetView(), "secret");
    }
}

TEST(GONativeDocumentImpTest, GivesACopyItsOwnGroup) {
    GTestDocument document(GMakePageText(""));
    const GSharedObject<GOPage> page = document->GetPage(0);
    page->SetIsolated(true);
    document->InsertPage(1, page);
    EXPECT_TRUE(document->GetPage(1)->GetIsolated());
    document->GetPage(1)->SetIsolated(false);
    EXPECT_TRUE(page->GetIsolated());
}

TEST(GONativeDocumentImpTest, GivesACopyItsOwnAnnotationsAndViewingModes) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 7 9] >> endobj\n"
                           "3 0 obj << /Type /Page /Parent 2 0 R /Annots 4 0 R /B [] >> endobj\n"
                           "4 0 obj [5 0 R 6 0 R] endobj\n"
                           "5 0 obj << /Subtype /Text /P 3 0 R /Popup 6 0 R >> endobj\n"
                           "6 0 obj << /Subtype /Popup /Parent 5 0 R >> endobj" +
                           kTrailer);
    const GSharedObject<GOPage> page = document->GetPage(0);
    page->SetAltCropBox({5, 5, 6, 6});
    GOCloneStrategyShallow sharing;
    const GSharedObject<GOPage> clone = new GOPage(*page, sharing);
    document->InsertPage(1, clone);
    page->RestoreCropBox();
    clone->RestoreCropBox();

    const GADict copy = clone->GetPageDict();
    EXPECT_FALSE(copy.Has(GNameKey("CropBox")));
    EXPECT_FALSE(copy.Has(GNameKey("B")));
    const GAArray annots = copy.GetArray(GNameKey("Annots"));
    EXPECT_EQ(annots.GetDict(0).Get(GNameKey("P")), copy);
    EXPECT_EQ(annots.GetDict(0).Get(GNameKey("Popup")), annots.Get(1));
    EXPECT_EQ(page->GetAnnotations()[0]->GetDict().Get(GNameKey("P")), page->GetPageDict());
}

TEST(GONativeDocumentImpTest, ReportsPagesThatAreNotThere) {
    GTestDocument document(GMakePageText(""));
    try {
        document->DeletePage(1);
        FAIL();
    } catch (const GException& exception) {
        EXPECT_EQ(exception.GetCode(), 1119003);
    }
}

// An article runs over the pages 3 and 4; another lies on 3 alone.
TEST(GOPageEditingTest, TakesDeletedPagesOutOfArticles) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R /Threads [5 0 R 8 0 R] >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 7 9] >> endobj\n"
        "3 0 obj << /Type /Page /Parent 2 0 R /B [6 0 R 9 0 R 99 0 R] >> endobj\n"
        "4 0 obj << /Type /Page /Parent 2 0 R /B [7 0 R] >> endobj\n"
        "5 0 obj << /F 6 0 R >> endobj\n"
        "6 0 obj << /T 5 0 R /P 3 0 R /N 7 0 R /V 7 0 R >> endobj\n"
        "7 0 obj << /P 4 0 R /N 6 0 R /V 6 0 R >> endobj\n"
        "8 0 obj << /F 9 0 R >> endobj\n"
        "9 0 obj << /T 8 0 R /P 3 0 R /N 9 0 R /V 9 0 R >> endobj" +
        kTrailer);
    const GADict catalog = document->GetGADoc().GetCatalog();
    document->DeletePage(0);
    const GAArray threads = catalog.GetArray(GNameKey("Threads"));
    ASSERT_EQ(threads.GetCount(), 1);
    const GADict bead = threads.GetDict(0).GetDict(GNameKey("F"));
    EXPECT_EQ(bead, document->GetPage(0)->GetPageDict().GetArray(GNameKey("B")).Get(0));
    EXPECT_EQ(bead.Get(GNameKey("N")), bead);
    EXPECT_EQ(bead.Get(GNameKey("V")), bead);
    document->DeletePage(0);
    EXPECT_EQ(threads.GetCount(), 0);
}

// The form leads to a field of the second page, which doesn't say where it stands. Nor does the page say what it is.
TEST(GOPageEditingTest, LeavesFieldsOfDeletedPagesOutOfTheFile) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] /XFA (secret) >> >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 7 9] >> endobj\n"
        "3 0 obj << /Type /Page /Parent 2 0 R >> endobj\n"
        "4 0 obj << /Parent 2 0 R /Annots [5 0 R] >> endobj\n"
        "5 0 obj << /Subtype /Widget /FT /Tx /V (secret) >> endobj" +
        kTrailer);
    const auto saveAndCount = [&] {
        document->Save({});
        const GADict form = document->GetGADoc().GetCatalog().GetDict(GNameKey("AcroForm"));
        return form.GetArray(GNameKey("Fields")).GetCount() + form.Has(GNameKey("XFA"));
    };
    const int32_t step = document->BeginUndoStep();
    document->DeletePage(1);
    document->Undo(step);
    EXPECT_EQ(saveAndCount(), 2);
    document->DeletePage(1);
    EXPECT_EQ(saveAndCount(), 0);
}

// Its pages only ask to wait for a viewer that shows the form.
TEST(GOPageEditingTest, LeavesADynamicFormWhole) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R /NeedsRendering true /AcroForm << /XFA (form) >> >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj 3 0 obj << /Type /Page /Parent 2 0 R >> endobj" +
        kTrailer);
    document->DeletePage(0);
    EXPECT_TRUE(document->GetGADoc().GetCatalog().GetDict(GNameKey("AcroForm")).Has(GNameKey("XFA")));
}

// The form lies in an object stream that lacks something.
TEST(GOPageEditingTest, KeepsAPageThatItReportsAsNotRemoved) {
    std::string bytes =
        GMakeTestPdf(kCatalog +
                         "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
                         "3 0 obj << /Type /Page /Parent 2 0 R >> endobj" +
                         kTrailer + "\n1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm 9 0 R >> endobj" + kTrailer +
                         "\n9 0 obj << /Fields [] >> endobj" + kTrailer,
                     GTestXRef::Stream);
    bytes.replace(bytes.rfind("/N 1 "), 5, "/N 2 ");
    const GTestModel model;
    const GTestFile file(bytes);
    GODocument document(file.GetPath());
    EXPECT_THROW(document.DeletePage(0), GOSimpleException);
    EXPECT_EQ(document.GetPageCount(), 1);
}

TEST(GOPageEditingTest, DeletesAPageThatNothingCanReferTo) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [<< /Type /Page /Annots [<< /Subtype /Widget >>] >> 3 0 R]\n"
                           "           /Count 2 /MediaBox [0 0 7 9] >> endobj 3 0 obj << /Type /Page >> endobj" +
                           kTrailer);
    document->DeletePage(0);
    EXPECT_EQ(document->GetPageCount(), 1);
}

TEST(GOPageEditingTest, ShowsOthersAnotherCropBox) {
    GTestDocument document(kCatalog +
                           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 70 90] >> endobj\n"
                           "3 0 obj << /Type /Page /Parent 2 0 R /CropBox [1 2 30 40] >> endobj" +
                           kTrailer);
    const GSharedObject<GOPage> page = document->GetPage(0);
    const auto getCropBox = [&] { return page->GetBox(GOBox::Crop, false, GOPageSpace::User); };
    const auto getWritten = [&] {
        GRect rect;
        const GAObject box = page->GetPageDict().Get(GNameKey("CropBox"));
        if (box.GetType() == GAType::Array) box.ToArray().GetRect(rect);
        return rect;
    };
    page->SetAltCropBox({5, 5, 6, 6});
    page->SetAltCropBox({5, 5, 7, 7});
    EXPECT_EQ(getCropBox().x1, 30);
    EXPECT_EQ(getWritten().x1, 7);
    page->RestoreCropBox();
    EXPECT_EQ(getWritten().x1, 30);
    EXPECT_FALSE(page->GetPageDict().Has(GNameKey("TQVM:ViewModeSupport")));

    page->GetImp().RemoveBox(GOBox::Crop);
    page->SetAltCropBox({5, 5, 7, 7});
    EXPECT_EQ(getCropBox().x1, 70);
    page->RestoreCropBox();
    EXPECT_FALSE(page->GetPageDict().Has(GNameKey("CropBox")));
}

TEST(GOPageEditingTest, AddsAndRemovesAnnotations) {
    GTestDocument document(GMakePageText(""));
    const GSharedObject<GOPage> page = document->GetPage(0);
    const auto makeNote = [&] {
        const GADict dict(document->GetGADoc(), GAStorage::Indirect);
        dict.Put(GNameKey("Subtype"), GAName(document->GetGADoc(), GNameKey("Text"), GAStorage::Direct));
        return std::make_unique<GOAnnotation>(dict);
    };
    page->AddAnnotation(makeNote());
    EXPECT_EQ(page->GetAnnotations().GetCount(), 1);
    page->AddAnnotation(makeNote());
    ASSERT_EQ(page->GetAnnotations().GetCount(), 2);
    EXPECT_EQ(page->GetPageDict().GetArray(GNameKey("Annots")).GetCount(), 2);
    GOAnnotation& note = *page->GetAnnotations()[0];
    for (const auto set : {&GOAnnotation::SetA, &GOAnnotation::SetAA}) {
        const int32_t entries = note.GetDict().GetCount();
        (note.*set)(GADict(document->GetGADoc(), GAStorage::Direct));
        (note.*set)(GADict());
        EXPECT_EQ(note.GetDict().GetCount(), entries);
    }
    const int32_t step = document->BeginUndoStep();
    page->AddAnnotation(makeNote());
    document->Undo(step);
    EXPECT_EQ(page->GetAnnotations().GetCount(), 2);
    while (!page->GetAnnotations().IsEmpty()) EXPECT_TRUE(page->RemoveAnnotation(*page->GetAnnotations()[0]));
    EXPECT_FALSE(page->GetPageDict().Has(GNameKey("Annots")));
}

}  // namespace
