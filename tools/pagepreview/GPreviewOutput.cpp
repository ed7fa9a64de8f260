// The picture is written into the file itself, so that whatever names the file or has it open shows the new one. A full
// disk must not leave half of each there. So the picture is first written behind the old one, which shows that there is
// room for it, and stays there until it also stands over the old one: room that was given back, others might take.
// fallocate would do less: some file systems don't have it, and those that never write over old data promise nothing by
// it.

#include "tools/pagepreview/GPreviewOutput.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GNonCopyable.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXFileSystem.h"

namespace {

// While one lives, signals wait: whoever ends this process by one finds all steps done or none.
class SignalsWait : GNonCopyable {
  public:
    SignalsWait() {
        sigset_t all;
        sigfillset(&all);
        sigprocmask(SIG_BLOCK, &all, &before_);
    }
    ~SignalsWait() { Release(); }
    void Release() const { sigprocmask(SIG_SETMASK, &before_, nullptr); }

  private:
    sigset_t before_;
};

struct Output {
    int file;
    bool isNew;
    struct stat status;
};

// Other runs may be writing the same file. Somebody else's lock is respected only for a second.
void WaitForTurn(int file) {
    for (int tries = 0; tries < 1000 && flock(file, LOCK_EX | LOCK_NB) == -1 && errno == EWOULDBLOCK; ++tries) {
        usleep(1000);
    }
}

// Whether the path doesn't lead there any more. A file that the host has open may have no name at all.
bool IsRemoved(const struct stat& file, const GPathName& path) {
    if (file.st_nlink > 0) return false;
    const PItem item = PUNIXFileSystem::Look(path, true);
    return !item.exists || item.number != file.st_ino || item.device != file.st_dev;
}

Output OpenInTurn(const GPathName& path) {
    // Not even a pipe that nobody reads is waited for.
    constexpr int kFlags = O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC;
    for (;;) {
        Output output{open(path.GetSystemPath(), kFlags), false, {}};
        if (output.file == -1 && errno == ENOENT) {
            output = {open(path.GetSystemPath(), kFlags | O_CREAT, 0600), true, {}};
        }
        if (output.file == -1) PUNIXFileSystem::Fail(errno, path);
        WaitForTurn(output.file);
        fstat(output.file, &output.status);
        // Another run made it, failed and removed it.
        if (!IsRemoved(output.status, path)) return output;
        close(output.file);
    }
}

// What has no places, as a pipe, takes it next.
bool WriteAt(int file, off_t place, const GBuffer& data) {
    lseek(file, place, SEEK_SET);
    const char* from = data.GetData();
    for (size_t left = static_cast<size_t>(data.GetLength()); left > 0;) {
        const ssize_t count = write(file, from, left);
        if (count == -1 && errno == EINTR) continue;
        if (count <= 0) return false;
        from += count;
        left -= static_cast<size_t>(count);
    }
    return true;
}

// Answers 0 or the system's error number.
int Replace(int file, off_t oldSize, const GBuffer& picture) {
    const bool isWritten = WriteAt(file, oldSize, picture) && (oldSize == 0 || WriteAt(file, 0, picture));
    const int error = isWritten ? 0 : errno;
    if (oldSize == 0 && !error) return 0;
    const bool isCut = ftruncate(file, error ? oldSize : picture.GetLength()) == 0;
    return error || isCut ? error : errno;
}

}  // namespace

void GWritePreview(const GPathName& path, const GBuffer& picture) {
    const GPathName folder = path.GetParent();
    if (!folder.IsEmpty() && !GFileSystem::IsExistingFolder(folder)) GFileSystem::CreateFolder(folder);

    const SignalsWait signals;
    const auto [file, isNew, status] = OpenInTurn(path);
    if (!S_ISREG(status.st_mode)) {
        // Whoever reads a pipe may take his time.
        fcntl(file, F_SETFL, 0);
        signals.Release();
    }
    int error = Replace(file, status.st_size, picture);
    // The path may be a link to the new file.
    if (error && isNew && status.st_size == 0) GFileSystem::TryDelete(PUNIXFileSystem::Resolve(path));
    if (close(file) == -1 && !error) error = errno;
    if (error) PUNIXFileSystem::Fail(error, path);
}
