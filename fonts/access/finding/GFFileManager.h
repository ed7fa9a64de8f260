#pragma once

#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

#include "fonts/access/finding/GFFileInfo.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/signals/GIdleTimeManager.h"
#include "platform/files/GFileSystemIterator.h"

class GFInfoCache;

// Knows the fonts and CMaps in some folders and finds them by name.
//
// Folders are only noted when they are added. Their files are opened and described while the program is idle, at the
// latest by the first look-up. An info cache saves that: a text file with the descriptions, which are then trusted for
// every file that is still there and not younger. A damaged or missing cache costs time and nothing else.
//
// A read-only cache that is younger than all its folders answers alone: only the records of the wanted name are made,
// and no folder is read. So a file there that is overwritten in place is known by its old names until the cache is made
// anew.
//
// Names are compared without case, blanks, hyphens, underscores and commas. Of fonts with one name, that of the folder
// added last is found.
class GFFileManager : public GIdleTimeClient {
  public:
    GFFileManager();
    ~GFFileManager() override;

    void AddFolder(const GPathName& folder);
    // Before the folders: uses the cache, and writes it anew when something has changed unless it is read-only.
    void UseCache(const GPathName& path, bool readOnly);

    // A kind "Font", "CMap" or "Unknown" stands for all of its sort, in a fixed order. Without allowCID, fonts for CIDs
    // are passed over. False, with info empty, when nothing is found; failures count as that.
    bool FindFont(const GString& name, GNameKey kind, GSharedObject<GFFileInfo>& info, bool allowCID);
    bool FindByKind(const GString& name, GNameKey kind, GSharedObject<GFFileInfo>& info, bool allowCID);
    // Whether this very record is still in use.
    bool ContainsInfo(const GFFileInfo& info) const;

    // Does all waiting work at once; false when the cache can't be written.
    bool Update();
    // One small step: a record of the cache, a file of a folder, or writing the cache.
    bool OnIdle() override;

  private:
    using Record = GSharedObject<GFFileInfoCached>;

    void OpenCache();
    bool IsCacheCurrent();
    bool DescribesAllFolders();
    void TakeFromCache(const GString& name);
    bool ReadCacheRecord();
    bool ProcessNextFile();
    void ProcessFile(const GPathName& path);
    void IndexFile(const GPathName& path);
    void AddInfo(const Record& record);
    void RemovePath(const GPathName& path);
    void Finish();

    bool Find(const GString& name, std::initializer_list<GNameKey> kinds, GSharedObject<GFFileInfo>& info,
              bool allowCID);
    Record Lookup(const GString& name, std::initializer_list<GNameKey> kinds, bool allowCID);
    Record FindInIndex(const GString& name, GNameKey kind, bool allowCID) const;
    bool RecheckStale();
    void IndexAgain(const GPathName& path);
    bool WriteCache();

    GHashMap<GString, GArray<Record>> byName_;
    GHashMap<GString, GArray<Record>> byPath_;
    std::vector<GPathName> folders_;  // still to be walked, the last one first
    std::optional<GFileSystemIterator> walk_;

    GPathName cachePath_;
    bool isCacheReadOnly_ = false;
    bool isCacheUnread_ = false;
    std::unique_ptr<GFInfoCache> cache_;  // while it is being read
    std::optional<bool> isCacheCurrent_;
    bool isCacheOld_ = false;
    bool isStaleCheckDone_ = true;
};
