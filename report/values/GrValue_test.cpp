// Values, groups and identifiers in their stored forms, typed here by hand, and as texts.

#include <gtest/gtest.h>

#include "foundation/GPreferences.h"
#include "model/document/GTestDocument.h"
#include "pdf/objects/GAException.h"
#include "report/GrTestCheck.h"
#include "report/store/GrReader.h"
#include "report/texts/GrMessages.h"
#include "report/texts/GrReportItemString.h"
#include "report/texts/GrValueSupport.h"
#include "report/values/GrValueFileInfo.h"
#include "report/values/GrValueGroup.h"
#include "visitors/GHashRect.h"

namespace {

// The object under "X" in a file's catalog; further objects begin with number 10.
class Stored {
  public:
    explicit Stored(const std::string& text, const std::string& objects = "")
        : document_("1 0 obj << /Type /Catalog /X " + text + " >> endobj\n" + objects + "\ntrailer << /Root 1 0 R >>") {
    }
    GADoc GetDoc() { return document_->GetGADoc(); }
    GAObject Get() { return GetDoc().GetCatalog().Get(GNameKey("X")); }

  private:
    GTestDocument document_;
};

void SetMessages() {
    const std::pair<int32_t, const char*> messages[] = {{kGrMessageOccurrences, "%1 times"},
                                                        {kGrMessageOccurrencesInInstances, "%1 on pages %2"},
                                                        {kGrMessageOccurrencesInInstance, "%1 on page %2"},
                                                        {kGrMessageTrue, "yes"},
                                                        {kGrMessageFalse, "no"},
                                                        {5201063, "is not"},
                                                        {kGrMessageArea, "%1 sq %2"}};
    for (const auto& [id, text] : messages) GSetString("enUS", uint32_t(id), text);
}

std::string GetText(const GrValue& value, int32_t precision = GrValueSupport::kAutomaticPrecision) {
    GString text;
    GrValueSupport::ToText(value, text, precision);
    return GrToUTF8(text);
}

std::string GetText(const GrValueGroup& group) {
    GString text = "stale";
    group.ToText(text);
    return GrToUTF8(text);
}

struct Form {
    const char* name;
    const char* stored;
    int32_t type;
    const char* text = "";
    const char* written = nullptr;  // where that is another form than the one that was read
};
void PrintTo(const Form& c, std::ostream* out) {
    *out << c.name;
}

std::string GetName(const testing::TestParamInfo<Form>& info) {
    return info.param.name;
}

class GrStoredFormTest : public testing::TestWithParam<Form> {
  protected:
    static constexpr const char* kObjects =
        "10 0 obj << /Subtype /Form /BBox [0 0 1 1] /Length @ >> stream\n0 0 1 1 re f\nendstream endobj";

    GrStoredFormTest() { SetMessages(); }

    void ExpectWritten(const GAObject& written) {
        Stored expected(GetParam().written ? GetParam().written : GetParam().stored, kObjects);
        EXPECT_EQ(GrPrint(written), GrPrint(expected.Get()));
    }

    Stored stored_{GetParam().stored, kObjects};
    Stored target_{"null"};
};

using GrValueFormTest = GrStoredFormTest;

TEST_P(GrValueFormTest, IsReadShownAndWritten) {
    const std::unique_ptr<GrValue> value = GrReadValue(stored_.Get());
    EXPECT_EQ(value->GetType(), GetParam().type);
    EXPECT_EQ(GetText(*value), GetParam().text);
    const std::unique_ptr<GrValue> clone = value->Clone();
    EXPECT_TRUE(clone->Equals(*value));
    EXPECT_EQ(clone->Hash(), value->Hash());
    EXPECT_FALSE(clone->Less(*value));
    EXPECT_FALSE(value->Equals(GrValueNumber(-77)));
    const GAObject written = clone->WriteToPDF(target_.GetDoc());
    ExpectWritten(written);
    EXPECT_TRUE(GrReadValue(written)->Matches(*value));
}

INSTANTIATE_TEST_SUITE_P(
    , GrValueFormTest,
    testing::Values(
        Form{"Empty", "null", kGrValueEmpty}, Form{"Number", "12.5", kGrValueNumber, "12.5"},
        Form{"LargeNumber", "3000000000.0", kGrValueNumber, "3000000000"},
        Form{"String", "<FEFF0416>", kGrValueString, "\xD0\x96"}, Form{"Bool", "true", kGrValueBool, "yes"},
        Form{"Buffer", "/A#20B", kGrValueBuffer, "A B"},
        Form{"StringID", "<< /Type /StringID /StringID 8999999 /enUS (Kept) >>", kGrValueStringID, "Kept"},
        Form{"Rect", "<< /Type /Rect /Coordinates [10 20 5 8.5] >>", kGrValueRect, "(5, 8.5, 10, 20)",
             "<< /Type /Rect /Coordinates [5 8.5 10 20] >>"},
        Form{"Comparator", "<< /Type /Comparator /Comparator /!= >>", kGrValueComparator, "is not"},
        Form{"UnknownComparator", "<< /Type /Comparator /Comparator /=! >>", kGrValueComparator, "",
             "<< /Type /Comparator /Comparator /Unknown >>"},
        Form{"Table", "<< /Type /Table /Values [1 null (b) false] >>", kGrValueTable, "1, b, no"},
        Form{"TableOfTablesAndUnits",
             "<< /Type /Table /Values [<< /Type /Table /Values [1 2] >> << /Type /Table /Values [] >> "
             "<< /Type /WithUnit /Value 3 >>] >>",
             kGrValueTable, "1, 2, 3 pt"},
        Form{"Size", "<< /Type /Size /Coordinates [842 595] >>", kGrValueSize, "(842, 595)"},
        Form{"DeviceSpace",
             "<< /Type /ColorSpace /ColorSpace /DeviceRGB /Name << /Type /StringID /StringID 8999998 /enUS (RGB) >> >>",
             kGrValueColorSpace, "RGB"},
        Form{"IndexedSpace",
             "<< /Type /ColorSpace /ColorSpace [/Indexed /DeviceGray 1 (ab)] "
             "/Name << /Type /StringID /StringID 8999998 /enUS (Two) >> >>",
             kGrValueColorSpace, "Two"},
        Form{"NoSpace", "<< /Type /ColorSpace /Name << /Type /StringID /StringID 8999998 /enUS (?) >> >>",
             kGrValueColorSpace, "?"},
        Form{"ObjectInfo", "<< /Type /ObjInfo /BBox [-1000000000 0.5 612 1000000000] >>", kGrValueObjectInfo,
             "NegInf 0.5 612 PosInf"},
        Form{"ObjectInfoWithoutBox", "<< /Type /ObjInfo >>", kGrValueObjectInfo, "0 0 0 0"},
        Form{"FileInfo",
             "<< /Type /FileInfo /NumberOfPages 3 /Major 1 /Minor 7 /UniqueID [(a) (b)] /DIPath (/x/y.pdf) "
             "/CreationDate (c) /ModDate (m) /Producer (p) /Creator (r) /Author (u) /Title (t) /Subject (s) "
             "/Keywords (k) /Trapped /False /RelativeDIPath (y.pdf) /WasRepairedOnOpen true /IsLinearized false "
             "/HasThumbnails (true) /LeftToRightReading true /HasJobTicket false /Encryption 4000000000.0 "
             "/Permissions -44 /PrinergyTrapped 2 >>",
             kGrValueFileInfo, "y.pdf"},
        Form{"FileInfoOfWrongTypes", "<< /Type /FileInfo /Major 1.5 /HasThumbnails /true /Title 1 >>", kGrValueFileInfo,
             "",
             "<< /Type /FileInfo /NumberOfPages 0 /Major -1 /Minor -1 /UniqueID [() ()] /DIPath () /Trapped /Unknown "
             "/WasRepairedOnOpen false /IsLinearized false /HasThumbnails (latent) /LeftToRightReading false "
             "/HasJobTicket false /Encryption 0 /Permissions 0 /PrinergyTrapped 0 >>"},
        Form{"WithUnit", "<< /Type /WithUnit /Value 72 >>", kGrValueWithUnit, "72 pt"},
        Form{"WithUnitOfNothing", "<< /Type /WithUnit >>", kGrValueWithUnit, " pt"},
        Form{"ReportItemString",
             "<< /Type /ReportItemString /Context << /Type /Context /StringID 8999997 /enUS (%[]A% are 100%% %B%.) >> "
             "/VariableGroups << /A << /Type /GroupAll /AllValues [2 1] >> >> >>",
             kGrValueReportItemString, "1, 2 are 100% ."},
        Form{"ViewingMode", "<< /Type /ViewingMode /ViewingMode 10 0 R >>", kGrValueViewingMode},
        Form{"InkCoverage", "<< /Type /InkCoverage /Area 100 /Names [(Cyan) (Gold)] /Levels [25 3] >>",
             kGrValueInkCoverage, "Area=100 sq pt; Cyan=25 sq pt; Gold=3 sq pt"},
        Form{"PlainKindAsDictionary", "<< /Type /Number >>", kGrValueEmpty, "", "null"},
        Form{"Array", "[1]", kGrValueEmpty, "", "null"}),
    GetName);

using GrGroupFormTest = GrStoredFormTest;

TEST_P(GrGroupFormTest, IsReadShownAndWritten) {
    const std::unique_ptr<GrValueGroup> group = GrReadValueGroup(stored_.Get())->Clone();
    EXPECT_EQ(GetText(*group), GetParam().text);
    ExpectWritten(group->WriteToPDF(target_.GetDoc()));
}

INSTANTIATE_TEST_SUITE_P(
    , GrGroupFormTest,
    testing::Values(
        Form{"All", "<< /Type /GroupAll /AllValues [3 (b) 1 () (a)] >>", 0, "1, 3, a, b"},
        Form{"AllOfNothing", "<< /Type /GroupAll /AllValues [] >>", 0, "<MISSING VALUE!!>"},
        Form{"Instances", "<< /Type /GroupInstances /Occurrences 5 /Range (0-3,5) >>", 0, "5 on pages 1-3,5"},
        Form{"OneInstance", "<< /Type /GroupInstances /Occurrences 2 /Range (0,4) >>", 0, "2 on page 4"},
        Form{"NoInstance", "<< /Type /GroupInstances /Occurrences 2 /Range (0) >>", 0, "2 times"},
        Form{"NoInstanceOnce", "<< /Type /GroupInstances /Occurrences 1 /Range (0) >>", 0},
        Form{"ManyRanges", "<< /Type /GroupInstances /Occurrences 11 /Range (1,3,5,7,9,11,13,15,17,19,57) >>", 0,
             "11 on pages 1...57"},
        Form{"One", "<< /Type /GroupOne /Value (x) >>", 0, "x"},
        Form{"OneOfNothing", "<< /Type /GroupOne >>", 0, "<MISSING VALUE!!>"},
        Form{"Range", "<< /Type /GroupRange /LowestValue 2 /HighestValue 9 >>", 0, "2...9"},
        Form{"RangeOfEqualValues", "<< /Type /GroupRange /LowestValue 5 /HighestValue 5 >>", 0, "5"},
        Form{"Unknown", "<< /Type /GroupSome >>", 0, "", "null"}),
    GetName);

using GrObjectIDFormTest = GrStoredFormTest;

TEST_P(GrObjectIDFormTest, IsReadAndWritten) {
    const std::unique_ptr<GrObjectID> id = GrReadStoredObjectID(stored_.Get());
    EXPECT_EQ(id->GetType(), GetParam().type);
    const GAObject written = id->Clone()->WriteToPDF(target_.GetDoc());
    ExpectWritten(written);
    const std::unique_ptr<GrObjectID> again = GrReadStoredObjectID(written);
    EXPECT_TRUE(again->Equals(*id));
    EXPECT_EQ(again->GetKey(), id->GetKey());
    EXPECT_FALSE(id->Equals(GrAnyObjectID(77)));
}

constexpr const char* kAnyObject0 = "<< /Type /AnyObjectID /Index 0 >>";

INSTANTIATE_TEST_SUITE_P(
    , GrObjectIDFormTest,
    testing::Values(Form{"Any", "<< /Type /AnyObjectID /Index 4 >>", kGrAnyObjectID},
                    Form{"Content", "7", kGrContentObjectID},
                    Form{"Annotation", "<< /Type /AnnotID /Rect [1 2 3 4] /Index 1 /AnnotType 2 >>", kGrAnnotationID},
                    Form{"Page", "<< /Type /PageID /PageIndex 3 >>", kGrPageID},
                    Form{"Document", "<< /Type /DocID >>", kGrDocumentID},
                    Form{"Removed", "<< /Type /RemContObjID /BBox [1 2 3 4] /RemovedID 9 >>",
                         kGrRemovedContentObjectID},
                    Form{"Unique", "<< /Type /UniqueID /UniqueID 2 /ObjectID 5 >>", kGrUniqueObjectID},
                    Form{"Area", "<< /Type /Area /Area [[0 0 1 1] [2 2 3 4]] /AreaID 6 >>", kGrAreaID},
                    Form{"ReportID", "<< /Type /ReportID >>", kGrAnyObjectID, "", kAnyObject0},
                    Form{"Null", "null", kGrAnyObjectID, "", kAnyObject0}),
    GetName);

TEST(GrValueTest, RefusesKnownKindsThatLackAnEntry) {
    for (const char* text : {"<< /Type /Rect >>", "<< /Type /Size /Coordinates [1] >>", "<< /Type /Table /Values 1 >>",
                             "<< /Type /StringID /StringID 1 >>", "<< /Type /ColorSpace /ColorSpace /DeviceRGB >>",
                             "<< /Type /InkCoverage /Area 1 /Names [(a)] /Levels [] >>", "<< /Type /ViewingMode >>",
                             "<< /Type /ReportItemString /Context << >> /VariableGroups << >> >>"}) {
        Stored stored(text);
        EXPECT_THROW(GrReadValue(stored.Get()), GAExWrongObjectType) << text;
    }
}

TEST(GrValueTest, WhatContainsItselfEnds) {
    Stored chain("10 0 R", "10 0 obj << /Type /WithUnit /Value 10 0 R >> endobj");
    EXPECT_EQ(GetText(*GrReadValue(chain.Get())), " pt");
    Stored id("10 0 R", "10 0 obj << /Type /UniqueID /UniqueID 1 /ObjectID 10 0 R >> endobj");
    EXPECT_EQ(GrReadStoredObjectID(id.Get())->GetType(), kGrUniqueObjectID);
    Stored tree("10 0 R", "10 0 obj << /Type /Table /Values [10 0 R 10 0 R 10 0 R] >> endobj");
    EXPECT_EQ(GrReadValue(tree.Get())->GetType(), kGrValueEmpty);
}

TEST(GrValueTest, TextsThatMultiplyFail) {
    std::string nested = "(0123456789)", many;
    for (int i = 0; i < 100; ++i) many += "%A%";
    for (int i = 0; i < 8; ++i) {
        nested = "<< /Type /ReportItemString /Context << /StringID -1 /enUS (" + many +
                 ") >> /VariableGroups << /A << /Type /GroupOne /Value " + nested + " >> >> >>";
    }
    Stored stored(nested);
    EXPECT_THROW(GetText(*GrReadValue(stored.Get())), GSimpleException);
}

TEST(GrValueTest, HashesNumbersBySignedBytes) {
    EXPECT_EQ(GHashDouble(1.0), 0x8f58d675u);
    EXPECT_EQ(GHashDouble(12.5), 0x8f9f0946u);
    EXPECT_EQ(GHashRect({-0.0, 0, 1, 12.5}), int32_t(0x8f58d675u ^ 0x8f9f0946u));
}

TEST(GrValueTest, ShowsLengthsInTheUsersUnit) {
    struct Inches : GPreferenceProvider {
        bool HasValue(const GBuffer&, const GBuffer& key) override { return key == "Unit"; }
        GString GetValue(const GBuffer&, const GBuffer&) override { return "in"; }
        void Save() override {}
    };
    const GTestModel model;
    SetMessages();
    GPreferences::AddProvider(std::make_unique<Inches>());
    const auto length = [](double points) { return GrValueWithUnit(std::make_unique<GrValueNumber>(points)); };
    EXPECT_EQ(GetText(length(72)), "1 in");
    EXPECT_EQ(GetText(length(71.99928)), "0.99999 in");
    EXPECT_EQ(GetText(length(72 * 12.34001)), "12.34 in");
    EXPECT_EQ(GetText(length(-72 * 12.34999)), "-12.35 in");
    EXPECT_EQ(GetText(length(100), 2), "1.39 in");
    EXPECT_EQ(GetText(length(NAN)), "0 in");
    EXPECT_EQ(GetText(GrValueWithUnit(std::make_unique<GrValueSize>(36, 144))), "(0.5, 2) in");
    EXPECT_EQ(GetText(GrValueSize(36, 144)), "(36, 144)");
    EXPECT_EQ(GetText(GrValueInkCoverage(2592, {})), "Area=0.5000 sq in");
    GPreferences::Terminate();
}

TEST(GrValueGroupTest, SumsUpWhatIsAdded) {
    const GTestModel model;
    SetMessages();
    GrValueTable table;
    for (double number : {2, 5}) table.Add(std::make_unique<GrValueNumber>(number));
    const GrValueNumber five(5), nine(9), nan(NAN);
    GrGroupAll all;
    GrGroupRange range;
    GrGroupInstances instances;
    GrGroupOne one;
    for (GrValueGroup* group : std::initializer_list<GrValueGroup*>{&all, &range, &instances, &one}) {
        group->Add(five, 0);
        group->Add(nine, 4);
        group->Add(table, 1);
    }
    EXPECT_EQ(GetText(all), "2, 5, 9");
    EXPECT_EQ(GetText(range), "2...9");
    EXPECT_EQ(GetText(instances), "4 on pages 1-2,5");
    EXPECT_EQ(GetText(one), "2, 5");
    EXPECT_TRUE(one.Accepts(table));
    EXPECT_FALSE(one.Accepts(five));

    // A clone owns what it came with, and borrows the rest.
    const std::unique_ptr<GrValueGroup> clone = all.Clone();
    const GrValueNumber three(3);
    for (const GrValue* value : {&nan, &nine, &three}) clone->Add(*value, 0);
    EXPECT_EQ(GetText(*clone), "2, 3, 5, 9, 0");
}

}  // namespace
