#pragma once

#include <optional>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"

class GAArray;
class GOFunction;

// From old to new names of colorants.
using GOColorantNames = GHashMap<GBuffer, GBuffer>;

// Which of the four process inks the colorants of a space are: 0 to 3 for Cyan, Magenta, Yellow and Black, -1 for None.
struct GOProcessColorants {
    GArray<int32_t> indices;  // empty when there is any other colorant
    bool isProcessOnly = false;
    bool isPlainCMYK = false;  // all four, in this order
};

// Spaces that name their colorants and lead to a real colour through a function, the tint transform: arrays of the
// family, the colorants, the alternate space and the transform.
//
// Alternate space, transform and process colorants are found once. What is lent stays the space's.
class GOSpecialColorSpace : public GOUniformColorSpace {
  public:
    explicit GOSpecialColorSpace(const GAObject& array);
    GOSpecialColorSpace(const GOSpecialColorSpace& source, GOCloneStrategy& strategy);
    ~GOSpecialColorSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SpecialColorSpace); }
    void GetFamilyName(GBuffer& name) const override { ReadFamilyName(name); }
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return IsEquivalentTo(other); }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override {
        return GOSetUnitRanges(ranges, GetComponentCount());
    }
    GOColorSpaceResource* GetProcessSpace() const override { return GetAlternateSpace(); }
    // Null where the transform gives no colour of the alternate space.
    std::unique_ptr<GOColor> ToBaseColorResolved(const GOColorValue& value) const override;

    // Replaces names.
    virtual void GetColorantNames(GArray<GBuffer>& names) const = 0;
    virtual void SetColorantNames(const GArray<GBuffer>& names) = 0;
    // Whether any colorant got a new name.
    virtual bool RenameColorants(const GOColorantNames& names) = 0;
    // The Separation space that stands for one colorant, or null.
    virtual GOColorSpaceResource* GetColorantSpace(const GBuffer& name) = 0;
    const GOProcessColorants& GetProcessColorants() const;

    virtual GOColorSpaceResource* GetAlternateSpace() const;
    virtual void SetAlternateSpace(GOColorSpaceResource& space);
    // Null for what is no function.
    virtual GOFunction* GetTintTransform() const;
    virtual void SetTintTransform(GOFunction& function);

  protected:
    GAArray GetArray() const;
    void ForgetDerived() override;
    void ForgetColorants() { process_.reset(); }

  private:
    void PutElement(int32_t index, GAObject value);

    mutable GSharedObject<GOColorSpaceResource> alternate_;
    mutable GSharedObject<GOFunction> tintTransform_;
    mutable std::optional<GOProcessColorants> process_;
};

// One ink. "All" and "None" are names like others here.
class GOSeparationSpace : public GOSpecialColorSpace {
  public:
    using GOSpecialColorSpace::GOSpecialColorSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SeparationSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::Separation; }

    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GOTintValue>(1.0); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 1; }

    void GetColorantNames(GArray<GBuffer>& names) const override;
    void SetColorantNames(const GArray<GBuffer>& names) override;
    bool RenameColorants(const GOColorantNames& names) override;
    GOColorSpaceResource* GetColorantSpace(const GBuffer& name) override;

    virtual void GetColorantName(GBuffer& name) const;
    virtual void SetColorantName(const GBuffer& name);
};
