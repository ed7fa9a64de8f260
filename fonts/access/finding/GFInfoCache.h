#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GDictionaryText.h"
#include "platform/files/GPathName.h"

class GFFileInfo;

// The file in which the font-file manager keeps its records: blocks of dictionary text, first the version and then one
// for each record.
//
// Reading them all costs more than a whole thumbnail of a simple page. So a last block, which names no file and is no
// record to any reader, says where the others begin:
//
//     "Offsets" ",nimbussansregular 52,nimbussans 52,..."    by normalised name, which has no comma or blank
//     "Folder0" "Fonts"                                      the folders of the files, written as these are
//     "Start" "16152"                                        of this block; wrong when somebody edited the file
class GFInfoCache {
  public:
    // Throws when the file can't be read. One of another version has no records.
    explicit GFInfoCache(const GPathName& path);
    static void Write(const GPathName& path, const std::vector<const GFFileInfo*>& records);

    // Each record is given once, by either of these. A damaged one ends the reading.
    bool ReadNext(GDictionary& block);
    bool ReadNextNamed(const GString& normalizedName, GDictionary& block);

    // Empty without a sound last block; no name is found then.
    const std::vector<GPathName>& GetFolders() const { return folders_; }

  private:
    // Moves offset behind the block.
    bool ReadBlock(int32_t& offset, GDictionary& block) const;
    void ReadIndex(const GPathName& cacheFolder);

    GBuffer bytes_;
    int32_t next_ = 0;
    std::set<int32_t> given_;
    GBuffer offsets_;
    std::vector<GPathName> folders_;
};
