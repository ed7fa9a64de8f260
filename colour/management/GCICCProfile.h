#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCProfileTags.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "platform/files/GPathName.h"

class GInStream;
class GString;

// One ICC profile, shared by all who use it.
//
// Its header has the device class at byte 12, the colour space at 16 and the profile's id at 84.
//
// A profile from a file is read when somebody first asks for something: the settings name a handful of profiles, and
// most pages need none of them. A profile that isn't one is no error, but has no class, no family and no description;
// ask HasKnownColorFamily before using it.
class GCICCProfile : public GRefCount {
  public:
    explicit GCICCProfile(const GPathName& path);
    explicit GCICCProfile(GBuffer data);
    ~GCICCProfile() override;

    const GBuffer& GetData() const;
    bool IsLoaded() const { return loaded_; }
    void ReadAllData(GBuffer& out) const { out = GetData(); }
    std::unique_ptr<GInStream> GetDataStream() const;

    // Four-character codes: 'mntr', 'prtr', 'scnr', 'spac', 'link', 'abst', 'nmcl'; 0 for anything else.
    uint32_t GetProfileClass() const;
    // Gray, RGB, CMYK, Lab, XYZ, or None.
    GCSpaceKind GetColorFamily() const;
    bool HasKnownColorFamily() const { return GetColorFamily() != GCSpaceKind::None; }

    void GetDescription(GString& out) const;
    // Those of daylight and of ideal black when the profile doesn't say.
    void GetWhitePoint(GArray<double>& out) const;
    void GetBlackPoint(GArray<double>& out) const;

    const GBuffer& GetDigest() const;
    int32_t GetHeaderHash() const;
    GBuffer GetProfileID() const;
    // By identity, then by content. Null is the same as nothing.
    static bool IsSameProfile(const GCICCProfile* a, const GCICCProfile* b);

  private:
    // Empty for what is no profile.
    GCProfileBytes GetValidBytes() const;

    GPathName path_;
    mutable bool loaded_ = false;
    mutable GBuffer data_;
    mutable GBuffer digest_;
};
