// The whole way of a finding: from a check into the database, through all that happens to documents, into a file and
// back.

#include "report/store/GrReportDatabase.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <numeric>

#include "model/content/elements/GOContent.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "report/GrTestCheck.h"
#include "report/texts/GrMessages.h"
#include "report/texts/GrReportItemString.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Page i has one line of 0.001 * (i + 1) points, which says where the page came from.
std::string MakeNumberedPages(int32_t count, const std::string& trailer = "") {
    return GMakeTestPdf(GrMakePagesText(
        count, [](int32_t i) { return std::to_string(0.001 * (i + 1)) + " w 0 0 m 9 9 l S"; }, trailer));
}

bool IsCleanForQpdf(const GTestFile& file) {
    return std::system((std::string("qpdf --check ") + file.GetSystemPath() + " >/dev/null").c_str()) == 0;
}

void Save(GODocument& document) {
    GADoc(document.GetGADoc()).Save({});
}

// For each stored page slice its "PageIndex", and the page that its finding was made on.
std::map<int32_t, int32_t> GetOrigins(GrRDBSliceDoc& slice) {
    GrTestTarget target;
    const GAArray pages = target.Write(slice).ToDict().GetArray(GNameKey("PageSlices"));
    std::map<int32_t, int32_t> origins;
    for (int32_t i = 0; i < pages.GetCount(); ++i) {
        const GADict record = pages.GetDict(i).GetArray(GNameKey("Records")).GetDict(0);
        const GADict size = record.GetDict(GNameKey("LoggedVariables")).GetArray(GNameKey("Size")).GetDict(0);
        const double width = size.GetDict(GNameKey("Value")).GetNumber(GNameKey("Value")).GetReal();
        const int32_t index = pages.GetDict(i).GetNumber(GNameKey("PageIndex")).GetInt();
        EXPECT_TRUE(origins.emplace(index, std::lround(width * 1000) - 1).second);
        if (const GAObject id = size.GetArray(GNameKey("IDs")).Get(0); id.GetType() == GAType::Dict) {
            EXPECT_EQ(id.ToDict().GetNumber(GNameKey("PageIndex")).GetInt(), index);
        }
    }
    return origins;
}

using Origins = std::map<int32_t, int32_t>;

class GrReportDatabaseTest : public testing::Test {
  protected:
    GrRDBSliceDoc& Check(const GTestFile& file, GrReportDatabase& database) {
        GODocument document(file.GetPath());
        return check_.CheckDocument(database, document);
    }

    GTestModel model_;
    GrReportDatabase database_;
    GrTestCheck check_;
};

constexpr const char* kTwoPages = R"(
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 100 100] /Resources << /XObject << /F 7 0 R >>
           /ColorSpace << /Gold [/Separation /Gold /DeviceGray 8 0 R] >> >> >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /Contents 5 0 R >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Contents 6 0 R >> endobj
5 0 obj << /Length @ >> stream
0 0 5 5 re f 0 w 1 2 3 4 re S /F Do
endstream endobj
6 0 obj << /Length @ >> stream
/Gold CS 0 w 5 6 7 8 re S
endstream endobj
7 0 obj << /Subtype /Form /BBox [0 0 50 50] /Length @ >> stream
0.25 w 0 0 m 9 9 l S
endstream endobj
8 0 obj << /FunctionType 4 /Domain [0 1] /Range [0 1] /Length @ >> stream
{ 1 exch sub }
endstream endobj
trailer << /Root 1 0 R /ID [(first) (second)] >>)";

class GrHeldPageTest : public GrReportDatabaseTest, public testing::WithParamInterface<bool> {};

TEST_P(GrHeldPageTest, FindingsSurviveClosingWritingAndReading) {
    GrRDBSliceDoc* slice;
    GSharedObject<GOPage> held;
    {
        const GTestFile file(GMakeTestPdf(kTwoPages));
        GODocument document(file.GetPath());
        if (GetParam()) held = document.GetPage(0);
        slice = &check_.CheckDocument(database_, document);
    }
    GrTestTarget target;
    const std::string written = GrPrint(target.Write(*slice));
    for (const char* part :
         {"/OrigDocID [(first) (second)]", "/FirstObjectBBox [1 2 4 6]", "/Instances [<</IDs [1 3] /Value 0>>]",
          "/Size [<</IDs [1] /Value <</Type /WithUnit /Value 0>>>> <</IDs [3] /Value <</Type /WithUnit /Value "
          "0.25>>>>]",
          "/FirstObjectBBox [5 6 12 14]", "/Space [<</IDs [0] /Value <</ColorSpace [/Separation /Gold /DeviceGray str",
          "/Constants <</ActionID 7 /Category /Check>>", "/WarningLevel /Caution"}) {
        EXPECT_THAT(written, HasSubstr(part));
    }

    // The second time, all that the database knew of the target is gone.
    const GTestFile report("");
    for (const uint32_t flags : {0u, uint32_t(GADocSaveParams::kMergeEquivalent)}) {
        target.Write(*slice);
        target.Save(report.GetPath(), flags);
        EXPECT_TRUE(IsCleanForQpdf(report));
        GrReportDatabase again;
        EXPECT_EQ(GrPrint(GrTestTarget().Write(GrReadReportFile(again, report.GetPath()))), written);
    }
}

INSTANTIATE_TEST_SUITE_P(, GrHeldPageTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "PageHeld" : "NoPageHeld"; });

TEST_F(GrReportDatabaseTest, FindingsMakeAReportText) {
    GSetString("enUS", kGrMessageColorSpace, "ink");
    GrRDBSliceDoc& slice = Check(GTestFile(GMakeTestPdf(kTwoPages)), database_);
    GrRecordContext& context = GrFindRecord(slice.FindPageSlice(0)->GetRecords())->GetConfiguration().GetContext();
    GrReportItemString item;
    item.SetContext(context);
    for (const auto& [name, prototype] : context.GetVariables()) {
        const std::unique_ptr<GrValueGroup> group = prototype->CreateEmpty();
        for (int32_t page : {0, 1}) {
            for (const GrRecord::LoggedValue& logged :
                 GrFindRecord(slice.FindPageSlice(page)->GetRecords())->GetValues(name)) {
                for (size_t i = 0; i < logged.ids.size(); ++i) group->Add(*logged.value, page);
            }
        }
        item.SetGroup(name, *group);
    }
    EXPECT_EQ(GrToUTF8(item.GetText()), "Line of 0 pt...0.25 pt in ink, ink");
}

TEST_F(GrReportDatabaseTest, ACheckGoesOnAcrossASaveAndWritesIntoItsOwnDocument) {
    const GTestFile file(MakeNumberedPages(3));
    {
        GODocument document(file.GetPath());
        check_.CheckPage(database_, *document.GetPage(1));
        GrRDBSliceDoc& slice = database_.GetSliceDoc(document.GetGADoc());
        Save(document);
        document.DeletePage(0);
        check_.CheckDocument(database_, document);
        document.GetGADoc().GetCatalog().Put(GNameKey("Report"), slice.WriteToPDF(document.GetGADoc()));
        Save(document);
    }
    EXPECT_TRUE(IsCleanForQpdf(file));
    // The save gave the file identifiers, by which both databases know it.
    GrReportDatabase again;
    GrReadReportFile(again, file.GetPath());
    for (GrReportDatabase* database : {&database_, &again}) {
        const GODocument document(file.GetPath());
        GrRDBSliceDoc& slice = database->GetSliceDoc(document.GetGADoc());
        EXPECT_EQ(GetOrigins(slice), (Origins{{0, 1}, {1, 2}}));
        EXPECT_EQ(GrCountFindings(slice), 2);
    }
}

TEST_F(GrReportDatabaseTest, EachDocumentHasItsOwnSlice) {
    const GTestFile plain(MakeNumberedPages(1)), other(MakeNumberedPages(1)), broken(MakeNumberedPages(1, "/ID [1]"));
    const GTestFile named(MakeNumberedPages(1, "/ID [(a) (b)]")), revised(MakeNumberedPages(2, "/ID [(a) (c)]"));
    for (const GTestFile* file : {&plain, &other, &broken, &named}) Check(*file, database_);
    ASSERT_EQ(database_.GetSliceDocs().size(), 4u);
    EXPECT_EQ(&Check(other, database_), database_.GetSliceDocs()[1].get());

    GODocument first(named.GetPath()), second(revised.GetPath());
    check_.CheckDocument(database_, first);
    EXPECT_EQ(&check_.CheckDocument(database_, second), database_.GetSliceDocs()[3].get());
    EXPECT_EQ(GrCountFindings(*database_.GetSliceDocs()[3]), 2);
    const GADoc closed = GODocument(plain.GetPath()).GetGADoc();
    EXPECT_THROW(database_.GetSliceDoc(closed), GAException);
}

TEST_F(GrReportDatabaseTest, SlicesFollowTheirPagesAlsoWhileTheyAreStored) {
    constexpr int32_t kPages = 230;
    const GTestFile file(MakeNumberedPages(kPages)), source(MakeNumberedPages(2));
    GODocument document(file.GetPath()), imported(source.GetPath());
    GrRDBSliceDoc& slice = database_.GetSliceDoc(document.GetGADoc());
    for (int32_t i = 0; i < kPages; ++i) {
        check_.GetProcessingStrategy().SetStreamContent(i % 2);
        check_.CheckPage(database_, *document.GetPage(i));
        ASSERT_LE(slice.GetPageSlices().GetLoadedCount(), GrRDBPageSliceCache::kMaxLoaded);
    }
    const GSharedObject<GrRDBSlicePage> held = slice.FindPageSlice(100), deleted = slice.FindPageSlice(4);
    GetOrigins(slice);

    std::vector<int32_t> pages(kPages);
    std::iota(pages.begin(), pages.end(), 0);
    for (int32_t index : {4, 4, 227, 0}) {
        document.DeletePage(index);
        pages.erase(pages.begin() + index);
    }
    document.InsertNewPage(50, {0, 0, 9, 9});
    pages.insert(pages.begin() + 50, -1);
    document.ImportPages(7, imported, 0, 5);
    pages.insert(pages.begin() + 7, 2, -1);
    const int32_t step = document.BeginUndoStep();
    document.InsertNewPage(0, {0, 0, 9, 9});
    document.Undo(step);
    document.InsertBlankPage(200, {0, 0, 9, 9});
    pages.insert(pages.begin() + 200, -1);

    Origins expected;
    for (int32_t i = 0; i < std::ssize(pages); ++i) {
        if (pages[i] >= 0) expected[i] = pages[i];
    }
    EXPECT_EQ(GetOrigins(slice), expected);
    EXPECT_EQ(slice.FindPageSlice(held->GetPageIndex()), held);
    EXPECT_EQ(expected[held->GetPageIndex()], 100);
}

TEST_F(GrReportDatabaseTest, SlicesGoByPlacesInTheTreeUnderAnIndexMap) {
    struct Shifted : GOPageIndexMap {
        int32_t ToPDFIndex(int32_t index) const override { return index - 10; }
        int32_t ToDocumentIndex(int32_t place) const override { return place + 10; }
    } map;
    const GTestFile file(MakeNumberedPages(3));
    GODocument document(file.GetPath());
    document.SetPageIndexMap(&map);
    for (int32_t index : {10, 11, 12}) check_.CheckPage(database_, *document.GetPage(index));
    document.DeletePage(11);
    document.InsertNewPage(10, {0, 0, 9, 9});
    EXPECT_EQ(GetOrigins(*database_.GetSliceDocs()[0]), (Origins{{1, 0}, {2, 2}}));
}

TEST_F(GrReportDatabaseTest, AnUnboundSliceIsToldOfPages) {
    GrRDBSliceDoc& slice = Check(GTestFile(MakeNumberedPages(5)), database_);
    GetOrigins(slice);
    slice.GetPageSlices().DeletePages(1, 2);
    slice.GetPageSlices().InsertPages(2, 3);
    EXPECT_EQ(GetOrigins(slice), (Origins{{0, 0}, {1, 3}, {4, 4}}));
}

TEST_F(GrReportDatabaseTest, AChangedPageKeepsItsFindingsUntilItIsCheckedAgain) {
    GTestDocument document(GMakePageText("0.1 w 0 0 m 9 9 l S 0.2 w 0 0 m 8 8 l S"));
    GrRDBSliceDoc& slice = check_.CheckDocument(database_, *document);
    const GSharedObject<GOPage> page = document->GetPage(0);
    page->NotifyChanged();
    page->GetContent()->DeleteAt(0);
    page->NotifyChanged();
    EXPECT_THAT(GrPrint(GrTestTarget().Write(slice)), HasSubstr("/Instances [<</IDs [0 1] "));
    check_.CheckDocument(database_, *document);
    EXPECT_THAT(GrPrint(GrTestTarget().Write(slice)),
                HasSubstr("/Size [<</IDs [0] /Value <</Type /WithUnit /Value 0.2>>>>]"));
}

TEST_F(GrReportDatabaseTest, FindingsStayWithTheirPagesWhateverBecomesOfTheDocument) {
    const GTestFile file(MakeNumberedPages(4));
    GrRDBSliceDoc* slice;
    {
        GODocument document(file.GetPath());
        slice = &check_.CheckDocument(database_, document);
        const int32_t step = document.BeginUndoStep();
        const GSharedObject<GOPage> moved = document.GetPage(0);
        document.DeletePage(0);
        document.InsertPage(2, moved);
        document.DeletePage(0);
        EXPECT_EQ(GetOrigins(*slice), (Origins{{0, 2}, {1, 0}, {2, 3}}));
        document.Undo(step);
        EXPECT_EQ(GetOrigins(*slice), (Origins{{0, 0}, {1, 1}, {2, 2}, {3, 3}}));
        document.Redo(step);
        EXPECT_EQ(GetOrigins(*slice), (Origins{{0, 2}, {1, 0}, {2, 3}}));
        Save(document);
        document.DeletePage(1);
        document.InsertNewPage(0, {0, 0, 9, 9});
    }
    // What wasn't saved is lost, also for the report.
    EXPECT_EQ(GetOrigins(*slice), (Origins{{0, 2}, {1, 0}, {2, 3}}));
    GODocument document(file.GetPath());
    EXPECT_EQ(&database_.GetSliceDoc(document.GetGADoc()), slice);
    EXPECT_EQ(GetOrigins(*slice), (Origins{{0, 2}, {1, 0}, {2, 3}}));
}

TEST_F(GrReportDatabaseTest, FindingsStayWithTheirPagesWhenNobodyHasThemOpen) {
    const GTestFile file(MakeNumberedPages(3));
    const GADoc doc(file.GetPath());
    GrRDBSliceDoc* slice;
    int32_t step;
    {
        GODocument document(doc, false);
        step = document.BeginUndoStep();
        document.DeletePage(0);
        slice = &check_.CheckDocument(database_, document);
    }
    doc.GetUndoManager().UndoTo(step);
    EXPECT_EQ(GetOrigins(*slice), (Origins{{1, 1}, {2, 2}}));
    doc.GetUndoManager().RedoTo(step);
    EXPECT_EQ(GetOrigins(*slice), (Origins{{0, 1}, {1, 2}}));
}

// Pages are checked after an edit that is lost, when somebody has taken the file away. Then the report is looked up
// after another edit.
TEST_F(GrReportDatabaseTest, WithoutADocumentFindingsStandWhereTheFileHasTheirPages) {
    const GTestFile file(MakeNumberedPages(4, "/ID [(a) (b)]")), moved("");
    {
        GODocument document(file.GetPath());
        document.DeletePage(0);
        document.InsertBlankPage(1, {0, 0, 9, 9});
        check_.CheckDocument(database_, document);
        std::filesystem::rename(file.GetSystemPath(), moved.GetSystemPath());
    }
    GrRDBSliceDoc& slice = *database_.GetSliceDocs()[0];
    EXPECT_EQ(GetOrigins(slice), (Origins{{1, 1}, {2, 2}, {3, 3}}));
    GODocument document(moved.GetPath());
    document.DeletePage(1);
    database_.GetSliceDoc(document.GetGADoc());
    EXPECT_EQ(GetOrigins(slice), (Origins{{1, 2}, {2, 3}}));
}

// The tree lists its first page twice, and counts one that is missing.
TEST_F(GrReportDatabaseTest, FindingsStayWithTheirPagesInADamagedTree) {
    std::string text = GrMakePagesText(
        12, [](int32_t i) { return std::to_string(0.001 * (i + 1)) + " w 0 0 m 9 9 l S"; }, "/ID [(a) (b)]");
    const std::string kids = "[4 0 R 7 0 R 10 0 R ";
    text.replace(text.find(kids), kids.size(), "[4 0 R 4 0 R 99 0 R ");
    const GTestFile file(GMakeTestPdf(text));
    GODocument document(file.GetPath());
    for (int32_t index : {1, 10}) check_.CheckPage(database_, *document.GetPage(index));
    GrRDBSliceDoc& slice = database_.GetSliceDoc(document.GetGADoc());
    for (const GADoc& bound : {document.GetGADoc(), GADoc(), document.GetGADoc()}) {
        slice.SetDocument(bound);
        EXPECT_EQ(GetOrigins(slice), (Origins{{1, 0}, {10, 10}}));
    }
}

TEST_F(GrReportDatabaseTest, ACheckThatFindsNothingTakesEarlierFindingsBack) {
    GTestDocument document(GMakePageText("0.1 w 0 0 m 9 9 l S 0.2 w 0 0 m 8 8 l S"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    const auto getLine = [&](int32_t index) -> GOPath& {
        return static_cast<GOPath&>(*page->GetContent()->GetAt(index));
    };
    GrRDBSliceDoc& slice = check_.CheckDocument(database_, *document);
    getLine(0).SetLineWidth(1);
    check_.CheckDocument(database_, *document);
    EXPECT_EQ(GrCountFindings(slice), 1);
    getLine(1).SetLineWidth(1);
    check_.CheckDocument(database_, *document);
    EXPECT_EQ(GrCountFindings(slice), 0);
    // The save drops the edits, and with them what was found in them.
    getLine(0).SetLineWidth(0.3);
    check_.CheckDocument(database_, *document);
    EXPECT_EQ(GrCountFindings(slice), 1);
    Save(*document);
    EXPECT_EQ(GrCountFindings(slice), 0);
}

TEST_F(GrReportDatabaseTest, AReportIsFoundAgainAfterItsDocumentGotIdentifiers) {
    const GTestFile file(MakeNumberedPages(2));
    GrRDBSliceDoc& slice = Check(file, database_);
    {
        GODocument document(file.GetPath());
        Save(document);
    }
    for (int opening = 0; opening < 2; ++opening) {
        const GODocument document(file.GetPath());
        EXPECT_EQ(&database_.GetSliceDoc(document.GetGADoc()), &slice);
    }
    EXPECT_EQ(GrCountFindings(slice), 2);
}

TEST_F(GrReportDatabaseTest, AnotherContentAtThePlaceOfAPageHasNoFindings) {
    const auto makeFile = [](const char* width) {
        return GMakeTestPdf(GMakePageText(width + std::string(" w 0 0 m 9 9 l S")));
    };
    const GTestFile file(makeFile("0.1"));
    GrRDBSliceDoc& slice = Check(file, database_);
    std::ofstream(file.GetSystemPath()) << makeFile("0.2");
    GODocument document(file.GetPath());
    EXPECT_EQ(GrCountFindings(slice), 1);
    EXPECT_THAT(GrPrint(GrTestTarget().Write(database_.GetSliceDoc(document.GetGADoc()))),
                testing::Not(HasSubstr("/LoggedVariables")));
}

TEST_F(GrReportDatabaseTest, ColorSpacesOfAnEncryptedDocumentAreKnownAgain) {
    const GTestFile plain(GMakeTestPdf(kTwoPages)), encrypted("");
    const std::string command = "qpdf --encrypt '' o 128 --use-aes=y -- ";
    ASSERT_EQ(std::system((command + plain.GetSystemPath() + " " + encrypted.GetSystemPath()).c_str()), 0);
    Check(encrypted, database_);
    const GSharedObject<GrRDBSlicePage> page = Check(encrypted, database_).FindPageSlice(1);
    EXPECT_EQ(GrFindRecord(page->GetRecords())->GetValues(GNameKey("Space")).size(), 1u);
}

TEST_F(GrReportDatabaseTest, ABaseCarriesOverToUnchangedPagesOnly) {
    const auto makeFile = [](const char* secondColor) {
        return GMakeTestPdf(GrMakePagesText(
            2, [=](int32_t i) { return std::string(i == 1 ? secondColor : "") + " 0.1 w 0 0 m 9 9 l S"; },
            "/ID [(a) (b)]"));
    };
    const auto countBaseRecords = [](GrRDBSliceDoc& slice) {
        std::vector<int32_t> counts;
        for (int32_t i : {0, 1}) {
            counts.push_back(GrFindRecord(slice.FindPageSlice(i)->GetRecords())->GetBaseRecords().GetCount());
        }
        return counts;
    };
    const GTestFile red(makeFile("1 0 0 RG")), black(makeFile("0 0 0 1 K")), report("");
    GrTestTarget target;
    target.Write(Check(red, database_));
    target.Save(report.GetPath());
    GrReportDatabase stored;
    GrReadReportFile(stored, report.GetPath());

    for (GrReportDatabase* base : {&database_, &stored}) {
        GrReportDatabase second(base), third(&second), stricter(base);
        EXPECT_THAT(countBaseRecords(Check(black, second)), ElementsAre(1, 0));
        EXPECT_THAT(countBaseRecords(Check(red, third)), ElementsAre(1, 0));
        check_.SetWarningLevel(GrWarningLevel::kEnforce);
        EXPECT_THAT(countBaseRecords(Check(red, stricter)), ElementsAre(0, 0));
        check_.SetWarningLevel(GrWarningLevel::kCaution);
    }
}

TEST_F(GrReportDatabaseTest, ComparingAPageTakesNoFailureAwayFromTheCheck) {
    const GTestFile file(GMakeTestPdf(GMakePageText(
        "0.1 w 0 0 m 9 9 l S /F Do", "/XObject << /F 10 0 R >>",
        "10 0 obj << /Subtype /Form /BBox [0 0 9 9] /Length @ >> stream\n/Missing Do\nendstream endobj")));
    ASSERT_EQ(GrCountFindings(Check(file, database_), GrRecordType::kFailure), 1);
    GrReportDatabase second(&database_);
    EXPECT_EQ(GrCountFindings(Check(file, second), GrRecordType::kFailure), 1);

    GODocument document(file.GetPath());
    GrRDBSliceDoc& slice = GrTestCheck(8).CheckDocument(second, document);
    EXPECT_EQ(slice.FindPageSlice(0)->GetRecords().GetRecords().size(), 4u);
}

// Of the page, a form, one whose data can't be decoded, a pattern and an annotation's appearance. What is drawn again
// is parsed once.
TEST_F(GrReportDatabaseTest, EveryCheckTellsOfDamagedContents) {
    const auto makeStream = [](int number, const char* entries) {
        return std::to_string(number) + " 0 obj << /BBox [0 0 9 9] /Resources << >> /Length @ " + entries +
               " >> stream\n/Missing gs\nendstream endobj\n";
    };
    GTestDocument document(R"(
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 4 0 R /Annots [5 0 R]
           /Resources << /XObject << /F 6 0 R /G 9 0 R >> /Pattern << /P 7 0 R >> >> >> endobj
4 0 obj << /Length @ >> stream
/F Do /G Do /Missing gs /Pattern cs /P scn 0 0 9 9 re f
endstream endobj
5 0 obj << /Type /Annot /Subtype /Stamp /Rect [10 10 90 30] /AP << /N 8 0 R >> >> endobj
)" + makeStream(6, "/Subtype /Form") +
                           makeStream(7, "/PatternType 1 /PaintType 1 /TilingType 1 /XStep 9 /YStep 9") +
                           makeStream(8, "/Subtype /Form") + makeStream(9, "/Subtype /Form /Filter /FlateDecode") +
                           "trailer << /Root 1 0 R >>");
    GPrintPage(*document);
    for (int i = 0; i < 2; ++i) {
        GrReportDatabase database;
        GrTestCheck check;
        check.GetProcessingStrategy().AddWantedClasses(GOType::All);
        EXPECT_EQ(GrCountFindings(check.CheckDocument(database, *document), GrRecordType::kFailure), 5);
    }
}

TEST_F(GrReportDatabaseTest, ADamagedReportAddsNoSlice) {
    const std::string info = "/FileInfo << /OrigDocPath (x) /OrigDocID [() ()] >> ";
    const std::pair<std::string, int32_t> cases[] = {
        {"/PageSlices []", kGAErrorWrongObjectType},
        {info + "/PageSlices [7]", kGAErrorWrongObjectType},
        {info + "/PageSlices [<< /Signature 2 0 R >>]", kGAErrorWrongObjectType},
        {info + "/PageSlices [<< /PageIndex 0 /Signature 2 0 R >>]", kGOCorruptPageSignature},
        {info + "/PageSlices [] /Records [1 0 R]", kGAErrorWrongObjectType}};
    for (const auto& [entries, code] : cases) {
        const GTestFile file(GMakeTestPdf("1 0 obj << /Report << " + entries +
                                          " >> >> endobj 2 0 obj << /Version 1 /Length @ >> stream\n12345678\n"
                                          "endstream endobj trailer << /Root 1 0 R >>"));
        EXPECT_THAT([&] { GrReadReportFile(database_, file.GetPath()); },
                    testing::Throws<GException>(testing::Property(&GException::GetCode, code)))
            << entries;
    }
    EXPECT_TRUE(database_.GetSliceDocs().empty());
}

}  // namespace
