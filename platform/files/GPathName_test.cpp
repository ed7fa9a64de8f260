#include "platform/files/GPathName.h"

#include <string>
#include <utility>
#include <vector>

#include "platform/files/TestFolder.h"

using Cases = std::vector<std::pair<std::string, std::string>>;

TEST(GPathName, IsNormalised) {
    const Cases cases = {{"a/./b/../c/", "a/c"},
                         {"/..", "/.."},
                         {"/../a", "/../a"},
                         {"../a", "../a"},
                         {".", ""},
                         {"", ""},
                         {"/", "/"},
                         {"//", "/"},
                         {"a//b", "a//b"},
                         {"a/b/c/../..", "a"},
                         {"/.", "/"},
                         {"/a/..", "/"},
                         {"./a", "a"},
                         {".//a", "a"},
                         {"a/..//etc", "etc"},
                         {".a/..b", ".a/..b"}};
    for (const auto& [text, path] : cases) EXPECT_EQ(Text(GPathName(text.c_str())), path) << text;
}

TEST(GPathName, TakesAssignedTextInAnyEncodingAsItIs) {
    GString text = "/a/./x";
    text.MakeUnicode();
    GPathName path;
    path.AssignPathString(text);
    EXPECT_EQ(Text(path), "/a/./x");
}

TEST(GPathName, KeepsEveryByteOfAName) {
    // A character of four bytes, a decomposed one, and one of another encoding.
    for (const char* name : {"\xF0\x9F\x98\x80.pdf", "e\xCC\x81.pdf", "\xE9.pdf"}) {
        GPathName path = GPathName("/folder").Combine(name);
        EXPECT_EQ(Text(path), std::string("/folder/") + name);
        path.SetFileName(path.GetFileName());
        EXPECT_EQ(Text(path), std::string("/folder/") + name);
        path.SetExtension("jpg");
        EXPECT_EQ(Text(path.GetBaseName()) + ".pdf", name);
    }
}

TEST(GPathName, TellsNameExtensionAndParent) {
    struct Case {
        const char *path, *name, *base, *extension, *parent;
    };
    for (const Case& c : {Case{"/a/b.tar.gz", "b.tar.gz", "b.tar", "gz", "/a"}, Case{"/a", "a", "a", "", "/"},
                          Case{"/", "", "", "", "/"}, Case{"ab", "ab", "ab", "", ""}, Case{"a/b", "b", "b", "", "a"},
                          Case{".profile", ".profile", ".profile", "", ""}, Case{"a.", "a.", "a", "", ""}}) {
        const GPathName path(c.path);
        EXPECT_EQ(Text(path.GetFileName()), c.name) << c.path;
        EXPECT_EQ(Text(path.GetBaseName()), c.base) << c.path;
        EXPECT_EQ(Text(path.GetExtension()), c.extension) << c.path;
        EXPECT_EQ(Text(path.GetParent()), c.parent) << c.path;
    }
}

TEST(GPathName, ChangesOneComponent) {
    const auto changed = [](const char* text, auto change, const char* value) {
        GPathName path(text);
        (path.*change)(value);
        return Text(path);
    };
    EXPECT_EQ(changed("/b", &GPathName::SetFileName, "x"), "/x");
    EXPECT_EQ(changed("/a/b", &GPathName::SetFileName, "x"), "/a/x");
    EXPECT_EQ(changed("b", &GPathName::SetFileName, "x"), "x");
    EXPECT_EQ(changed(".profile", &GPathName::SetExtension, "txt"), ".profile.txt");
    EXPECT_EQ(changed("a.", &GPathName::SetExtension, "pdf"), "a.pdf");
    EXPECT_EQ(changed("/x/a.b.c", &GPathName::SetExtension, "pdf"), "/x/a.b.pdf");
    EXPECT_EQ(changed("/x/a.b", &GPathName::SetBaseName, "new"), "/x/new.b");
    EXPECT_EQ(changed("/", &GPathName::AppendComponent, "a"), "/a");
}

TEST(GPathName, AppendsOnlyRelativePaths) {
    GPathName path("/a");
    EXPECT_EQ(Text(path.Combine("../b/c")), "/b/c");
    EXPECT_EQ(CodeThrownBy([&] { path.AppendRelative("/b"); }), 40066);
    EXPECT_EQ(Text(path), "/a");
}

TEST(GPathName, EqualsWithoutRegardToCase) {
    EXPECT_EQ(GPathName("/A/File.PDF"), GPathName("/a/fILE.pdf"));
    EXPECT_EQ(GPathName("/A/File.PDF").Hash(), GPathName("/a/fILE.pdf").Hash());
    EXPECT_NE(GPathName("/a/b"), GPathName("/a/c"));
    EXPECT_NE(GPathName("/a/\xE8.ttf"), GPathName("/a/\xE9.ttf"));
}

TEST(GPathName, ConvertsToAndFromVolumeNotation) {
    const Cases cases = {{"/Users/x", "Boot:Users:x"},
                         {"/", "Boot:"},
                         {"/Volumes/Data/a", "Data:a"},
                         {"a/b", ":a:b"},
                         {"../x", "::x"},
                         {"..", "::"},
                         {"a", "a"},
                         {"/a:b", "Boot:a/b"}};
    for (const auto& [path, hfs] : cases) {
        EXPECT_EQ(Text(GPathName(path.c_str()).GetHFSPath()), hfs);
        GPathName back;
        back.SetHFSPath(hfs.c_str());
        EXPECT_EQ(Text(back), path);
    }
}

TEST(GPathName, ConvertsOtherNotations) {
    GString out;
    GPathName::FromWindowsPath("\\\\?\\C:\\x", out);
    EXPECT_EQ(Text(out), "C:/x");
    GPathName::FromWindowsPath("\\\\?\\UNC\\server\\x", out);
    EXPECT_EQ(Text(out), "/server/x");

    GPathName path("/a:b/c");
    EXPECT_EQ(Text(path.GetURLPath()), "/a\\/b/c");
    path.SetFromURL("/a\\/b/d");
    EXPECT_EQ(Text(path), "/a:b/d");
    EXPECT_EQ(CodeThrownBy([&] { path.SetFromURL("http://a"); }), 40090);
}
