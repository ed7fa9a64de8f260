#include "colour/management/GCICCProfileCache.h"

#include <algorithm>
#include <cerrno>
#include <memory>

#include "foundation/GLimits.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/streams/GInStream.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

constexpr int32_t kInsertionsPerSweep = 11;

std::unique_ptr<GCICCProfileCache>& Global() {
    static auto& cache = *new std::unique_ptr<GCICCProfileCache>;
    return cache;
}

// A profile begins with its length; what follows it is none of its business.
GBuffer ReadProfile(GInStream& stream) {
    constexpr int32_t kChunk = 64 * 1024;
    stream.Reset();
    GBuffer data, chunk;
    int64_t length = kMaxProfileBytes;
    while (data.GetLength() < length && stream.Read(chunk, kChunk) > 0) {
        data += chunk;
        if (data.GetLength() == chunk.GetLength() && data.GetLength() >= 4) {
            length = std::min(length, int64_t{GReadBigEndian32(data.GetBytes())});
        }
    }
    stream.Reset();
    if (data.GetLength() > length) data.SetLength(static_cast<int32_t>(length));
    return data;
}

}  // namespace

GCICCProfileCache* GCICCProfileCache::Get() {
    if (!Global()) Global() = std::make_unique<GCICCProfileCache>();
    return Global().get();
}

void GCICCProfileCache::Destroy() {
    Global().reset();
}

GSharedObject<GCICCProfile> GCICCProfileCache::GetProfileFromPath(const GPathName& path) {
    if (auto profile = FindProfileFromPath(path)) return profile;
    throw PUNIXSystemException(ENOENT);
}

GSharedObject<GCICCProfile> GCICCProfileCache::FindProfileFromPath(const GPathName& path) {
    for (const Entry& entry : entries_) {
        // Two files may have names that differ in the case of a letter only.
        if (entry.path.GetPathString() == path.GetPathString()) return entry.profile;
    }
    return GFileSystem::IsExistingFile(path) ? Add(path, GMakeShared<GCICCProfile>(path)) : nullptr;
}

GSharedObject<GCICCProfile> GCICCProfileCache::GetProfileFromStream(GInStream& stream) {
    GBuffer data = ReadProfile(stream);
    for (const Entry& entry : entries_) {
        if (entry.profile->IsLoaded() && entry.profile->GetData() == data) return entry.profile;
    }
    return Add({}, GMakeShared<GCICCProfile>(std::move(data)));
}

GSharedObject<GCICCProfile> GCICCProfileCache::Add(const GPathName& path, GSharedObject<GCICCProfile> profile) {
    entries_.push_back({path, profile});
    if (++insertions_ == kInsertionsPerSweep) {
        insertions_ = 0;
        std::erase_if(entries_, [](const Entry& entry) { return entry.profile->GetRefCount() == 1; });
    }
    return profile;
}
