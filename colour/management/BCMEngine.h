#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <vector>

#include "foundation/GRefCount.h"

// What colour engines do, over LittleCMS. Both engines share its code; they differ in what they accept, in their texts,
// and in whether they compensate black points.

class BCMException : public std::exception {
  public:
    explicit BCMException(std::string text) : text_(std::move(text)) {}
    const char* what() const noexcept override { return text_.c_str(); }

  private:
    std::string text_;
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
    BCMEngineProfile(void* handle, BCMEngineId engine) : handle_(handle), engine_(engine) {}
    BCMEngineProfile(const BCMEngineProfile&) = delete;
    ~BCMEngineProfile() override;

    void* GetHandle() const { return handle_; }
    BCMEngineId GetEngineId() const { return engine_; }
    int32_t GetRenderingIntent() const;
    BCMColorSpace GetColorSpace() const;
    int32_t GetChannelCount() const { return BCMGetChannelCount(GetColorSpace()); }
    // "INVALID" when there is no such colorant. Throws when the profile doesn't name its colorants.
    std::string GetColorantName(int32_t index) const;

  private:
    void* handle_;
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

// A transform from the first of its spaces to the last.
//
// It starts unoptimised, since tabulating a transform takes up to 40 ms and most pages convert a few colours. Once it
// has converted so many that the tables would have paid, it is built again with them.
class BCMEngineLink : public GRefCount {
  public:
    struct Recipe {
        std::vector<GSharedObject<BCMEngineProfile>> profiles;
        std::vector<BCMColorSpace> spaces;
        int32_t intent = 0;
        int32_t bits = 16;
        bool blackPointCompensation = false;
        bool allowsManyInks = false;  // 16 bits for more than four channels
    };

    // Throws with the given text when the library refuses.
    BCMEngineLink(Recipe recipe, const char* failure);
    BCMEngineLink(const BCMEngineLink&) = delete;
    ~BCMEngineLink() override;

    int32_t GetProfileCount() const { return static_cast<int32_t>(recipe_.spaces.size()); }
    BCMColorSpace GetColorSpace(int32_t index) const { return recipe_.spaces[static_cast<size_t>(index)]; }
    int32_t GetChannelCount(int32_t index) const { return BCMGetChannelCount(GetColorSpace(index)); }

    // Colours in their natural ranges; values outside are clamped. The link must be one of 16 bits. False, and nothing
    // written, when the library fails.
    bool MatchColors(int64_t count, const double* input, double* output);
    // Pixels as the link was made for, 8 or 16 bits a sample.
    bool MatchBitmap(int64_t count, const uint8_t* input, uint8_t* output);

  private:
    void Build(bool optimised);
    void CountColors(int64_t count);

    Recipe recipe_;
    void* transform_ = nullptr;
    int64_t converted_ = 0;
    bool optimised_ = false;
};

using BCMEngineProfileRef = GSharedObject<BCMEngineProfile>;
using BCMEngineDLProfileRef = GSharedObject<BCMEngineDLProfile>;
using BCMEngineLinkRef = GSharedObject<BCMEngineLink>;

// Takes the bytes of a PostScript resource and answers how many it took.
using BCMWriter = int32_t (*)(int32_t count, const void* bytes, void* context);

class BCMBaseEngine {
  public:
    virtual ~BCMBaseEngine() = default;

    virtual BCMEngineId GetEngineId() const = 0;
    virtual void SetUseAdobeCMM(bool) {}

    // The bytes are copied. Failures throw BCMException, here and below.
    virtual BCMEngineProfileRef OpenProfile(const void* bytes, int32_t size) = 0;
    virtual BCMEngineDLProfileRef OpenDeviceLinkProfile(const void* bytes, int32_t size) = 0;

    // Intents are BCMIntent, bits 8 or 16.
    virtual BCMEngineLinkRef CreateLinkFromDeviceLink(const BCMEngineDLProfileRef& link, int32_t intent, int32_t bits,
                                                      bool blackPointCompensation) = 0;
    virtual BCMEngineLinkRef CreateMultiLink(const std::vector<BCMEngineProfileRef>& profiles, int32_t intent,
                                             int32_t bits, bool blackPointCompensation) = 0;
    BCMEngineLinkRef CreateLink(const BCMEngineProfileRef& source, const BCMEngineProfileRef& destination,
                                int32_t intent, int32_t bits, bool blackPointCompensation) {
        return CreateMultiLink({source, destination}, intent, bits, blackPointCompensation);
    }

    // True when the writer took everything.
    virtual bool GetPostScriptCRD(const BCMEngineProfileRef& profile, int32_t intent, BCMWriter writer, void* context,
                                  bool blackPointCompensation) = 0;
    virtual bool GetPostScriptCSA(const BCMEngineProfileRef& profile, int32_t intent, BCMWriter writer,
                                  void* context) = 0;
};
