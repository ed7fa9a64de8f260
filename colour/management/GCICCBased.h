#pragma once

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCICCProfile.h"

// Spaces that a profile defines. The kind follows the profile's colour family.
class GCICCBased : public GCColorSpace {
  public:
    GCSpaceKind GetKind() const override { return GCSpaceKind::ICCBased; }

    const GSharedObject<GCICCProfile>& GetProfile() const { return profile_; }
    // Empty without a profile.
    void GetWhitePoint(GArray<double>& out) const;
    void GetBlackPoint(GArray<double>& out) const;
    void SetRanges(const GArray<double>& ranges) { GetRanges() = ranges; }

    // The space for a profile; null when its colours are of no family that a space can have.
    static std::unique_ptr<GCICCBased> Create(const GSharedObject<GCICCProfile>& profile);

  protected:
    GCICCBased(const GSharedObject<GCICCProfile>& profile, const GArray<double>& ranges)
        : GCColorSpace(ranges), profile_(profile) {}

  private:
    GSharedObject<GCICCProfile> profile_;
};

class GCICCBasedGray : public GCICCBased {
  public:
    explicit GCICCBasedGray(const GSharedObject<GCICCProfile>& profile) : GCICCBased(profile, {0, 1}) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::ICCBasedGray; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCICCBasedGray>(*this); }
};

class GCICCBasedRGB : public GCICCBased {
  public:
    explicit GCICCBasedRGB(const GSharedObject<GCICCProfile>& profile) : GCICCBased(profile, {0, 1, 0, 1, 0, 1}) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::ICCBasedRGB; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCICCBasedRGB>(*this); }
};

class GCICCBasedCMYK : public GCICCBased {
  public:
    explicit GCICCBasedCMYK(const GSharedObject<GCICCProfile>& profile)
        : GCICCBased(profile, {0, 1, 0, 1, 0, 1, 0, 1}) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::ICCBasedCMYK; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCICCBasedCMYK>(*this); }
};

class GCICCBasedLab : public GCICCBased {
  public:
    explicit GCICCBasedLab(const GSharedObject<GCICCProfile>& profile)
        : GCICCBased(profile, {0, 100, -100, 100, -100, 100}) {}
    GCSpaceKind GetKind() const override { return GCSpaceKind::ICCBasedLab; }
    std::unique_ptr<GCColorSpace> Clone() const override { return std::make_unique<GCICCBasedLab>(*this); }
};
