#include "fonts/access/finding/GFParsedStreamManagerFiles.h"

#include <algorithm>

#include "fonts/access/finding/GFFileManager.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "platform/files/GFileSystem.h"

const GFParsedStream* GFCachePSMFDefault::Find(const GFFileInfo& file) {
    for (Entry& entry : entries_) {
        if (entry.file.Get() != &file) continue;
        entry.lastUse = ++uses_;
        return &entry.stream;
    }
    return nullptr;
}

void GFCachePSMFDefault::Store(const GSharedObject<GFFileInfo>& file, const GFParsedStream& stream) {
    DropUnused();
    std::erase_if(entries_, [&](const Entry& entry) { return entry.file == file; });
    entries_.push_back({file, stream, ++uses_});
}

void GFCachePSMFDefault::DropUnused() {
    constexpr size_t kKeptUnused = 10;
    const auto isUnused = [](const Entry& entry) { return entry.stream.GetUseCount() == 1; };
    std::vector<int64_t> unused;
    for (const Entry& entry : entries_) {
        if (isUnused(entry)) unused.push_back(entry.lastUse);
    }
    if (unused.size() <= kKeptUnused) return;
    std::sort(unused.rbegin(), unused.rend());
    const int64_t oldest = unused[kKeptUnused - 1];
    std::erase_if(entries_, [&](const Entry& entry) { return isUnused(entry) && entry.lastUse < oldest; });
}

GFParsedStreamManagerFiles::GFParsedStreamManagerFiles(std::unique_ptr<GFFileManager> files)
    : files_(std::move(files)) {}

GFParsedStreamManagerFiles::~GFParsedStreamManagerFiles() = default;

bool GFParsedStreamManagerFiles::Find(const GString& name, GNameKey kind, GFParsedStream& out, bool allowCID) {
    GSharedObject<GFFileInfo> file;
    if (!files_->FindFont(name, kind, file, allowCID)) return false;
    out.Assign(Open(file));
    return true;
}

bool GFParsedStreamManagerFiles::Find(const GSharedObject<GFFileInfo>& file, GFParsedStream& out) {
    if (!file || !files_->ContainsInfo(*file)) return false;
    out.Assign(Open(file));
    return true;
}

GFParsedStream GFParsedStreamManagerFiles::Open(const GSharedObject<GFFileInfo>& file) {
    if (const GFParsedStream* known = cache_.Find(*file)) return *known;
    GFParsedStream stream;
    if (file->GetCollectionIndex() >= 0) {
        stream = GFFontCollection(file->GetPath()).GetFont(file->GetCollectionIndex());
    } else {
        GArray<GPathName> paths = {file->GetPath()};
        // Metrics that lie beside a Type 1 font belong to it.
        for (const char* extension : {"afm", "pfm"}) {
            if (!(file->GetKind() == GFKinds::Get().fontType1) || paths.GetCount() > 1) break;
            GPathName metrics = file->GetPath();
            metrics.SetExtension(extension);
            if (GFileSystem::IsExistingFile(metrics)) paths.Append(metrics);
        }
        stream = GFParsedStream(paths);
        // Damaged metrics are no reason to do without the font.
        if (paths.GetCount() > 1 && stream.GetKind() == GFKinds::Get().unknown) stream = GFParsedStream(paths[0]);
    }
    cache_.Store(file, stream);
    return stream;
}
