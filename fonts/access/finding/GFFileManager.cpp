#include "fonts/access/finding/GFFileManager.h"

#include <algorithm>
#include <utility>

#include "fonts/access/finding/GFInfoCache.h"
#include "fonts/access/finding/GFParsedStreamManager.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "platform/files/GFileSystem.h"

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
    if (!cache_) cache_ = std::make_unique<GFInfoCache>(cachePath_);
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
    for (const GPathName& folder : cache_->GetFolders()) {
        if (GFileSystem::IsNewer(folder, cachePath_)) return false;
        described.Append(folder.GetPathString());
    }
    return std::ranges::all_of(folders_,
                               [&](const GPathName& folder) { return described.Contains(folder.GetPathString()); });
} catch (const GException&) {
    return false;
}

void GFFileManager::TakeFromCache(const GString& name) {
    for (GDictionary block; cache_->ReadNextNamed(name, block);) {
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
    std::vector<const GFFileInfo*> all;
    for (const auto& [path, records] : byPath_) {
        for (int32_t i = records.GetCount() - 1; i >= 0; --i) all.push_back(records[i].Get());
    }
    GFInfoCache::Write(cachePath_, all);
    isCacheOld_ = false;
    return true;
} catch (const GException&) {
    return false;
}
