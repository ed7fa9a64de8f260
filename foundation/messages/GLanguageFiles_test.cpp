#include "foundation/messages/GLanguageFiles.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "foundation/containers/GArray.h"
#include "foundation/messages/GStringTables.h"

namespace {

class GLanguageFilesTest : public testing::Test {
  protected:
    void SetUp() override {
        GStringTablesTerminate();
        std::filesystem::create_directory(folder_);
        files_ = {GPathName(folder_.c_str()), "APP", 10, 12, 2, true};
    }
    void TearDown() override {
        GStringTablesTerminate();
        std::filesystem::remove_all(folder_);
    }
    void Write(const char* name, const char* text) { std::ofstream(folder_ / name) << text; }

    std::filesystem::path folder_ = std::filesystem::temp_directory_path() / ("languages" + std::to_string(getpid()));
    GLanguageFiles files_;
};

TEST_F(GLanguageFilesTest, KnowsThemByTheirNames) {
    const struct {
        const char* name;
        bool isFile;
    } cases[] = {{"App10frfr.LNG", true},  {"APP12 frFR.lng", true},  {"APP13frFR.LNG", false}, {"APP1frFR.LNG", false},
                 {"APP10deDE.LNG", false}, {"XAPP10frFR.LNG", false}, {"APP10frFR.txt", false}, {"APP10.LNG", false}};
    for (const auto& c : cases) EXPECT_EQ(GIsLanguageFile(GPathName(c.name), files_, "frFR"), c.isFile) << c.name;
    files_.prefix = "App";
    EXPECT_FALSE(GIsLanguageFile(GPathName("App10frFR.LNG"), files_, "frFR"));
}

TEST_F(GLanguageFilesTest, ReadsALanguageWhenItIsAskedFor) {
    Write("APP10frFR.LNG", "StringTable French UTF8Encoding\nString 921032, \"Francais\"\nString 1, \"un\"\n");
    Write("APP10deDE.LNG", "StringTable deDE UTF8Encoding\nString 1, \"eins\"\n");
    Write("APP11xx.LNG", "nothing");
    EXPECT_FALSE(GSetCurrentLanguage("frFR"));
    GSetLanguageFiles(files_);
    EXPECT_TRUE(GSetCurrentLanguage("frFR"));
    EXPECT_EQ(GGetString(1), "un");
    EXPECT_FALSE(GSetCurrentLanguage("xx"));
    GArray<GString> languages = GGetAvailableLanguages();
    EXPECT_EQ(languages.GetCount(), 3);
    EXPECT_TRUE(languages.Contains("deDE"));
    GPathName french(files_.folder);
    french.AppendComponent("APP10frFR.LNG");
    EXPECT_EQ(GLanguageList::GetGlobal().FindOrAdd(french).nameInRomanScript, "Francais");
}

}  // namespace
