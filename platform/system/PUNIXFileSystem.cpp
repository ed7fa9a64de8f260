#include "platform/system/PUNIXFileSystem.h"

#include <dirent.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/auxv.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string_view>
#include <tuple>
#include <utility>

#include "foundation/messages/GExceptionContext.h"
#include "platform/GPlatformErrors.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GPathName.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

bool IsMissing(int error) {
    return error == ENOENT || error == ENOTDIR || error == ELOOP;
}

constexpr std::pair<int, GPlatformError> kCodes[] = {
    {EEXIST, kErrorDuplicateItem},     {ENOSPC, kErrorDiskFull},         {EDQUOT, kErrorDiskFull},
    {EIO, kErrorInputOutput},          {EMFILE, kErrorTooManyOpenFiles}, {ENFILE, kErrorTooManyOpenFiles},
    {EROFS, kErrorVolumeLocked},       {EBUSY, kErrorItemBusy},          {ENOTEMPTY, kErrorItemBusy},
    {EISDIR, kErrorItemIsFolder},      {EXDEV, kErrorDifferentVolumes},  {EFBIG, kErrorFileTooLarge},
    {ENAMETOOLONG, kErrorNameTooLong}, {EACCES, kErrorAccessDenied},     {EPERM, kErrorAccessDenied},
};

void Check(bool ok, const GPathName& path) {
    if (!ok) PUNIXFileSystem::Fail(errno, path);
}

constexpr char kAccessList[] = "system.posix_acl_access";

// As the system stores them behind a version of four bytes, in this order.
struct AccessEntry {
    enum Kind : uint16_t { kOwner = 1, kUser = 2 };

    uint16_t kind;
    uint16_t rights;
    uint32_t id;

    bool operator<(const AccessEntry& other) const { return std::tie(kind, id) < std::tie(other.kind, other.id); }
};

// Lets a user by name do what the list lets the owner do.
void AddUserLikeOwner(std::string& list, uint32_t user) {
    constexpr size_t kVersionSize = 4;
    std::vector<AccessEntry> entries((list.size() - kVersionSize) / sizeof(AccessEntry));
    std::memcpy(entries.data(), list.data() + kVersionSize, entries.size() * sizeof(AccessEntry));
    const AccessEntry added{AccessEntry::kUser, entries.front().rights, user};
    const auto place = std::ranges::lower_bound(entries, added, std::less());
    if (place->kind == added.kind && place->id == user) return;
    const auto bytes = std::string_view(reinterpret_cast<const char*>(&added), sizeof added);
    list.insert(kVersionSize + (place - entries.begin()) * sizeof added, bytes);
}

std::string GetAttribute(const GPathName& path, const char* name) {
    std::string value(std::max<ssize_t>(getxattr(path.GetSystemPath(), name, nullptr, 0), 0), '\0');
    value.resize(std::max<ssize_t>(getxattr(path.GetSystemPath(), name, value.data(), value.size()), 0));
    return value;
}

}  // namespace

void PUNIXFileSystem::Fail(int error, const GPathName& path) {
    const GExceptionContextScope context(path);
    if (IsMissing(error)) throw GSimpleException(kErrorItemNotFound);
    for (const auto& [number, code] : kCodes) {
        if (number == error) throw GSimpleException(code);
    }
    throw PUNIXSystemException(error);
}

PItem PUNIXFileSystem::Look(const GPathName& path, bool followLinks) {
    struct stat status;
    if (fstatat(AT_FDCWD, path.GetSystemPath(), &status, followLinks ? 0 : AT_SYMLINK_NOFOLLOW) == -1) {
        if (IsMissing(errno)) return {};
        Fail(errno, path);
    }
    PItem item;
    item.exists = true;
    item.isFolder = S_ISDIR(status.st_mode);
    item.isAlias = S_ISLNK(status.st_mode);
    item.mode = status.st_mode & 07777;
    item.owner = status.st_uid;
    item.group = status.st_gid;
    item.device = status.st_dev;
    item.number = status.st_ino;
    item.modified = status.st_mtim.tv_sec;
    item.modifiedNanoseconds = status.st_mtim.tv_nsec;
    return item;
}

bool PUNIXFileSystem::IsOnReadOnlyVolume(const GPathName& path) {
    struct statvfs volume;
    return statvfs(path.GetSystemPath(), &volume) == 0 && (volume.f_flag & ST_RDONLY);
}

bool PUNIXFileSystem::MayWrite(const GPathName& path) {
    return faccessat(AT_FDCWD, path.GetSystemPath(), W_OK, AT_EACCESS) == 0;
}

bool PUNIXFileSystem::MakeFolder(const GPathName& path) {
    const bool made = mkdir(path.GetSystemPath(), 0777) == 0;
    Check(made || errno == EEXIST, path);
    return made;
}

bool PUNIXFileSystem::MakeFile(const GPathName& path, uint32_t mode) {
    const int descriptor = open(path.GetSystemPath(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, mode);
    Check(descriptor != -1 || errno == EEXIST, path);
    if (descriptor != -1) close(descriptor);
    return descriptor != -1;
}

void PUNIXFileSystem::MakeLink(const GPathName& link, const GPathName& target) {
    Check(symlink(target.GetSystemPath(), link.GetSystemPath()) == 0, link);
}

bool PUNIXFileSystem::Remove(const GPathName& path) {
    const bool removed = unlink(path.GetSystemPath()) == 0;
    Check(removed || IsMissing(errno), path);
    return removed;
}

void PUNIXFileSystem::Rename(const GPathName& from, const GPathName& to, bool replace) {
    if (!replace) {
        if (renameat2(AT_FDCWD, from.GetSystemPath(), AT_FDCWD, to.GetSystemPath(), RENAME_NOREPLACE) == 0) return;
        Check(errno == EINVAL || errno == ENOSYS, to);
        // This file system can't refuse by itself.
        if (Look(to, false).exists) Fail(EEXIST, to);
    }
    Check(rename(from.GetSystemPath(), to.GetSystemPath()) == 0, to);
}

void PUNIXFileSystem::SetMode(const GPathName& path, uint32_t mode) {
    Check(chmod(path.GetSystemPath(), mode) == 0, path);
}

void PUNIXFileSystem::TryToSetMode(const GPathName& path, uint32_t mode) {
    if (Look(path, false).mode == mode) return;
    const bool isSet = chmod(path.GetSystemPath(), mode) == 0;
    Check(isSet || errno == EPERM || errno == ENOTSUP || errno == ENOSYS, path);
}

void PUNIXFileSystem::TryToSetOwner(const GPathName& path, uint32_t owner, uint32_t group) {
    for (const uid_t user : {static_cast<uid_t>(owner), static_cast<uid_t>(-1)}) {
        if (lchown(path.GetSystemPath(), user, group) == 0) return;
    }
}

void PUNIXFileSystem::CopyAttributes(const GPathName& from, const GPathName& to) {
    // The folder may have given the new file a list of its own.
    removexattr(to.GetSystemPath(), kAccessList);
    if (std::string list = GetAttribute(from, kAccessList); !list.empty()) {
        const uint32_t owner = Look(from, false).owner;
        if (owner != Look(to, false).owner) AddUserLikeOwner(list, owner);
        Check(setxattr(to.GetSystemPath(), kAccessList, list.data(), list.size(), 0) == 0, to);
    }
    std::string names(std::max<ssize_t>(listxattr(from.GetSystemPath(), nullptr, 0), 0), '\0');
    names.resize(std::max<ssize_t>(listxattr(from.GetSystemPath(), names.data(), names.size()), 0));
    for (const char* name = names.c_str(); *name; name += std::strlen(name) + 1) {
        if (!std::string_view(name).starts_with("user.")) continue;
        const std::string value = GetAttribute(from, name);
        setxattr(to.GetSystemPath(), name, value.data(), value.size(), 0);
    }
}

void PUNIXFileSystem::SyncFolder(const GPathName& folder) {
    const int descriptor = open(folder.GetSystemPath(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor == -1) return;
    fsync(descriptor);
    close(descriptor);
}

GPathName PUNIXFileSystem::ReadLink(const GPathName& path) {
    std::string text(PATH_MAX, '\0');
    const ssize_t length = readlink(path.GetSystemPath(), text.data(), text.size());
    if (length == -1 && (errno == EINVAL || IsMissing(errno))) return {};
    Check(length != -1, path);
    text.resize(static_cast<size_t>(length));
    return GPathName(text.c_str());
}

GPathName PUNIXFileSystem::Resolve(const GPathName& path) {
    const std::unique_ptr<char, decltype(&free)> resolved(realpath(path.GetSystemPath(), nullptr), &free);
    return resolved ? GPathName(resolved.get()) : GPathName();
}

bool PUNIXFileSystem::List(const GPathName& folder, std::vector<PFolderEntry>& entries) {
    DIR* const listing = opendir(folder.GetSystemPath());
    if (!listing) return false;
    while (const dirent* entry = readdir(listing)) {
        if (!strcmp(entry->d_name, ".") || !strcmp(entry->d_name, "..")) continue;
        unsigned char type = entry->d_type;
        struct stat status;
        if (type == DT_UNKNOWN && fstatat(dirfd(listing), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) == 0)
            type = IFTODT(status.st_mode);
        entries.push_back({entry->d_name, type == DT_DIR, type == DT_LNK});
    }
    closedir(listing);
    return true;
}

uint32_t PUNIXFileSystem::GetRandomNumber() {
    uint32_t number = static_cast<uint32_t>(getpid());
    if (getrandom(&number, sizeof number, GRND_NONBLOCK) == -1) number ^= static_cast<uint32_t>(time(nullptr));
    return number;
}

GPathName PUNIXFileSystem::GetExecutable() {
    const GPathName path = ReadLink("/proc/self/exe");
    if (!path.IsEmpty()) return path;
    // Without /proc, the name that the program was started by tells; it may be a relative one.
    const auto* const name = reinterpret_cast<const char*>(getauxval(AT_EXECFN));
    return name ? Resolve(name) : GPathName();
}

GPathName PUNIXFileSystem::GetHome() {
    const GPathName home = GetFolderFromEnvironment("HOME");
    if (!home.IsEmpty()) return home;
    const passwd* user = getpwuid(geteuid());
    return user ? GPathName(user->pw_dir) : GPathName();
}

GPathName PUNIXFileSystem::GetFolderFromEnvironment(const char* variable) {
    const char* value = getenv(variable);
    return value && *value == '/' ? GPathName(value) : GPathName();
}

int32_t PUNIXFileSystem::GetOwnClass(const PItem& item) {
    if (item.owner == geteuid()) return GFileSystem::kOwner;
    if (item.group == getegid()) return GFileSystem::kGroup;
    std::vector<gid_t> groups(static_cast<size_t>(std::max(getgroups(0, nullptr), 0)));
    groups.resize(static_cast<size_t>(std::max(getgroups(static_cast<int>(groups.size()), groups.data()), 0)));
    return std::find(groups.begin(), groups.end(), item.group) != groups.end() ? GFileSystem::kGroup
                                                                               : GFileSystem::kOther;
}

bool PUNIXFileSystem::IsPlainFileOfUserOrRoot(const GPathName& path) {
    struct stat status;
    return lstat(path.GetSystemPath(), &status) == 0 && S_ISREG(status.st_mode) &&
           (status.st_uid == geteuid() || status.st_uid == 0);
}
