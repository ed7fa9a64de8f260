#include "pdf/objects/bodies/GAInlineImps.h"

#include "pdf/objects/bodies/GAStorageCopier.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "pdf/objects/walks/GAHashingStrategy.h"

void GAArrayInlineImp::FillUpTo(int32_t count) {
    while (elements_.GetCount() < count) elements_.Append(GANull());
}

void GAArrayInlineImp::Put(int32_t index, const GAObject& value) {
    if (index < 0) return;
    GAObject kept = value;
    FillUpTo(index + 1);
    // The old element goes last: its end may come back to this array.
    std::swap(elements_[index], kept);
}

void GAArrayInlineImp::Insert(int32_t index, const GAObject& value) {
    if (index < 0) return;
    FillUpTo(index);
    elements_.Insert(index, value);
}

void GAArrayInlineImp::Remove(int32_t index) {
    if (index >= 0 && index < elements_.GetCount()) elements_.RemoveAt(index);
}

GAObject GAArrayInlineImp::Get(int32_t index) const {
    return index >= 0 && index < elements_.GetCount() ? elements_[index] : GANull();
}

std::unique_ptr<GAArrayIteratorImp> GAArrayInlineImp::NewIterator(bool reverse) {
    return std::make_unique<GAArrayIteratorInlineImp>(*this, reverse);
}

GAObject GAArrayInlineImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    GAArray clone = target.RequireObjectFactory().NewInlineArray();
    strategy.CloneContents(GAArray(this), clone, target);
    return clone;
}

GAObject GAArrayInlineImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    GAArray copy(doc, GAStorage::Direct);
    copier.CopyContents(GAArray(this), copy, doc);
    return copy;
}

bool GAArrayInlineImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentArray(GAArray(this), other);
}
int32_t GAArrayInlineImp::Hash(GAHashingStrategy& strategy) {
    return GAArray(this).Hash(strategy);
}
void GAArrayInlineImp::Flatten(GATokenStack& tokens) {
    GAArray(this).Flatten(tokens);
}

GAObject GADictInlineImp::Get(GNameKey key) const {
    const GAObject* value = entries_.Find(key);
    return value ? *value : GANull();
}

std::unique_ptr<GADictIteratorImp> GADictInlineImp::NewIterator() {
    return std::make_unique<GADictIteratorInlineImp>(*this);
}

GAObject GADictInlineImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    GADict clone = target.RequireObjectFactory().NewInlineDict();
    strategy.CloneContents(GADict(this), clone, target);
    return clone;
}

GAObject GADictInlineImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    GADict copy(doc, GAStorage::Direct);
    copier.CopyContents(GADict(this), copy, doc);
    return copy;
}

bool GADictInlineImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentDict(GADict(this), other);
}
int32_t GADictInlineImp::Hash(GAHashingStrategy& strategy) {
    return GADict(this).Hash(strategy);
}
void GADictInlineImp::Flatten(GATokenStack& tokens) {
    GADict(this).Flatten(tokens);
}

GAObject GABoolInlineImp::Clone(GACloneStrategy&, const GADoc& target) {
    return target.RequireObjectFactory().NewInlineBool(value_);
}
GAObject GABoolInlineImp::Copy(GAStorageCopier&, const GADoc& doc) {
    return GABool(doc, value_, GAStorage::Direct);
}
bool GABoolInlineImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentBool(GABool(this), other);
}
int32_t GABoolInlineImp::Hash(GAHashingStrategy& strategy) {
    return GABool(this).Hash(strategy);
}
void GABoolInlineImp::Flatten(GATokenStack& tokens) {
    GABool(this).Flatten(tokens);
}

GAObject GANameInlineImp::Clone(GACloneStrategy&, const GADoc& target) {
    return target.RequireObjectFactory().NewInlineName(key_);
}
GAObject GANameInlineImp::Copy(GAStorageCopier&, const GADoc& doc) {
    return GAName(doc, key_, GAStorage::Direct);
}
bool GANameInlineImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentName(GAName(this), other);
}
int32_t GANameInlineImp::Hash(GAHashingStrategy& strategy) {
    return GAName(this).Hash(strategy);
}
void GANameInlineImp::Flatten(GATokenStack& tokens) {
    GAName(this).Flatten(tokens);
}

// Exact, and only what fits 32 bits: the operands of page content that are integers by their syntax.
bool GANumberInlineImp::IsInteger() const {
    return value_ >= INT32_MIN && value_ <= INT32_MAX && static_cast<int32_t>(value_) == value_;
}
GAObject GANumberInlineImp::Clone(GACloneStrategy&, const GADoc& target) {
    return target.RequireObjectFactory().NewInlineNumber(value_);
}
GAObject GANumberInlineImp::Copy(GAStorageCopier&, const GADoc& doc) {
    return GANumber(doc, value_, GAStorage::Direct);
}
bool GANumberInlineImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentNumber(GANumber(this), other);
}
int32_t GANumberInlineImp::Hash(GAHashingStrategy& strategy) {
    return GANumber(this).Hash(strategy);
}
void GANumberInlineImp::Flatten(GATokenStack& tokens) {
    GANumber(this).Flatten(tokens);
}

GAObject GAStringInlineImp::Clone(GACloneStrategy&, const GADoc& target) {
    GAString clone = target.RequireObjectFactory().NewInlineString(bytes_);
    clone.SetHex(isHex_);
    return clone;
}
GAObject GAStringInlineImp::Copy(GAStorageCopier&, const GADoc& doc) {
    GAString copy(doc, bytes_, GAStorage::Direct);
    if (isHex_) copy.SetHex(true);
    return copy;
}
bool GAStringInlineImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentString(GAString(this), other);
}
int32_t GAStringInlineImp::Hash(GAHashingStrategy& strategy) {
    return GAString(this).Hash(strategy);
}
void GAStringInlineImp::Flatten(GATokenStack& tokens) {
    GAString(this).Flatten(tokens);
}

bool GAArrayIteratorInlineImp::Next(GAObject& out) {
    onElement_ = position_.Next();
    if (onElement_) out = *position_;
    return onElement_;
}

bool GADictIteratorInlineImp::Step() {
    if (!started_) {
        started_ = true;
        position_ = entries_.begin();
    } else if (!(position_ == entries_.end())) {
        ++position_;
    }
    return !(position_ == entries_.end());
}

bool GADictIteratorInlineImp::NextKey(GNameKey& key) {
    if (!Step()) return false;
    key = position_->key;
    return true;
}

bool GADictIteratorInlineImp::NextValue(GAObject& value) {
    if (!Step()) return false;
    value = position_->value;
    return true;
}

bool GADictIteratorInlineImp::Next(GNameKey& key, GAObject& value) {
    if (!Step()) return false;
    key = position_->key;
    value = position_->value;
    return true;
}
