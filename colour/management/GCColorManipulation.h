#pragma once

#include <cstdint>
#include <vector>

#include "colour/management/GCConverterFactory.h"
#include "colour/management/GCICCProfile.h"
#include "foundation/containers/GHashMap.h"

using GCColorFamily = GCSpaceKind;

enum class GCProfileState : int32_t { Inherit = 0, Set = 1, None = 2 };
enum class GCSwitch : int32_t { Inherit = 0, On = 1, Off = 2 };

// What a device link is registered for: the device families of both sides and the names of their profiles. A family
// that isn't gray, RGB or CMYK counts as none. Names are read only when keys are compared.
class GCConversionKey {
  public:
    using Profile = GSharedObject<GCICCProfile>;

    void Clear() { *this = {}; }
    void SetSource(GCColorFamily family, const Profile& profile) { source_ = Side(family, profile); }
    void SetDestination(GCColorFamily family, const Profile& profile) { destination_ = Side(family, profile); }

    bool operator==(const GCConversionKey& other) const;
    uint32_t Hash() const;

  private:
    struct Side {
        Side() = default;
        Side(GCColorFamily family, const Profile& profile);
        GString GetDescription() const;

        GCColorFamily family = GCColorFamily::None;
        Profile profile;
    };

    Side source_, destination_;
};

// What one job has set. Everything else shows through from the frames below.
class GCColorSettingsFrame {
  public:
    static constexpr int32_t kNoIntent = -2;

    struct ProfileEntry {
        GCProfileState state = GCProfileState::Inherit;
        GSharedObject<GCICCProfile> profile;
    };

    GCEngineType engine = GCEngineType::NotSet;
    int32_t intent = kNoIntent;
    GCSwitch enabled = GCSwitch::Inherit;
    GCSwitch overrideSource = GCSwitch::Inherit;
    GCSwitch overrideTarget = GCSwitch::Inherit;
    bool blackPointCompensation = false;
    GHashMap<GCConversionKey, ProfileEntry> deviceLinks;

    // Null for families without a default profile.
    ProfileEntry* FindProfile(GCColorFamily family, bool source);

  private:
    ProfileEntry profiles_[4][2];  // gray, RGB, CMYK and Lab, as target and as source
};

// Images have settings of their own.
constexpr bool GCIsOtherObjectKind(int32_t kind) {
    return kind != 3;
}

// The colour settings of the process: whether colours are managed, by which engine and with which intent, and which
// profiles stand in for device colour.
//
// There are two stacks of frames, one for images and one for all other objects; the flag "otherObjects" chooses. A job
// pushes a frame on both, sets what it wants, and pops them. The bottom frames hold the defaults. Engine and black
// point compensation are always those of the other objects. What the platform offers is told by a derived class.
//
// Object kinds: 1 path, 2 text, 3 image, 4 image mask, 6 shading. Intents: 0 that of the content, 1 perceptual,
// 2 saturation, 3 relative colorimetric, 4 absolute colorimetric.
class GCColorManipulation {
  public:
    using Profile = GSharedObject<GCICCProfile>;

    GCColorManipulation() = default;
    GCColorManipulation(const GCColorManipulation&) = delete;
    virtual ~GCColorManipulation() = default;

    void PushSettings();
    void PopSettings();

    // These act on the frame at the top.
    void SetEngineType(GCEngineType engine);
    void SetBlackPointCompensation(bool on);
    void SetRenderingIntent(int32_t intent, bool otherObjects);
    // A profile counts once its state is Set. Throws for a file that isn't there.
    void SetDefaultProfilePath(GCColorFamily family, const GPathName& path, bool source, bool otherObjects);
    void SetDefaultProfileState(GCColorFamily family, bool source, GCProfileState state, bool otherObjects);
    void SetDeviceLink(const GCConversionKey& key, GCProfileState state, const Profile& link, bool otherObjects);
    void SetXYZProfile(const Profile& profile) { xyz_ = profile; }

    bool IsEnabled(bool otherObjects) const;
    bool IsEnabledForKind(int32_t kind) const { return IsEnabled(GCIsOtherObjectKind(kind)); }
    int32_t GetRenderingIntent(bool otherObjects) const;
    bool GetBlackPointCompensation() const;
    // Whether the profile of the document's output intent replaces the default one: On or Off.
    GCSwitch GetOverrideSource(bool otherObjects) const;
    GCSwitch GetOverrideTarget(bool otherObjects) const;
    // May be null. Calibrated gray and RGB have the XYZ profile.
    Profile GetDefaultProfile(GCColorFamily family, bool source, bool otherObjects) const;
    Profile GetDefaultProfileForKind(GCColorFamily family, bool source, int32_t kind) const {
        return GetDefaultProfile(family, source, GCIsOtherObjectKind(kind));
    }
    // Null when none is registered.
    Profile FindDeviceLink(const GCConversionKey& key, bool otherObjects) const;
    Profile FindDeviceLinkForKind(const GCConversionKey& key, int32_t kind) const {
        return FindDeviceLink(key, GCIsOtherObjectKind(kind));
    }
    // Throws 1200005 when there is none.
    const Profile& GetXYZProfile() const;

    virtual void GetEngineTypes(GArray<GCEngineType>& out) const = 0;
    // Profiles of the operating system.
    virtual void GetInstalledProfiles(GCColorFamily family, GArray<Profile>& out) const = 0;
    virtual void GetInstalledDeviceLinks(GCColorFamily family, GArray<Profile>& out) const = 0;
    // An engine that isn't offered gets a factory that refuses every managed conversion.
    virtual void SelectConverterFactory(GCEngineType engine) = 0;

  protected:
    // Fills the bottom frames.
    void LoadDefaultSettings();

  private:
    using Frames = std::vector<GCColorSettingsFrame>;

    Frames& GetFrames(bool otherObjects) { return otherObjects ? others_ : images_; }
    const Frames& GetFrames(bool otherObjects) const { return otherObjects ? others_ : images_; }
    GCEngineType GetEngineType() const;

    Frames others_, images_;
    Profile xyz_;
};

// Null before the colour module starts.
GCColorManipulation* GCGetColorManipulation();
void GCSetColorManipulation(std::unique_ptr<GCColorManipulation> settings);

// Counted start and stop of the settings alone, and of the whole colour module with engines, messages and profiles.
bool GCInitColorManipulation();
void GCTermColorManipulation();
bool GCInitColorManagement();
void GCTermColorManagement();
