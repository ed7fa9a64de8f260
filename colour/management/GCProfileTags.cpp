#include "colour/management/GCProfileTags.h"

#include <algorithm>

#include "foundation/memory/GBigEndian.h"
#include "foundation/memory/GBuffer.h"

GCProfileBytes GCGetProfileBytes(const GBuffer& profile) {
    return {profile.GetBytes(), static_cast<size_t>(profile.GetLength())};
}

GCProfileBytes GCFindTag(GCProfileBytes profile, uint32_t signature) {
    constexpr size_t kCount = 128, kEntries = 132, kEntrySize = 12;
    if (profile.size() < kEntries) return {};
    const size_t count = std::min<size_t>(GCReadUInt32(profile, kCount), (profile.size() - kEntries) / kEntrySize);
    for (size_t i = count; i-- > 0;) {
        const size_t entry = kEntries + i * kEntrySize;
        if (GCReadUInt32(profile, entry) != signature) continue;
        const size_t offset = GCReadUInt32(profile, entry + 4), size = GCReadUInt32(profile, entry + 8);
        if (offset >= profile.size()) return {};
        return profile.subspan(offset, std::min(size, profile.size() - offset));
    }
    return {};
}

GArray<double> GCReadXYZ(GCProfileBytes tag) {
    if (tag.size() < 20) return {};
    return {GCReadFixed(tag, 8), GCReadFixed(tag, 12), GCReadFixed(tag, 16)};
}

GArray<double> GCReadWhitePoint(GCProfileBytes profile) {
    const GArray<double> point = GCReadXYZ(GCFindTag(profile, GFourCharacters("wtpt")));
    return point.IsEmpty() ? GArray<double>{0.9505, 1, 1.089} : point;
}

GArray<double> GCReadBlackPoint(GCProfileBytes profile) {
    const GArray<double> point = GCReadXYZ(GCFindTag(profile, GFourCharacters("bkpt")));
    return point.IsEmpty() ? GArray<double>{0, 0, 0} : point;
}
