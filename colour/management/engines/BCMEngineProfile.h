#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <vector>

#include "colour/management/GCProfileTags.h"
#include "foundation/memory/GRefCount.h"

// What went wrong in a colour engine. Leaves the engines' own code only as a GCException.
class BCMException : public std::exception {
  public:
    explicit BCMException(std::string text) : text_(std::move(text)) {}
    const char* what() const noexcept override { return text_.c_str(); }

  private:
    std::string text_;
};

// What the engines hand out. An operation on an empty one throws BCMException with the text T::kInvalid.
template <class T>
class BCMHandle : public GSharedObject<T> {
  public:
    using GSharedObject<T>::GSharedObject;
    BCMHandle() = default;
    BCMHandle(GSharedObject<T> object) : GSharedObject<T>(std::move(object)) {}

    T& operator*() const {
        if (!*this) throw BCMException(T::kInvalid);
        return *this->Get();
    }
    T* operator->() const { return &**this; }
};

// The order is not that of the channel counts.
enum class BCMColorSpace : int32_t {
    XYZ = 0,
    Lab = 1,
    RGB = 2,
    Gray = 3,
    CMYK = 4,
    Color3 = 5,
    Color5 = 6,
    Color4 = 7,
    Color6 = 8,
    Color7 = 9,
    Color8 = 10,
    Unknown = 11,
};
int32_t BCMGetChannelCount(BCMColorSpace space);

// The numbers of the ICC header.
enum BCMIntent : int32_t {
    kBCMPerceptual = 0,
    kBCMRelative = 1,
    kBCMSaturation = 2,
    kBCMAbsolute = 3,
    kBCMNoIntent = 4,  // that of the profile
    kBCMOtherIntent = 5,
};

enum class BCMEngineId : int32_t { ColorSync = 1, LittleCMS = 2 };

// An open profile; owns the library's handle.
class BCMEngineProfile : public GRefCount {
  public:
    static constexpr char kInvalid[] = "profile invalid";

    // Takes over the handle.
    BCMEngineProfile(void* handle, const void* bytes, int32_t size, BCMEngineId engine);
    BCMEngineProfile(const BCMEngineProfile&) = delete;
    ~BCMEngineProfile() override;

    void* GetHandle() const { return handle_; }
    BCMEngineId GetEngineId() const { return engine_; }
    // As it stands in the file; empty when there is none.
    GCProfileBytes FindTag(uint32_t signature) const { return GCFindTag(bytes_, signature); }
    int32_t GetRenderingIntent() const;
    BCMColorSpace GetColorSpace() const;
    int32_t GetChannelCount() const { return BCMGetChannelCount(GetColorSpace()); }
    // XYZ or Lab.
    BCMColorSpace GetConnectionSpace() const;
    int32_t GetVersion() const;
    // A four-character code.
    uint32_t GetDeviceClass() const;
    // Whether colours of the profile can be read: its tables are there and whole.
    bool CanBeSource() const;
    // "INVALID" when there is no such colorant. Throws when the profile doesn't name its colorants.
    std::string GetColorantName(int32_t index) const;

  private:
    void* handle_;
    std::vector<uint8_t> bytes_;
    BCMEngineId engine_;
};

// A device link: one profile with the colours of both sides. Lab isn't known on either side.
class BCMEngineDLProfile : public BCMEngineProfile {
  public:
    using BCMEngineProfile::BCMEngineProfile;

    BCMColorSpace GetInputColorSpace() const;
    BCMColorSpace GetOutputColorSpace() const;
    int32_t GetInputChannelCount() const { return BCMGetChannelCount(GetInputColorSpace()); }
    int32_t GetOutputChannelCount() const { return BCMGetChannelCount(GetOutputColorSpace()); }
    std::string GetInputColorantName(int32_t index) const;
    std::string GetOutputColorantName(int32_t index) const;
};

using BCMEngineProfileRef = BCMHandle<BCMEngineProfile>;
using BCMEngineDLProfileRef = BCMHandle<BCMEngineDLProfile>;
