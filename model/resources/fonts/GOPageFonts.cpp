#include "model/resources/fonts/GOPageFonts.h"

#include <unordered_set>

#include "foundation/messages/GDataDamage.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/pages/GOPage.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// The null object unless container is a dictionary or a stream, and has the key.
GAObject Find(const GAObject& container, const char* key) {
    const GAType type = container.GetType();
    return type == GAType::Dict || type == GAType::Stream ? GAGetDictOf(container).Get(GNameKey(key)) : GANull();
}

// Resources lie in one another to any depth and in circles, so they wait in a list, and each container is read once.
class FontSearch {
  public:
    void AddResources(const GAObject& resources) {
        if (resources.GetType() == GAType::Dict && seenResources_.insert(resources).second)
            waiting_.push_back(resources);
    }

    void AddAnnotations(const GAObject& annotations) {
        if (annotations.GetType() != GAType::Array) return;
        GAObject annotation;
        for (GAArrayIterator i(annotations.ToArray()); i.Next(annotation);) {
            ForEachNew(Find(annotation, "AP"), [&](const GAObject& appearance) {
                AddOwner(appearance);
                ForEachNew(appearance, [&](const GAObject& ofState) { AddOwner(ofState); });
            });
        }
    }

    std::vector<GSharedObject<GOFontResource>> Run() {
        while (!waiting_.empty()) {
            const GAObject resources = waiting_.back();
            waiting_.pop_back();
            ForEachNew(Find(resources, "Font"), [&](const GAObject& font) { AddFont(font); });
            ForEachNew(Find(resources, "XObject"), [&](const GAObject& form) { AddOwner(form); });
            ForEachNew(Find(resources, "Pattern"), [&](const GAObject& pattern) { AddOwner(pattern); });
            ForEachNew(Find(resources, "ExtGState"), [&](const GAObject& state) { AddState(state); });
        }
        return std::move(fonts_);
    }

  private:
    using Objects = std::unordered_set<GAObject, GAObjectIdentityHash>;

    // The values of a dictionary that wasn't read before.
    template <class Visit>
    void ForEachNew(const GAObject& dict, Visit visit) {
        if (dict.GetType() != GAType::Dict || !seenLists_.insert(dict).second) return;
        GAObject value;
        for (GADictIterator i(dict.ToDict()); i.NextValue(value);) visit(value);
    }

    void AddOwner(const GAObject& owner) { AddResources(Find(owner, "Resources")); }

    void AddState(const GAObject& state) {
        AddOwner(Find(Find(state, "SMask"), "G"));
        if (const GAObject font = Find(state, "Font"); font.GetType() == GAType::Array) AddFont(font.ToArray().Get(0));
    }

    void AddFont(const GAObject& font) try {
        if (font.GetType() != GAType::Dict || !seenFonts_.insert(font).second) return;
        AddOwner(font);
        if (GOFontResource* resource = GOObjectFactory::Get()->GetFontResource(font.ToDict()))
            fonts_.emplace_back(resource);
    } catch (const GAException& failure) {
        GPassOnUnlessDamage(failure);
    }

    Objects seenResources_, seenLists_, seenFonts_;
    std::vector<GAObject> waiting_;
    std::vector<GSharedObject<GOFontResource>> fonts_;
};

}  // namespace

std::vector<GSharedObject<GOFontResource>> GOGetFontsOfPage(GOPage& page) {
    FontSearch search;
    for (GOResourceManager* resources = page.GetResourceManager(); resources; resources = resources->GetParent()) {
        if (resources->GetResourcesDict().IsSet()) search.AddResources(resources->GetResourcesDict());
    }
    // In a viewing mode, other viewers have other resources.
    search.AddResources(Find(page.GetPageDict(), "Resources"));
    search.AddAnnotations(Find(page.GetPageDict(), "Annots"));
    return search.Run();
}
