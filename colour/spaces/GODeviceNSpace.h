#pragma once

#include "colour/spaces/GOSpecialColorSpace.h"

class GADict;

// Any number of inks. A fifth element of the array, its attributes, may describe each of them:
//
//     << /Subtype /NChannel                                  inks mix as their own spaces say
//        /Colorants << /Gold [/Separation /Gold ...] >>
//        /Process << /ColorSpace /DeviceCMYK /Components [/Cyan /Magenta /Yellow /Black] >>
//        /MixingHints << /PrintingOrder [...] /Solidities << ... >> /DotGain << ... >> >> >>
//
// All of these name the inks, so that a new name has to be written in many places.
class GODeviceNSpace : public GOSpecialColorSpace {
  public:
    using GOSpecialColorSpace::GOSpecialColorSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::DeviceNSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::DeviceN; }

    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override;
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override;

    void GetColorantNames(GArray<GBuffer>& names) const override;
    void SetColorantNames(const GArray<GBuffer>& names) override;
    bool RenameColorants(const GOColorantNames& names) override;
    GOColorSpaceResource* GetColorantSpace(const GBuffer& name) override;

    virtual void RemoveColorantSpace(const GBuffer& name);
    virtual void AddColorantSpace(GOSeparationSpace& space);
    // Renames each colorant to that of its Separation space, and adds the space. Null spaces are left out.
    virtual void SetColorantSpaces(const GHashMap<GBuffer, GOSeparationSpace*>& spaces);

    virtual bool IsNChannel() const;
    virtual void ClearNChannelSubtype();
    // Whether the process inks have names of their own.
    virtual bool HasNonStandardProcess() const;

    enum Change : int32_t { kNotCMYK = -1, kUnchanged = 0, kChanged = 1 };
    virtual Change ConvertToDeviceN();
    // Gives the process inks of an NChannel space their usual names.
    virtual Change NormalizeProcessColorants();

    // These answer the null object where there is none.
    virtual GAObject GetColorants() const { return GetAttribute("Colorants"); }
    virtual GAObject GetProcess() const { return GetAttribute("Process"); }
    virtual GAObject GetMixingHints() const { return GetAttribute("MixingHints"); }

  protected:
    void ForgetDerived() override;

  private:
    GAObject GetAttribute(const char* key) const;
    void MapProcessComponents(const GADict& process);

    mutable int32_t componentCount_ = 0;  // 0 while it isn't read
};
