#include "pdf/objects/walks/GAEquivalenceStrategy.h"

#include "foundation/geometry/GGeometry.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/GCopyStream.h"

// Pairs that hold an indirect object, and the first, are remembered.
void GADefaultEquivStrategy::EnterPair(const GAObject& first, const GAObject& second) {
    current_ = {first, second};
    if (first_ || first.IsIndirect() || second.IsIndirect()) visited_.emplace(first, second);
    first_ = false;
}

GADefaultEquivStrategy::Start GADefaultEquivStrategy::Begin(const GAObject& self, const GAObject& other) {
    EnterPair(self, other);
    if (self == other) return Start::Equal;
    if (self.GetType() != other.GetType()) return Start::Different;
    if (compareStorage_ && self.GetStorage() != other.GetStorage()) return Start::Different;
    return Start::CompareContent;
}

void GADefaultEquivStrategy::Enter(const Step& step) {
    way_.push_back(step);
    step.key ? EnterKey(step.key) : EnterIndex(step.index);
}

void GADefaultEquivStrategy::LeaveTo(size_t depth) {
    for (; way_.size() > depth; way_.pop_back()) way_.back().key ? LeaveKey() : LeaveIndex();
}

bool GADefaultEquivStrategy::CompareChild(const Step& step, const GAObject& first, const GAObject& second) {
    if (IsVisitedPair(first, second)) return true;
    Enter(step);
    if (first.IsIndirect() || second.IsIndirect()) {
        pending_.push_back({first, second, depth_, {way_.begin() + static_cast<ptrdiff_t>(depth_), way_.end()}});
    } else if (!first.GetImp()->IsEquivalent(second, *this)) {
        return false;
    }
    LeaveTo(way_.size() - 1);
    return true;
}

template <class Compare>
bool GADefaultEquivStrategy::RunOutermost(Compare compare) {
    if (running_) return compare();
    struct Running {
        GADefaultEquivStrategy& strategy;
        ~Running() {
            strategy.pending_.clear();
            strategy.way_.clear();
            strategy.depth_ = 0;
            strategy.running_ = false;
        }
    } running{*this};
    running_ = true;
    if (!compare()) return false;
    while (!pending_.empty()) {
        const auto [first, second, depth, steps] = std::move(pending_.back());
        pending_.pop_back();
        if (IsVisitedPair(first, second)) continue;
        LeaveTo(depth);
        for (const Step& step : steps) Enter(step);
        depth_ = way_.size();
        if (!first.GetImp()->IsEquivalent(second, *this)) return false;
    }
    LeaveTo(0);
    return true;
}

bool GADefaultEquivStrategy::IsEquivalentArray(const GAArray& self, const GAObject& other) {
    Start start = Begin(self, other);
    if (start != Start::CompareContent) return start == Start::Equal;
    return RunOutermost([&] { return CompareElements(self, other.ToArray()); });
}

bool GADefaultEquivStrategy::CompareElements(const GAArray& self, const GAArray& other) {
    int32_t count = self.GetCount();
    if (count != other.GetCount()) return false;
    for (int32_t i = 0; i < count; ++i) {
        GAObject element = self.Get(i);
        if (ShouldCompareElement(element) && !CompareChild({GNameKey(), i}, element, other.Get(i))) return false;
    }
    return true;
}

bool GADefaultEquivStrategy::IsEquivalentDict(const GADict& self, const GAObject& other) {
    Start start = Begin(self, other);
    if (start != Start::CompareContent) return start == Start::Equal;
    return RunOutermost([&] { return CompareEntries(self, other.ToDict()); });
}

bool GADefaultEquivStrategy::DiffersAt(GNameKey key) {
    Enter({key});
    return false;
}

bool GADefaultEquivStrategy::CompareEntries(const GADict& self, const GADict& other) {
    if (CompareEntryCounts() && self.GetCount() != other.GetCount()) return false;
    GNameKey key;
    GADictIterator entries(other);
    for (GAObject value; entries.Next(key, value);) {
        if (!ShouldCompareEntry(key, value)) continue;
        if (!self.Has(key)) return DiffersAt(key);
        if (!CompareChild({key}, value, self.Get(key))) return false;
    }
    if (CompareEntryCounts()) return true;
    GADictIterator ownEntries(self);
    for (GAObject value; ownEntries.Next(key, value);) {
        if (ShouldCompareEntry(key, value) && !other.Has(key)) return DiffersAt(key);
    }
    return true;
}

bool GADefaultEquivStrategy::IsEquivalentStream(const GAStream& self, const GAObject& other) {
    Start start = Begin(self, other);
    if (start != Start::CompareContent) return start == Start::Equal;
    return RunOutermost([&] {
        GAStream otherStream = other.ToStream();
        if (!self.GetDict().GetImp()->IsEquivalent(otherStream.GetDict(), *this)) return false;
        return GStreamsEqual(*self.GetStream(false), *otherStream.GetStream(false)) ||
               GStreamsEqual(*self.GetStream(true), *otherStream.GetStream(true));
    });
}

bool GADefaultEquivStrategy::IsEquivalentDoc(const GADoc& self, const GAObject& other) {
    Start start = Begin(self.GetObject(), other);
    if (start != Start::CompareContent) return start == Start::Equal;
    return RunOutermost([&] {
        GADoc otherDoc = other.ToDoc();
        return CompareChild({GNameKey("Info")}, self.GetInfo(), otherDoc.GetInfo()) &&
               CompareChild({GNameKey("Root")}, self.GetCatalog(), otherDoc.GetCatalog());
    });
}

bool GADefaultEquivStrategy::IsEquivalentNull(const GANull& self, const GAObject& other) {
    EnterPair(self, other);
    return other.IsNull();
}

bool GADefaultEquivStrategy::IsEquivalentBool(const GABool& self, const GAObject& other) {
    Start start = Begin(self, other);
    return start == Start::CompareContent ? self.Get() == other.ToBool().Get() : start == Start::Equal;
}

bool GADefaultEquivStrategy::IsEquivalentNumber(const GANumber& self, const GAObject& other) {
    Start start = Begin(self, other);
    return start == Start::CompareContent ? GIsClose(self.GetReal(), other.ToNumber().GetReal())
                                          : start == Start::Equal;
}

bool GADefaultEquivStrategy::IsEquivalentName(const GAName& self, const GAObject& other) {
    Start start = Begin(self, other);
    return start == Start::CompareContent ? self.Equals(other.ToName().GetKey()) : start == Start::Equal;
}

bool GADefaultEquivStrategy::IsEquivalentString(const GAString& self, const GAObject& other) {
    Start start = Begin(self, other);
    return start == Start::CompareContent ? self.PeekBytes() == other.ToString().PeekBytes() : start == Start::Equal;
}

void GADefaultEquivStrategy::GetCurrentPair(GAObject& first, GAObject& second) const {
    first = current_.first;
    second = current_.second;
}

bool GADefaultEquivStrategy::IsVisitedPair(const GAObject& first, const GAObject& second) const {
    return visited_.contains(GAEquivalencePair(first, second));
}

void GADefaultEquivStrategy::Reset() {
    visited_.clear();
    current_ = {};
    first_ = true;
}
