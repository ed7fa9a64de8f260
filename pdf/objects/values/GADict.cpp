#include "pdf/objects/values/GADict.h"

#include <utility>
#include <vector>

#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/document/GAUndoRecords.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAHashingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"

GADict::GADict(GADictImp* imp) : GAObject(imp->AsObject()) {}
GADict::GADict(const GADoc& doc, GAStorage storage) : GADict(doc.RequireObjectFactory().NewDict(storage)) {}

int32_t GADict::GetCount() const {
    return RequireImp().AsDict()->GetCount();
}
bool GADict::Has(GNameKey key) const {
    return RequireImp().AsDict()->Has(key);
}
GAObject GADict::Get(GNameKey key) const {
    return RequireImp().AsDict()->Get(key);
}
GAArray GADict::GetArray(GNameKey key) const {
    return Get(key).ToArray();
}
GABool GADict::GetBool(GNameKey key) const {
    return Get(key).ToBool();
}
GADict GADict::GetDict(GNameKey key) const {
    return Get(key).ToDict();
}
GAName GADict::GetName(GNameKey key) const {
    return Get(key).ToName();
}
GANumber GADict::GetNumber(GNameKey key) const {
    return Get(key).ToNumber();
}
GAStream GADict::GetStream(GNameKey key) const {
    return Get(key).ToStream();
}
GAString GADict::GetString(GNameKey key) const {
    return Get(key).ToString();
}

GAObjectID GADict::GetReferenceID(GNameKey key) const {
    return IsInline() ? GAObjectID() : static_cast<GADictNativeImp*>(RequireImp().AsDict())->GetReferenceID(key);
}

void GADict::Put(GNameKey key, const GAObject& value) const {
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    bool wasPresent = undo && Has(key);
    GAObject old = undo ? Get(key) : GAObject();
    RequireImp().AsDict()->Put(key, value);
    // What is stored for an inline value is a copy, and later records speak of that.
    if (undo) undo->AddRecord(std::make_unique<GAUndoDictPut>(*this, key, Get(key), old, wasPresent));
}

void GADict::Remove(GNameKey key) const {
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    bool wasPresent = undo && Has(key);
    GAObject old = wasPresent ? Get(key) : GAObject();
    RequireImp().AsDict()->Remove(key);
    if (wasPresent) undo->AddRecord(std::make_unique<GAUndoDictRemove>(*this, key, old));
}

void GADict::Clear() const {
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    std::vector<std::pair<GNameKey, GAObject>> old;
    if (undo) {
        GADictIterator entries(*this);
        for (std::pair<GNameKey, GAObject> entry; entries.Next(entry.first, entry.second);) old.push_back(entry);
    }
    RequireImp().AsDict()->Clear();
    for (auto& [key, value] : old) undo->AddRecord(std::make_unique<GAUndoDictRemove>(*this, key, value));
}

void GADict::CopyEntriesTo(const GADict& destination, GACloneStrategy& strategy) const {
    if (*this == destination) return;
    GADoc doc = destination.GetDoc();
    std::vector<std::pair<GNameKey, GAObject>> clones;
    GADictIterator entries(*this);
    for (std::pair<GNameKey, GAObject> entry; entries.Next(entry.first, entry.second);) {
        entry.second.Clone(strategy, doc);
        clones.push_back(entry);
    }
    destination.Clear();
    for (auto& [key, value] : clones) destination.Put(key, value);
}

int32_t GADict::Hash(GAHashingStrategy& strategy) const {
    uint32_t hash = static_cast<uint32_t>(GetCount()) * 1234598863;
    GAHashingStrategy::Level level(strategy);
    if (!level.MayLookInside()) return static_cast<int32_t>(hash);
    GADictIterator entries(*this);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        hash += static_cast<uint32_t>(key.Hash()) ^ static_cast<uint32_t>(strategy.Hash(value));
    }
    return static_cast<int32_t>(hash);
}

void GADict::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::DictEnd, *this});
    GADictIterator entries(*this);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) tokens.push_back({GAToken::Kind::Entry, value, 0, key});
    tokens.push_back({GAToken::Kind::DictBegin, *this});
}

GADictIterator::GADictIterator(const GADict& dict) : dict_(dict), imp_(GAObjectFactory::NewDictIterator(dict)) {}
GADictIterator::~GADictIterator() = default;
bool GADictIterator::Next(GNameKey& key, GAObject& value) {
    return imp_->Next(key, value);
}
bool GADictIterator::NextKey(GNameKey& key) {
    return imp_->NextKey(key);
}
bool GADictIterator::NextValue(GAObject& value) {
    return imp_->NextValue(value);
}
