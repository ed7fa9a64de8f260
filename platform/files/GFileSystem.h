#pragma once

#include <cstdint>

#include "platform/files/GPathName.h"

class GDateTime;
class GFileType;

// What can be done with files and folders by name. Paths are absolute; an empty or relative one throws 40068, unless an
// operation says that it answers false. "Alias" means a symbolic link here. Failures throw a GException that names the
// path.
class GFileSystem {
  public:
    // What is there. Links are followed; a link without a target counts as a file.
    static bool IsFile(const GPathName& path);
    static bool IsFolder(const GPathName& path);
    // The same, but false for relative paths and for every failure.
    static bool IsExistingFile(const GPathName& path);
    static bool IsExistingFolder(const GPathName& path);
    static bool IsHidden(const GPathName& path);
    static bool IsBundle(const GPathName& path);
    // Whether the file's content is of a kind of GDetectFileFormat.
    static bool IsFileOfFormat(const GPathName& path, int32_t kind);

    // Both make missing parent folders and answer whether something new was made.
    static bool CreateFolder(const GPathName& path);
    static bool CreateFile(const GPathName& path);
    // The same for a file of a type, whose extension the path gets if asked for.
    static bool CreateFileOfType(GPathName& path, const GFileType* type, bool setExtension);
    // Makes a new file that only this user can read. Its name is the template's with the last run of "X" replaced by a
    // free number; out names it. Throws 40063 when no number is free.
    static void CreateUniqueFile(const GPathName& nameTemplate, GPathName& out, const GFileType* type = nullptr,
                                 bool setExtension = false);
    static void CreateSymbolicLink(const GPathName& link, const GPathName& target);

    // Deletes a file or link. False when there was none; throws 40032 for a folder.
    static bool Delete(const GPathName& path);
    // True unless the path is relative or Delete threw.
    static bool TryDelete(const GPathName& path);
    // Replaces the destination as a whole or leaves it untouched. Throws 40015 when it exists and replace is false.
    static void Copy(const GPathName& source, const GPathName& destination, bool replace, bool followLinks);
    // Gives the item another name in its folder; path then leads to it.
    static void Rename(GPathName& path, const GString& newName, const GFileType* type = nullptr,
                       bool setExtension = false);

    static bool IsAlias(const GPathName& path);
    // target becomes what the path leads to in the end. Answers whether the path was an alias.
    static bool ResolveAlias(const GPathName& path, GPathName& target);
    static GPathName ResolveLinkOrAlias(const GPathName& path);
    // The text of a link; empty when the item is none.
    static void ReadSymbolicLink(const GPathName& path, GPathName& text);

    static bool IsSameFile(const GPathName& a, const GPathName& b, bool byReference = false);
    static GDateTime GetModificationDate(const GPathName& path);
    // Whether a was changed later than b, be it within one second.
    static bool IsNewer(const GPathName& a, const GPathName& b);
    // Lent by the registry of file types; never null.
    static const GFileType* GetFileType(const GPathName& path);
    static void SetFileType(const GPathName& path, const GFileType& type, bool setExtension);

    enum LockState : int32_t { kWritable = 1, kItemLocked = 2, kVolumeLockedByHardware = 3, kVolumeLocked = 4 };
    static int32_t GetLockState(const GPathName& path);
    static bool IsWritable(const GPathName& path);
    static void SetWritable(const GPathName& path, bool writable);
    static bool IsInUse(const GPathName& path);

    enum PermissionClass : int32_t { kOwner = 1, kGroup = 2, kOther = 4, kThisProcess = 8 };
    static void GetPermissions(const GPathName& path, int32_t permissionClass, bool* read, bool* write, bool* execute);
    static void SetPermissions(const GPathName& path, int32_t classes, bool read, bool write, bool execute);

    static GPathName GetExecutablePath();
    static GPathName GetTraceFolder();

    static void CheckAbsolute(const GPathName& path);
};
