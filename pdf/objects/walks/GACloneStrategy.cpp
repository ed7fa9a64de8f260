#include "pdf/objects/walks/GACloneStrategy.h"

#include <algorithm>
#include <utility>

#include "pdf/objects/values/GANull.h"
#include "pdf/objects/values/GAStream.h"

GAObject GACloneStrategy::GetElementReplacement(const GAObject&) {
    return GANull();
}
GAObject GACloneStrategy::GetEntryReplacement(GNameKey, const GAObject&) {
    return GANull();
}

void GACloneStrategy::AddClone(const GAObject& source, const GAObject& clone) {
    if (first_ || source.IsIndirect()) SetClone(source, clone);
    first_ = false;
}

void GACloneStrategy::SetClone(const GAObject& source, const GAObject& clone) {
    clones_.insert_or_assign(GAObjectPair(source), GAObjectPair(clone));
}

void GACloneStrategy::RemoveClone(const GAObject& source) {
    clones_.erase(GAObjectPair(source));
}

bool GACloneStrategy::FindClone(const GAObject& source, GAObject& clone) {
    if (clones_.empty() || (first_ && !source.IsIndirect())) return false;
    auto found = clones_.find(GAObjectPair(source));
    if (found == clones_.end()) return false;
    const GAObject known = found->second.GetObject();
    if (known.IsSet()) clone = known;
    return known.IsSet();
}

bool GACloneStrategy::FindCloneIn(const GADoc& target, const GAObject& source, GAObject& clone) {
    GAObject found;
    if (!FindClone(source, found) || found.IsNull() || !(found.GetDoc() == target)) return false;
    // The clone of a direct root is the caller's to store.
    if (running_ && found.IsDirect()) return false;
    clone = found;
    return true;
}

void GACloneStrategy::CloneContents(const GAArray& source, const GAArray& clone, const GADoc& target) {
    Run({Contents::Array, source, clone, target, GNameKey()});
}
void GACloneStrategy::CloneContents(const GADict& source, const GADict& clone, const GADoc& target) {
    Run({Contents::Dict, source, clone, target, GNameKey()});
}
void GACloneStrategy::CloneAllEntries(const GADict& source, const GADict& clone, const GADoc& target, GNameKey except) {
    Run({Contents::AllEntries, source, clone, target, except});
}

void GACloneStrategy::Run(Job job) {
    jobs_.push_back(std::move(job));
    if (running_) return;
    struct Running {
        GACloneStrategy& strategy;
        ~Running() {
            strategy.jobs_.clear();
            strategy.running_ = false;
        }
    } running{*this};
    running_ = true;
    while (!jobs_.empty()) {
        Job next = std::move(jobs_.back());
        jobs_.pop_back();
        Fill(next);
    }
}

void GACloneStrategy::Fill(const Job& job) {
    switch (job.contents) {
        case Contents::Array:
            return FillArray(job.source.ToArray(), job.clone.ToArray(), job.target);
        case Contents::Dict:
            return FillDict(job.source.ToDict(), job.clone.ToDict(), job.target);
        case Contents::AllEntries:
            return FillAllEntries(job.source.ToDict(), job.clone.ToDict(), job.target, job.except);
    }
}

void GACloneStrategy::FillArray(const GAArray& source, const GAArray& clone, const GADoc& target) {
    for (int32_t i = 0; i < source.GetCount(); ++i) {
        GAObject element = source.Get(i);
        GACloneAction action = GetElementAction(element);
        if (action == GACloneAction::Replace) {
            GAObject replacement = GetElementReplacement(element);
            clone.Put(i, replacement);
            AddClone(element, replacement);
        } else if (action != GACloneAction::Skip) {
            if (action == GACloneAction::Clone || !element.IsIndirect()) element.Clone(*this, target);
            clone.Put(i, element);
        }
    }
}

void GACloneStrategy::FillDict(const GADict& source, const GADict& clone, const GADoc& target) {
    GADictIterator entries(source);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        GACloneAction action = GetEntryAction(key, value);
        if (action == GACloneAction::Replace) {
            GAObject replacement = GetEntryReplacement(key, value);
            clone.Put(key, replacement);
            AddClone(value, replacement);
        } else if (action != GACloneAction::Skip) {
            if (action == GACloneAction::Clone || !value.IsIndirect()) value.Clone(*this, target);
            clone.Put(key, value);
        }
    }
}

void GACloneStrategy::FillAllEntries(const GADict& source, const GADict& clone, const GADoc& target, GNameKey except) {
    GADictIterator entries(source);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        if (key == except) continue;
        const bool mayShare = value.IsIndirect() && value.GetDoc() == target;
        if (!mayShare || GetEntryAction(key, value) != GACloneAction::Share) value.Clone(*this, target);
        clone.Put(key, value);
    }
}

GAObject GACloneShallow(const GAObject& object, const GADoc& target) {
    GAShallowCloneStrategy strategy;
    GAObject clone = object;
    clone.Clone(strategy, target);
    return clone;
}

GAObject GACloneShallow(const GAObject& object) {
    return GACloneShallow(object, object.GetDoc());
}

GACloneAction GACloneKeepStrategy::GetEntryAction(GNameKey key, const GAObject&) {
    bool isListed = std::find(keys_.begin(), keys_.end(), key) != keys_.end();
    return isListed ? GACloneAction::Clone : GACloneAction::Share;
}

GAShallowCloneReplaceStrategy::GAShallowCloneReplaceStrategy(GAReplacementMap& replacements)
    : replacements_(replacements) {
    for (auto& [source, replacement] : replacements) SetClone(source, replacement);
}

GACloneAction GAShallowCloneReplaceStrategy::GetElementAction(const GAObject& element) {
    if (replacements_.empty()) return GACloneAction::Share;
    if (searchedAtSize_ != replacements_.size()) searched_.clear();
    GAObject replacement = element;
    ReplaceInside(replacement, 0);
    searchedAtSize_ = replacements_.size();
    if (replacement == element) return GACloneAction::Share;
    handedOut_[element] = replacement;
    return GACloneAction::Replace;
}

GACloneAction GAShallowCloneReplaceStrategy::GetEntryAction(GNameKey, const GAObject& value) {
    return GetElementAction(value);
}
GAObject GAShallowCloneReplaceStrategy::GetElementReplacement(const GAObject& element) {
    return handedOut_[element];
}
GAObject GAShallowCloneReplaceStrategy::GetEntryReplacement(GNameKey, const GAObject& value) {
    return handedOut_[value];
}

void GAShallowCloneReplaceStrategy::AddClone(const GAObject& source, const GAObject& clone) {
    GAObject known;
    if (FindClone(source, known) && !known.IsNull() && known.GetDoc() == clone.GetDoc()) return;
    GACloneStrategy::AddClone(source, clone);
    replacements_[source] = clone;
}

namespace {

// Values are read resolved, so a graph of documents can be deeper than any stack. What lies deeper than this keeps what
// it refers to.
constexpr int32_t kMaxReplaceDepth = 256;

}  // namespace

// Makes object what it becomes when everything below it is replaced; true when that is another object.
bool GAShallowCloneReplaceStrategy::ReplaceInside(GAObject& object, int32_t depth) {
    if (auto found = replacements_.find(object); found != replacements_.end()) {
        // A direct object can't be put into a second container.
        object = found->second.IsIndirect() || found->second.IsNull() ? found->second : GACloneShallow(found->second);
        return true;
    }
    GAType type = object.GetType();
    if (type != GAType::Array && type != GAType::Dict && type != GAType::Stream) return false;
    if (depth >= kMaxReplaceDepth || !searched_.insert(object).second) return false;
    return type == GAType::Array ? ReplaceInArray(object, depth + 1) : ReplaceInDict(object, depth + 1);
}

bool GAShallowCloneReplaceStrategy::ReplaceInArray(GAObject& object, int32_t depth) {
    GAArray array = object.ToArray();
    std::vector<std::pair<int32_t, GAObject>> changed;
    for (int32_t i = 0; i < array.GetCount(); ++i) {
        GAObject element = array.Get(i);
        if (ReplaceInside(element, depth)) changed.emplace_back(i, element);
    }
    if (changed.empty()) return false;
    GAArray clone = GACloneShallow(array).ToArray();
    replacements_.try_emplace(array, clone);
    for (auto& [index, element] : changed) clone.Put(index, element);
    object = clone;
    return true;
}

bool GAShallowCloneReplaceStrategy::ReplaceInDict(GAObject& object, int32_t depth) {
    bool isStream = object.GetType() == GAType::Stream;
    std::vector<std::pair<GNameKey, GAObject>> changed;
    {
        GADictIterator entries(isStream ? object.ToStream().GetDict() : object.ToDict());
        GNameKey key;
        for (GAObject value; entries.Next(key, value);) {
            if (ReplaceInside(value, depth)) changed.emplace_back(key, value);
        }
    }
    if (changed.empty()) return false;
    GAObject clone = GACloneShallow(object);
    replacements_.try_emplace(object, clone);
    GADict dict = isStream ? clone.ToStream().GetDict() : clone.ToDict();
    for (auto& [key, value] : changed) dict.Put(key, value);
    object = clone;
    return true;
}
