#include "report/texts/GrRecordContext.h"

#include <gtest/gtest.h>

#include "model/document/GTestDocument.h"
#include "report/GrTestCheck.h"

namespace {

struct Template {
    const char* name;
    const char* text;
    const char* calls;
};
void PrintTo(const Template& c, std::ostream* out) {
    *out << c.name;
}

class GrContextParserTest : public testing::TestWithParam<Template>, public GrContextParserClient {
  public:
    void OnText(const GString& text) override { calls_ += "'" + GrToUTF8(text) + "'"; }
    void OnVariable(GNameKey name, std::unique_ptr<GrValueGroup> group) override {
        const bool isAll = dynamic_cast<GrGroupAll*>(group.get()), isOne = dynamic_cast<GrGroupOne*>(group.get());
        calls_ += std::string(name.GetBuffer().GetView()) + (isOne ? "=one " : isAll ? "=all " : "=range ");
    }

  protected:
    GTestModel model_;
    std::string calls_;
};

TEST_P(GrContextParserTest, TellsTextsAndVariables) {
    GrParseContextString(GetParam().text, *this);
    EXPECT_EQ(calls_, GetParam().calls);
}

INSTANTIATE_TEST_SUITE_P(
    , GrContextParserTest,
    testing::Values(Template{"Empty", "", ""}, Template{"One", "Found %Count% fonts", "'Found 'Count=one ' fonts'"},
                    Template{"Selectors", "%[...]X%%[]Y_1", "X=range Y_1=all "},
                    Template{"LaterSelector", "%[...][]X%", "X=all "},
                    Template{"PercentSign", "100%% sure", "'100% sure'"}, Template{"LoneSign", "%A.%", "A=one '.'"},
                    Template{"DotSkipsTheBracket", "a%[.]X%", "'a'"}, Template{"DotAtTheEnd", "%[.", ""}),
    [](const auto& test) { return test.param.name; });

TEST(GrRecordContextTest, FramesItsMessageAndFindsTheVariables) {
    const GTestModel model;
    GSetString("enUS", 9'000'010, "%[...]X% %[]X%");
    GSetString("enUS", 9'000'011, "A %Context% %B%");
    GSetString("enUS", 9'000'012, "C %Context% D");
    GrRecordContext context;
    context.SetStringID(9'000'010);
    context.SetExtensionIDs({9'000'011, 9'000'012});
    EXPECT_EQ(GrToUTF8(context.GetText(false)), "A C %[...]X% %[]X% D %B%");
    EXPECT_EQ(context.GetVariableNames(), (GArray<GNameKey>{GNameKey("X"), GNameKey("B"), GNameKey("Instances")}));
    EXPECT_TRUE(dynamic_cast<GrGroupRange*>(context.GetVariables().Find(GNameKey("X"))->get()));

    const GADict stored = context.WriteToPDF(GADoc::GetDefault());
    EXPECT_EQ(GrPrint(stored),
              "<</ExtensionID <</StringID 9000011 /Type /StringID /enUS (A %Context% %B%)>> "
              "/ExtensionID1 <</StringID 9000012 /Type /StringID /enUS (C %Context% D)>> "
              "/StringID 9000010 /Type /Context /enUS (%[...]X% %[]X%)>>");
    EXPECT_TRUE(GrRecordContext(stored).Equals(context));
    GSetString("enUS", 9'000'010, "Reworded");
    EXPECT_FALSE(GrRecordContext(stored).Equals(context));
}

TEST(GrRecordContextTest, SpeaksTheCurrentLanguage) {
    GTestDocument file("1 0 obj << /StringID 8999990 /enUS (one) /deDE (eins) >> endobj trailer << /Root 1 0 R >>");
    GSetString("enUS", 9'000'020, "two");
    GSetString("deDE", 9'000'020, "zwei");
    ASSERT_TRUE(GSetCurrentLanguage("deDE"));
    GrRecordContext context(file->GetGADoc().GetCatalog());
    EXPECT_EQ(GrToUTF8(context.GetText(false)), "eins");
    EXPECT_EQ(GrToUTF8(context.GetText(true)), "one");
    const GADoc& doc = file->GetGADoc();
    EXPECT_EQ(GrPrint(context.WriteToPDF(doc)), "<</StringID 8999990 /Type /Context /deDE (eins) /enUS (one)>>");
    context.SetStringID(9'000'020);
    EXPECT_EQ(GrPrint(context.WriteToPDF(doc)), "<</StringID 9000020 /Type /Context /deDE (zwei) /enUS (two)>>");

    EXPECT_EQ(GrPrint(GrValueStringID(9'000'020).WriteToPDF(doc)),
              "<</StringID 9000020 /Type /StringID /deDE (zwei) /enUS (two)>>");
    GrValueStringID message(0);
    message.ReadFromPDF(doc.GetCatalog());
    EXPECT_EQ(GrToUTF8(message.GetText()), "eins");
    GSetCurrentLanguage("enUS");
    EXPECT_EQ(GrToUTF8(message.GetText()), "one");
}

}  // namespace
