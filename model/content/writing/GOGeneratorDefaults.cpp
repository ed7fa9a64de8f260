#include "model/content/writing/GOGeneratorDefaults.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GODeviceNSpace.h"
#include "colour/spaces/patterns/GOShading.h"
#include "foundation/messages/GException.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOPaintedElement.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/content/text/GOText.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"
#include "pdf/objects/GAException.h"

namespace {

struct Family {
    GOColorSpaceResource* (GOObjectFactory::*getDevice)();
    GOColorSpaceResource* (GOResourceManager::*get)();
    void (GOResourceManager::*set)(GOColorSpaceResource*);
    GOColorSpaceResource* (GOContainer::*getOwn)() const;
};

constexpr Family kFamilies[] = {
    {&GOObjectFactory::GetDeviceCMYK, &GOResourceManager::GetDefaultCMYK, &GOResourceManager::SetDefaultCMYK,
     &GOContainer::GetDefaultCMYK},
    {&GOObjectFactory::GetDeviceRGB, &GOResourceManager::GetDefaultRGB, &GOResourceManager::SetDefaultRGB,
     &GOContainer::GetDefaultRGB},
    {&GOObjectFactory::GetDeviceGray, &GOResourceManager::GetDefaultGray, &GOResourceManager::SetDefaultGray,
     &GOContainer::GetDefaultGray},
};

// Null for what has no colours of its own, or none that can be read.
GOColorSpaceResource* GetImageSpace(const GOContentObject& object) {
    try {
        if (object.IsKindOf(GOType::Image)) return static_cast<const GOImage&>(object).GetColorSpace();
        if (object.IsKindOf(GOType::InlineImage)) return static_cast<const GOInlineImage&>(object).GetColorSpace();
    } catch (const GException&) {
    }
    return nullptr;
}

// Such a content is painted under the default spaces of this one, unless it has its own.
bool PaintsOtherContent(const GOContentObject& object) {
    if (object.IsKindOf(GOType::Form)) return true;
    if (object.IsKindOf(GOType::Element) && static_cast<const GOElement&>(object).GetSoftMask()) return true;
    const GOFontResource* font = object.IsKindOf(GOType::Text) ? static_cast<const GOText&>(object).GetFont() : nullptr;
    return font && font->IsKindOf(GOType::Type3FontResource);
}

// Null for a space that stands on no other.
const GOColorSpaceResource* FindSpaceBelow(const GOColorSpaceResource& space) {
    using enum GOColorSpaceType;
    const GOColorSpaceType type = space.GetType();
    if (type == Separation || type == DeviceN) return space.GetProcessSpace();
    return type == Indexed || type == ShadingPattern || type == UncoloredTilingPattern ? space.GetBaseSpace() : nullptr;
}

class Usage {
  public:
    Usage(GOContent& content, GOResourceManager& resources, const Family& family)
        : device_(*(GOObjectFactory::Get()->*family.getDevice)()), default_(*(resources.*family.get)()) {
        for (const Family& each : kFamilies) defaults_.push_back((resources.*each.get)());
        for (int32_t i = 0; i < content.GetCount(); ++i) Count(*content.GetAt(i));
    }

    bool isDefaultUsed = false;
    bool isDeviceUsed = false;

  private:
    void Count(const GOContentObject& object) {
        if (PaintsOtherContent(object)) isDefaultUsed = true;
        const bool isText = object.IsKindOf(GOType::Text);
        if (isText || object.IsKindOf(GOType::Path)) {
            const auto& element = static_cast<const GOPaintedElement&>(object);
            const GOLineState& painting = *element.GetLineState();
            if (isText ? painting.IsTextFilled() : painting.IsFilled()) Count(element.GetFillColor().GetColorSpace());
            if (isText ? painting.IsTextStroked() : painting.IsStroked()) {
                Count(element.GetStrokeColor().GetColorSpace());
            }
        } else if (object.IsKindOf(GOType::Shading)) {
            CountShading(static_cast<const GOShading&>(object));
        } else {
            Count(GetImageSpace(object));
        }
    }

    // What can't be read may count on the default space.
    void CountShading(const GOShading& shading) try { Count(shading.GetColorSpace()); } catch (const GAException&) {
        isDefaultUsed = true;
    }

    // So may a pattern's content, and viewers apply it to a device space below another family's default space.
    void Count(const GOColorSpaceResource* space) try {
        for (bool isInDefault = false; space; space = FindSpaceBelow(*space)) {
            if (space->IsSameSpace(device_)) {
                (isInDefault ? isDefaultUsed : isDeviceUsed) = true;
            } else if (space->IsSameSpace(default_) || space->IsKindOf(GOType::TilingColorSpace) ||
                       space->IsKindOf(GOType::UncoloredTilingColorSpace)) {
                isDefaultUsed = true;
            }
            if (space->GetType() == GOColorSpaceType::DeviceN) CountColorants(*space);
            isInDefault = isInDefault || std::ranges::count(defaults_, space) > 0;
        }
    } catch (const GAException&) {
        isDefaultUsed = true;
    }

    // The spaces of single inks are written as they are, so a device space there means the default space.
    void CountColorants(const GOColorSpaceResource& space) try {
        if (!deviceNSpaces_.insert(&space).second) return;
        auto& inks = const_cast<GODeviceNSpace&>(static_cast<const GODeviceNSpace&>(space));
        GArray<GBuffer> names;
        inks.GetColorantNames(names);
        for (const GBuffer& name : names) {
            for (const GOColorSpaceResource* ink = inks.GetColorantSpace(name); ink; ink = FindSpaceBelow(*ink)) {
                if (ink->IsSameSpace(device_) || ink->IsSameSpace(default_)) isDefaultUsed = true;
            }
        }
    } catch (const GAException&) {
        isDefaultUsed = true;
    }

    const GOColorSpaceResource &device_, &default_;
    std::unordered_set<const GOColorSpaceResource*> deviceNSpaces_;  // those whose colorants are counted
    std::vector<const GOColorSpaceResource*> defaults_;              // of all families
};

bool StandsOn(const GOColorSpaceResource* space, const GOColorSpaceResource& other) try {
    while (space && !space->IsSameSpace(other)) space = FindSpaceBelow(*space);
    return space;
} catch (const GAException&) {
    return false;
}

// The owner had no such space when it was made: it has no resources, or has since taken over those above it.
bool IsInherited(GOContent& content, const Family& family) {
    GOContainer* const owner = content.GetOwner();
    GOResourceManager* const own = owner && !(owner->*family.getOwn)() ? owner->GetResourceManager() : nullptr;
    return own && (!own->GetResourcesDict().IsSet() || (own->*family.get)());
}

// Images name a device space that the default space gave another meaning: now they have to name that.
void KeepImageColors(GOContent& content, const GOColorSpaceResource& space) {
    GOImage::Copies copies;
    for (int32_t i = 0; i < content.GetCount(); ++i) {
        GOContentObject& object = *content.GetAt(i);
        const GOColorSpaceResource* own = object.IsKindOf(GOType::Image) ? GetImageSpace(object) : nullptr;
        if (StandsOn(own, space)) static_cast<GOImage&>(object).ApplyReplacementColorSpace(copies);
    }
}

bool HasPattern(const GOContentObject& object) {
    if (!object.IsKindOf(GOType::Element)) return false;
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    static_cast<const GOElement&>(object).GetGraphicsState(state);
    return GOHasPattern(state);
}

}  // namespace

bool GOIsPattern(const GOColor& color) {
    return color.HasColorSpace() && !color.GetColorSpace()->IsUniform();
}

bool GOHasPattern(const GOGraphicsState& state) {
    return GOIsPattern(state.GetFillColor()) || GOIsPattern(state.GetStrokeColor());
}

bool GOMayPaintOtherContent(const GOContent& content) {
    for (int32_t i = 0; i < content.GetCount(); ++i) {
        if (PaintsOtherContent(*content.GetAt(i)) || HasPattern(*content.GetAt(i))) return true;
    }
    return false;
}

// All families are looked at before any default space goes.
GOGeneratorDefaults::GOGeneratorDefaults(GOContent& content, GOResourceManager& resources) {
    std::vector<const Family*> dropped;
    for (const Family& family : kFamilies) {
        const GSharedObject<GOColorSpaceResource> space((resources.*family.get)());
        if (!space) continue;
        const Usage usage(content, resources, family);
        if (IsInherited(content, family) ||
            ((usage.isDefaultUsed || resources.HasNestedContent()) && !usage.isDeviceUsed)) {
            toDevice_.Add(*space, *(GOObjectFactory::Get()->*family.getDevice)());
            continue;
        }
        if (usage.isDefaultUsed) KeepImageColors(content, *space);
        dropped.push_back(&family);
    }
    for (const Family* family : dropped) (resources.*family->set)(nullptr);
}
