#include "platform/system/PUNIXSharedSegment.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <utility>

bool PUNIXSharedSegment::OpenExisting() {
    Close();
    descriptor_ = shm_open(name_.c_str(), O_RDWR, 0);
    struct stat status;
    if (descriptor_ != -1 && (fstat(descriptor_, &status) == -1 || status.st_uid != geteuid())) Close();
    return IsOpen();
}

bool PUNIXSharedSegment::Create() {
    Close();
    descriptor_ = shm_open(name_.c_str(), O_RDWR | O_CREAT | O_EXCL, 0600);
    return IsOpen();
}

// A size alone would promise memory that may not be there, and the first who touched it would be killed.
bool PUNIXSharedSegment::SetSize(int64_t size) {
    int error;
    do error = posix_fallocate(descriptor_, 0, size);
    while (error == EINTR);
    return error == 0;
}

int64_t PUNIXSharedSegment::GetSize() const {
    struct stat status;
    return fstat(descriptor_, &status) == 0 ? status.st_size : 0;
}

void* PUNIXSharedSegment::Map(int64_t size) {
    Unmap();
    // Memory beyond the segment's end can be mapped, but touching it kills the process.
    if (GetSize() < size) return nullptr;
    void* const memory = mmap(nullptr, static_cast<size_t>(size), PROT_READ | PROT_WRITE, MAP_SHARED, descriptor_, 0);
    if (memory == MAP_FAILED) return nullptr;
    mapped_ = size;
    return memory_ = memory;
}

void PUNIXSharedSegment::Unmap() {
    if (memory_) munmap(std::exchange(memory_, nullptr), static_cast<size_t>(mapped_));
}

void PUNIXSharedSegment::Close() {
    Unmap();
    if (IsOpen()) close(std::exchange(descriptor_, -1));
}

bool PUNIXSharedSegment::IsNamed() const {
    const int named = shm_open(name_.c_str(), O_RDONLY, 0);
    if (named == -1) return false;
    struct stat there;
    struct stat here;
    const bool isSame = fstat(named, &there) == 0 && fstat(descriptor_, &here) == 0 && there.st_ino == here.st_ino &&
                        there.st_dev == here.st_dev;
    close(named);
    return isSame;
}

void PUNIXSharedSegment::Unlink() const {
    if (IsNamed()) shm_unlink(name_.c_str());
}

void PUNIXSharedSegment::RemoveName(const std::string& name) {
    shm_unlink(("/" + name).c_str());
}

std::vector<std::string> PUNIXSharedSegment::ListNames() {
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator i("/dev/shm", error), end; !error && i != end; i.increment(error))
        names.push_back(i->path().filename());
    return names;
}
