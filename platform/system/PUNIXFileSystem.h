#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

class GPathName;

// What an item on disk is, as far as the operating system tells.
struct PItem {
    bool exists = false;
    bool isFolder = false;
    bool isAlias = false;  // only when links aren't followed
    uint32_t mode = 0;
    uint32_t owner = 0;
    uint32_t group = 0;
    uint64_t device = 0;
    uint64_t number = 0;
    time_t modified = 0;
    long modifiedNanoseconds = 0;  // beyond the second
};

struct PFolderEntry {
    std::string name;
    bool isFolder;
    bool isAlias;
};

// The calls into the operating system that stand behind GFileSystem, one small step each. They fail as Fail does.
class PUNIXFileSystem {
  public:
    // Throws the GPlatformError that stands for the system's error number, or else PUNIXSystemException.
    [[noreturn]] static void Fail(int error, const GPathName& path);

    static PItem Look(const GPathName& path, bool followLinks);
    static bool IsOnReadOnlyVolume(const GPathName& path);
    static bool MayWrite(const GPathName& path);

    // Both answer false when the name is taken.
    static bool MakeFolder(const GPathName& path);
    static bool MakeFile(const GPathName& path, uint32_t mode);
    static void MakeLink(const GPathName& link, const GPathName& target);

    // False when there is nothing to remove.
    static bool Remove(const GPathName& path);
    // Refuses to write over another item unless replace.
    static void Rename(const GPathName& from, const GPathName& to, bool replace);
    static void SetMode(const GPathName& path, uint32_t mode);
    // For a new file. Some mounts have one owner and one mode for all files and refuse to change them.
    static void TryToSetMode(const GPathName& path, uint32_t mode);
    // Both, or the group alone, or neither: as this user may.
    static void TryToSetOwner(const GPathName& path, uint32_t owner, uint32_t group);
    // Gives a new file the access list and the user's own attributes of another. Who owns that one keeps his rights
    // even where the new file has another owner.
    static void CopyAttributes(const GPathName& from, const GPathName& to);
    // Returns when the folder's names would survive a power cut, where the folder can be read and synchronised.
    static void SyncFolder(const GPathName& folder);

    static GPathName ReadLink(const GPathName& path);
    // The path without links; empty when it leads nowhere that this user may go.
    static GPathName Resolve(const GPathName& path);
    // Answers whether the folder could be read.
    static bool List(const GPathName& folder, std::vector<PFolderEntry>& entries);

    static uint32_t GetRandomNumber();
    static GPathName GetExecutable();
    static GPathName GetHome();
    // The folder that an environment variable names; empty unless it is an absolute path.
    static GPathName GetFolderFromEnvironment(const char* variable);
    // The permission classes (GFileSystem::PermissionClass) that this process belongs to for an item.
    static int32_t GetOwnClass(const PItem& item);
    static bool IsPlainFileOfUserOrRoot(const GPathName& path);
};
