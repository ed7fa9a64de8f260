#pragma once

#include "fonts/access/GFKinds.h"
#include "foundation/containers/GArray.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/text/GDateTime.h"
#include "foundation/text/GDictionaryText.h"
#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

class GFFontCollection;
class GFParsedStream;

// What must be known of a font or CMap to find it by name without opening its file.
class GFFileInfo : public GRefCount {
  public:
    GFFileInfo() = default;
    // Throws what the font throws.
    GFFileInfo(const GPathName& path, const GFParsedStream& stream, const GDateTime& date);
    GFFileInfo(const GPathName& path, const GFFontCollection& collection, int32_t index, const GDateTime& date);

    const GPathName& GetPath() const { return file_; }
    const GArray<GString>& GetNames() const { return names_; }
    GNameKey GetKind() const { return kind_; }
    // -1: the file has one font.
    int32_t GetCollectionIndex() const { return collectionIndex_; }
    bool IsCIDFont() const { return isCIDFont_; }
    const GDateTime& GetModificationDate() const { return modificationDate_; }

    // As a block of the info cache. Files below the cache's folder are written relative to it, so that the folder can
    // be moved. What a block lacks is as in a new record.
    void Write(GDictionary& block, const GPathName& cacheFolder) const;
    void Read(const GDictionary& block, const GPathName& cacheFolder);

  protected:
    GPathName file_;

  private:
    void DescribeFont(const GFParsedStream& stream);

    GArray<GString> names_;
    GNameKey kind_ = GFKinds::Get().unknown;
    GDateTime modificationDate_;
    bool isCIDFont_ = false;
    int32_t glyphCount_ = 0;
    int32_t collectionIndex_ = -1;
    int32_t writingMode_ = 0;
    int32_t fsType_ = 0;  // 0: no limits
};

// A record of the font-file manager. It serves only while its file is known to be there, and until the file changes.
class GFFileInfoCached : public GFFileInfo {
  public:
    using GFFileInfo::GFFileInfo;

    void SetConfirmed(bool confirmed) { isConfirmed_ = confirmed; }
    bool IsUsable() const { return isConfirmed_ && !file_.IsEmpty(); }
    // Compares with the date of the file, again on each call; a file that can't be dated has changed.
    bool IsStale();

  private:
    bool isConfirmed_ = false;
    bool isStale_ = false;
};
