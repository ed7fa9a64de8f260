#include "model/document/GOResourceManager.h"

#include <algorithm>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOTilingColorSpace.h"
#include "foundation/GException.h"
#include "foundation/GNameKey.h"
#include "model/content/GOXObject.h"
#include "model/content/GOXObjectResource.h"
#include "model/document/GOException.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GACloneStrategy.h"
#include "pdf/objects/GAUndoManager.h"
#include "pdf/objects/GAValues.h"

// What the entries of one category of a resources dictionary must be, and the failure when there is none.
struct GOResourceManager::Category {
    GNameKey key;
    int32_t types;
    int32_t missing;
};

const GOResourceManager::Category& GOResourceManager::GetCategory(CategoryIndex index) {
    constexpr int32_t dict = int32_t(GAType::Dict);
    constexpr int32_t stream = int32_t(GAType::Stream);
    constexpr int32_t any = ~int32_t(GAType::Null);
    static const Category categories[kCategoryCount] = {
        {GNameKey("ExtGState"), dict, kGOExtGStateMissing},
        {GNameKey("ColorSpace"), any, kGOColorSpaceMissing},
        {GNameKey("XObject"), stream, kGOXObjectMissing},
        {GNameKey("Font"), dict, kGOFontMissing},
        {GNameKey("Properties"), dict, kGOPropertiesMissing},
        {GNameKey("Shading"), dict | stream, kGOShadingMissing},
        {GNameKey("Pattern"), dict | stream, kGOPatternMissing},
    };
    return categories[index];
}

GOResourceManager::GOResourceManager(const GADoc& doc) : doc_(doc) {}

GOResourceManager::GOResourceManager(const GADict& resources) : resources_(resources), doc_(resources.GetDoc()) {}

GOResourceManager::~GOResourceManager() {
    for (GOResourceManager* child : children_) {
        child->parent_ = nullptr;
        child->ownedParent_.release();
    }
    children_.clear();
    SetParentPointer(nullptr);
}

void GOResourceManager::SetParent(GOResourceManager* parent) {
    SetParentPointer(parent);
    ownedParent_.reset();
}

void GOResourceManager::SetOwnedParent(std::unique_ptr<GOResourceManager> parent) {
    SetParentPointer(parent.get());
    ownedParent_ = std::move(parent);
}

void GOResourceManager::SetParentPointer(GOResourceManager* parent) {
    if (parent_) {
        parent_->children_.erase(this);
    }
    parent_ = parent;
    if (parent_) parent_->children_.insert(this);
}

GAObject GOResourceManager::GetEntry(CategoryIndex index, const GBuffer& name) const {
    if (!resources_.IsSet()) return GANull();
    const GAObject entries = resources_.Get(GetCategory(index).key);
    return entries.GetType() == GAType::Dict ? entries.ToDict().Get(GNameKey(name)) : GANull();
}

// Own entries are kept, so that a name is looked up once. What a parent finds is kept there.
GAObject GOResourceManager::Find(CategoryIndex index, const GBuffer& name) {
    const Category& category = GetCategory(index);
    if (auto cached = cache_[index].find(name); cached != cache_[index].end()) return cached->second;
    const GAObject entry = GetEntry(index, name);
    if (int32_t(entry.GetType()) & category.types) {
        cache_[index].emplace(name, entry);
        return entry;
    }
    if (!parent_) throw GOSimpleException(category.missing);
    return parent_->Find(index, name);
}

GOExtGStateResource* GOResourceManager::GetExtGState(const GBuffer& name) {
    return GOObjectFactory::Get()->GetExtGStateResource(Find(kExtGState, name).ToDict());
}

GOXObjectResource* GOResourceManager::GetXObject(const GBuffer& name) {
    return GOObjectFactory::Get()->GetXObjectResource(Find(kXObject, name).ToStream());
}

GOFontResource* GOResourceManager::GetFont(const GBuffer& name) {
    return GOObjectFactory::Get()->GetFontResource(Find(kFont, name).ToDict());
}

GOPropertiesResource* GOResourceManager::GetProperties(const GBuffer& name) {
    return GOObjectFactory::Get()->GetPropertiesResource(Find(kProperties, name).ToDict());
}

GOShadingResource* GOResourceManager::GetShading(const GBuffer& name) {
    return GOObjectFactory::Get()->GetShadingResource(Find(kShading, name));
}

GOColorSpaceResource* GOResourceManager::GetPatternResource(const GBuffer& name) {
    GOColorSpaceResource* pattern = GOObjectFactory::Get()->GetColorSpace(Find(kPattern, name));
    if (!pattern) throw GOSimpleException(kGOPatternMissing);
    return pattern;
}

std::unique_ptr<GOXObject> GOResourceManager::CreateXObjectElement(const GBuffer& name) {
    return GetXObject(name)->CreateElement();
}

GOColorSpaceResource* GOResourceManager::GetColorSpace(const GBuffer& name, bool required, bool searchParents) {
    GOObjectFactory& factory = *GOObjectFactory::Get();
    auto& cache = cache_[kColorSpace];
    if (auto cached = cache.find(name); cached != cache.end()) return factory.GetColorSpace(cached->second);

    const GAObject entry = GetEntry(kColorSpace, name);
    if (entry.IsNull()) {
        if (parent_ && searchParents) {
            GOColorSpaceResource* space = parent_->GetColorSpace(name, required, true);
            if (!space) patternSpace_ = parent_->patternSpace_;
            return space;
        }
        if (required) throw GOSimpleException(kGOColorSpaceMissing);
        return nullptr;
    }
    if (entry.GetType() == GAType::Array) {
        const GAArray family = entry.ToArray();
        if (family.GetName(0).EqualsText("Pattern")) {
            patternSpace_ = family.GetCount() == 2 ? factory.GetColorSpace(entry) : nullptr;
            return nullptr;
        }
    }
    GOColorSpaceResource* space = factory.GetColorSpace(entry);
    if (!space && required) throw GOSimpleException(kGOColorSpaceMissing);
    if (space) cache.emplace(name, entry);
    return space;
}

GOColorSpaceResource* GOResourceManager::ResolveColorSpace(const GBuffer& name) {
    patternSpace_ = nullptr;
    GOObjectFactory& factory = *GOObjectFactory::Get();
    if (name == "DeviceCMYK") return factory.GetDeviceCMYK();
    if (name == "DeviceRGB") return factory.GetDeviceRGB();
    if (name == "DeviceGray") return factory.GetDeviceGray();
    if (name == "Pattern") return nullptr;
    return GetColorSpace(name, true, true);
}

GOColorSpaceResource* GOResourceManager::GetPatternBaseSpace() const {
    return patternSpace_.Get();
}

static bool IsUncoloredTiling(const GOColorSpaceResource& pattern) {
    return pattern.IsKindOf(GOType::TilingColorSpace) && !static_cast<const GOTilingColorSpace&>(pattern).IsColored();
}

// An uncoloured pattern is a colour space only together with the space of its colours. The pair is kept in an array of
// a private family, one for each pair, since content paints with the same pattern thousands of times.
GOColorSpaceResource* GOResourceManager::GetPattern(const GBuffer& name, GOColorSpaceResource* patternSpace) {
    GOColorSpaceResource* pattern = GetPatternResource(name);
    if (!patternSpace || !IsUncoloredTiling(*pattern)) return pattern;

    const GAObject& tile = pattern->GetPDFObject();
    const GAObject& space = patternSpace->GetPDFObject();
    JoinedPattern& joined = joinedPatterns_[{tile.GetImp(), space.GetImp()}];
    if (!joined.array.IsSet()) {
        GAUndoSuspender suspender(doc_);
        GAArray array(doc_, GAStorage::Direct);
        array.Append(GAName(doc_, GNameKey("UncoloredPattern"), GAStorage::Direct));
        array.Append(tile);
        GAObject ownSpace = space;
        ownSpace.CopyToDoc(doc_, false);
        array.Append(ownSpace);
        joined = {tile, space, array};
    }
    return GOObjectFactory::Get()->GetColorSpace(joined.array);
}

// A default space that can't be used, or has other components than the device space it stands for, counts as absent:
// it must not keep the content from being read.
GOColorSpaceResource* GOResourceManager::GetDefaultSpace(const char* name, int32_t componentCount) {
    try {
        GOColorSpaceResource* space = GetColorSpace(GBuffer::Borrow(name), false, false);
        return space && space->IsUniform() && space->GetComponentCount() == componentCount ? space : nullptr;
    } catch (const GAException&) {
        return nullptr;
    }
}

GOColorSpaceResource* GOResourceManager::GetDefaultGray() {
    return GetDefaultSpace("DefaultGray", 1);
}
GOColorSpaceResource* GOResourceManager::GetDefaultRGB() {
    return GetDefaultSpace("DefaultRGB", 3);
}
GOColorSpaceResource* GOResourceManager::GetDefaultCMYK() {
    return GetDefaultSpace("DefaultCMYK", 4);
}

void GOResourceManager::SetDefaultGray(GOColorSpaceResource* space) {
    SetDefaultSpace("DefaultGray", space);
}
void GOResourceManager::SetDefaultRGB(GOColorSpaceResource* space) {
    SetDefaultSpace("DefaultRGB", space);
}
void GOResourceManager::SetDefaultCMYK(GOColorSpaceResource* space) {
    SetDefaultSpace("DefaultCMYK", space);
}

void GOResourceManager::SetDefaultSpace(const char* name, GOColorSpaceResource* space) {
    const GBuffer key = GBuffer::Borrow(name);
    cache_[kColorSpace].erase(key);

    const GNameKey& category = GetCategory(kColorSpace).key;
    if (!space) {
        if (!resources_.IsSet()) return;
        const GAObject entries = resources_.Get(category);
        if (entries.GetType() == GAType::Dict) entries.ToDict().Remove(GNameKey(key));
        return;
    }
    cache_[kColorSpace].emplace(key, space->GetPDFObject());
    const GADict& resources = EnsureResourcesDict();
    GAObject entries = resources.Get(category);
    if (entries.GetType() != GAType::Dict) {
        entries = GADict(resources.GetDoc(), GAStorage::Direct);
        resources.Put(category, entries);
    }
    entries.ToDict().Put(GNameKey(key), space->GetPDFObject());
}

void GOResourceManager::SetResourcesDict(const GADict& resources) {
    resources_ = resources;
    changed_ = false;
    patternSpace_ = nullptr;
    for (auto& cache : cache_) cache.clear();
}

// A content without resources of its own begins with those it inherited.
const GADict& GOResourceManager::EnsureResourcesDict() {
    if (resources_.IsSet()) return resources_;
    GAUndoSuspender suspender(doc_);
    resources_ = GADict(doc_, GAStorage::Direct);
    const GOResourceManager* ancestor = parent_;
    while (ancestor && !ancestor->resources_.IsSet()) ancestor = ancestor->parent_;
    if (ancestor) {
        GAShallowCloneStrategy sharing;
        ancestor->resources_.CopyEntriesTo(resources_, sharing);
    }
    changed_ = true;
    return resources_;
}
