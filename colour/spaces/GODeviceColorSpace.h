#pragma once

#include "colour/spaces/GOColorSpaceResource.h"

// The three device spaces: where the colours of all other device-dependent spaces end, and what pictures are made in.
class GODeviceColorSpace : public GOUniformColorSpace {
  public:
    using GOUniformColorSpace::GOUniformColorSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::DeviceColorSpace); }
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return other.GetType() == GetType(); }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override {
        return GOSetUnitRanges(ranges, GetComponentCount());
    }
};

class GODeviceGraySpace : public GODeviceColorSpace {
  public:
    using GODeviceColorSpace::GODeviceColorSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::DeviceGraySpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::DeviceGray; }
    void GetFamilyName(GBuffer& name) const override;
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GOTintValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 1; }
};

class GODeviceRGBSpace : public GODeviceColorSpace {
  public:
    using GODeviceColorSpace::GODeviceColorSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::DeviceRGBSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::DeviceRGB; }
    void GetFamilyName(GBuffer& name) const override;
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GORGBValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 3; }
};

class GODeviceCMYKSpace : public GODeviceColorSpace {
  public:
    using GODeviceColorSpace::GODeviceColorSpace;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::DeviceCMYKSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::DeviceCMYK; }
    void GetFamilyName(GBuffer& name) const override;
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GOCMYKValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 4; }
};

// What several families do with a value on its way in: their own kind stays as it is, a generic value with as many
// components becomes one of their kind, and nothing else fits.
template <class Value>
std::unique_ptr<GOColorValue> GOAdoptAs(std::unique_ptr<GOColorValue> value) {
    Value own;
    if (!value || value->GetKind() == own.GetKind()) return value;
    if (!GOIsGenericValue(*value, own.GetComponentCount())) return nullptr;
    own.Assign(*value);
    return own.Clone();
}

// Brings every component of a value into 0 to 1.
void GOClampToUnit(GOColorValue& value);
