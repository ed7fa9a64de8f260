#include "model/content/writing/GOGeneratorDefaults.h"

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOShading.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOPaintedElement.h"
#include "model/content/state/GOLineState.h"
#include "model/content/text/GOText.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"
#include "pdf/objects/GAException.h"

namespace {

struct Family {
    GOColorSpaceType deviceType;
    GOColorSpaceResource* (GOResourceManager::*get)();
    void (GOResourceManager::*set)(GOColorSpaceResource*);
    GOColorSpaceResource* (GOContainer::*getOwn)() const;
};

constexpr Family kFamilies[] = {
    {GOColorSpaceType::DeviceCMYK, &GOResourceManager::GetDefaultCMYK, &GOResourceManager::SetDefaultCMYK,
     &GOContainer::GetDefaultCMYK},
    {GOColorSpaceType::DeviceRGB, &GOResourceManager::GetDefaultRGB, &GOResourceManager::SetDefaultRGB,
     &GOContainer::GetDefaultRGB},
    {GOColorSpaceType::DeviceGray, &GOResourceManager::GetDefaultGray, &GOResourceManager::SetDefaultGray,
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
    return type == Indexed || type == ShadingPattern ? space.GetBaseSpace() : nullptr;
}

class Usage {
  public:
    Usage(GOContent& content, const Family& family, const GOColorSpaceResource& space)
        : family_(family), default_(space) {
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
            CountNested(static_cast<const GOShading&>(object).GetColorSpace());
        } else {
            Count(GetImageSpace(object));
        }
    }

    void Count(const GOColorSpaceResource* space) {
        if (!space) return;
        if (space->GetType() == family_.deviceType) {
            isDeviceUsed = true;
        } else {
            CountNested(space);
        }
    }

    // Viewers apply the default space to a device space in a shading, a pattern, a palette or a tint transform too, and
    // there it can't be given another name. What can't be read may be such a one.
    void CountNested(const GOColorSpaceResource* space) try {
        for (int32_t depth = 0; space && !isDefaultUsed && depth < kMaxNestedObjects; ++depth) {
            isDefaultUsed = space->GetType() == family_.deviceType || space == &default_ ||
                            space->IsSameSpace(default_) || space->IsKindOf(GOType::TilingColorSpace) ||
                            space->IsKindOf(GOType::UncoloredTilingColorSpace);
            space = FindSpaceBelow(*space);
        }
    } catch (const GAException&) {
        isDefaultUsed = true;
    }

    const Family& family_;
    const GOColorSpaceResource& default_;
};

// The owner had no such space when it was made: it has no resources, or has since taken over those above it.
bool IsInherited(GOContent& content, const Family& family) {
    GOContainer* const owner = content.GetOwner();
    GOResourceManager* const own = owner && !(owner->*family.getOwn)() ? owner->GetResourceManager() : nullptr;
    return own && (!own->GetResourcesDict().IsSet() || (own->*family.get)());
}

// Images name a device space that the default space gave another meaning: now they have to name that.
void KeepImageColors(GOContent& content, const GOColorSpaceResource& space) {
    for (int32_t i = 0; i < content.GetCount(); ++i) {
        GOContentObject& object = *content.GetAt(i);
        const GOColorSpaceResource* own = object.IsKindOf(GOType::Image) ? GetImageSpace(object) : nullptr;
        if (own && own->IsSameSpace(space)) static_cast<GOImage&>(object).ApplyReplacementColorSpace();
    }
}

}  // namespace

GOGeneratorDefaults::GOGeneratorDefaults(GOContent& content, GOResourceManager& resources) {
    for (const Family& family : kFamilies) {
        const GSharedObject<GOColorSpaceResource> space((resources.*family.get)());
        if (!space) continue;
        const Usage usage(content, family, *space);
        if (IsInherited(content, family) ||
            ((usage.isDefaultUsed || resources.HasNestedContent()) && !usage.isDeviceUsed)) {
            kept_.push_back({family.deviceType, space});
            continue;
        }
        if (usage.isDefaultUsed) KeepImageColors(content, *space);
        (resources.*family.set)(nullptr);
    }
}

GOColorSpaceType GOGeneratorDefaults::GetWrittenType(const GOColorSpaceResource& space) const {
    for (const Default& kept : kept_) {
        if (kept.space == &space || kept.space->IsSameSpace(space)) return kept.deviceType;
    }
    return space.GetType();
}
