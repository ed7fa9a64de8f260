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
    if (_first || source.IsIndirect()) SetClone(source, clone);
    _first = false;
}

void GACloneStrategy::SetClone(const GAObject& source, const GAObject& clone) {
    _clones.insert_or_assign(GAObjectPair(source), GAObjectPair(clone));
}

void GACloneStrategy::RemoveClone(const GAObject& source) {
    _clones.erase(GAObjectPair(source));
}

bool GACloneStrategy::FindClone(const GAObject& source, GAObject& clone) {
    if (_clones.empty() || (_first && !source.IsIndirect())) return false;
    auto found = _clones.find(GAObjectPair(source));
    if (found == _clones.end()) return false;
    clone = found->second.GetObject();
    return true;
}

bool GACloneStrategy::FindCloneIn(const GADoc& target, const GAObject& source, GAObject& clone) {
    GAObject found;
    if (!FindClone(source, found) || found.IsNull() || !(found.GetDoc() == target)) return false;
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
    _jobs.push_back(std::move(job));
    if (_running) return;
    struct Running {
        GACloneStrategy& strategy;
        ~Running() {
            strategy._jobs.clear();
            strategy._running = false;
        }
    } running{*this};
    _running = true;
    while (!_jobs.empty()) {
        Job next = std::move(_jobs.back());
        _jobs.pop_back();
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
        value.Clone(*this, target);
        clone.Put(key, value);
    }
}

GACloneAction GACloneKeepStrategy::GetEntryAction(GNameKey key, const GAObject&) {
    bool isListed = std::find(_keys.begin(), _keys.end(), key) != _keys.end();
    return isListed ? GACloneAction::Clone : GACloneAction::Share;
}

GAShallowCloneReplaceStrategy::GAShallowCloneReplaceStrategy(GAReplacementMap& replacements)
    : _replacements(replacements) {
    for (auto& [source, replacement] : replacements) SetClone(source, replacement);
}

GACloneAction GAShallowCloneReplaceStrategy::GetElementAction(const GAObject& element) {
    if (_replacements.empty()) return GACloneAction::Share;
    if (_searchedAtSize != _replacements.size()) _searched.clear();
    GAObject replacement = element;
    ReplaceInside(replacement, 0);
    _searchedAtSize = _replacements.size();
    if (replacement == element) return GACloneAction::Share;
    _handedOut[element] = replacement;
    return GACloneAction::Replace;
}

GACloneAction GAShallowCloneReplaceStrategy::GetEntryAction(GNameKey, const GAObject& value) {
    return GetElementAction(value);
}
GAObject GAShallowCloneReplaceStrategy::GetElementReplacement(const GAObject& element) {
    return _handedOut[element];
}
GAObject GAShallowCloneReplaceStrategy::GetEntryReplacement(GNameKey, const GAObject& value) {
    return _handedOut[value];
}

void GAShallowCloneReplaceStrategy::AddClone(const GAObject& source, const GAObject& clone) {
    GAObject known;
    if (FindCloneIn(clone.GetDoc(), source, known)) return;
    GACloneStrategy::AddClone(source, clone);
    _replacements[source] = clone;
}

namespace {

// Values are read resolved, so a graph of documents can be deeper than any stack. What lies deeper than this keeps what
// it refers to.
constexpr int32_t kMaxReplaceDepth = 256;

GAObject CloneShallow(const GAObject& object) {
    GAShallowCloneStrategy strategy;
    GAObject clone = object;
    clone.Clone(strategy, object.GetDoc());
    return clone;
}

}  // namespace

// Makes object what it becomes when everything below it is replaced; true when that is another object.
bool GAShallowCloneReplaceStrategy::ReplaceInside(GAObject& object, int32_t depth) {
    if (auto found = _replacements.find(object); found != _replacements.end()) {
        // A direct object can't be put into a second container.
        object = found->second.IsIndirect() || found->second.IsNull() ? found->second : CloneShallow(found->second);
        return true;
    }
    GAType type = object.GetType();
    if (type != GAType::Array && type != GAType::Dict && type != GAType::Stream) return false;
    if (depth >= kMaxReplaceDepth || !_searched.insert(object).second) return false;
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
    GAArray clone = CloneShallow(array).ToArray();
    _replacements.try_emplace(array, clone);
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
    GAObject clone = CloneShallow(object);
    _replacements.try_emplace(object, clone);
    GADict dict = isStream ? clone.ToStream().GetDict() : clone.ToDict();
    for (auto& [key, value] : changed) dict.Put(key, value);
    object = clone;
    return true;
}
