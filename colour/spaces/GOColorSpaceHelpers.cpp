#include "colour/spaces/GOColorSpaceHelpers.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOICCSpace.h"
#include "colour/spaces/GOSpecialColorSpace.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/GOObjectFactory.h"

GOColorSpaceResource* GOColorSpaceGetUnderlying(GOColorSpaceResource* space) {
    while (space->GetType() == GOColorSpaceType::Indexed || space->GetType() == GOColorSpaceType::ShadingPattern ||
           space->GetType() == GOColorSpaceType::UncoloredTilingPattern) {
        space = space->GetBaseSpace();
    }
    return space;
}

// Alternates of profiles may lead back to where they came from.
bool GOColorSpaceIsAdditive(const GOColorSpaceResource& space) {
    const GOColorSpaceResource* current = &space;
    for (int32_t i = 0; i < kMaxNestedColorSpaces; ++i) {
        switch (current->GetType()) {
            case GOColorSpaceType::ICCBased:
                current = static_cast<const GOICCSpace*>(current)->GetAlternateSpace();
                break;
            case GOColorSpaceType::Indexed:
            case GOColorSpaceType::TilingBase:
                current = current->GetBaseSpace();
                break;
            case GOColorSpaceType::DeviceGray:
            case GOColorSpaceType::DeviceRGB:
            case GOColorSpaceType::CalGray:
            case GOColorSpaceType::CalRGB:
            case GOColorSpaceType::Lab:
                return true;
            default:
                return false;
        }
    }
    return false;
}

static bool HasOnlyBlackOrNone(const GOSpecialColorSpace& space) {
    const GOProcessColorants& process = space.GetProcessColorants();
    return process.isProcessOnly &&
           std::ranges::all_of(process.indices, [](int32_t ink) { return ink == 3 || ink == -1; });
}

bool GOColorSpaceIsGray(const GOColorSpaceResource& space) {
    switch (space.GetType()) {
        case GOColorSpaceType::DeviceGray:
        case GOColorSpaceType::CalGray:
            return true;
        case GOColorSpaceType::ICCBased:
            return space.GetComponentCount() == 1;
        case GOColorSpaceType::Indexed:
        case GOColorSpaceType::ShadingPattern:
        case GOColorSpaceType::UncoloredTilingPattern:
            return GOColorSpaceIsGray(*space.GetBaseSpace());
        case GOColorSpaceType::Separation: {
            const auto& separation = static_cast<const GOSeparationSpace&>(space);
            GBuffer name;
            separation.GetColorantName(name);
            return name == "Black" || GOColorSpaceIsGray(*separation.GetAlternateSpace());
        }
        case GOColorSpaceType::DeviceN:
            return HasOnlyBlackOrNone(static_cast<const GOSpecialColorSpace&>(space));
        default:
            return false;
    }
}

bool GOColorSpaceHasNoneColorant(const GOColorSpaceResource& space) {
    if (!space.IsKindOf(GOType::SpecialColorSpace)) return false;
    GArray<GBuffer> names;
    static_cast<const GOSpecialColorSpace&>(space).GetColorantNames(names);
    return names.Contains("None");
}

bool GOColorSpaceGetProcessColorantIndices(const GOColorSpaceResource& space, GArray<int32_t>& indices, bool& exact) {
    indices.RemoveAll();
    exact = false;
    if (!space.IsKindOf(GOType::SpecialColorSpace)) return false;
    const GOProcessColorants& process = static_cast<const GOSpecialColorSpace&>(space).GetProcessColorants();
    indices = process.indices;
    exact = process.isPlainCMYK;
    return process.isProcessOnly;
}

std::unique_ptr<GOColor> GOColor::ToDeviceCMYK() const {
    if (!value_ || !space_->IsKindOf(GOType::SpecialColorSpace)) return nullptr;
    const GOProcessColorants& process = static_cast<const GOSpecialColorSpace&>(*space_).GetProcessColorants();
    if (!process.isProcessOnly) return nullptr;
    GArray<double> tints;
    value_->GetComponents(tints);
    double inks[4] = {};
    for (int32_t i = 0; i < process.indices.GetCount() && i < tints.GetCount(); ++i) {
        if (process.indices[i] >= 0) inks[process.indices[i]] = tints[i];
    }
    return std::make_unique<GOColor>(GOObjectFactory::Get()->GetDeviceCMYK(),
                                     std::make_unique<GOCMYKValue>(inks[0], inks[1], inks[2], inks[3]));
}
