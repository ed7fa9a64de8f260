#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/resources/GOResource.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

// The part of GOResourceManager that lets contents leave their page.
//
// Forms, tiling patterns, Type 3 fonts and the groups of soft masks are contents. One without a resources dictionary
// takes names from the page's. One with a dictionary may lead to others without, so the walk goes down through it.

namespace {

const GNameKey kResources("Resources");

// The streams that look up names in the resources of this object; none when it has no such streams.
GArray<GAStream> GetContents(const GAObject& object, const GADict& dict) {
    GArray<GAStream> contents;
    const bool isStream = object.GetType() == GAType::Stream;
    if (isStream && (GAIsName(dict.Get(GNameKey("Subtype")), "Form") || dict.Has(GNameKey("PatternType")))) {
        contents.Append(object.ToStream());
    }
    const GADict glyphs = !isStream && GAIsName(dict.Get(GNameKey("Subtype")), "Type3")
                              ? GAFindDict(dict, GNameKey("CharProcs"))
                              : GADict();
    if (!glyphs.IsSet()) return contents;
    GADictIterator procedures(glyphs);
    for (GAObject glyph; procedures.NextValue(glyph);) {
        if (glyph.GetType() == GAType::Stream) contents.Append(glyph.ToStream());
    }
    return contents;
}

// Puts what became of an entry's value into a copy of the dictionary, which the first change makes.
void Replace(GAObject& copy, const GAObject& original, const GNameKey& key, const GAObject& value) {
    if (copy == original) copy = GACloneShallow(original);
    const GADict dict = GAGetDictOf(copy);
    value.IsSet() ? dict.Put(key, value) : dict.Remove(key);
}

}  // namespace

GSharedObject<GOResource> GOResourceManager::Detach(GOResource& resource) {
    const GAObject own = Detach(resource.GetPDFObject());
    return own == resource.GetPDFObject() ? &resource : resource.CreateFromPDFObject(own);
}

// Not set for a content without resources of its own that is met inside itself, where it shows nothing.
GAObject GOResourceManager::Detach(const GAObject& object) {
    const bool mayLeadToContent =
        object.IsSet() && !object.IsInline() &&
        (object.GetType() == GAType::Dict || object.GetType() == GAType::Stream || object.GetType() == GAType::Array);
    if (!mayLeadToContent) return object;
    if (const auto known = detached_.find(object); known != detached_.end()) return known->second;
    const GDepthGuard guard(detachingDepth_, kMaxNestedObjects);
    if (!guard) return object;
    const GAUnnoticedEdit edit(doc_);
    const GAObject own = MakeDetached(object);
    detached_.insert_or_assign(own, own);
    return detached_.insert_or_assign(object, own).first->second;
}

GAObject GOResourceManager::MakeDetached(const GAObject& object) {
    detached_.emplace(object, object);
    GAObject copy = object;
    if (object.GetType() == GAType::Array) {
        // An uncoloured pattern with the space of its colours.
        const GAArray pair = object.ToArray();
        if (pair.GetCount() != 3 || !GAIsName(pair.Get(0), "UncoloredPattern")) return object;
        const GAObject pattern = Detach(pair.Get(1));
        if (pattern == pair.Get(1)) return object;
        copy = GACloneShallow(object);
        copy.ToArray().Put(1, pattern);
        return copy;
    }
    const GADict dict = GAGetDictOf(object);
    // From a graphics state to its mask, and from there to the group.
    for (const char* name : {"SMask", "G"}) {
        const GAObject value = dict.Get(GNameKey(name));
        if (const GAObject own = Detach(value); !(own == value)) Replace(copy, object, GNameKey(name), own);
    }
    const GAObject resources = dict.Get(kResources);
    if (resources.GetType() == GAType::Dict) {
        const GAObject own = DetachEntries(resources.ToDict());
        if (!(own == resources)) Replace(copy, object, kResources, own);
        return copy;
    }
    const GArray<GAStream> contents = GetContents(object, dict);
    if (contents.IsEmpty()) return copy;
    detached_[object] = GAObject();
    const GADict own = MakeOwnResources(contents);
    // Fonts rarely take anything: their glyphs are outlines and stencils.
    if (own.GetCount() > 0 || object.GetType() == GAType::Stream) Replace(copy, object, kResources, own);
    return copy;
}

// Many contents share one dictionary.
GAObject GOResourceManager::DetachEntries(const GADict& resources) {
    if (const auto known = detached_.find(resources); known != detached_.end()) return known->second;
    detached_.emplace(resources, resources);
    GAObject copy = resources;
    for (const GNameKey& key : {GNameKey("ExtGState"), GNameKey("XObject"), GNameKey("Font"), GNameKey("Pattern")}) {
        const GAObject entries = resources.Get(key);
        if (entries.GetType() != GAType::Dict) continue;
        GAObject ownEntries = entries;
        GADictIterator walk(entries.ToDict());
        GNameKey name;
        for (GAObject value; walk.Next(name, value);) {
            if (const GAObject own = Detach(value); !(own == value)) Replace(ownEntries, entries, name, own);
        }
        if (!(ownEntries == entries)) Replace(copy, resources, key, ownEntries);
    }
    detached_[resources] = copy;
    return copy;
}

// What the contents find here, by the names that they use.
GADict GOResourceManager::MakeOwnResources(const GArray<GAStream>& contents) {
    Names names;
    const GOEmptyProcessingScope apart;
    for (const GAStream& content : contents) {
        const GSharedObject<GOFormResource> resource = new GOFormResource(content);
        GOForm form(resource.Get());
        GOResourceManager& own = *form.GetResourceManager();
        own.SetParent(this);
        try {
            form.GetContent();
        } catch (const GAException&) {
            // What can be read names what can be shown.
        }
        if (auto uses = childUses_.extract(&own)) names.merge(uses.mapped());
    }
    GOResourceManager result(GADict(doc_, GAStorage::Direct));
    result.CopyDefaultSpaces(*this);
    for (int32_t i = 0; i < kCategoryCount; ++i) {
        const auto index = CategoryIndex(i);
        for (const GBuffer& name : names) {
            const GOResourceManager* holder = this;
            while (holder->parent_ && holder->GetEntry(index, name).IsNull()) holder = holder->parent_;
            GAObject value = Detach(holder->GetEntry(index, name));
            if (!value.IsSet() || value.IsNull()) continue;
            value.CopyToDoc(doc_, false);
            result.EnsureCategoryDict(index).Put(GNameKey(name), value);
        }
    }
    return result.GetResourcesDict();
}
