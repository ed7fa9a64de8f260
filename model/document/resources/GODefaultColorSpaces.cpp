#include "model/document/resources/GODefaultColorSpaces.h"

#include <map>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GODeviceNSpace.h"
#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

// By the original and the part that its copy has in place of its own. Both are held, so that their addresses stay
// theirs.
struct GOResourceCopies {
    struct Entry {
        GSharedObject<GOResource> original, part, copy;
    };
    std::map<std::pair<const GOResource*, const GOResource*>, Entry> entries;
};

namespace {

GAObject CopyTo(const GADoc& doc, GAObject object) {
    object.CopyToDoc(doc, false);
    return object;
}

// Copies are direct objects where they can be: a document that is only read gains no new objects by them.
auto WithElement(int32_t index) {
    return [index](const GAObject& array, const GAObject& element) -> GAObject {
        const GADoc doc = array.IsInline() ? element.GetDoc() : array.GetDoc();
        const GAUndoSuspender suspender(doc);
        const GAArray original = array.ToArray(), copy(doc, GAStorage::Direct);
        for (int32_t i = 0; i < original.GetCount(); ++i)
            copy.Append(CopyTo(doc, i == index ? element : original.Get(i)));
        return copy;
    };
}

auto WithEntry(const GBuffer& key) {
    return [key](const GAObject& object, const GAObject& value) {
        const GADoc doc = object.GetDoc();
        const GAUndoSuspender suspender(doc);
        const bool isStream = object.GetType() == GAType::Stream;
        const GAObject copy = isStream ? GACloneShallow(object) : GAObject(GADict(doc, GAStorage::Direct));
        GAShallowCloneStrategy sharing;
        if (!isStream) object.ToDict().CopyEntriesTo(copy.ToDict(), sharing);
        GAGetDictOf(copy).Put(GNameKey(key), CopyTo(doc, value));
        return copy;
    };
}

// For the array of a DeviceN space whose attributes have "Colorants".
auto WithColorant(const GBuffer& name) {
    return [name](const GAObject& array, const GAObject& space) {
        constexpr int32_t kAttributes = 4;
        const GADict attributes = array.ToArray().GetDict(kAttributes);
        const GAObject colorants = WithEntry(name)(attributes.Get(GNameKey("Colorants")), space);
        return WithElement(kAttributes)(array, WithEntry("Colorants")(attributes, colorants));
    };
}

}  // namespace

GODefaultColorSpaces::GODefaultColorSpaces() = default;
GODefaultColorSpaces::GODefaultColorSpaces(const GODefaultColorSpaces&) = default;
GODefaultColorSpaces& GODefaultColorSpaces::operator=(const GODefaultColorSpaces&) = default;
GODefaultColorSpaces::~GODefaultColorSpaces() = default;

GODefaultColorSpaces::GODefaultColorSpaces(GOResourceManager& resources) {
    GOObjectFactory& factory = *GOObjectFactory::Get();
    if (GOColorSpaceResource* gray = resources.GetDefaultGray()) Add(*factory.GetDeviceGray(), *gray);
    if (GOColorSpaceResource* rgb = resources.GetDefaultRGB()) Add(*factory.GetDeviceRGB(), *rgb);
    if (GOColorSpaceResource* cmyk = resources.GetDefaultCMYK()) Add(*factory.GetDeviceCMYK(), *cmyk);
    if (IsEmpty()) return;
    std::shared_ptr<GOResourceCopies>& shared = resources.GetDefaultCopies();
    if (!shared) shared = copies_;
    copies_ = shared;
}

void GODefaultColorSpaces::Add(GOColorSpaceResource& from, GOColorSpaceResource& to) {
    if (to.IsSameSpace(from)) return;
    pairs_.push_back({&from, &to});
    if (!copies_) copies_ = std::make_shared<GOResourceCopies>();
}

template <class Resource, class Part, class Copy>
Resource* GODefaultColorSpaces::ReplacePart(Resource& resource, Part* part, Copy copy) const {
    Part* const other = Replace(part);
    if (other == part) return &resource;
    GOResourceCopies::Entry& entry = copies_->entries[{&resource, other}];
    if (!entry.copy) {
        entry = {&resource, other, resource.CreateFromPDFObject(copy(resource.GetPDFObject(), other->GetPDFObject()))};
    }
    return entry.copy ? static_cast<Resource*>(entry.copy.Get()) : &resource;
}

GOColorSpaceResource* GODefaultColorSpaces::ReplaceBelow(GOColorSpaceResource& space) const {
    constexpr int32_t kBase = 1, kAlternate = 2;
    switch (space.GetType()) {
        case GOColorSpaceType::Indexed:
        case GOColorSpaceType::TilingBase:
            return ReplacePart(space, space.GetBaseSpace(), WithElement(kBase));
        case GOColorSpaceType::Separation:
            return ReplacePart(space, space.GetProcessSpace(), WithElement(kAlternate));
        case GOColorSpaceType::DeviceN:
            return ReplaceInColorants(*ReplacePart(space, space.GetProcessSpace(), WithElement(kAlternate)));
        case GOColorSpaceType::ShadingPattern:
            return ReplacePart(space, static_cast<GOShadingColorSpace&>(space).GetShading(), WithEntry("Shading"));
        default:
            return &space;
    }
}

// An ink's own space is optional, so one that can't be read stays as it is. So does one that stands on other inks,
// which may be these again.
GOColorSpaceResource* GODefaultColorSpaces::ReplaceInColorants(GOColorSpaceResource& space) const {
    auto* inks = static_cast<GODeviceNSpace*>(&space);
    if (inks->GetColorants().IsNull()) return inks;
    const int32_t count = inks->GetComponentCount();
    GArray<GBuffer> names;
    inks->GetColorantNames(names);
    for (int32_t i = 0; i < count; ++i) {
        try {
            GOColorSpaceResource* const own = inks->GetColorantSpace(names[i]);
            if (!own) continue;
            const GOColorSpaceType below = own->GetProcessSpace()->GetType();
            if (!GOIsDeviceSpace(below) && !GOIsCIEBasedSpace(below)) continue;
            inks = ReplacePart(*inks, own, WithColorant(names[i]));
        } catch (const GAException&) {
        }
    }
    return inks;
}

// What is damaged is reported by whoever paints with it. A default space itself means what it says.
GOColorSpaceResource* GODefaultColorSpaces::Replace(GOColorSpaceResource* space) const try {
    if (!space || IsEmpty()) return space;
    for (const Pair& pair : pairs_) {
        if (pair.from->IsSameSpace(*space)) return pair.to.Get();
        if (pair.to == space) return space;
    }
    return ReplaceBelow(*space);
} catch (const GAException&) {
    return space;
}

GOShadingResource* GODefaultColorSpaces::Replace(GOShadingResource* shading) const try {
    if (!shading || IsEmpty()) return shading;
    return ReplacePart(*shading, shading->GetColorSpace(), WithEntry("ColorSpace"));
} catch (const GAException&) {
    return shading;
}
