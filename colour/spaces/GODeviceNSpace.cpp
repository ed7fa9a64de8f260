#include "colour/spaces/GODeviceNSpace.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GODeviceColorSpace.h"
#include "colour/spaces/GOICCSpace.h"
#include "foundation/GLimits.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

namespace {

enum DeviceNElement : int32_t { kNames = 1, kAttributes = 4, kCountWithAttributes = 5 };
constexpr const char* kProcessInks[] = {"Cyan", "Magenta", "Yellow", "Black"};

// Replaces the names in an array that the map holds, and answers whether there were any.
bool RenameElements(const GAArray& array, const GOColorantNames& names) {
    bool changed = false;
    const int32_t count = array.GetCount();
    for (int32_t i = 0; i < count; ++i) {
        const GAObject element = array.Get(i);
        if (element.GetType() != GAType::Name) continue;
        const GBuffer* newName = names.Find(element.ToName().GetName());
        if (!newName) continue;
        array.Put(i, GAName(array.GetDoc(), *newName, GAStorage::Direct));
        changed = true;
    }
    return changed;
}

// In two steps, so that two names can be exchanged. Answers whether any value moved.
bool RenameDictionaryKeys(const GAObject& object, const GOColorantNames& names) {
    if (object.GetType() != GAType::Dict) return false;
    const GADict dict = object.ToDict();
    std::vector<std::pair<GNameKey, GAObject>> moved;
    for (const auto& [oldName, newName] : names) {
        const GNameKey key(oldName);
        const GAObject value = dict.Get(key);
        if (value.IsNull()) continue;
        moved.emplace_back(GNameKey(newName), value);
        dict.Remove(key);
    }
    for (const auto& [key, value] : moved) dict.Put(key, value);
    return !moved.empty();
}

bool RenameInMixingHints(const GADict& hints, const GOColorantNames& names) {
    const GAObject order = hints.Get(GNameKey("PrintingOrder"));
    bool changed = order.GetType() == GAType::Array && RenameElements(order.ToArray(), names);
    changed |= RenameDictionaryKeys(hints.Get(GNameKey("Solidities")), names);
    changed |= RenameDictionaryKeys(hints.Get(GNameKey("DotGain")), names);
    return changed;
}

bool RemoveEntry(const GADict& dict, const char* key) {
    const GNameKey name(key);
    if (!dict.Has(name)) return false;
    dict.Remove(name);
    return true;
}

// Whether the space of an NChannel's process inks is CMYK, perhaps by a profile.
GODeviceNSpace::Change CheckProcessSpace(const GAObject& space) {
    if (space.GetType() == GAType::Name) {
        return GAIsName(space, "DeviceCMYK") ? GODeviceNSpace::kChanged : GODeviceNSpace::kNotCMYK;
    }
    if (space.GetType() != GAType::Array || space.ToArray().Get(0).GetType() != GAType::Name) {
        return GODeviceNSpace::kUnchanged;
    }
    const GOColorSpaceResource* profiled = GOObjectFactory::Get()->GetColorSpace(space);
    if (!profiled || profiled->GetType() != GOColorSpaceType::ICCBased) return GODeviceNSpace::kNotCMYK;
    const GOColorSpaceResource* alternate = static_cast<const GOICCSpace*>(profiled)->GetAlternateSpace();
    return alternate->GetType() == GOColorSpaceType::DeviceCMYK ? GODeviceNSpace::kChanged : GODeviceNSpace::kNotCMYK;
}

}  // namespace

GSharedObject<GOResource> GODeviceNSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GODeviceNSpace>(*this, strategy);
}

void GODeviceNSpace::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    GOGuardVisit(visitor, [&] { visitor.VisitColorSpace(*this); });
    GOGuardVisit(visitor, [&] {
        GArray<GBuffer> names;
        GetColorantNames(names);
        for (const GBuffer& name : names) {
            const GSharedObject<GOResource> space(GetColorantSpace(name));
            if (space) visitor.GetProcessingStrategy().ProcessResourceOnce(space.Get(), visitor);
        }
    });
}

void GODeviceNSpace::ForgetDerived() {
    GOSpecialColorSpace::ForgetDerived();
    componentCount_ = 0;
}

std::unique_ptr<GOColorValue> GODeviceNSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    if (!value || value->GetComponentCount() != GetComponentCount()) return nullptr;
    if (value->GetKind() == GOColorValue::kGeneric) return value;
    GArray<double> components;
    value->GetComponents(components);
    return std::make_unique<GOColorNValue>(components);
}

std::unique_ptr<GOColorValue> GODeviceNSpace::CreateInitialValue() const {
    GArray<double> components;
    components.SetCount(GetComponentCount());
    std::fill(components.begin(), components.end(), 1.0);
    return std::make_unique<GOColorNValue>(components);
}

void GODeviceNSpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

int32_t GODeviceNSpace::GetComponentCount() const {
    if (componentCount_ > 0) return componentCount_;
    try {
        const int32_t count = GetArray().GetArray(kNames).GetCount();
        if (count >= 1 && count <= kMaxColorComponents) return componentCount_ = count;
    } catch (const GAException&) {
    }
    throw GOSimpleException(kGOComponentCountNotRead);
}

void GODeviceNSpace::GetColorantNames(GArray<GBuffer>& names) const {
    names.RemoveAll();
    try {
        const GAArray array = GetArray().GetArray(kNames);
        const int32_t count = array.GetCount();
        for (int32_t i = 0; i < count; ++i) names.Append(array.GetName(i).GetName());
    } catch (const GAException&) {
        throw GOSimpleException(kGOColorantNamesNotRead);
    }
}

void GODeviceNSpace::SetColorantNames(const GArray<GBuffer>& names) {
    try {
        const GAArray array = GetArray();
        const GAArray colorants(array.GetDoc(), GAStorage::Direct);
        for (const GBuffer& name : names) colorants.Append(GAName(array.GetDoc(), name, GAStorage::Direct));
        array.Put(kNames, colorants);
    } catch (const GAException&) {
        throw GOSimpleException(kGOColorantNamesNotSet);
    }
    componentCount_ = 0;
    ForgetColorants();
}

bool GODeviceNSpace::RenameColorants(const GOColorantNames& names) try {
    const GAArray colorants = GetArray().GetArray(kNames);
    for (const auto& [oldName, newName] : names) {
        if (auto* space = static_cast<GOSeparationSpace*>(GetColorantSpace(oldName))) space->SetColorantName(newName);
    }
    bool changed = RenameDictionaryKeys(GetColorants(), names);
    const GAObject hints = GetMixingHints();
    if (hints.GetType() == GAType::Dict) changed |= RenameInMixingHints(hints.ToDict(), names);
    ForgetColorants();
    return RenameElements(colorants, names) || changed;
} catch (const GAException&) {
    throw GOSimpleException(kGOColorantNamesNotSet);
}

GOColorSpaceResource* GODeviceNSpace::GetColorantSpace(const GBuffer& name) {
    const GAObject colorants = GetColorants();
    if (colorants.GetType() != GAType::Dict) return nullptr;
    const GAObject array = colorants.ToDict().Get(GNameKey(name));
    if (array.GetType() != GAType::Array) return nullptr;
    GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(array);
    return space && space->GetType() == GOColorSpaceType::Separation ? space : nullptr;
}

void GODeviceNSpace::RemoveColorantSpace(const GBuffer& name) {
    const GAObject colorants = GetColorants();
    if (colorants.GetType() == GAType::Dict) colorants.ToDict().Remove(GNameKey(name));
}

void GODeviceNSpace::AddColorantSpace(GOSeparationSpace& space) try {
    GBuffer name;
    space.GetColorantName(name);
    const GAArray array = GetArray();
    const GADoc doc = array.GetDoc();
    if (GetColorants().IsNull()) {
        if (array.GetCount() < kCountWithAttributes) array.Put(kAttributes, GADict(doc, GAStorage::Indirect));
        array.GetDict(kAttributes).Put(GNameKey("Colorants"), GADict(doc, GAStorage::Indirect));
    }
    GAObject copy = space.GetPDFObject();
    copy.CopyToDoc(doc, false);
    array.GetDict(kAttributes).GetDict(GNameKey("Colorants")).Put(GNameKey(name), copy);
} catch (const GAException&) {
    throw GOSimpleException(kGOColorantsNotSet);
}

void GODeviceNSpace::SetColorantSpaces(const GHashMap<GBuffer, GOSeparationSpace*>& spaces) {
    GOColorantNames names;
    for (const auto& [name, space] : spaces) {
        if (space) space->GetColorantName(names[name]);
    }
    RenameColorants(names);
    for (const auto& [name, space] : spaces) {
        if (space) AddColorantSpace(*space);
    }
}

GAObject GODeviceNSpace::GetAttribute(const char* key) const {
    try {
        if (GetArray().GetCount() == kCountWithAttributes) return GetArray().GetDict(kAttributes).Get(GNameKey(key));
    } catch (const GAException&) {
    }
    return GANull();
}

bool GODeviceNSpace::IsNChannel() const {
    return GAIsName(GetAttribute("Subtype"), "NChannel");
}

void GODeviceNSpace::ClearNChannelSubtype() {
    if (!IsNChannel()) return;
    try {
        const GAArray array = GetArray();
        array.GetDict(kAttributes)
            .Put(GNameKey("Subtype"), GAName(array.GetDoc(), GNameKey("DeviceN"), GAStorage::Direct));
    } catch (const GAException&) {
        throw GOSimpleException(kGONChannelNotSet);
    }
}

bool GODeviceNSpace::HasNonStandardProcess() const {
    const GAObject process = GetProcess();
    if (process.GetType() != GAType::Dict) return false;
    const GAObject space = process.ToDict().Get(GNameKey("ColorSpace"));
    if (space.GetType() == GAType::Array) return true;
    const GAObject components = process.ToDict().Get(GNameKey("Components"));
    if (!GAIsName(space, "DeviceCMYK") || components.GetType() != GAType::Array) return false;
    for (int32_t i = 0; i < 4; ++i) {
        const GAObject name = components.ToArray().Get(i);
        if (name.GetType() == GAType::Name && !GAIsName(name, kProcessInks[i])) return true;
    }
    return false;
}

void GODeviceNSpace::MapProcessComponents(const GADict& process) {
    const GAObject components = process.Get(GNameKey("Components"));
    if (components.GetType() != GAType::Array) return;
    GOColorantNames names;
    for (int32_t i = 0; i < 4; ++i) names.Put(components.ToArray().GetName(i).GetName(), GBuffer(kProcessInks[i]));
    RenameColorants(names);
}

GODeviceNSpace::Change GODeviceNSpace::NormalizeProcessColorants() {
    const GAObject process = GetProcess();
    if (!IsNChannel() || process.GetType() != GAType::Dict) return kUnchanged;
    const Change change = CheckProcessSpace(process.ToDict().Get(GNameKey("ColorSpace")));
    if (change != kChanged) return change;
    MapProcessComponents(process.ToDict());
    GetArray().GetDict(kAttributes).Remove(GNameKey("Process"));
    return kChanged;
}

GODeviceNSpace::Change GODeviceNSpace::ConvertToDeviceN() {
    Change change = NormalizeProcessColorants();
    const GAObject attributes = GetArray().Get(kAttributes);
    if (change == kNotCMYK || attributes.GetType() != GAType::Dict) return change;
    const GADict dict = attributes.ToDict();
    if (RemoveEntry(dict, "Process")) change = kChanged;
    if (RemoveEntry(dict, "MixingHints")) change = kChanged;
    if (GAIsName(dict.Get(GNameKey("Subtype")), "NChannel") && RemoveEntry(dict, "Subtype")) change = kChanged;
    return change;
}
