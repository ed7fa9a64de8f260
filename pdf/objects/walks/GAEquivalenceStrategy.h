#pragma once

#include <cstdint>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObject.h"

// The policy of GAObjectImp::IsEquivalent: each kind of value calls the comparison of its type.
class GAEquivalenceStrategy {
  public:
    virtual ~GAEquivalenceStrategy() = default;

    virtual bool IsEquivalentArray(const GAArray& self, const GAObject& other) = 0;
    virtual bool IsEquivalentBool(const GABool& self, const GAObject& other) = 0;
    virtual bool IsEquivalentDict(const GADict& self, const GAObject& other) = 0;
    virtual bool IsEquivalentDoc(const GADoc& self, const GAObject& other) = 0;
    virtual bool IsEquivalentName(const GAName& self, const GAObject& other) = 0;
    virtual bool IsEquivalentNull(const GANull& self, const GAObject& other) = 0;
    virtual bool IsEquivalentNumber(const GANumber& self, const GAObject& other) = 0;
    virtual bool IsEquivalentStream(const GAStream& self, const GAObject& other) = 0;
    virtual bool IsEquivalentString(const GAString& self, const GAObject& other) = 0;
};

// Two objects, the same both ways round.
struct GAEquivalencePair {
    GAObject lower;
    GAObject higher;

    GAEquivalencePair(const GAObject& first, const GAObject& second) : lower(first), higher(second) {
        if (second.GetImp() < first.GetImp()) std::swap(lower, higher);
    }
    bool operator==(const GAEquivalencePair& other) const = default;

    struct Hash {
        size_t operator()(const GAEquivalencePair& pair) const {
            return GAObjectIdentityHash()(pair.lower) * 31 + GAObjectIdentityHash()(pair.higher);
        }
    };
};

// Compares by content and meets every pair of objects once, so that cycles end.
//
// Two graphs are equivalent when no pair in them differs. A pair that holds an indirect object is therefore put on a
// list and counts as equal for now; the outermost comparison works the list off. Long chains cost no stack.
class GADefaultEquivStrategy : public GAEquivalenceStrategy {
  public:
    bool IsEquivalentArray(const GAArray& self, const GAObject& other) override;
    bool IsEquivalentBool(const GABool& self, const GAObject& other) override;
    bool IsEquivalentDict(const GADict& self, const GAObject& other) override;
    bool IsEquivalentDoc(const GADoc& self, const GAObject& other) override;
    bool IsEquivalentName(const GAName& self, const GAObject& other) override;
    bool IsEquivalentNull(const GANull& self, const GAObject& other) override;
    bool IsEquivalentNumber(const GANumber& self, const GAObject& other) override;
    bool IsEquivalentStream(const GAStream& self, const GAObject& other) override;
    bool IsEquivalentString(const GAString& self, const GAObject& other) override;

    virtual bool ShouldCompareElement(const GAObject& element) = 0;
    virtual bool ShouldCompareEntry(GNameKey key, const GAObject& value) = 0;
    virtual bool CompareEntryCounts() { return true; }
    // Around the comparison of an entry or element; for a pair that is put on the list, once more when its turn comes.
    // After a false answer, what was entered and not left is the way to the difference.
    virtual void EnterKey(GNameKey) {}
    virtual void LeaveKey() {}
    virtual void EnterIndex(int32_t) {}
    virtual void LeaveIndex() {}

    // Whether an inline and a file's value can be equivalent; they can unless this is set.
    void SetCompareStorage(bool compare) { compareStorage_ = compare; }
    // The pair that was compared last: after a false answer, where the graphs differ.
    void GetCurrentPair(GAObject& first, GAObject& second) const;
    bool IsVisitedPair(const GAObject& first, const GAObject& second) const;
    // Before the strategy is used for another comparison.
    void Reset();

  private:
    enum class Start { Equal, Different, CompareContent };
    // From a container to a value in it: the key, or without one the index.
    struct Step {
        GNameKey key;
        int32_t index = 0;
    };
    struct Pending {
        GAObject first;
        GAObject second;
        // The way to the pair: so many steps to the listed pair in which it was met, and those from there.
        size_t depth;
        std::vector<Step> steps;
    };

    Start Begin(const GAObject& self, const GAObject& other);
    void EnterPair(const GAObject& first, const GAObject& second);
    void Enter(const Step& step);
    void LeaveTo(size_t depth);
    bool CompareChild(const Step& step, const GAObject& first, const GAObject& second);
    template <class Compare>
    bool RunOutermost(Compare compare);
    bool CompareElements(const GAArray& self, const GAArray& other);
    bool DiffersAt(GNameKey key);
    bool CompareEntries(const GADict& self, const GADict& other);

    std::unordered_set<GAEquivalencePair, GAEquivalencePair::Hash> visited_;
    std::vector<Pending> pending_;
    std::vector<Step> way_;
    // How many of its steps lead to the listed pair that is being compared.
    size_t depth_ = 0;
    std::pair<GAObject, GAObject> current_;
    bool running_ = false;
    bool first_ = true;
    bool compareStorage_ = false;
};

// Compares everything.
class GADeepEquivalenceStrategy : public GADefaultEquivStrategy {
  public:
    bool ShouldCompareElement(const GAObject&) override { return true; }
    bool ShouldCompareEntry(GNameKey, const GAObject&) override { return true; }
};
