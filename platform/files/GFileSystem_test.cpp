#include "platform/files/GFileSystem.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>

#include "foundation/text/GDateTime.h"
#include "platform/TestProcess.h"
#include "platform/TestSystemCall.h"
#include "platform/files/GFileSystemIterator.h"
#include "platform/files/GFileType.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/files/TestFolder.h"

using GFileSystemTest = TestFolder;

static mode_t ModeOf(const GPathName& path) {
    struct stat status = {};
    stat(path.GetSystemPath(), &status);
    return status.st_mode & 0777;
}

TEST_F(GFileSystemTest, TellsFilesFromFolders) {
    const GPathName file = Write("file");
    const GPathName dangling = At("dangling");
    ASSERT_EQ(symlink("nowhere", dangling.GetSystemPath()), 0);
    struct Case {
        GPathName path;
        bool isFile, isFolder;
    };
    for (const Case& c : {Case{file, true, false}, Case{At("."), false, true}, Case{At("missing"), false, false},
                          Case{At("file/below"), false, false}, Case{dangling, true, false}}) {
        EXPECT_EQ(GFileSystem::IsFile(c.path), c.isFile) << Text(c.path);
        EXPECT_EQ(GFileSystem::IsFolder(c.path), c.isFolder) << Text(c.path);
    }
    EXPECT_FALSE(GFileSystem::IsExistingFile("relative"));
    EXPECT_EQ(CodeThrownBy([] { GFileSystem::IsFile("relative"); }), 40068);
}

TEST_F(GFileSystemTest, CreatesMissingFolders) {
    EXPECT_TRUE(GFileSystem::CreateFolder(At("a/b/c")));
    EXPECT_FALSE(GFileSystem::CreateFolder(At("a/b/c")));
    EXPECT_TRUE(GFileSystem::CreateFile(At("x/y")));
    Write("x/y", "content");
    EXPECT_FALSE(GFileSystem::CreateFile(At("x/y")));
    EXPECT_EQ(Read(At("x/y")), "content");
    GPathName typed = At("x/z");
    EXPECT_TRUE(GFileSystem::CreateFileOfType(typed, GFileType::FindByIndex(GFileType::kPDF), true));
    EXPECT_EQ(Text(typed), Text(At("x/z.pdf")));
    EXPECT_TRUE(GFileSystem::IsFile(typed));
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::CreateFolder(At("x/y")); }), 40015);
}

TEST_F(GFileSystemTest, MakesUniqueNamesFromTheTemplatesOwnRun) {
    struct Case {
        const char *nameTemplate, *before, *after;
        size_t digits;
    };
    for (const Case& c : {Case{"Tes_NewDoc_XXXXX", "Tes_NewDoc_", "", 5}, Case{"name.pdf", "name", ".pdf", 5},
                          Case{"plan_X_pdf_SavingDoc_XXXXX", "plan_X_pdf_SavingDoc_", "", 5},
                          Case{"XXXXXXXXXXXXXXXXXXXXXXXXXXXXXXXX", "", "", 32}}) {
        GPathName first;
        GPathName second;
        GFileSystem::CreateUniqueFile(At(c.nameTemplate), first);
        GFileSystem::CreateUniqueFile(At(c.nameTemplate), second);
        EXPECT_NE(Text(first), Text(second));
        const std::string name = Text(first.GetFileName());
        const std::string before = c.before;
        EXPECT_TRUE(name.starts_with(before) && name.ends_with(c.after)) << name;
        const std::string digits =
            name.substr(before.size(), name.size() - before.size() - std::string(c.after).size());
        EXPECT_EQ(digits.size(), c.digits) << name;
        EXPECT_EQ(digits.find_first_not_of("0123456789"), digits.npos) << name;
        EXPECT_EQ(ModeOf(first), 0600u);
    }
}

TEST_F(GFileSystemTest, EndsWhenAllUniqueNamesAreTaken) {
    GPathName made;
    for (int i = 0; i < 10; ++i) GFileSystem::CreateUniqueFile(At("a_X"), made);
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::CreateUniqueFile(At("a_X"), made); }), 40063);
    EXPECT_TRUE(made.IsEmpty());
    EXPECT_EQ(CountItems(), 10u);
}

TEST_F(GFileSystemTest, DeletesFilesOnly) {
    EXPECT_TRUE(GFileSystem::Delete(Write("a")));
    EXPECT_FALSE(GFileSystem::Delete(At("a")));
    EXPECT_TRUE(GFileSystem::TryDelete(At("a")));
    EXPECT_FALSE(GFileSystem::TryDelete("a"));
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Delete(At(".")); }), 40032);
}

TEST_F(GFileSystemTest, CopyReplacesTheWholeFileAndKeepsItsMode) {
    const GPathName source = Write("source", "new");
    const GPathName target = Write("target", "old and longer");
    chmod(target.GetSystemPath(), 0640);
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Copy(source, target, false, false); }), 40015);
    EXPECT_EQ(Read(target), "old and longer");
    GFileSystem::Copy(source, target, true, false);
    EXPECT_EQ(Read(target), "new");
    EXPECT_EQ(ModeOf(target), 0640u);
    GFileSystem::Copy(source, At("folder/copy"), false, false);
    EXPECT_EQ(Read(At("folder/copy")), "new");
}

TEST_F(GFileSystemTest, CopyThatFailsLeavesEverythingAsItWas) {
    const GPathName source = Write("source", "content");
    const GPathName target = Write("target", "old");
    ASSERT_EQ(link(source.GetSystemPath(), At("same").GetSystemPath()), 0);
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Copy(source, source, true, false); }), 40015);
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Copy(source, At("same"), true, false); }), 40015);
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Copy(At("missing"), target, true, false); }), 40010);
    EXPECT_EQ(Read(source), "content");
    EXPECT_EQ(Read(target), "old");
    EXPECT_EQ(CountItems(), 3u);
}

TEST_F(GFileSystemTest, CopyThatRunsOutOfRoomKeepsTheOldFile) {
    const GPathName source = Write("source", std::string(5000, 'x'));
    const GPathName target = Write("target", "old");
    TestProcess process([&](const TestProcess&) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit = {1000, 1000};
        setrlimit(RLIMIT_FSIZE, &limit);
        EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Copy(source, target, true, false); }), 40036);
    });
    EXPECT_TRUE(process.EndsWell());
    EXPECT_EQ(Read(target), "old");
    EXPECT_EQ(CountItems(), 2u);
}

TEST_F(GFileSystemTest, CopiesLinksOrWhatTheyLeadTo) {
    const GPathName link = At("link");
    Write("source", "content");
    GFileSystem::CreateSymbolicLink(link, "source");
    GFileSystem::Copy(link, At("a"), false, false);
    EXPECT_TRUE(GFileSystem::IsAlias(At("a")));
    GFileSystem::Copy(link, At("b"), false, true);
    EXPECT_FALSE(GFileSystem::IsAlias(At("b")));
    // Through a link, the file behind it is replaced and the link stays.
    GFileSystem::Copy(Write("other", "other"), link, true, true);
    EXPECT_TRUE(GFileSystem::IsAlias(link));
    EXPECT_EQ(Read(At("source")), "other");
}

TEST_F(GFileSystemTest, CopiesWhereTheMountDecidesWhoMayDoWhat) {
    const GPathName source = Write("source", "content");
    const GPathName target = Write("target", "old");
    for (const int error : {EPERM, ENOTSUP, ENOSYS}) {
        TestProcess process([&](const TestProcess&) {
            ASSERT_TRUE(GFailSystemCall(SYS_chmod, error) && GFailSystemCall(SYS_fchmodat, error));
            GFileSystem::Copy(source, target, true, false);
            GFileSystem::Copy(source, At("new" + std::to_string(error)), true, false);
        });
        EXPECT_TRUE(process.EndsWell()) << error;
    }
    EXPECT_EQ(Read(target), "content");
}

TEST_F(GFileSystemTest, CopyOntoALinkIsANewFile) {
    const mode_t mask = umask(022);
    GFileSystem::CreateSymbolicLink(At("link"), Write("behind", "old"));
    GFileSystem::Copy(Write("source", "new"), At("link"), true, false);
    umask(mask);
    EXPECT_EQ(ModeOf(At("link")), 0644u);
    EXPECT_EQ(Read(At("behind")), "old");
    EXPECT_EQ(CountItems(), 3u);
    GFileSystem::CreateSymbolicLink(At("back"), "source");
    GFileSystem::Copy(At("source"), At("back"), true, false);
    EXPECT_FALSE(GFileSystem::IsAlias(At("back")));
    EXPECT_EQ(Read(At("back")), "new");
}

TEST_F(GFileSystemTest, DeletesALinkThatLeadsToItself) {
    GFileSystem::CreateSymbolicLink(At("circle"), "circle");
    EXPECT_TRUE(GFileSystem::Delete(At("circle")));
    EXPECT_EQ(CountItems(), 0u);
}

TEST_F(GFileSystemTest, FailuresNameBothPathsAndTheirCause) {
    const auto textOf = [](auto operation) {
        try {
            operation();
        } catch (const GException& exception) {
            return Text(exception.GetFullMessageText());
        }
        return std::string();
    };
    const auto both = [&](const char* a, const char* b) { return Text(At(a)) + " to " + Text(At(b)) + ": "; };
    GPathName path = Write("a");
    Write("b");
    EXPECT_THAT(textOf([&] { GFileSystem::Rename(path, "b"); }), testing::StartsWith("Moving " + both("a", "b")));
    EXPECT_THAT(textOf([&] { GFileSystem::Copy(At("c"), At("d"), true, false); }),
                testing::StartsWith("Copying " + both("c", "d")));
    EXPECT_THAT(textOf([&] { GFileSystem::CreateSymbolicLink(At("c/d"), path); }),
                testing::StartsWith("Creating Alias " + both("c/d", "a")));
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::CreateFile(At(std::string(300, 'x'))); }), 40046);
}

TEST_F(GFileSystemTest, RenamesWithoutWritingOverOthers) {
    GPathName path = Write("a.x", "a");
    Write("b", "b");
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::Rename(path, "b"); }), 40015);
    EXPECT_EQ(Read(At("b")), "b");
    GFileSystem::SetFileType(path, *GFileType::FindByIndex(GFileType::kICCProfile), true);
    EXPECT_EQ(Read(At("a.icc")), "a");
}

TEST_F(GFileSystemTest, ResolvesAliases) {
    const GPathName file = Write("file");
    GFileSystem::CreateSymbolicLink(At("first"), "file");
    GFileSystem::CreateSymbolicLink(At("second"), "first");
    GFileSystem::CreateSymbolicLink(At("dangling"), "nowhere");
    GPathName target;
    EXPECT_TRUE(GFileSystem::ResolveAlias(At("second"), target));
    EXPECT_TRUE(GFileSystem::IsSameFile(target, file));
    EXPECT_FALSE(GFileSystem::IsAlias(target));
    EXPECT_FALSE(GFileSystem::ResolveAlias(file, target));
    EXPECT_EQ(CodeThrownBy([&] { GFileSystem::ResolveAlias(At("dangling"), target); }), 40010);
    EXPECT_TRUE(target.IsEmpty());
    EXPECT_EQ(Text(GFileSystem::ResolveLinkOrAlias(At("dangling"))), GetRoot() + "/nowhere");
}

TEST_F(GFileSystemTest, ChangesPermissions) {
    const GPathName path = Write("a");
    chmod(path.GetSystemPath(), 0700);
    GFileSystem::SetPermissions(path, 7, true, true, false);
    EXPECT_EQ(ModeOf(path), 0666u);
    GFileSystem::SetWritable(path, false);
    EXPECT_EQ(ModeOf(path), 0466u);
    EXPECT_FALSE(GFileSystem::IsWritable(path));
    GFileSystem::SetWritable(path, true);
    EXPECT_TRUE(GFileSystem::IsWritable(path));
    bool mayExecute = true;
    GFileSystem::GetPermissions(path, GFileSystem::kThisProcess, nullptr, nullptr, &mayExecute);
    EXPECT_FALSE(mayExecute);
}

TEST_F(GFileSystemTest, TellsTheModificationDateInUniversalTime) {
    const GPathName path = Write("a");
    const timespec times[] = {{1269743400, 0}, {1269743400, 0}};
    ASSERT_EQ(utimensat(AT_FDCWD, path.GetSystemPath(), times, 0), 0);
    const GDateTime date = GFileSystem::GetModificationDate(path);
    EXPECT_EQ(date.Compare(GDateTime(28, 3, 2010, 2, 30, 0, 1, 0, 0)), 0);
}

TEST_F(GFileSystemTest, FindsFoldersBesideTheProgram) {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    EXPECT_EQ(Text(GFileSystem::GetExecutablePath()), program);
    EXPECT_EQ(Text(GSpecialFolder(kFolderICCProfiles)),
              std::filesystem::path(program).parent_path().string() + "/Resources/ICC");
    EXPECT_TRUE(GSpecialFolder(1000).IsEmpty());
    EXPECT_EQ(Text(GFileSystem::GetTraceFolder()), "/tmp/TessaryDebug");
}

class GFileSystemIteratorTest : public TestFolder {
  protected:
    GFileSystemIteratorTest() {
        GFileSystem::CreateFolder(At("folder/deep"));
        for (const char* name : {"a", ".hidden", "folder/b", "folder/deep/c"}) Write(name);
        GFileSystem::CreateSymbolicLink(At("folder/deep/up"), At("folder"));
        GFileSystem::CreateSymbolicLink(At("broken"), "nowhere");
    }
    std::vector<std::string> Walk(int32_t yield, int32_t descend) const {
        std::vector<std::string> names;
        for (GFileSystemIterator i(At("."), yield, descend); i != GFileSystemIterator(); i.Next())
            names.push_back(Text(i.GetCurrent()->GetFileName()));
        std::sort(names.begin(), names.end());
        return names;
    }
};

TEST_F(GFileSystemIteratorTest, YieldsWhatIsChosen) {
    using Names = std::vector<std::string>;
    EXPECT_EQ(Walk(kItemFiles, 0), Names({"a"}));
    EXPECT_EQ(Walk(-1, 0), Names({".hidden", "a", "broken", "folder"}));
    EXPECT_EQ(Walk(kItemFiles, kItemFolders), Names({"a", "b", "c"}));
}

TEST_F(GFileSystemIteratorTest, LinksInACircleEnd) {
    EXPECT_EQ(Walk(kItemFiles, -1), std::vector<std::string>({"a", "b", "c"}));
    EXPECT_EQ(GFileSystemIterator(At("a"), -1, -1).GetCurrent(), nullptr);
}
