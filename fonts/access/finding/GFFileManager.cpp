#include "fonts/access/finding/GFFileManager.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "fonts/access/finding/GFParsedStreamManager.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/streams/GBin2TextStream.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GText2BinStream.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileOutStream.h"
#include "platform/files/GFileSystem.h"

namespace {

constexpr const char* kVersionKey = "FontInfoCacheVersion";
constexpr const char* kVersion = "4";
constexpr int32_t kLargestCache = 64 * 1024 * 1024;

}  // namespace

// The text of the cache file, whose records are parsed when they are wanted.
class GFFileManager::Cache {
  public:
    explicit Cache(const GPathName& path) {
        GFileInStream(path).Read(bytes_, kLargestCache);
        std::string_view text = bytes_.GetView();
        for (size_t end; (end = text.find(kEnd)) != text.npos; text.remove_prefix(end)) {
            end += kEnd.size();
            records_.push_back(text.substr(0, end));
        }
        isWhole_ = text.find_first_not_of("\r\n") == text.npos;
        GDictionary version;
        const GString* number = ReadNext(version) ? version.Find(kVersionKey) : nullptr;
        if (!number || *number != kVersion) records_.clear();
    }

    // Of the records that were not read yet.
    bool ReadNext(GDictionary& block) {
        while (next_ < records_.size() && records_[next_].empty()) ++next_;
        return next_ < records_.size() && Read(next_, block);
    }
    bool ReadNextNamed(std::string_view name, size_t& position, GDictionary& block) {
        while (position < records_.size() && !MayBeNamed(records_[position], name)) ++position;
        return position < records_.size() && Read(position, block);
    }

    // Those that the described files lie in, as the cache writes them; none when the end of the cache is missing.
    std::vector<std::string_view> GetFolders() const {
        std::vector<std::string_view> folders;
        for (const std::string_view record : records_) {
            std::string_view file = isWhole_ ? ValueAt(record, record.find("\"File\"")) : "";
            file = file.substr(0, std::min(file.rfind('/'), file.size()));
            if (!file.empty() && std::ranges::find(folders, file) == folders.end()) folders.push_back(file);
        }
        return folders;
    }

  private:
    static constexpr std::string_view kEnd = "#ENDDICT";

    bool Read(size_t index, GDictionary& block) {
        const std::string_view record = std::exchange(records_[index], {});
        GMemoryInStream bytes(GBuffer::Borrow(record.data(), static_cast<int32_t>(record.size())));
        GBin2TextStream text(bytes, GUTF8Encoding::GetGlobal());
        return GReadDictionaryBlock(block, text);
    }

    // The text behind a key, up to its closing quote.
    static std::string_view ValueAt(std::string_view record, size_t key) {
        const size_t start = key == record.npos ? key : record.find("\" \"", key);
        if (start == record.npos) return {};
        return record.substr(start + 3, record.find('"', start + 3) - start - 3);
    }

    // Names that aren't plain may be written in several ways, so they are left to the index.
    static bool IsSameName(std::string_view written, std::string_view normalized) {
        size_t i = 0;
        for (const char c : written) {
            if (c == '\\' || static_cast<uint8_t>(c) >= 0x80) return true;
            if (kIgnoredInFontNames.find(c) != kIgnoredInFontNames.npos) continue;
            const char lower = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
            if (i == normalized.size() || normalized[i++] != lower) return false;
        }
        return i == normalized.size();
    }
    static bool MayBeNamed(std::string_view record, std::string_view normalized) {
        for (size_t key = 0; (key = record.find("\"Name", key)) != record.npos; ++key) {
            if (IsSameName(ValueAt(record, key), normalized)) return true;
        }
        return false;
    }

    GBuffer bytes_;
    std::vector<std::string_view> records_;  // empty once they are read
    size_t next_ = 0;
    bool isWhole_ = false;
};

GFFileManager::GFFileManager() = default;

GFFileManager::~GFFileManager() {
    WriteCache();
}

void GFFileManager::AddFolder(const GPathName& folder) {
    if (folder.IsEmpty()) return;
    folders_.push_back(folder);
    isCacheCurrent_.reset();
    Register();
}

void GFFileManager::UseCache(const GPathName& path, bool readOnly) {
    cachePath_ = path;
    isCacheReadOnly_ = readOnly;
    isCacheUnread_ = true;
}

bool GFFileManager::OnIdle() {
    return ReadCacheRecord() || ProcessNextFile() || !WriteCache();
}

bool GFFileManager::Update() {
    Finish();
    return WriteCache();
}

void GFFileManager::Finish() {
    while (ReadCacheRecord() || ProcessNextFile()) {
    }
}

void GFFileManager::OpenCache() {
    if (!cache_) cache_ = std::make_unique<Cache>(cachePath_);
}

bool GFFileManager::ReadCacheRecord() {
    if (!isCacheUnread_) return false;
    GDictionary block;
    try {
        OpenCache();
        if (cache_->ReadNext(block)) {
            const Record record = GMakeShared<GFFileInfoCached>();
            record->Read(block, cachePath_.GetParent());
            AddInfo(record);
            return true;
        }
    } catch (const GException&) {
        isCacheOld_ = true;
    }
    isCacheUnread_ = false;
    cache_.reset();
    return false;
}

bool GFFileManager::IsCacheCurrent() {
    if (!isCacheUnread_ || !isCacheReadOnly_) return false;
    if (!isCacheCurrent_) isCacheCurrent_ = DescribesAllFolders();
    return *isCacheCurrent_;
}

bool GFFileManager::DescribesAllFolders() try {
    OpenCache();
    GArray<GString> described;
    for (const std::string_view name : cache_->GetFolders()) {
        GPathName folder(GString(GBuffer(name), GUTF8Encoding::GetGlobal(), true));
        if (folder.IsRelative()) folder = cachePath_.GetParent().Combine(folder);
        if (GFileSystem::IsNewer(folder, cachePath_)) return false;
        described.Append(folder.GetPathString());
    }
    return std::ranges::all_of(folders_,
                               [&](const GPathName& folder) { return described.Contains(folder.GetPathString()); });
} catch (const GException&) {
    return false;
}

void GFFileManager::TakeFromCache(const GString& name) {
    const GBuffer wanted = name.EncodeToBuffer(GUTF8Encoding::GetGlobal());
    GDictionary block;
    for (size_t position = 0; cache_->ReadNextNamed(wanted.GetView(), position, block);) {
        const Record record = GMakeShared<GFFileInfoCached>();
        record->Read(block, cachePath_.GetParent());
        record->SetConfirmed(true);
        AddInfo(record);
    }
}

bool GFFileManager::ProcessNextFile() {
    if (!walk_ && folders_.empty()) return false;
    try {
        if (!walk_) {
            const GPathName folder = std::move(folders_.back());
            folders_.pop_back();
            if (GFileSystem::IsExistingFile(folder)) ProcessFile(folder);
            if (GFileSystem::IsExistingFolder(folder)) walk_.emplace(folder, kItemFiles | kItemAliases, -1);
        } else if (const GPathName* current = walk_->GetCurrent()) {
            const GPathName path = *current;
            walk_->Next();
            ProcessFile(path);
        } else {
            walk_.reset();
        }
    } catch (const GException&) {
        // A folder or file that can't be read has no fonts.
    }
    return true;
}

void GFFileManager::ProcessFile(const GPathName& path) {
    if (path.GetPathString() == cachePath_.GetPathString()) return;
    const GArray<Record>* known = byPath_.Find(path.GetPathString());
    if (!known) return IndexFile(path);
    for (const Record& record : *known) record->SetConfirmed(true);
    isStaleCheckDone_ = false;
}

// A file that is neither a font nor a CMap gets a record without names, so that it isn't opened again.
void GFFileManager::IndexFile(const GPathName& path) {
    isCacheOld_ = true;
    const GDateTime date = GFileSystem::GetModificationDate(path);
    const GFParsedStream stream(path);
    const auto add = [&](const Record& record) {
        record->SetConfirmed(true);
        AddInfo(record);
    };
    if (!GFFontCollection::IsCompatible(stream)) return add(GMakeShared<GFFileInfoCached>(path, stream, date));
    const GFFontCollection collection(stream);
    for (int32_t i = 0; i < collection.GetCount(); ++i) add(GMakeShared<GFFileInfoCached>(path, collection, i, date));
}

void GFFileManager::AddInfo(const Record& record) {
    for (GString name : record->GetNames()) {
        if (name.IsEmpty()) continue;
        GFNormalizeFontName(name);
        byName_[name].Append(record);
    }
    byPath_[record->GetPath().GetPathString()].Append(record);
}

void GFFileManager::RemovePath(const GPathName& path) {
    const GArray<Record>* found = byPath_.Find(path.GetPathString());
    if (!found) return;
    const GArray<Record> records = *found;
    byPath_.Remove(path.GetPathString());
    for (const Record& record : records) {
        for (GString name : record->GetNames()) {
            GFNormalizeFontName(name);
            GArray<Record>* sameName = byName_.Find(name);
            if (!sameName) continue;
            sameName->Remove(record);
            if (sameName->IsEmpty()) byName_.Remove(name);
        }
    }
}

GFFileManager::Record GFFileManager::FindInIndex(const GString& name, GNameKey kind, bool allowCID) const {
    const GArray<Record>* sameName = byName_.Find(name);
    if (!sameName) return {};
    for (const Record& record : *sameName) {
        if (record->GetKind() == kind && record->IsUsable() && (allowCID || !record->IsCIDFont())) return record;
    }
    return {};
}

GFFileManager::Record GFFileManager::Lookup(const GString& name, std::initializer_list<GNameKey> kinds, bool allowCID) {
    if (IsCacheCurrent()) {
        TakeFromCache(name);
    } else {
        Finish();
    }
    do {
        for (const GNameKey kind : kinds) {
            Record record = FindInIndex(name, kind, allowCID);
            while (record && record->IsStale()) {
                IndexAgain(record->GetPath());
                record = FindInIndex(name, kind, allowCID);
            }
            if (record) return record;
        }
    } while (RecheckStale());
    return {};
}

// A file that is known by its old content may now have what nobody else has.
bool GFFileManager::RecheckStale() {
    if (isStaleCheckDone_) return false;
    isStaleCheckDone_ = true;
    std::vector<GPathName> stale;
    for (const auto& [path, records] : byPath_) {
        for (const Record& record : records) {
            if (!record->IsStale()) continue;
            stale.push_back(record->GetPath());
            break;
        }
    }
    for (const GPathName& path : stale) IndexAgain(path);
    return !stale.empty();
}

void GFFileManager::IndexAgain(const GPathName& path) {
    const GPathName file = path;  // the record goes
    RemovePath(file);
    try {
        if (GFileSystem::IsExistingFile(file)) IndexFile(file);
    } catch (const GException&) {
        // The file has no fonts any more.
    }
}

bool GFFileManager::Find(const GString& name, std::initializer_list<GNameKey> kinds, GSharedObject<GFFileInfo>& info,
                         bool allowCID) {
    info.Reset();
    try {
        GString normalized = name;
        normalized.Normalize(true);
        GFNormalizeFontName(normalized);
        info = Lookup(normalized, kinds, allowCID);
    } catch (const GException&) {
        // Nothing found.
    }
    return static_cast<bool>(info);
}

bool GFFileManager::FindByKind(const GString& name, GNameKey kind, GSharedObject<GFFileInfo>& info, bool allowCID) {
    return Find(name, {kind}, info, allowCID);
}

bool GFFileManager::FindFont(const GString& name, GNameKey kind, GSharedObject<GFFileInfo>& info, bool allowCID) {
    const GFKinds& k = GFKinds::Get();
    if (kind == k.font) {
        return Find(name, {k.fontType1, k.fontOTFCFF, k.fontTrueType, k.fontCFF, k.font}, info, allowCID);
    }
    if (kind == k.cmap) return Find(name, {k.cmapCID, k.cmapUnicode, k.cmap}, info, allowCID);
    if (kind == k.unknown) {
        return FindFont(name, k.font, info, allowCID) || FindFont(name, k.cmap, info, allowCID) ||
               Find(name, {k.fontMMType1, k.fontCollection}, info, allowCID);
    }
    return FindByKind(name, kind, info, allowCID);
}

bool GFFileManager::ContainsInfo(const GFFileInfo& info) const {
    const GArray<Record>* records = byPath_.Find(info.GetPath().GetPathString());
    if (!records) return false;
    for (const Record& record : *records) {
        if (record.Get() == &info) return true;
    }
    return false;
}

// False when it failed and should be tried again.
bool GFFileManager::WriteCache() try {
    if (cachePath_.IsEmpty() || isCacheReadOnly_ || !isCacheOld_) return true;
    GText2BinStream text(std::make_unique<GFileOutStream>(cachePath_, true), GUTF8Encoding::GetGlobal());
    GDictionary block;
    block.Put(kVersionKey, kVersion);
    GWriteDictionaryBlock(block, text);
    for (const auto& [path, records] : byPath_) {
        for (int32_t i = records.GetCount() - 1; i >= 0; --i) {
            block.RemoveAll();
            records[i]->Write(block, cachePath_.GetParent());
            GWriteDictionaryBlock(block, text);
        }
    }
    text.Flush();
    isCacheOld_ = false;
    return true;
} catch (const GException&) {
    return false;
}
