#include "fonts/access/finding/GFFileManager.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <utime.h>

#include <filesystem>
#include <fstream>

#include "fonts/access/GFModule.h"
#include "fonts/access/finding/GFParsedStreamManagerFiles.h"
#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFGlyph.h"
#include "fonts/formats/cmaps/GFCMapCID.h"
#include "platform/files/TestFolder.h"

namespace {

namespace fs = std::filesystem;

const fs::path kOpenType = "/usr/share/fonts/opentype/urw-base35";

std::string CMap(const std::string& name, const std::string& more) {
    return "/CMapName /" + name + " def 1 begincodespacerange <00> <FF> endcodespacerange " + more;
}

class FontFolders : public TestFolder {
  protected:
    FontFolders() {
        fs::create_directories(folder / "Fonts/inner");
        fs::create_directory(folder / "CMaps");
        fs::copy(kOpenType / "NimbusSans-Bold.otf", folder / "Fonts/inner/a.otf");
        Write("CMaps/Base-H", CMap("Base-H", "1 begincidrange <20> <7E> 1 endcidrange"));
        Write("CMaps/Base-V", CMap("Base-V", "/WMode 1 def /Base-H usecmap 1 begincidchar <41> 900 endcidchar"));
        Write("CMaps/Broken-H", CMap("Broken-H", "/Missing usecmap 1 begincidchar <41> 9 endcidchar"));
        Write("CMaps/Circle", CMap("Circle", "/Circle usecmap 1 begincidchar <41> 9 endcidchar"));
    }
    std::unique_ptr<GFFileManager> Open(bool readOnly = false) {
        auto files = std::make_unique<GFFileManager>();
        files->UseCache(Path("cache"), readOnly);
        files->AddFolder(Path("CMaps"));
        files->AddFolder(Path("Fonts"));
        return files;
    }
    GPathName Path(const char* name) { return GPathName((folder / name).c_str()); }
    static bool Has(GFFileManager& files, const char* name) {
        GSharedObject<GFFileInfo> info;
        return files.FindFont(name, GFKinds::Get().font, info, true);
    }

    fs::path folder = GetRoot();
};

}  // namespace

TEST_F(FontFolders, FindFontsByAllTheirNamesAndKinds) {
    const auto files = Open();
    const GFKinds& kinds = GFKinds::Get();
    GSharedObject<GFFileInfo> info;
    for (const char* name : {"NimbusSans-Bold", "nimbus sans,bold", "Nimbus_Sans Bold"}) {
        EXPECT_TRUE(files->FindFont(name, kinds.font, info, false)) << name;
    }
    EXPECT_TRUE(files->FindFont("NimbusSans-Bold", kinds.fontOTFCFF, info, false));
    EXPECT_TRUE(files->ContainsInfo(*info));
    EXPECT_FALSE(files->FindFont("NimbusSans-Bold", kinds.fontType1, info, false));
    EXPECT_FALSE(info);
    EXPECT_FALSE(files->FindFont("Base-H", kinds.font, info, false));
    EXPECT_TRUE(files->FindFont("Base-H", kinds.unknown, info, false));
}

TEST_F(FontFolders, NoticeWhatHappensToFiles) {
    const auto files = Open();
    EXPECT_TRUE(Has(*files, "NimbusSans-Bold"));
    const fs::path file = folder / "Fonts/inner/a.otf";
    fs::copy_file(kOpenType / "NimbusSans-Italic.otf", file, fs::copy_options::overwrite_existing);
    utimbuf later = {time(nullptr) + 60, time(nullptr) + 60};
    utime(file.c_str(), &later);
    EXPECT_FALSE(Has(*files, "NimbusSans-Bold"));
    EXPECT_TRUE(Has(*files, "NimbusSans-Italic"));
    fs::remove(file);
    EXPECT_FALSE(Has(*files, "NimbusSans-Italic"));
}

TEST_F(FontFolders, AreDescribedInACacheThatMayMoveOrBreak) {
    ASSERT_TRUE(Open()->Update());
    const fs::path moved = folder / "moved";
    fs::create_directory(moved);
    for (const char* name : {"Fonts", "CMaps", "cache"}) fs::rename(folder / name, moved / name);
    folder = moved;
    // A file without a font is only found when nobody looks into it.
    const fs::path font = folder / "Fonts/inner/a.otf";
    const auto date = fs::last_write_time(font);
    std::ofstream(font) << "no font";
    fs::last_write_time(font, date);
    EXPECT_TRUE(Has(*Open(true), "NimbusSans-Bold"));

    fs::copy_file(kOpenType / "NimbusSans-Bold.otf", font, fs::copy_options::overwrite_existing);
    const fs::path cache = folder / "cache";
    for (const char* text : {"", "#BEGINDICT\r\"FontInfoCacheVersion\" \"3\"\r#ENDDICT\r", "#BEGINDICT\r\"FontInfo"}) {
        std::ofstream(cache) << text;
        EXPECT_TRUE(Has(*Open(true), "NimbusSans-Bold")) << text;
        EXPECT_EQ(fs::file_size(cache), std::strlen(text)) << "read-only";
    }
}

// An installed cache is asked alone, but never for what changed behind its back.
TEST_F(FontFolders, AreNotReadWhileAReadOnlyCacheIsCurrent) {
    fs::copy_file(kOpenType / "P052-Roman.otf", folder / "Fonts/c.otf");
    ASSERT_TRUE(Open()->Update());
    const fs::path added = folder / "Fonts/inner/b.otf";
    const auto addFont = [&](fs::file_time_type::duration later) {
        fs::copy_file(kOpenType / "NimbusSans-Italic.otf", added, fs::copy_options::overwrite_existing);
        fs::last_write_time(added.parent_path(), fs::last_write_time(folder / "cache") + later);
    };
    addFont(std::chrono::seconds(-1));
    const auto files = Open(true);
    EXPECT_TRUE(Has(*files, "Nimbus Sans,Bold"));
    EXPECT_FALSE(Has(*files, "NimbusSans-Italic")) << "the folder was read";
    EXPECT_TRUE(files->Update());
    EXPECT_TRUE(Has(*files, "NimbusSans-Bold") && Has(*files, "NimbusSans-Italic"));

    addFont(std::chrono::milliseconds(1));
    EXPECT_TRUE(Has(*Open(true), "NimbusSans-Italic")) << "the folder is newer";
    fs::last_write_time(added.parent_path(), fs::last_write_time(folder / "cache"));
    fs::create_directory(folder / "More");
    fs::rename(added, folder / "More/b.otf");
    fs::last_write_time(added.parent_path(), fs::last_write_time(folder / "cache"));
    const auto more = Open(true);
    more->AddFolder(Path("More"));
    EXPECT_TRUE(Has(*more, "NimbusSans-Italic")) << "the cache doesn't know the folder";
    std::ofstream(folder / "cache", std::ios::app) << "#BEGINDICT\r\"File\" \"Fo";
    fs::copy_file(kOpenType / "NimbusSans-Italic.otf", added);
    fs::last_write_time(added.parent_path(), fs::last_write_time(folder / "cache"));
    EXPECT_TRUE(Has(*Open(true), "NimbusSans-Italic")) << "the end of the cache is missing";
}

TEST_F(FontFolders, AreFoundThroughACacheThatWasEdited) {
    fs::copy_file(kOpenType / "P052-Roman.otf", folder / "Fonts/c.otf");
    ASSERT_TRUE(Open()->Update());
    std::ifstream in(folder / "cache");
    std::string text(std::istreambuf_iterator<char>(in), {});
    text.insert(text.find("\"File\""), "\"Note\" \"" + std::string(30, 'x') + "\"\r");
    std::ofstream(folder / "cache") << text;
    const auto files = Open(true);
    EXPECT_TRUE(Has(*files, "NimbusSans-Bold") && Has(*files, "P052-Roman"));
}

TEST_F(FontFolders, ChainCMaps) {
    GFParsedStreamManagerFiles manager(Open());
    GFCMapCID cmap;
    int32_t cid = 0;
    ASSERT_TRUE(manager.FindCIDCMap("Base-V", cmap));
    EXPECT_EQ(cmap.GetWritingMode(), 1);
    EXPECT_TRUE(cmap.GetCID(GCharCode(uint8_t{0x41}), cid) && cid == 900);
    EXPECT_TRUE(cmap.GetCID(GCharCode(uint8_t{0x42}), cid) && cid == 35);
    EXPECT_TRUE(manager.FindCIDCMap("Base-V", cmap)) << "a second time";
    EXPECT_FALSE(manager.FindCIDCMap("Broken-H", cmap));
    EXPECT_EQ(cmap.GetName(), "Broken-H");
    EXPECT_FALSE(manager.FindCIDCMap("Circle", cmap));
}

TEST_F(FontFolders, OpenEachFontOnceWhileItIsUsed) {
    GFParsedStreamManagerFiles manager(Open());
    GFFont font;
    GFFont again;
    ASSERT_TRUE(manager.Find("NimbusSans-Bold", GFKinds::Get().font, font, false));
    ASSERT_TRUE(manager.Find("Nimbus Sans Bold", GFKinds::Get().font, again, false));
    EXPECT_TRUE(font.IsSame(again));
}

TEST_F(FontFolders, OpenAFontWhoseMetricsAreDamaged) {
    fs::copy_file("/usr/share/fonts/type1/urw-base35/C059-Roman.t1", folder / "Fonts/c.t1");
    Write("Fonts/c.afm", "no metrics");
    GFParsedStreamManagerFiles manager(Open());
    GFFont font;
    ASSERT_TRUE(manager.Find("C059-Roman", GFKinds::Get().font, font, false));
    EXPECT_GT(font.GetGlyphCount(), 0);
}

TEST(GFCachePSMFDefault, KeepsTenThatNobodyUses) {
    GFCachePSMFDefault cache;
    std::vector<GSharedObject<GFFileInfo>> files(13);
    GFParsedStream held;
    for (size_t i = 0; i < files.size(); ++i) {
        files[i] = GMakeShared<GFFileInfo>();
        const GFParsedStream stream(new GFParsedStreamImp);
        cache.Store(files[i], stream);
        if (i == 0) held = stream;
        if (i == 2) {
            EXPECT_TRUE(cache.Find(*files[1]));
        }
    }
    std::string kept;
    for (const auto& file : files) kept += cache.Find(*file) ? 'y' : 'n';
    EXPECT_EQ(kept, "yynyyyyyyyyyy") << "the first is in use, the second was asked for after the third";
}

TEST(GFInitialize, MayBeRepeatedWhileFontsLive) {
    GFFont font;
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(GFInitialize());
        EXPECT_EQ(GFException(kGFNotCFF).GetMessageText(), "font format is not CFF");
        font = GFFont(GFParsedStream(GPathName((kOpenType / "NimbusSans-Bold.otf").c_str())));
        GFTerminate();
    }
    EXPECT_GT(font.GetGlyph(40).GetAdvanceWidth(), 0);
}
