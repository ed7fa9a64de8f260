#pragma once

#include <cstdint>
#include <vector>

#include "colour/management/BCMEngineLink.h"
#include "colour/management/BCMEngineProfile.h"

// A colour engine. There are two, and both work through LittleCMS; they differ in what they accept, in the texts of
// their failures, and in that ColorSync compensates black points only when it stands in for the Adobe CMM.
//
// Intents are BCMIntent, bits those of a sample: 8 or 16. Failures throw BCMException.
class BCMBaseEngine {
  public:
    explicit BCMBaseEngine(BCMEngineId id) : id_(id) {}

    BCMEngineId GetEngineId() const { return id_; }
    void SetUseAdobeCMM(bool use) { useAdobeCMM_ = use; }

    // The bytes are copied.
    BCMEngineProfileRef OpenProfile(const void* bytes, int32_t size) const;
    BCMEngineDLProfileRef OpenDeviceLinkProfile(const void* bytes, int32_t size) const;

    BCMEngineLinkRef CreateLink(const BCMEngineProfileRef& source, const BCMEngineProfileRef& destination,
                                int32_t intent, int32_t bits, bool blackPointCompensation) const {
        return CreateMultiLink({source, destination}, intent, bits, blackPointCompensation);
    }
    BCMEngineLinkRef CreateMultiLink(const std::vector<BCMEngineProfileRef>& profiles, int32_t intent, int32_t bits,
                                     bool blackPointCompensation) const;
    BCMEngineLinkRef CreateLinkFromDeviceLink(const BCMEngineDLProfileRef& link, int32_t intent, int32_t bits,
                                              bool blackPointCompensation) const;

    // Takes bytes and answers how many it took.
    using Writer = int32_t (*)(int32_t count, const void* bytes, void* context);
    // A colour rendering dictionary and a colour space array. False when the writer didn't take everything, and, from
    // ColorSync, when the profile can't be written.
    bool GetPostScriptCRD(const BCMEngineProfileRef& profile, int32_t intent, Writer writer, void* context,
                          bool blackPointCompensation) const;
    bool GetPostScriptCSA(const BCMEngineProfileRef& profile, int32_t intent, Writer writer, void* context) const;

  private:
    struct Texts;
    const Texts& GetTexts() const;
    void* Open(const void* bytes, int32_t size) const;
    void CheckProfile(const BCMEngineProfile* profile) const;
    BCMEngineLink::Recipe MakeRecipe(const BCMEngineProfile& last, int32_t intent, int32_t bits,
                                     bool blackPointCompensation) const;
    bool WritePostScript(const BCMEngineProfileRef& profile, bool isRendering, int32_t intent,
                         bool blackPointCompensation, Writer writer, void* context) const;

    BCMEngineId id_;
    bool useAdobeCMM_ = false;
};
