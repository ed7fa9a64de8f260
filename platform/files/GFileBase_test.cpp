#include "platform/files/GFileBase.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "platform/TestProcess.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileOutStream.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/TestFolder.h"

using GFileBaseTest = TestFolder;

// Locks the file as another process and stays.
static auto HoldLock(const GPathName& path, short type) {
    return [path, type](const TestProcess& self) {
        const int file = open(path.GetSystemPath(), O_RDWR);
        struct flock lock = {};
        lock.l_type = type;
        if (fcntl(file, F_SETLK, &lock) == 0) self.ReportAndWait();
    };
}

static std::string ReadFrom(GInStream& stream, int32_t count) {
    GBuffer bytes;
    stream.Read(bytes, count);
    return std::string(bytes.GetView());
}

TEST_F(GFileBaseTest, ClonesReadOneFileEachAtItsOwnPlace) {
    GFileInStream stream(Write("a", "0123456789"));
    EXPECT_EQ(ReadFrom(stream, 3), "012");
    const auto clone = stream.Clone();
    EXPECT_EQ(ReadFrom(*clone, 2), "34");
    EXPECT_EQ(ReadFrom(stream, 4), "3456");
    EXPECT_EQ(ReadFrom(*clone, 99), "56789");
    GBuffer bytes;
    EXPECT_EQ(clone->Read(bytes, 1), -1);
    EXPECT_EQ(stream.Skip(99), 3);
    EXPECT_EQ(stream.Skip(-5), 0);
}

TEST_F(GFileBaseTest, WritesWhereItWasMovedTo) {
    const GPathName path = At("new/folder/a");
    {
        GFileOutStream out(path, true);
        out.Write("0123456789");
        EXPECT_EQ(out.Seek(-4), -4);
        out.Write("ab");
        EXPECT_EQ(out.GetLength(), 10);
        EXPECT_EQ(out.Seek(-100), -8);
    }
    EXPECT_EQ(Read(path), "012345ab89");
    GFileOutStream(path, false).Write("XY");
    EXPECT_EQ(Read(path), "XY2345ab89");
    GFileOutStream(path, true).Write("Z");
    EXPECT_EQ(Read(path), "Z");
}

TEST_F(GFileBaseTest, DefersWritingUntilTheFirstByte) {
    const GPathName path = Write("a", "0123");
    GFileBase<PUNIXFileImp> file(path);
    file.Open(kOpenWrite);
    EXPECT_TRUE(file.IsWriteDeferred());
    GBuffer bytes;
    EXPECT_EQ(file.Read(bytes, 2), 2);
    file.Write("ab");
    EXPECT_EQ(Read(path), "01ab");
}

TEST_F(GFileBaseTest, WritingAgainAfterASaveKeepsWhatWasSaved) {
    const GPathName path = At("a");
    GFileBase<PUNIXFileImp> file(path);
    file.Open(kOpenRead | kOpenWrite | kOpenCreate | kOpenTruncate);
    file.Write("saved");
    file.ReopenReadOnly();
    file.SetCachedPosition(5);
    file.Write("!");
    EXPECT_EQ(Read(path), "saved!");
}

TEST_F(GFileBaseTest, FileLockedByAnotherProcessKeepsItsContent) {
    const GPathName path = Write("a", "precious");
    const TestProcess other(HoldLock(path, F_RDLCK));
    other.WaitForReport();
    EXPECT_EQ(CodeThrownBy([&] { GFileOutStream(path, true); }), 40074);
    EXPECT_EQ(Read(path), "precious");
    EXPECT_TRUE(GFileSystem::IsInUse(path));

    // Whoever has it open for reading can go on when it can't write.
    GFileBase<PUNIXFileImp> file(path);
    file.Open(kOpenWrite);
    EXPECT_EQ(CodeThrownBy([&] { file.Write("x"); }), 40074);
    GBuffer bytes;
    EXPECT_EQ(file.Read(bytes, 99), 8);
}

TEST_F(GFileBaseTest, ReaderKeepsWritersOfOtherProcessesOut) {
    const GPathName path = Write("a", "x");
    EXPECT_FALSE(GFileSystem::IsInUse(path));
    const TestProcess writer(HoldLock(path, F_WRLCK));
    writer.WaitForReport();
    EXPECT_EQ(CodeThrownBy([&] { GFileInStream stream(path); }), 40074);
}

TEST_F(GFileBaseTest, SharedOpeningKeepsOnlyExclusiveOpenersOut) {
    const GPathName path = Write("a");
    GFileBase<PUNIXFileImp> reader(path), writer(path);
    reader.Open(kOpenRead | kOpenSharedRead);
    writer.Open(kOpenWrite | kOpenSharedWrite);
    const int other = open(path.GetSystemPath(), O_RDONLY);
    EXPECT_EQ(flock(other, LOCK_EX | LOCK_NB), -1);
    close(other);
}

TEST_F(GFileBaseTest, FailureNamesTheFile) {
    try {
        GFileInStream stream(At("missing.pdf"));
        FAIL();
    } catch (const GException& exception) {
        EXPECT_EQ(Text(exception.GetFullMessageText()), GetRoot() + "/missing.pdf: No such file or directory");
    }
    EXPECT_EQ(GFileBase<PUNIXFileImp>(At("missing.pdf")).GetSize(), -1);
}

TEST_F(GFileBaseTest, DeletesItsFileWhenAskedTo) {
    const GPathName path = Write("a");
    { GFileBase<PUNIXFileImp> file(path, true); }
    EXPECT_FALSE(GFileSystem::IsExistingFile(path));
}

TEST_F(GFileBaseTest, CopiesAndComparesWholeStreams) {
    const std::string content(250000, 'x');
    GFileInStream in(Write("a", content));
    GFileOutStream out(At("b"), true);
    EXPECT_EQ(GCopyStream(in, out), content.size());
    EXPECT_EQ(Read(At("b")), content);

    in.Reset();
    in.Skip(100);
    EXPECT_EQ(GGetStreamLength(in), content.size() - 100);
    GFileInStream longer(Write("c", content + "y"));
    EXPECT_FALSE(GStreamsEqual(in, longer));
    in.Reset();
    GFileInStream same(At("b"));
    EXPECT_TRUE(GStreamsEqual(in, same));
    GBuffer whole;
    EXPECT_EQ(GReadWholeStream(same, whole), 250000);
}

TEST_F(GFileBaseTest, TakesMemoryOnlyForWhatIsThere) {
    GFileInStream stream(Write("a", "0123"));
    GBuffer bytes;
    EXPECT_EQ(stream.Read(bytes, INT32_MAX - 2), 4);
    EXPECT_LT(bytes.GetCapacity(), 100);
}

TEST_F(GFileBaseTest, WritesToWhatIsNoPlainFile) {
    GFileOutStream("/dev/null", true).Write("x");
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    GFileOutStream(GPathName(("/dev/fd/" + std::to_string(ends[1])).c_str()), true).Write("piped");
    char text[5];
    EXPECT_EQ(read(ends[0], text, 5), 5);
    EXPECT_EQ(std::string(text, 5), "piped");
    close(ends[0]);
    close(ends[1]);
}
