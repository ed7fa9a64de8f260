#include "model/content/elements/GOContainer.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/resources/GOResourceManager.h"

GOContainer::GOContainer() = default;
GOContainer::~GOContainer() = default;

static GSharedObject<GOColorSpaceResource> CloneSpace(const GSharedObject<GOColorSpaceResource>& space,
                                                      GOCloneStrategy& strategy) {
    return static_cast<GOColorSpaceResource*>(strategy.CloneResource(space.Get()).Get());
}

GOContainer::GOContainer(const GOContainer& source, GOCloneStrategy& strategy)
    : defaultCMYK_(CloneSpace(source.defaultCMYK_, strategy)),
      defaultGray_(CloneSpace(source.defaultGray_, strategy)),
      defaultRGB_(CloneSpace(source.defaultRGB_, strategy)) {}

GOColorSpaceResource* GOContainer::GetDefaultCMYK() const {
    return defaultCMYK_.Get();
}
GOColorSpaceResource* GOContainer::GetDefaultGray() const {
    return defaultGray_.Get();
}
GOColorSpaceResource* GOContainer::GetDefaultRGB() const {
    return defaultRGB_.Get();
}

void GOContainer::UpdateDefaultColorSpaces() {
    GOResourceManager* resources = GetResourceManager();
    defaultCMYK_ = resources ? resources->GetDefaultCMYK() : nullptr;
    defaultGray_ = resources ? resources->GetDefaultGray() : nullptr;
    defaultRGB_ = resources ? resources->GetDefaultRGB() : nullptr;
}

void GOContainer::SetDefaultCMYK(GOColorSpaceResource* space) {
    defaultCMYK_ = space;
    if (GOResourceManager* resources = GetResourceManager()) resources->SetDefaultCMYK(space);
}

void GOContainer::SetDefaultGray(GOColorSpaceResource* space) {
    defaultGray_ = space;
    if (GOResourceManager* resources = GetResourceManager()) resources->SetDefaultGray(space);
}

void GOContainer::SetDefaultRGB(GOColorSpaceResource* space) {
    defaultRGB_ = space;
    if (GOResourceManager* resources = GetResourceManager()) resources->SetDefaultRGB(space);
}
