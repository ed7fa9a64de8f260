#include "model/content/writing/GOGeneratorDefaults.h"

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOShading.h"
#include "foundation/messages/GException.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOPaintedElement.h"
#include "model/content/state/GOLineState.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"

namespace {

struct Family {
    GOColorSpaceType deviceType;
    GOColorSpaceResource* (GOResourceManager::*get)();
    void (GOResourceManager::*set)(GOColorSpaceResource*);
};

constexpr Family kFamilies[] = {
    {GOColorSpaceType::DeviceCMYK, &GOResourceManager::GetDefaultCMYK, &GOResourceManager::SetDefaultCMYK},
    {GOColorSpaceType::DeviceRGB, &GOResourceManager::GetDefaultRGB, &GOResourceManager::SetDefaultRGB},
    {GOColorSpaceType::DeviceGray, &GOResourceManager::GetDefaultGray, &GOResourceManager::SetDefaultGray},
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
        const bool isText = object.IsKindOf(GOType::Text);
        if (isText || object.IsKindOf(GOType::Path)) {
            const auto& element = static_cast<const GOPaintedElement&>(object);
            const GOLineState& painting = *element.GetLineState();
            if (isText ? painting.IsTextFilled() : painting.IsFilled()) Count(element.GetFillColor().GetColorSpace());
            if (isText ? painting.IsTextStroked() : painting.IsStroked()) {
                Count(element.GetStrokeColor().GetColorSpace());
            }
        } else if (object.IsKindOf(GOType::Shading)) {
            // Viewers apply the default space to a shading's own space too.
            const GOColorSpaceResource* space = static_cast<const GOShading&>(object).GetColorSpace();
            if (space && space->GetType() == family_.deviceType) isDefaultUsed = true;
        } else {
            Count(GetImageSpace(object));
        }
    }

    void Count(const GOColorSpaceResource* space) {
        if (!space) return;
        if (space->GetType() == family_.deviceType) {
            isDeviceUsed = true;
        } else if (space == &default_ || space->IsSameSpace(default_)) {
            isDefaultUsed = true;
        }
    }

    const Family& family_;
    const GOColorSpaceResource& default_;
};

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
        if (usage.isDefaultUsed && !usage.isDeviceUsed) {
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
