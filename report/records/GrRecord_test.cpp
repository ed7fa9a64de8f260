#include "report/records/GrRecord.h"

#include <gmock/gmock.h>

#include "model/document/GTestDocument.h"
#include "pdf/objects/GAException.h"
#include "report/GrTestCheck.h"

namespace {

using testing::HasSubstr;

// The configuration is object 10, and wants the variables "Instances" and "A". Further objects begin with number 11.
class GrRecordTest : public testing::Test {
  protected:
    GrRecordCollection& Read(const std::string& records, const std::string& objects = "") {
        records_.reset();
        const GTestFile file(GMakeTestPdf("1 0 obj << /Type /Catalog /Records [" + records + R"(] >> endobj
            10 0 obj << /Type /Configuration /ConfigID 41 /WarningLevel /Loud
                        /Context << /Type /Context /StringID 8999980 /enUS (%A% %Fixed%) /xxXX (?) >>
                        /Constants << /Category /Fix /Fixed 1 >> >> endobj )" +
                                          objects + " trailer << /Root 1 0 R >>"));
        const GODocument document(file.GetPath());
        const GAObject stored = document.GetGADoc().GetCatalog().Get(GNameKey("Records"));
        records_ = std::make_unique<GrRecordCollection>(stored, database_);
        return *records_;
    }

    std::string Print(GrRecord& record, const char* key) {
        const GAObject stored = record.WriteToPDF(target_.GetDoc());
        return GrPrint(stored.IsNull() ? stored : stored.ToDict().Get(GNameKey(key)));
    }

    GTestModel model_;
    GrReportDatabase database_;
    GrTestTarget target_;
    std::unique_ptr<GrRecordCollection> records_;
};

TEST_F(GrRecordTest, ReadsAHandTypedRecordAndOutlivesItsFile) {
    GrRecordCollection& records = Read(R"(<< /Configuration 10 0 R /FirstObjectBBox [4 3 2 1]
        /LoggedVariables << /Instances [<< /Value 0 /IDs [1 2 3 1 4] >>] /Other 5
                            /A [<< /Value (x) /IDs [1 2] >> 7 << /Value (gone) /IDs [] >> << /IDs [4 9] >>] >>
        /UnLoggedIDs [2 20 21] /ReLoggedIDs [21 22] >>)");
    ASSERT_EQ(records.GetRecords().size(), 1u);
    GrRecord& record = *records.GetRecords().front();
    EXPECT_EQ(record.GetConfiguration().GetRecordType(), GrRecordType::kFix);
    records.ResolveIDs();
    EXPECT_EQ(GrPrint(record.WriteToPDF(target_.GetDoc())),
              "<</Configuration <</AllowSignOff false /ConfigID 41 /Constants <</Category /Fix /Fixed 1>> "
              "/Context <</StringID 8999980 /Type /Context /enUS (%A% %Fixed%) /xxXX (?)>> /Type /Configuration "
              "/WarningLevel /Unknown>> /FirstObjectBBox [2 1 4 3] "
              "/LoggedVariables <</A [<</IDs [1] /Value (x)>> <</IDs [4]>>] /Instances [<</IDs [1 4] /Value 0>>]>> "
              "/ReLoggedIDs [22] /UnLoggedIDs [20]>>");
}

TEST_F(GrRecordTest, KeepsTheBoxOfTheFirstObjectThatStays) {
    GrRecord& record = database_.GetRecord(Read("<< /Configuration 10 0 R >>").GetRecords()[0]->GetConfiguration());
    const auto log = [&](const char* name, double value, int32_t object) {
        record.LogValue(GNameKey(name), std::make_unique<GrValueNumber>(value),
                        std::make_unique<GrContentObjectID>(object), {0, 0, 1.0 * object, 1});
    };
    EXPECT_EQ(Print(record, "Configuration"), "null");
    EXPECT_FALSE(database_.IsChanged());
    for (int32_t object : {1, 2, 3, 3, 4}) log("Instances", 0, object);
    for (int32_t object : {2, 3, 4}) log("A", NAN, object);
    EXPECT_TRUE(database_.IsChanged());
    EXPECT_TRUE(record.UnlogID(GrContentObjectID(2)));
    EXPECT_FALSE(record.UnlogID(GrContentObjectID(2)));
    EXPECT_EQ(Print(record, "FirstObjectBBox"), "[0 0 3 1]");
    EXPECT_THAT(Print(record, "LoggedVariables"), HasSubstr("/Instances [<</IDs [3 4] /Value 0>>]"));
    EXPECT_EQ(record.GetValues(GNameKey("A")).size(), 2u);
}

TEST_F(GrRecordTest, WritesAConfigurationOncePerDocumentUntilItChanges) {
    GrRecordConfiguration& configuration =
        Read("<< /Configuration 11 0 R >>",
             "11 0 obj << /Context << /StringID -1 >> /Constants << >> /ConfigID 2 /UpdateConfig 10 0 R >> endobj")
            .GetRecords()[0]
            ->GetConfiguration();
    const GADict written = configuration.WriteToPDF(target_.GetDoc());
    EXPECT_EQ(configuration.WriteToPDF(target_.GetDoc()), written);
    EXPECT_EQ(&database_.GetConfigurationPool().ReadConfiguration(written), &configuration);
    EXPECT_EQ(configuration.GetUpdateConfiguration()->WriteToPDF(target_.GetDoc()),
              written.Get(GNameKey("UpdateConfig")));
    configuration.GetConstants().SetValue(GNameKey("New"), std::make_unique<GrValueBool>(true));
    EXPECT_THAT(GrPrint(configuration.WriteToPDF(target_.GetDoc())), HasSubstr("/Constants <</New true>>"));
    configuration.GetContext().SetStringID(8999981);
    EXPECT_THAT(GrPrint(configuration.WriteToPDF(target_.GetDoc())), HasSubstr("/StringID 8999981"));
}

std::string Repeat(const std::string& text, int count) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
}

struct Damage {
    const char* name;
    std::string records;
    std::string objects = "";
};
void PrintTo(const Damage& c, std::ostream* out) {
    *out << c.name;
}

class GrDamagedRecordTest : public GrRecordTest, public testing::WithParamInterface<Damage> {};

TEST_P(GrDamagedRecordTest, Fails) {
    EXPECT_THROW(Read(GetParam().records, GetParam().objects), GAExWrongObjectType);
}

INSTANTIATE_TEST_SUITE_P(
    , GrDamagedRecordTest,
    testing::Values(
        Damage{"NoDictionary", "5"}, Damage{"NoConfiguration", "<< >>"},
        Damage{"NoConfigID", "<< /Configuration << /Context << /StringID 1 >> /Constants << >> >> >>"},
        Damage{"NoIDs", "<< /Configuration 10 0 R /LoggedVariables << /A [<< /Value 1 >>] >> >>"},
        Damage{"UpdatesItself", "<< /Configuration 11 0 R >>",
               "11 0 obj << /Context << /StringID 1 >> /Constants << >> /ConfigID 1 /UpdateConfig 11 0 R >> endobj"},
        Damage{"SharedListsMultiply", Repeat("11 0 R ", 1000),
               "11 0 obj << /Configuration 10 0 R /LoggedVariables << /A [" + Repeat("12 0 R ", 1000) +
                   "] >> >> endobj 12 0 obj << /IDs [" + Repeat("<< >> ", 1000) + "] >> endobj"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
