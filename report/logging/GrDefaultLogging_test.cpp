#include "report/logging/GrDefaultLogging.h"

#include <gmock/gmock.h>

#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GTestDocument.h"
#include "report/GrTestCheck.h"
#include "report/logging/GrParamDict.h"

namespace {

using testing::HasSubstr;

constexpr const char* kLine = "0.1 w 0 0 m 10 0 l S ";

std::string MakeStream(int number, const std::string& entries, const std::string& content) {
    return std::to_string(number) + " 0 obj << " + entries + " /Length @ >> stream\n" + content +
           "\nendstream endobj\n";
}

// What page 0 stores under a key of its record of that type.
std::string PrintEntry(GrRDBSliceDoc& slice, const char* key, GrRecordType::Code type = GrRecordType::kCheck) {
    const GSharedObject<GrRDBSlicePage> page = slice.FindPageSlice(0);
    if (!page) return "no page";
    page->Finish();
    GrRecord* record = GrFindRecord(page->GetRecords(), type);
    const GAObject stored = record ? record->WriteToPDF(slice.GetReportDatabase().GetDocument()) : GANull();
    if (stored.IsNull()) return "no record";
    const GAObject own = stored.ToDict().Get(GNameKey(key));
    if (!own.IsNull()) return GrPrint(own);
    const GADict first = stored.ToDict().GetDict(GNameKey("LoggedVariables")).GetArray(GNameKey(key)).GetDict(0);
    return GrPrint(first.Get(GNameKey(key == std::string("Instances") ? "IDs" : "Value")));
}

TEST(GrDefaultLoggingTest, NumbersWhatLiesInAPatternUnderTheElementThatUsesIt) {
    GTestDocument document(
        GMakePageText("0 0 1 1 re f 2 0 0 2 0 0 cm /F Do", "/XObject << /F 10 0 R >> /Pattern << /P 11 0 R >>",
                      MakeStream(10, "/Subtype /Form /BBox [0 0 50 50]", "/Pattern cs /P scn 5 5 10 10 re f") +
                          MakeStream(11,
                                     "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9 "
                                     "/Matrix [3 0 0 3 0 0] /Resources << >>",
                                     std::string(kLine) + kLine)));
    GrReportDatabase database;
    GrTestCheck check;
    check.GetProcessingStrategy().AddWantedClasses(GOType::All);
    GrRDBSliceDoc& slice = check.CheckDocument(database, *document);
    EXPECT_EQ(PrintEntry(slice, "Instances"),
              "[<</ObjectID 2 /Type /UniqueID /UniqueID 1>> <</ObjectID 2 /Type /UniqueID /UniqueID 2>>]");
    EXPECT_EQ(PrintEntry(slice, "FirstObjectBBox"), "[10 10 30 30]");
}

TEST(GrDefaultLoggingTest, KeepsAnnotationsInOneRectangleApartAndThoseWithoutOne) {
    struct AnnotationCheck : GrTestCheck {
        void VisitAnnotation(GOAnnotation&) override { LogInstance(); }
    } check;
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj 2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj "
        "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Annots [<< /Subtype /Link >> "
        "<< /Subtype /Link /Rect [1 2 3 4] >> << /Subtype /Text /Rect [1 2 3 4] >>] >> endobj "
        "trailer << /Root 1 0 R >>");
    check.SetContextStringID(-1);
    GrReportDatabase database, again;
    const GADict stored = check.CheckDocument(database, *document).WriteToPDF(document->GetGADoc()).ToDict();
    EXPECT_THAT(GrPrint(stored), HasSubstr("/AnnotSignature [2 2 1]"));
    GrRDBSliceDoc& read = again.ReadSliceDoc(stored);
    EXPECT_EQ(GrCountFindings(read), 3);
    EXPECT_THAT(PrintEntry(read, "Instances"), HasSubstr("<</AnnotType 1 /Index 2 /Rect [1 2 3 4] /Type /AnnotID>>"));
    EXPECT_EQ(PrintEntry(read, "FirstObjectBBox"), "[1 2 3 4]");
}

// The page and a stamp draw a form: a line, and a square with a soft mask and a pattern, both of which have a line too.
TEST(GrDefaultLoggingTest, EachCheckFindsTheSameObjectsInFormsWhetherOrNotTheyAreKept) {
    const std::string form = "/Subtype /Form /BBox [0 0 50 50] /Resources 20 0 R";
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj 2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj "
        "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 10 0 R /Resources 20 0 R "
        "/Annots [<< /Subtype /Stamp /Rect [1 2 3 4] /AP << /N 11 0 R >> >>] >> endobj "
        "20 0 obj << /XObject << /F 12 0 R >> /ExtGState << /G << /SMask << /S /Alpha /G 13 0 R >> >> >> "
        "/Pattern << /P 14 0 R >> >> endobj " +
        MakeStream(10, "", "1 0 0 1 7 7 cm /F Do") + MakeStream(11, form, "/F Do /F Do") +
        MakeStream(12, form, std::string(kLine) + "/G gs /Pattern cs /P scn 5 5 10 10 re f") +
        MakeStream(13, form, "0.2 w 0 0 m 10 0 l S") +
        MakeStream(14, "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9", kLine) +
        "trailer << /Root 1 0 R >>");
    const GSharedObject<GOPage> page = document->GetPage(0);
    page->GetContent();
    GrReportDatabase database;
    GrTestCheck check;
    check.GetProcessingStrategy().AddWantedClasses(GOType::All);
    for (const bool isStreamed : {true, true, false, true}) {
        check.GetProcessingStrategy().SetStreamContent(isStreamed);
        check.GetProcessingStrategy().ClearProcessed();
        GrRDBSliceDoc& slice = check.CheckDocument(database, *document);
        EXPECT_EQ(GrCountFindings(slice), 5);
        EXPECT_EQ(PrintEntry(slice, "FirstObjectBBox"), "[7 7 57 57]");
        size_t sizes = 0;
        for (const auto& logged : GrFindRecord(slice.FindPageSlice(0)->GetRecords())->GetValues(GNameKey("Size"))) {
            sizes += logged.ids.size();
        }
        EXPECT_EQ(sizes, 5);
    }
}

TEST(GrDefaultLoggingTest, StreamedContentsFindingsAreThePages) {
    GTestDocument document(GMakePageText(kLine));
    GrReportDatabase database;
    GrTestCheck check;
    check.GetProcessingStrategy().SetStreamContent(true);
    EXPECT_EQ(PrintEntry(check.CheckDocument(database, *document), "Instances"), "[<</PageIndex 0 /Type /PageID>>]");
}

TEST(GrDefaultLoggingTest, NamesRemovedObjectsByTheirPlace) {
    GTestDocument document(GMakePageText("0 w 1 2 3 4 re S"));
    GrReportDatabase database;
    GrTestCheck check;
    check.GetIDOptions() = {.objectsAreRemoved = true, .wrapsInNumber = true, .numbersRemovals = true, .number = 5};
    EXPECT_EQ(PrintEntry(check.CheckDocument(database, *document), "Instances"),
              "[<</ObjectID <</BBox [1 2 4 6] /RemovedID 5 /Type /RemContObjID>> /Type /UniqueID /UniqueID 5>>]");
}

TEST(GrDefaultLoggingTest, LogsFailuresOnceEvenWhenTheCheckIsIgnored) {
    struct FailingCheck : GrTestCheck {
        void BeginForm(GOForm&) override { throw GSimpleException(kErrorInvalidData); }
    } check;
    GTestDocument document(
        GMakePageText(std::string(kLine) + "/F Do", "/XObject << /F 10 0 R >>", MakeStream(10, "/Subtype /Form", "")));
    GrReportDatabase database;
    check.EnableLogging(false);
    GrRDBSliceDoc& slice = check.CheckDocument(database, *document);
    EXPECT_EQ(PrintEntry(slice, "Instances"), "no record");
    EXPECT_EQ(PrintEntry(slice, "Instances", GrRecordType::kFailure), "[1]");
    EXPECT_EQ(PrintEntry(slice, "ErrorCode", GrRecordType::kFailure), "2452");
    EXPECT_THAT(PrintEntry(slice, "Configuration", GrRecordType::kFailure),
                AllOf(HasSubstr("<</ActionID 7 /Category /Failure>>"), HasSubstr("/WarningLevel /Enforce")));
}

TEST(GrDefaultLoggingTest, ChoosesTheRecordByLevelAndPlace) {
    GTestDocument document(GMakePageText(kLine));
    GrTestCheck check;
    check.BeginCheck();
    EXPECT_FALSE(check.IsLogging());

    GrReportDatabase database;
    const GrCurrentScope scope(database);
    EXPECT_FALSE(check.IsLogging());
    check.BeginCheck();
    EXPECT_TRUE(check.WantsVariable(GNameKey("Size")));
    EXPECT_FALSE(check.WantsVariable(GNameKey("Weight")));
    GrRecordConfiguration* caution = check.CurrentConfiguration();
    EXPECT_EQ(check.CurrentRecord(), &database.GetRecord(*caution));
    {
        const GOProcessingScope open(*document);
        EXPECT_EQ(check.CurrentRecord(), &database.GetSliceDoc(document->GetGADoc()).GetRecord(*caution));
    }
    check.SetWarningLevel(GrWarningLevel::kEnforce);
    EXPECT_NE(check.CurrentConfiguration(), caution);
    check.EnableLogging(false);
    const GrConfigurationOverride override(check, caution);
    EXPECT_FALSE(check.IsLogging());
    EXPECT_EQ(check.CurrentRecord(), nullptr);
}

TEST(GrDefaultLoggingTest, BeginsAnewInAnotherDatabase) {
    GTestDocument document(GMakePageText(kLine));
    GrTestCheck check;
    for (int i = 0; i < 2; ++i) {
        GrReportDatabase database;
        EXPECT_EQ(PrintEntry(check.CheckDocument(database, *document), "Name"), "(Line)");
    }
    document->GetPage(0)->Accept(check);
    EXPECT_EQ(check.GetFindingCount(), 2);
}

TEST(GrParamDictTest, KeepsAVisitorsSettingsInEveryForm) {
    const GTestModel model;
    const GADoc doc = GADoc::GetDefault();
    GrTestCheck check;
    check.SetWarningLevel(GrWarningLevel::kEnforce);
    check.SetAllowSignOff(true);
    for (const bool isCompactText : {false, true}) {
        const GADict dict(doc, GAStorage::Direct);
        GrParamDict settings(dict, doc, isCompactText, isCompactText);
        check.WriteSettings(settings);
        settings.PutIntArray(62, {1, -5});
        EXPECT_EQ(GrPrint(dict),
                  isCompactText ? "<</u0Q (3) /v0Q (2) /w0Q (1)>>" : "<</100000 3 /100001 2 /100002 true /62 [1 -5]>>");
        GArray<int32_t> list;
        EXPECT_EQ(settings.GetIntArray(62, list), !isCompactText);
        EXPECT_EQ(list, isCompactText ? GArray<int32_t>() : (GArray<int32_t>{1, -5}));

        settings.PutInt(GOVisitorDefaultLogging::kFailureWarningLevelSetting, 99);
        GrTestCheck other;
        other.ReadSettings(settings);
        EXPECT_EQ(other.GetWarningLevel(), GrWarningLevel::kEnforce);
        EXPECT_EQ(other.GetFailureWarningLevel(), GrWarningLevel::kCaution);
        EXPECT_TRUE(other.GetAllowSignOff());
    }
}

}  // namespace
