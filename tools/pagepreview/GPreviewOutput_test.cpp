// What becomes of the file that a thumbnail goes to.

#include <fcntl.h>
#include <sys/file.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <future>

#include "model/document/GTestDocument.h"
#include "tools/pagepreview/TestPreview.h"

namespace fs = std::filesystem;

namespace {

std::string MakePageOf(const std::string& color) {
    return GMakeTestPdf(GMakePageText(color + " rg 0 0 100 100 re f"));
}

class PreviewOutput : public TestPreview {
  protected:
    PreviewOutput() {
        fs::create_directory(At("out"));
        EXPECT_EQ(Preview(input_, At("expected.jpg")).code, 0);
        picture_ = Read("expected.jpg");
    }

    // A thumbnail that is longer than the new one.
    std::string WriteOld(const std::string& name) const { return Write(name, std::string(9000, 'x')); }
    std::vector<std::string> GetOutputs() const {
        std::vector<std::string> names = GetNames();
        std::erase_if(names, [](const std::string& name) { return !name.starts_with("out/"); });
        return names;
    }

    std::string input_ = Write("a.pdf", MakePageOf("1 0 0"));
    std::string picture_;
};

// Of the system, for this process and those that it starts.
class LimitOfFiles {
  public:
    explicit LimitOfFiles(rlim_t size) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{size, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~LimitOfFiles() { setrlimit(RLIMIT_FSIZE, &before_); }

  private:
    rlimit before_{};
};

}  // namespace

TEST_F(PreviewOutput, KeepsLinksAndRights) {
    WriteOld("out/file.jpg");
    fs::create_hard_link(At("out/file.jpg"), At("out/twin.jpg"));
    fs::create_symlink("out/noted.jpg", At("second"));
    fs::create_symlink("../second", At("out/link.jpg"));
    fs::create_symlink(At("out/new.jpg"), At("out/waiting.jpg"));
    const bool isNoted = setxattr(WriteOld("out/noted.jpg").c_str(), "user.note", "x", 1, 0) == 0;
    for (const char* name : {"out/file.jpg", "out/noted.jpg"}) fs::permissions(At(name), fs::perms(0640));
    const std::vector<std::string> names = GetOutputs();

    for (const char* output : {"out/twin.jpg", "out/link.jpg"}) EXPECT_EQ(Preview(input_, At(output)).code, 0);
    EXPECT_EQ(GetOutputs(), names);
    for (const char* name : {"out/file.jpg", "out/noted.jpg"}) {
        EXPECT_EQ(Read(name), picture_) << name;
        EXPECT_EQ(fs::status(At(name)).permissions(), fs::perms(0640)) << name;
    }
    EXPECT_EQ(fs::read_symlink(At("out/link.jpg")), "../second");
    EXPECT_EQ(getxattr(At("out/noted.jpg").c_str(), "user.note", nullptr, 0), isNoted ? 1 : -1);

    EXPECT_EQ(Preview(input_, At("out/waiting.jpg")).code, 0);
    EXPECT_EQ(Read("out/new.jpg"), picture_);
    EXPECT_TRUE(fs::is_symlink(At("out/waiting.jpg")));
}

TEST_F(PreviewOutput, GoesToAPipeAndToAFileThatTheHostHasOpen) {
    const std::string pipe = At("pipe"), file = WriteOld("held.jpg");
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    for (const auto& [path, isNamed] : {std::pair(pipe, true), std::pair(file, false)}) {
        const int held = open(path.c_str(), O_RDWR | O_CLOEXEC);
        const std::string descriptor = "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(held);
        EXPECT_EQ(Preview(input_, isNamed ? path : descriptor).code, 0);
        std::string read(picture_.size() + 1, '\0');
        read.resize(std::max<ssize_t>(::read(held, read.data(), read.size()), 0));
        EXPECT_EQ(read, picture_) << path;
        close(held);
    }
}

TEST_F(PreviewOutput, StaysAsItWasWhenTheNewPictureFindsNoRoom) {
    WriteOld("out/file.jpg");
    Write("out/empty.jpg", "");
    fs::create_symlink(At("out/new.jpg"), At("out/waiting.jpg"));
    const std::vector<std::string> names = GetOutputs();
    const std::string old = Read("out/file.jpg");
    // The second time it ends in the midst of what is written.
    for (const size_t size : {picture_.size() / 2, old.size() + picture_.size() / 2}) {
        const LimitOfFiles limit(size);
        EXPECT_EQ(Preview(input_, At("out/file.jpg")).code, 1);
        EXPECT_EQ(Read("out/file.jpg"), old) << size;
    }
    const LimitOfFiles limit(picture_.size() / 2);
    for (const char* name : {"out/empty.jpg", "out/new.jpg", "out/waiting.jpg"}) {
        EXPECT_EQ(Preview(input_, At(name)).code, 1) << name;
        EXPECT_EQ(Read(name), "") << name;
    }
    EXPECT_EQ(GetOutputs(), names);
}

// As by another run that made it and then found no room.
TEST_F(PreviewOutput, IsMadeAgainWhenItIsRemovedMeanwhile) {
    const int notes = inotify_init1(IN_CLOEXEC);
    const int held = open(Write("out/new.jpg", "").c_str(), O_WRONLY | O_CLOEXEC);
    ASSERT_EQ(flock(held, LOCK_EX), 0);
    ASSERT_NE(inotify_add_watch(notes, At("out/new.jpg").c_str(), IN_OPEN), -1);
    auto run = std::async(std::launch::async, [&] { return Preview(input_, At("out/new.jpg")).code; });
    inotify_event note;
    EXPECT_EQ(read(notes, &note, sizeof note), static_cast<ssize_t>(sizeof note));
    fs::remove(At("out/new.jpg"));
    close(held);
    EXPECT_EQ(run.get(), 0);
    EXPECT_EQ(Read("out/new.jpg"), picture_);
    close(notes);
}

#ifndef G_POOL_IS_MALLOC  // the sanitizers reserve terabytes
TEST_F(PreviewOutput, StaysAsItWasWhereverMemoryEnds) {
    WriteOld("out/file.jpg");
    const std::string old = Read("out/file.jpg");
    for (bytes_ = 1 << 20; bytes_ < 16 << 20; bytes_ += 1 << 19) {
        const int code = Preview(input_, At("out/file.jpg")).code;
        EXPECT_TRUE(code == 0 || code == 1) << bytes_ << " bytes: " << code;
        EXPECT_EQ(Read("out/file.jpg"), code == 0 ? picture_ : old) << bytes_;
        WriteOld("out/file.jpg");
    }
    EXPECT_EQ(GetOutputs(), std::vector<std::string>{"out/file.jpg"});
}
#endif

TEST_F(PreviewOutput, IsWholeAfterRunsAtTheSameTime) {
    const std::string other =
        Write("b.pdf", GMakeTestPdf(GMakePageText("/None sh 0 1 0 rg 0 0 50 70 re f 9 9 9 9 re f")));
    ASSERT_EQ(Preview(other, At("expected.jpg")).code, 0);
    WriteOld("out/file.jpg");
    for (const char* name : {"out/file.jpg", "out/new.jpg"}) {
        std::vector<std::future<int>> runs;
        for (int i = 0; i < 12; ++i) {
            runs.push_back(
                std::async(std::launch::async, [&, i] { return Preview(i % 2 ? input_ : other, At(name)).code; }));
        }
        for (auto& run : runs) EXPECT_EQ(run.get(), 0);
        EXPECT_TRUE(Read(name) == picture_ || Read(name) == Read("expected.jpg")) << name;
    }
    EXPECT_EQ(GetOutputs(), (std::vector<std::string>{"out/file.jpg", "out/new.jpg"}));
}
