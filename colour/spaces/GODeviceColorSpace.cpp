#include "colour/spaces/GODeviceColorSpace.h"

#include "foundation/GGuards.h"
#include "foundation/memory/GBuffer.h"

GSharedObject<GOResource> GODeviceGraySpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GODeviceGraySpace>(*this, strategy);
}

void GODeviceGraySpace::GetFamilyName(GBuffer& name) const {
    name = "DeviceGray";
}

std::unique_ptr<GOColorValue> GODeviceGraySpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GOTintValue>(std::move(value));
}

void GODeviceGraySpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

GSharedObject<GOResource> GODeviceRGBSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GODeviceRGBSpace>(*this, strategy);
}

void GODeviceRGBSpace::GetFamilyName(GBuffer& name) const {
    name = "DeviceRGB";
}

std::unique_ptr<GOColorValue> GODeviceRGBSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GORGBValue>(std::move(value));
}

void GODeviceRGBSpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

GSharedObject<GOResource> GODeviceCMYKSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GODeviceCMYKSpace>(*this, strategy);
}

void GODeviceCMYKSpace::GetFamilyName(GBuffer& name) const {
    name = "DeviceCMYK";
}

std::unique_ptr<GOColorValue> GODeviceCMYKSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GOCMYKValue>(std::move(value));
}

void GODeviceCMYKSpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

void GOClampToUnit(GOColorValue& value) {
    GArray<double> components;
    value.GetComponents(components);
    for (double& c : components) c = GClamp(c, 0, 1);
    value.Assign(GOColorNValue(components));
}
