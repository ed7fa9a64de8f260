#include "model/document/resources/GOResourceManager.h"

#include <algorithm>
#include <string>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GNameKey.h"
#include "model/content/forms/GOXObject.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAHashingStrategy.h"

// What the entries of one category of a resources dictionary must be, the failure when there is none, what the
// resources are, and how the names of new ones begin.
struct GOResourceManager::Category {
    GNameKey key;
    int32_t types;
    int32_t missing;
    GOType kind;
    const char* prefix;
};

const GOResourceManager::Category& GOResourceManager::GetCategory(CategoryIndex index) {
    constexpr int32_t dict = int32_t(GAType::Dict);
    constexpr int32_t stream = int32_t(GAType::Stream);
    constexpr int32_t any = ~int32_t(GAType::Null);
    static const Category categories[kCategoryCount] = {
        {GNameKey("ExtGState"), dict, kGOExtGStateMissing, GOType::ExtGStateResource, "GS"},
        {GNameKey("ColorSpace"), any, kGOColorSpaceMissing, GOType::ColorSpaceResource, "CS"},
        {GNameKey("XObject"), stream, kGOXObjectMissing, GOType::XObjectResource, "X"},
        {GNameKey("Font"), dict, kGOFontMissing, GOType::FontResource, "F"},
        {GNameKey("Properties"), dict, kGOPropertiesMissing, GOType::PropertiesResource, "Prop"},
        {GNameKey("Shading"), dict | stream, kGOShadingMissing, GOType::ShadingResource, "Sh"},
        {GNameKey("Pattern"), dict | stream, kGOPatternMissing, GOType::PatternResource, "Pa"},
    };
    return categories[index];
}

GOResourceManager::GOResourceManager(const GADoc& doc) : doc_(doc) {}

GOResourceManager::GOResourceManager(const GADict& resources) : resources_(resources), doc_(resources.GetDoc()) {}

std::unique_ptr<GOResourceManager> GOResourceManager::Create(const GAObject& resources, const GADoc& doc,
                                                             GOPage* lender) {
    auto manager = resources.GetType() == GAType::Dict ? std::make_unique<GOResourceManager>(resources.ToDict())
                                                       : std::make_unique<GOResourceManager>(doc);
    if (lender) manager->SetParent(lender->GetResourceManager());
    return manager;
}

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
        if (auto uses = parent_->childUses_.extract(this)) parent_->childUses_[nullptr].merge(uses.mapped());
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
        objectNames_.insert_or_assign(entry, name);
        return entry;
    }
    if (!parent_) throw GOSimpleException(category.missing);
    const GAObject found = parent_->Find(index, name);
    parent_->NoteChildUse(*this, name);
    return found;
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
            parent_->NoteChildUse(*this, name);
            return space;
        }
        if (required) throw GOSimpleException(kGOColorSpaceMissing);
        return nullptr;
    }
    const GAArray family = entry.GetType() == GAType::Array ? entry.ToArray() : GAArray();
    if (GAIsName(entry, "Pattern") || (family.IsSet() && family.GetName(0).EqualsText("Pattern"))) {
        patternSpace_ = family.IsSet() && family.GetCount() == 2 ? factory.GetColorSpace(entry) : nullptr;
        return nullptr;
    }
    GOColorSpaceResource* space = factory.GetColorSpace(entry);
    if (!space && required) throw GOSimpleException(kGOColorSpaceMissing);
    if (space) {
        cache.emplace(name, entry);
        objectNames_.insert_or_assign(space->GetPDFObject(), name);
    }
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

void GOResourceManager::CopyDefaultSpaces(GOResourceManager& other) {
    if (!other.resources_.IsSet() && other.parent_) return CopyDefaultSpaces(*other.parent_);
    if (GOColorSpaceResource* gray = other.GetDefaultGray()) SetDefaultGray(gray);
    if (GOColorSpaceResource* rgb = other.GetDefaultRGB()) SetDefaultRGB(rgb);
    if (GOColorSpaceResource* cmyk = other.GetDefaultCMYK()) SetDefaultCMYK(cmyk);
}

void GOResourceManager::SetDefaultSpace(const char* name, GOColorSpaceResource* space) {
    const GBuffer key = GBuffer::Borrow(name);
    auto& cache = cache_[kColorSpace];
    if (const auto old = cache.find(key); old != cache.end()) {
        objectNames_.erase(old->second);
        cache.erase(old);
    }
    if (!space) {
        if (!resources_.IsSet()) return;
        const GAObject entries = resources_.Get(GetCategory(kColorSpace).key);
        if (entries.GetType() == GAType::Dict) entries.ToDict().Remove(GNameKey(key));
        return;
    }
    GAObject object = space->GetPDFObject();
    object.CopyToDoc(doc_, false);
    EnsureCategoryDict(kColorSpace).Put(GNameKey(key), object);
    cache.emplace(key, space->GetPDFObject());
}

GADict GOResourceManager::EnsureCategoryDict(CategoryIndex index) {
    const GADict& resources = EnsureResourcesDict();
    const GNameKey& key = GetCategory(index).key;
    if (const GAObject entries = resources.Get(key); entries.GetType() == GAType::Dict) return entries.ToDict();
    const GADict entries(resources.GetDoc(), GAStorage::Direct);
    resources.Put(key, entries);
    return entries;
}

static bool HasContent(const GOResource& resource) {
    if (resource.IsKindOf(GOType::ExtGStateResource))
        return GAFindDict(resource.GetPDFObject().ToDict(), "SMask").IsSet();
    return resource.IsKindOf(GOType::FormResource) || resource.IsKindOf(GOType::TilingColorSpace) ||
           resource.IsKindOf(GOType::Type3FontResource);
}

GBuffer GOResourceManager::GetResourceName(GOResource& resource) {
    if (HasContent(resource)) NoteNestedContent();
    return GetSelfContainedName(resource);
}

GBuffer GOResourceManager::GetSelfContainedName(GOResource& resource) {
    const GBuffer& name = GetOrAddName(resource);
    usedNames_.insert(name);
    GBuffer escaped;
    GAName::Escape(name, escaped);
    return escaped;
}

// Patterns are colour spaces too, and come first.
const GBuffer& GOResourceManager::GetOrAddName(GOResource& resource) {
    if (const auto known = objectNames_.find(resource.GetPDFObject()); known != objectNames_.end()) {
        return known->second;
    }
    for (CategoryIndex index : {kPattern, kColorSpace, kExtGState, kFont, kXObject, kShading, kProperties}) {
        if (!resource.IsKindOf(GetCategory(index).kind)) continue;
        const GAObject equal = index == kExtGState ? FindEquivalentExtGState(resource.GetPDFObject()) : GAObject();
        return equal.IsSet() ? objectNames_.at(equal) : AddResource(resource, index);
    }
    throw GOSimpleException(kGOUnknownResourceType);
}

static int32_t HashExtGState(const GAObject& state) {
    constexpr int32_t kDownToTheGroupOfAMask = 3;
    return GACachingHashingStrategy(kDownToTheGroupOfAMask).Hash(state);
}

GAObject GOResourceManager::FindEquivalentExtGState(const GAObject& state) {
    if (statesByHash_.size() != cache_[kExtGState].size()) {
        statesByHash_.clear();
        for (const auto& [name, known] : cache_[kExtGState]) statesByHash_.emplace(HashExtGState(known), known);
    }
    for (auto [known, end] = statesByHash_.equal_range(HashExtGState(state)); known != end; ++known) {
        if (known->second.IsEquivalent(state)) return known->second;
    }
    return {};
}

bool GOResourceManager::IsNameTaken(CategoryIndex index, const GBuffer& name) const {
    const GADict entries = GAFindDict(resources_, GetCategory(index).key);
    return (entries.IsSet() && entries.Has(GNameKey(name))) || (parent_ && parent_->IsNameTaken(index, name));
}

// A resource that was made in the scratch document moves to the first document that names it. Any other stays with
// those who use it where it is, and so do the device spaces, which all documents share.
static bool IsHomeless(const GOResource& resource) {
    const GAObject& object = resource.GetPDFObject();
    return object.GetType() != GAType::Name && object.GetDoc() == GADoc::GetDefault();
}

// Names are numbered. Where many are taken, trying a number behind all of them saves most of the search.
const GBuffer& GOResourceManager::AddResource(GOResource& resource, CategoryIndex index) {
    const GADict entries = EnsureCategoryDict(index);
    const int32_t count = entries.GetCount();
    const auto makeName = [&](int64_t number) { return GBuffer(GetCategory(index).prefix + std::to_string(number)); };
    int32_t& number = nameCounters_[index];
    GBuffer name;
    do {
        name = makeName(++number);
        if (IsNameTaken(index, name)) name = makeName(int64_t(number) + count);
    } while (IsNameTaken(index, name));

    GAObject object = resource.GetPDFObject();
    const bool isMoved = IsHomeless(resource);
    if (object.CopyToDoc(doc_, false) && isMoved) resource.ReplacePDFObject(object);
    entries.Put(GNameKey(name), object);
    cache_[index].insert_or_assign(name, object);
    if (index == kExtGState) statesByHash_.emplace(HashExtGState(object), object);
    objectNames_.insert_or_assign(resource.GetPDFObject(), name);
    return objectNames_.insert_or_assign(object, name).first->second;
}

GOExtGStateResource* GOResourceManager::CreateExtGState() {
    GADict state;
    try {
        state = GADict(doc_, GAStorage::Indirect);
        state.Put(GNameKey("Type"), GAName(doc_, GetCategory(kExtGState).key, GAStorage::Direct));
    } catch (const GAException&) {
        throw GOSimpleException(kGOExtGStateNotCreated);
    }
    return GOObjectFactory::Get()->GetExtGStateResource(state);
}

void GOResourceManager::ReadResources(const GADict& resources) {
    for (int32_t i = 0; i < kCategoryCount; ++i) {
        const GNameKey& key = GetCategory(CategoryIndex(i)).key;
        GAObject entries = resources.Get(key);
        if (entries.GetType() != GAType::Dict) continue;
        GAShallowCloneStrategy sharing;
        entries.Clone(sharing, doc_);
        EnsureResourcesDict().Put(key, entries);
    }
}

void GOResourceManager::SetResourcesDict(const GADict& resources) {
    resources_ = resources;
    changed_ = false;
    patternSpace_ = nullptr;
    for (auto& cache : cache_) cache.clear();
    statesByHash_.clear();
    objectNames_.clear();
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
