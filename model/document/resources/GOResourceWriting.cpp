#include <utility>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

// The part of GOResourceManager that works while a content is written.

void GOResourceManager::NoteChildUse(const GOResourceManager& child, const GBuffer& name) {
    childUses_[&child].insert(name);
}

// Graphics states named from now on are the only ones that new ones may go by the name of: the others may be dropped.
void GOResourceManager::BeginGeneration() {
    usedNames_.clear();
    cache_[kExtGState].clear();
    statesByHash_.clear();
    nameCounters_ = {};
    if (!keepExistingEntries_) MakeResourcesDictDirect();
    if (parent_) parent_->childUses_.erase(this);
}

void GOResourceManager::MakeResourcesDictDirect() {
    if (!resources_.IsSet() || !resources_.IsIndirect()) return;
    const GADict direct(doc_, GAStorage::Direct);
    GAShallowCloneStrategy sharing;
    resources_.CopyEntriesTo(direct, sharing);
    resources_ = direct;
    changed_ = true;
}

void GOResourceManager::WriteResources() {
    nameCounters_ = {};
    if (!resources_.IsSet()) return;
    try {
        if (!keepExistingEntries_ && !hasNestedContent_) {
            PurgeCaches();
            DropUnusedEntries();
        }
        CompleteProcedureSet();
    } catch (const GAException&) {
    }
}

void GOResourceManager::PurgeCaches() {
    statesByHash_.clear();
    for (auto& cache : cache_) {
        std::erase_if(cache, [&](const auto& entry) { return !usedNames_.contains(entry.first); });
    }
    std::erase_if(objectNames_, [&](const auto& entry) { return !usedNames_.contains(entry.second); });
}

bool GOResourceManager::IsUsed(CategoryIndex index, const GBuffer& name) const {
    if (usedNames_.contains(name)) return true;
    if (index == kColorSpace && (name == "DefaultRGB" || name == "DefaultGray" || name == "DefaultCMYK")) return true;
    for (const auto& [child, names] : childUses_) {
        if (names.contains(name)) return true;
    }
    return false;
}

// All categories are made anew before the first is put in place, so that a failure leaves the dictionary whole.
void GOResourceManager::DropUnusedEntries() {
    std::vector<std::pair<GNameKey, GADict>> written;
    const GNameKey colorSpaces("ColorSpace");
    GNameKey key;
    GAObject value;
    for (GADictIterator categories(resources_); categories.Next(key, value);) {
        if (value.GetType() != GAType::Dict) continue;
        const CategoryIndex index = key == colorSpaces ? kColorSpace : kCategoryCount;
        const GADict kept(doc_, value.GetStorage());
        GNameKey name;
        GAObject entry;
        for (GADictIterator entries(value.ToDict()); entries.Next(name, entry);) {
            if (!IsUsed(index, name.GetBuffer())) continue;
            entry.CopyToDoc(doc_, false);
            kept.Put(name, entry);
        }
        written.emplace_back(key, kept);
    }
    for (const auto& [category, entries] : written) {
        if (entries.GetCount() > 0) {
            resources_.Put(category, entries);
        } else {
            resources_.Remove(category);
        }
    }
}

void GOResourceManager::CompleteProcedureSet() {
    const GNameKey key("ProcSet");
    if (!resources_.Has(key)) resources_.Put(key, GAArray(doc_, GAStorage::Direct));
    const GAArray set = resources_.GetArray(key);
    const auto contains = [&](const char* procedure) {
        for (int32_t i = 0; i < set.GetCount(); ++i) {
            const GAObject element = set.Get(i);
            if (element.GetType() == GAType::Name && element.ToName().EqualsText(procedure)) return true;
        }
        return false;
    };
    for (const char* procedure : {"PDF", "Text", "ImageB", "ImageC", "ImageI"}) {
        if (!contains(procedure)) set.Append(GAName(doc_, procedure, GAStorage::Direct));
    }
}
