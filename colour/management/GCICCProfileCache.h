#pragma once

#include <cstdint>
#include <vector>

#include "colour/management/GCICCProfile.h"

// One object for each profile, so that conversions between the same profiles are known by the objects alone.
//
// Embedded profiles stay in memory and are told by their bytes, compared only with profiles of the same length that
// have been read already. Every eleventh new profile, those that nobody else holds are dropped.
class GCICCProfileCache {
  public:
    static GCICCProfileCache* Get();
    static void Destroy();

    // The file is read when the profile is first used. One that isn't there throws 40074 at once.
    GSharedObject<GCICCProfile> GetProfileFromPath(const GPathName& path);
    // The same, but null for a file that isn't there.
    GSharedObject<GCICCProfile> FindProfileFromPath(const GPathName& path);
    // Reads the stream from its start and leaves it there. The bytes may be no profile; ask HasKnownColorFamily.
    GSharedObject<GCICCProfile> GetProfileFromStream(GInStream& stream);

  private:
    struct Entry {
        GPathName path;  // empty for an embedded profile
        GSharedObject<GCICCProfile> profile;
    };

    GSharedObject<GCICCProfile> Add(const GPathName& path, GSharedObject<GCICCProfile> profile);

    std::vector<Entry> entries_;
    int32_t insertions_ = 0;
};
