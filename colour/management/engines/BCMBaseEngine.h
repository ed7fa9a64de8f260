#pragma once

#include <cstdint>
#include <vector>

#include "colour/management/engines/BCMEngineLink.h"
#include "colour/management/engines/BCMEngineProfile.h"

// A colour engine. There are two, and both work through the same library; they differ in what they accept and in the
// texts of their failures.
//
// Intents are BCMIntent, bits those of a sample: 8 or 16. Failures throw BCMException.
class BCMBaseEngine {
  public:
    virtual ~BCMBaseEngine() = default;

    virtual BCMEngineId GetEngineId() const = 0;
    virtual void SetUseAdobeCMM(bool /*use*/) {}

    // The bytes are copied.
    BCMEngineProfileRef OpenProfile(const void* bytes, int32_t size) const;
    BCMEngineDLProfileRef OpenDeviceLinkProfile(const void* bytes, int32_t size) const;

    BCMEngineLinkRef CreateLink(const BCMEngineProfileRef& source, const BCMEngineProfileRef& destination,
                                int32_t intent, int32_t bits, bool blackPointCompensation) const {
        return CreateMultiLink({source, destination}, intent, bits, blackPointCompensation);
    }
    // Through all of them in turn. One that colours go into and come out of again is named twice.
    BCMEngineLinkRef CreateMultiLink(const std::vector<BCMEngineProfileRef>& profiles, int32_t intent, int32_t bits,
                                     bool blackPointCompensation) const;
    BCMEngineLinkRef CreateLinkFromDeviceLink(const BCMEngineDLProfileRef& link, int32_t intent, int32_t bits,
                                              bool blackPointCompensation) const;

    // Takes bytes and answers how many it took.
    using Writer = int32_t (*)(int32_t count, const void* bytes, void* context);
    // A colour rendering dictionary and a colour space array. False when the writer didn't take everything.
    bool GetPostScriptCRD(const BCMEngineProfileRef& profile, int32_t intent, Writer writer, void* context,
                          bool blackPointCompensation) const;
    bool GetPostScriptCSA(const BCMEngineProfileRef& profile, int32_t intent, Writer writer, void* context) const;

  protected:
    struct Texts {
        const char* notOpened;
        const char* notLinked;
        const char* wrongBits;
        const char* otherEngine = "Profiles do not match";
    };
    virtual const Texts& GetTexts() const = 0;
    virtual Texts GetDeviceLinkTexts(int32_t /*intent*/) const { return GetTexts(); }
    // What the library is told of a transform that ends with the given profile.
    virtual BCMEngineLink::Recipe MakeRecipe(const BCMEngineProfile& last, int32_t intent, int32_t bits,
                                             bool blackPointCompensation) const;
    // The answer for a profile that can't be written; may throw.
    virtual bool RefusePostScript() const = 0;

  private:
    void* Open(const void* bytes, int32_t size) const;
    void CheckProfile(const BCMEngineProfile& profile, const Texts& texts) const;
    bool WritePostScript(const BCMEngineProfileRef& profile, bool isRendering, int32_t intent,
                         bool blackPointCompensation, Writer writer, void* context) const;
};
