#include "model/document/resources/GODefaultColorSpaces.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "model/document/resources/GOResourceManager.h"

GODefaultColorSpaces::GODefaultColorSpaces() = default;
GODefaultColorSpaces::GODefaultColorSpaces(const GODefaultColorSpaces&) = default;
GODefaultColorSpaces& GODefaultColorSpaces::operator=(const GODefaultColorSpaces&) = default;
GODefaultColorSpaces::~GODefaultColorSpaces() = default;

GODefaultColorSpaces::GODefaultColorSpaces(GOResourceManager& resources)
    : gray_(resources.GetDefaultGray()), rgb_(resources.GetDefaultRGB()), cmyk_(resources.GetDefaultCMYK()) {}

GOColorSpaceResource* GODefaultColorSpaces::Replace(GOColorSpaceResource* space) const {
    const GSharedObject<GOColorSpaceResource>* other = nullptr;
    switch (space->GetType()) {
        case GOColorSpaceType::DeviceGray:
            other = &gray_;
            break;
        case GOColorSpaceType::DeviceRGB:
            other = &rgb_;
            break;
        case GOColorSpaceType::DeviceCMYK:
            other = &cmyk_;
            break;
        default:
            return space;
    }
    return *other && !(*other)->IsSameSpace(*space) ? other->Get() : space;
}
