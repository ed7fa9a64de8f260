#pragma once

#include <cstdint>
#include <memory>

#include "platform/files/GPathName.h"

// What a walk yields and what it goes into; sets of these bits, -1 for all.
enum GFolderItems : int32_t {
    kItemFiles = 0x1,
    kItemFolders = 0x2,
    kItemAliases = 0x4,
    kItemHidden = 0x8,  // hidden ones too
};

// Walks the items of a folder in the order of the file system, a folder before what it holds. No folder is walked
// twice, so links may lead in circles. A folder that can't be read counts as empty.
class GFileSystemIterator {
  public:
    // An ended walk.
    GFileSystemIterator();
    GFileSystemIterator(const GPathName& folder, int32_t yield, int32_t descend);
    GFileSystemIterator(GFileSystemIterator&&) noexcept;
    ~GFileSystemIterator();

    // Null when the walk has ended; lent until Next.
    const GPathName* GetCurrent() const;
    void Next();
    bool operator!=(const GFileSystemIterator& other) const;

  private:
    struct Walk;
    std::unique_ptr<Walk> walk_;
};
