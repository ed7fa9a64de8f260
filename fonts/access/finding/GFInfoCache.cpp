#include "fonts/access/finding/GFInfoCache.h"

#include <charconv>
#include <memory>
#include <string_view>

#include "fonts/access/finding/GFFileInfo.h"
#include "fonts/access/finding/GFParsedStreamManager.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/streams/GBin2TextStream.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "foundation/streams/GText2BinStream.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileOutStream.h"

namespace {

constexpr const char* kVersionKey = "FontInfoCacheVersion";
constexpr const char* kVersion = "4";
constexpr int32_t kLargestCache = 64 * 1024 * 1024;

GString GetFolderKey(size_t index) {
    return ("Folder" + std::to_string(index)).c_str();
}

std::string ToUTF8(const GString& text) {
    return std::string(text.EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetView());
}

GString FromUTF8(std::string_view bytes) {
    return GString(GBuffer(bytes), GUTF8Encoding::GetGlobal(), true);
}

}  // namespace

GFInfoCache::GFInfoCache(const GPathName& path) {
    GFileInStream(path).Read(bytes_, kLargestCache);
    GDictionary version;
    const GString* number = ReadBlock(next_, version) ? version.Find(kVersionKey) : nullptr;
    if (number && *number == kVersion) {
        ReadIndex(path.GetParent());
    } else {
        next_ = bytes_.GetLength();
    }
}

bool GFInfoCache::ReadBlock(int32_t& offset, GDictionary& block) const {
    if (offset < 0 || offset >= bytes_.GetLength()) return false;
    GMemoryInStream bytes(GBuffer::Borrow(bytes_.GetData() + offset, bytes_.GetLength() - offset));
    GBin2TextStream text(bytes, GUTF8Encoding::GetGlobal());
    if (!GReadDictionaryBlock(block, text)) return false;
    offset += bytes.GetPosition();
    return true;
}

void GFInfoCache::ReadIndex(const GPathName& cacheFolder) {
    const auto start = static_cast<int32_t>(bytes_.GetView().rfind("#BEGINDICT"));
    GDictionary index;
    if (int32_t offset = start; !ReadBlock(offset, index)) return;
    const GString *writtenStart = index.Find("Start"), *offsets = index.Find("Offsets");
    if (!writtenStart || writtenStart->ToLong() != start || !offsets) return;
    offsets_ = offsets->GetBytes();
    while (const GString* name = index.Find(GetFolderKey(folders_.size()))) {
        const GPathName folder(*name);
        folders_.push_back(folder.IsRelative() ? cacheFolder.Combine(folder) : folder);
    }
}

bool GFInfoCache::ReadNext(GDictionary& block) {
    for (int32_t start = next_; ReadBlock(next_, block); start = next_) {
        if (block.Contains("File") && given_.insert(start).second) return true;
    }
    return false;
}

bool GFInfoCache::ReadNextNamed(const GString& normalizedName, GDictionary& block) {
    const std::string key = "," + ToUTF8(normalizedName) + " ";
    const std::string_view offsets = offsets_.GetView();
    for (size_t at = 0; (at = offsets.find(key, at)) != offsets.npos;) {
        at += key.size();
        int32_t offset = -1;
        std::from_chars(offsets.data() + at, offsets.data() + offsets.size(), offset);
        if (given_.insert(offset).second) return ReadBlock(offset, block);
    }
    return false;
}

void GFInfoCache::Write(const GPathName& path, const std::vector<const GFFileInfo*>& records) {
    GBuffer bytes;
    GText2BinStream text(std::make_unique<GMemoryOutStream>(bytes), GUTF8Encoding::GetGlobal());
    GDictionary block;
    block.Put(kVersionKey, kVersion);
    GWriteDictionaryBlock(block, text);

    std::string offsets;
    std::set<std::string> folders;
    for (const GFFileInfo* record : records) {
        for (GString name : record->GetNames()) {
            GFNormalizeFontName(name);
            if (!name.IsEmpty()) offsets += "," + ToUTF8(name) + " " + std::to_string(bytes.GetLength());
        }
        block.RemoveAll();
        record->Write(block, path.GetParent());
        GWriteDictionaryBlock(block, text);
        const std::string file = ToUTF8(*block.Find("File"));
        if (!file.empty()) folders.insert(file.substr(0, file.rfind('/')));
    }

    block.RemoveAll();
    block.Put("Offsets", FromUTF8(offsets));
    size_t count = 0;
    for (const std::string& folder : folders) block.Put(GetFolderKey(count++), FromUTF8(folder));
    block.Put("Start", GString(bytes.GetLength()));
    GWriteDictionaryBlock(block, text);
    GFileOutStream(path, true).Write(bytes);
}
