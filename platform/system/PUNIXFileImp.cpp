#include "platform/system/PUNIXFileImp.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GExceptionContext.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

// Looking a path up and naming it costs more than a read does, so it waits for a failure.
void Check(bool ok, const GPathName& path) {
    if (ok) return;
    const int error = errno;
    const GExceptionContextScope context(path);
    errno = error;
    PUNIXThrowIfFailed(false);
}

template <class Call>
auto Retry(Call call) {
    for (;;) {
        const auto result = call();
        if (result != -1 || errno != EINTR) return result;
    }
}

int AccessMode(int32_t flags) {
    if ((flags & kOpenRead) && (flags & (kOpenWrite | kOpenTruncate))) return O_RDWR;
    return (flags & kOpenWrite) ? O_WRONLY : O_RDONLY;
}

// Some file systems, mostly on other machines, have no record locks: their files are used without.
bool IsWithoutLocks(int error) {
    return error == ENOTSUP || error == EOPNOTSUPP || error == ENOLCK || error == ENOSYS;
}

bool LockWholeFile(int descriptor, int32_t flags) {
    const bool isShared = flags & (kOpenSharedRead | kOpenSharedWrite);
    if (isShared && flock(descriptor, LOCK_SH | LOCK_NB) == -1 && !IsWithoutLocks(errno)) return false;
    struct flock lock = {};
    lock.l_whence = SEEK_SET;
    if ((flags & kOpenWrite) && !(flags & kOpenSharedWrite))
        lock.l_type = F_WRLCK;
    else if ((flags & kOpenRead) && !(flags & kOpenSharedRead))
        lock.l_type = F_RDLCK;
    else
        return true;
    return fcntl(descriptor, F_SETLK, &lock) != -1 || IsWithoutLocks(errno);
}

// Emptied only now that the lock is held: a file that somebody else has locked keeps its content.
bool Truncate(int descriptor) {
    struct stat status;
    if (fstat(descriptor, &status) == -1) return false;
    return !S_ISREG(status.st_mode) || ftruncate(descriptor, 0) == 0;
}

// Closes without losing the error that led here.
void CloseDescriptor(int descriptor) {
    const int error = errno;
    close(descriptor);
    errno = error;
}

}  // namespace

PUNIXFileImp::~PUNIXFileImp() {
    if (descriptor_ != -1) close(descriptor_);
}

void PUNIXFileImp::OpenFile(int32_t flags) {
    if (flags & kOpenCreate) {
        const GPathName parent = path_.GetParent();
        if (!parent.IsEmpty() && !GFileSystem::IsExistingFolder(parent)) GFileSystem::CreateFolder(parent);
    }
    const int mode = AccessMode(flags) | O_NONBLOCK | O_CLOEXEC | ((flags & kOpenCreate) ? O_CREAT : 0);
    const int opened = Retry([&] { return open(path_.GetSystemPath(), mode, 0600); });
    Check(opened != -1, path_);

    // Closing any descriptor of a file drops the process's locks on it, so the one that stays is locked again.
    if (!LockWholeFile(opened, flags) || ((flags & kOpenTruncate) && !Truncate(opened))) {
        CloseDescriptor(opened);
        const int error = errno;
        if (descriptor_ != -1) LockWholeFile(descriptor_, flags_);
        errno = error;
        Check(false, path_);
    }
    const bool locksWereDropped = descriptor_ != -1;
    if (locksWereDropped) close(descriptor_);
    descriptor_ = opened;
    flags_ = flags;
    if (locksWereDropped) Check(LockWholeFile(opened, flags), path_);
}

void PUNIXFileImp::CloseFile() {
    if (descriptor_ == -1) return;
    const int descriptor = descriptor_;
    descriptor_ = -1;
    Check(close(descriptor) == 0 || errno == EINTR, path_);
}

int64_t PUNIXFileImp::GetLength() {
    struct stat status;
    if (descriptor_ != -1) {
        Check(fstat(descriptor_, &status) == 0, path_);
    } else if (stat(path_.GetSystemPath(), &status) == -1) {
        if (errno == ENOENT) return -1;
        Check(false, path_);
    }
    return status.st_size;
}

// Lengths in documents may ask for gigabytes of a small file; memory is taken only for what is there.
int32_t PUNIXFileImp::LimitToFile(int32_t n) const {
    constexpr int32_t kAlwaysGranted = 1 << 20;
    struct stat status;
    if (n <= kAlwaysGranted || fstat(descriptor_, &status) == -1 || !S_ISREG(status.st_mode)) return n;
    return static_cast<int32_t>(std::clamp<int64_t>(status.st_size - position_, 0, n));
}

int32_t PUNIXFileImp::ReadBytes(GBuffer& out, int32_t n) {
    n = LimitToFile(n);
    out.SetLength(n);
    char* const data = out.GetWritableData();
    int32_t done = 0;
    while (done < n) {
        ssize_t count = Retry([&] { return pread(descriptor_, data + done, n - done, position_); });
        if (count == -1 && errno == ESPIPE) count = Retry([&] { return read(descriptor_, data + done, n - done); });
        if (count == -1) {
            hasReadFailed_ = true;
            out.SetLength(0);
            Check(false, path_);
        }
        if (count <= 0) break;
        done += static_cast<int32_t>(count);
        position_ += count;
    }
    out.SetLength(done);
    return done;
}

int32_t PUNIXFileImp::WriteBytes(const GBuffer& data) {
    const char* const bytes = data.GetData();
    const int32_t length = data.GetLength();
    int32_t done = 0;
    while (done < length) {
        ssize_t count = Retry([&] { return pwrite(descriptor_, bytes + done, length - done, position_); });
        if (count == -1 && errno == ESPIPE)
            count = Retry([&] { return write(descriptor_, bytes + done, length - done); });
        if (count == 0) errno = ENOSPC;
        Check(count > 0, path_);
        done += static_cast<int32_t>(count);
        position_ += count;
    }
    if (size_ != -1 && size_ < position_) size_ = position_;
    return done;
}

void PUNIXFileImp::SyncToDisk() {
    Check(fsync(descriptor_) == 0 || errno == EINVAL || errno == ENOTSUP, path_);
}

void PUNIXFileImp::CutTo(int64_t length) {
    Check(Retry([&] { return ftruncate(descriptor_, length); }) == 0, path_);
    size_ = length;
}

bool PUNIXFileImp::IsOutdated() {
    struct stat own;
    struct stat named;
    if (fstat(descriptor_, &own) == -1 || stat(path_.GetSystemPath(), &named) == -1) return true;
    return own.st_dev != named.st_dev || own.st_ino != named.st_ino || (size_ != -1 && size_ != own.st_size);
}

bool PUNIXFileImp::IsLockedByOther(const GPathName& path) {
    const int descriptor = Retry([&] { return open(path.GetSystemPath(), O_WRONLY | O_NONBLOCK | O_CLOEXEC); });
    Check(descriptor != -1, path);
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    const bool known = fcntl(descriptor, F_GETLK, &lock) != -1;
    CloseDescriptor(descriptor);
    if (!known && IsWithoutLocks(errno)) return false;
    Check(known, path);
    return lock.l_type != F_UNLCK;
}
