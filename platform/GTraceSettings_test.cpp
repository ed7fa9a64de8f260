#include "platform/GTraceSettings.h"

#include "platform/files/TestFolder.h"

using GTraceSettingsTest = TestFolder;

TEST_F(GTraceSettingsTest, ReadsDefaultsAndCategories) {
    const auto block = [](const std::string& name, const std::string& pairs) {
        return "\"" + name + "\"\r#BEGINDICT\r" + pairs + "#ENDDICT\r";
    };
    GTraceSettings settings;
    EXPECT_FALSE(settings.log);
    settings.Load(Write("settings", "#BEGINPREFS\r" +
                                        block("Defaults",
                                              "\"Log\" \"true\"\r\"LogDetail\" \"1\"\r\"LogAssert\" \"1\"\r"
                                              "\"LogTime\" \"yes\"\r\"LogLocation\" \"0\"\r"
                                              "\"Indent\" \"--\"\r") +
                                        block("fileDE", "") + block("fileAS", "\"Assert\" \"TRUE\"\r") +
                                        block("x", "\"Log\" \"FALSE\"\r") + "#ENDPREFS\r"));
    EXPECT_TRUE(settings.log);
    EXPECT_TRUE(settings.logTime);
    EXPECT_FALSE(settings.logLocation);
    EXPECT_EQ(settings.indent, "--");
    EXPECT_EQ(settings.prefix, " *** ");
    ASSERT_EQ(settings.categories.GetCount(), 3);
    EXPECT_EQ(*settings.categories.Find("fileDE"), 1);
    EXPECT_EQ(*settings.categories.Find("fileAS"), 3);
    EXPECT_EQ(*settings.categories.Find("x"), 0);
}
