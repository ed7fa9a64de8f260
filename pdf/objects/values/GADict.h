#pragma once

#include <memory>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GAObject.h"

class GADictIteratorImp;

// A missing key reads as the null object, which the typed getters refuse with GAExWrongObjectType like any other wrong
// type: test Has first where a key is optional, or look at the type of what Get gives.
class GADict : public GAObject {
  public:
    GADict() = default;
    explicit GADict(GADictImp* imp);
    GADict(const GADoc& doc, GAStorage storage);

    int32_t GetCount() const;
    bool Has(GNameKey key) const;
    GAObject Get(GNameKey key) const;
    GAArray GetArray(GNameKey key) const;
    GABool GetBool(GNameKey key) const;
    GADict GetDict(GNameKey key) const;
    GAName GetName(GNameKey key) const;
    GANumber GetNumber(GNameKey key) const;
    GAStream GetStream(GNameKey key) const;
    GAString GetString(GNameKey key) const;
    // What the entry of a file's dictionary refers to, without loading it; otherwise the empty identifier.
    GAObjectID GetReferenceID(GNameKey key) const;

    void Put(GNameKey key, const GAObject& value) const;
    void Remove(GNameKey key) const;
    void Clear() const;
    // Replaces the entries of destination by clones of these.
    void CopyEntriesTo(const GADict& destination, GACloneStrategy& strategy) const;

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};

// Goes in the order of the dictionary's table. Entries may be removed meanwhile.
class GADictIterator {
  public:
    explicit GADictIterator(const GADict& dict);
    ~GADictIterator();
    GADictIterator(const GADictIterator&) = delete;
    GADictIterator& operator=(const GADictIterator&) = delete;

    bool Next(GNameKey& key, GAObject& value);
    bool NextKey(GNameKey& key);
    bool NextValue(GAObject& value);

  private:
    GADict dict_;
    std::unique_ptr<GADictIteratorImp> imp_;
};
