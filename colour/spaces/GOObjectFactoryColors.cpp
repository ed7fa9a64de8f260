#include "colour/spaces/GODeviceColorSpace.h"
#include "colour/spaces/GOFunction.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAValues.h"

// The object factory's members that make colour spaces and functions.

static GSharedObject<GOResource> MakeFromName(const GAName& name) {
    if (name.EqualsText("DeviceGray")) return new GODeviceGraySpace(name);
    if (name.EqualsText("DeviceRGB")) return new GODeviceRGBSpace(name);
    if (name.EqualsText("DeviceCMYK")) return new GODeviceCMYKSpace(name);
    return nullptr;
}

static GOColorSpaceResource* FindDeviceSpace(GOObjectFactory& factory, const GAName& family) {
    if (family.EqualsText("DeviceGray")) return factory.GetDeviceGray();
    if (family.EqualsText("DeviceRGB")) return factory.GetDeviceRGB();
    if (family.EqualsText("DeviceCMYK")) return factory.GetDeviceCMYK();
    return nullptr;
}

static GSharedObject<GOResource> MakeFromArray(GOObjectFactory& factory, const GAArray& array) {
    return FindDeviceSpace(factory, array.GetName(0));
}

GOColorSpaceResource* GOObjectFactory::GetColorSpace(const GAObject& object, bool useSingletons) {
    return static_cast<GOColorSpaceResource*>(
        GetOrMakeResource(object, GOType::ColorSpaceResource, [&]() -> GSharedObject<GOResource> {
            switch (object.GetType()) {
                case GAType::Name:
                    return useSingletons ? FindDeviceSpace(*this, object.ToName()) : MakeFromName(object.ToName());
                case GAType::Array:
                    return MakeFromArray(*this, object.ToArray());
                default:
                    return nullptr;
            }
        }));
}

GOFunction* GOObjectFactory::GetFunction(const GAObject& object) {
    return GetOrMakeFunction(object, [&]() -> GSharedObject<GOFunction> {
        if (object.GetType() != GAType::Name || !object.ToName().EqualsText("Identity")) return nullptr;
        return new GOFunctionIdentity(object);
    });
}
