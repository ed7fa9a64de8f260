// A new file beside the old one gets the picture and takes over the name. Not every file can be replaced like that: one
// may have more names or rights that no new file gets, lie where no new file may, be a device or a pipe, or be open in
// the host, which then names it by its descriptor. Such a file is written itself, in one go.

#include "tools/pagepreview/GPreviewOutput.h"

#include <fcntl.h>
#include <linux/openat2.h>
#include <sched.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <string>

#include "foundation/memory/GBuffer.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXFileSystem.h"

namespace {

// The steps answer 0, the system's error number, or this: the old file must be written itself.
constexpr int kInPlace = 255;

bool WriteAll(int file, const GBuffer& data) {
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

// Access lists and notes of the user. What the system itself keeps about a file, it gives to new ones too.
bool HasAttributes(int file) {
    char names[4096];
    const ssize_t length = flistxattr(file, names, sizeof names);
    for (const char* name = names; name < names + length; name += std::strlen(name) + 1) {
        if (std::strncmp(name, "security.", 9) != 0) return true;
    }
    return length == -1 && errno == ERANGE;
}

// Whether a link stands for an open file and not for a name, as /dev/stdout does.
bool IsDescriptor(const GPathName& path) {
    open_how how{};
    how.flags = O_PATH | O_CLOEXEC;
    how.resolve = RESOLVE_NO_MAGICLINKS;
    const long file = syscall(SYS_openat2, AT_FDCWD, path.GetSystemPath(), &how, sizeof how);
    if (file != -1) close(static_cast<int>(file));
    return file == -1 && errno == ELOOP;
}

bool IsReplaceable(int file, const struct stat& status) {
    return S_ISREG(status.st_mode) && status.st_nlink == 1 && !HasAttributes(file);
}

bool TakeAfter(int file, const struct stat& old) {
    struct stat own;
    if (fstat(file, &own) == -1 || HasAttributes(file)) return false;
    const bool isOwned = own.st_uid == old.st_uid && own.st_gid == old.st_gid;
    if (!isOwned && fchown(file, old.st_uid, old.st_gid) == -1) return false;
    return own.st_mode == old.st_mode || fchmod(file, old.st_mode & 07777) == 0;
}

int Replace(const char* target, const struct stat* old, const char* beside, const GBuffer& picture) {
    const int file = open(beside, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file == -1) return old ? kInPlace : errno;
    int result = old && !TakeAfter(file, *old) ? kInPlace : 0;
    if (!result && !WriteAll(file, picture)) result = errno;
    if (close(file) == -1 && !result) result = errno;
    if (!result && rename(beside, target) == -1) result = old ? kInPlace : errno;
    if (result) unlink(beside);
    return result;
}

// A host that has waited long enough kills this process, and the new file would stay if that came between the steps. So
// another process goes them, out of reach of all signals to this one and its group. It shares the memory of this one,
// which stands still meanwhile, and the processor until it has ended: to wake another one takes ten times as long.
int ReplaceOutOfReach(const char* target, const struct stat* old, const char* beside, const GBuffer& picture) {
    std::signal(SIGCHLD, SIG_DFL);  // a host that ignores it hands that down, and the process's end would tell nothing
    cpu_set_t allowed{}, current{};
    sched_getaffinity(0, sizeof allowed, &allowed);
    CPU_SET(sched_getcpu(), &current);
    sched_setaffinity(0, sizeof current, &current);
    const pid_t helper = vfork();
    if (helper == 0) {
        sigset_t all;
        sigfillset(&all);
        sigprocmask(SIG_BLOCK, &all, nullptr);
        setpgid(0, 0);
        _exit(Replace(target, old, beside, picture));
    }
    int status = 0;
    while (helper != -1 && waitpid(helper, &status, 0) == -1 && errno == EINTR) {
    }
    sched_setaffinity(0, sizeof allowed, &allowed);
    if (helper == -1) return Replace(target, old, beside, picture);
    return WIFEXITED(status) ? WEXITSTATUS(status) : ECANCELED;
}

// Other runs may be writing the same file. Somebody else's lock is respected only for a second.
void WaitForTurn(int file) {
    for (int tries = 0; tries < 1000 && flock(file, LOCK_EX | LOCK_NB) == -1 && errno == EWOULDBLOCK; ++tries) {
        usleep(1000);
    }
}

// Whatever might refuse the picture half way refuses it here, while the old one is still there.
bool Reserve(int file, rlim_t size) {
    rlimit limit{};
    if (getrlimit(RLIMIT_FSIZE, &limit) == 0 && size > limit.rlim_cur) {
        errno = EFBIG;
        return false;
    }
    return fallocate(file, FALLOC_FL_KEEP_SIZE, 0, static_cast<off_t>(size)) == 0 ||
           (errno != ENOSPC && errno != EDQUOT);
}

int WriteInPlace(int file, bool isPlain, const GBuffer& picture) {
    const auto size = static_cast<rlim_t>(picture.GetLength());
    if (isPlain)
        WaitForTurn(file);
    else
        fcntl(file, F_SETFL, 0);  // a full pipe is waited for
    const bool isWritten = (!isPlain || Reserve(file, size)) && WriteAll(file, picture) &&
                           (!isPlain || ftruncate(file, static_cast<off_t>(size)) == 0);
    const int error = isWritten ? 0 : errno;
    return close(file) == -1 && !error ? errno : error;
}

// The name at the end of a chain of links, which there may be no file of.
std::string FollowLinks(std::string path) {
    constexpr int kMostLinks = 40;
    for (int links = 0; links < kMostLinks; ++links) {
        const GPathName next = PUNIXFileSystem::ReadLink(GPathName(path.c_str()));
        if (next.IsEmpty()) break;
        const char* const text = next.GetSystemPath();
        path.resize(*text == '/' ? 0 : path.rfind('/') + 1);
        path += text;
    }
    return path;
}

}  // namespace

void GWritePreview(const GPathName& path, const GBuffer& picture) {
    const GPathName folder = path.GetParent();
    if (!folder.IsEmpty() && !GFileSystem::IsExistingFolder(folder)) GFileSystem::CreateFolder(folder);

    const auto openOld = [&] { return open(path.GetSystemPath(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC); };
    int old = openOld();
    if (old == -1 && errno != ENOENT) PUNIXFileSystem::Fail(errno, path);
    struct stat status {};
    const bool exists = old != -1;
    if (exists) fstat(old, &status);

    int result = kInPlace;
    const std::string target = FollowLinks(path.GetSystemPath());
    const bool isLink = target != path.GetSystemPath();
    if (!exists || (IsReplaceable(old, status) && !(isLink && IsDescriptor(path)))) {
        const std::string beside = target.substr(0, target.rfind('/') + 1) + ".preview-" +
                                   std::to_string(PUNIXFileSystem::GetRandomNumber()) + ".jpg";
        // To delete a file that is still open costs the system much more.
        if (exists) close(old);
        result = ReplaceOutOfReach(target.c_str(), exists ? &status : nullptr, beside.c_str(), picture);
        if (result == kInPlace && (old = openOld()) == -1) result = errno;
    }
    if (result == kInPlace) result = WriteInPlace(old, S_ISREG(status.st_mode), picture);
    if (result) PUNIXFileSystem::Fail(result, path);
}
