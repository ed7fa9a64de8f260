#pragma once

#include <optional>

#include "foundation/containers/GHashMap.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"

// A dictionary of a file. Holds direct values themselves and indirect ones as references, and never the null object:
// storing that removes the key. Its order is that of its table.
class GADictNativeImp : public GADictImp, public GAObjectNativeImp {
  public:
    GADictNativeImp() = default;
    explicit GADictNativeImp(const GAObjectID& id) : GAObjectNativeImp(id) {}
    ~GADictNativeImp() override;

    // For the parser and repairs: nothing is counted or marked.
    void PutParsed(GNameKey key, GSharedObject<GAObjectNativeImp> value);

    // What the entry refers to, without loading it; the empty identifier for direct and missing values.
    GAObjectID GetReferenceID(GNameKey key) const;

    void Put(GNameKey key, const GAObject& value) override;
    void Remove(GNameKey key) override;
    void Clear() override;
    GAObject Get(GNameKey key) const override;
    bool Has(GNameKey key) const override { return entries_.Contains(key); }
    std::unique_ptr<GADictIteratorImp> NewIterator() override;
    int32_t GetCount() const override { return entries_.GetCount(); }
    GAObjectImp* AsObject() override { return this; }
    GADictImp* AsDict() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Dict; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    void DetachFromDoc() override;
    void SetIdWord(const GAObjectID& id) override;
    void SetObjectNumber(const GAObjectID& id) override;
    void AttachToDoc(const GSharedObject<GADocLink>& doc) override;
    void Decrypt(const GAStandardSecurityHandler& handler) override;
    bool IsUnshared() const override;
    void HashUpdate(GAHashAccumulator& accumulator) override;
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;
    // What stands between the brackets: all entries, but for one if its key is given.
    int64_t WriteEntries(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption,
                         GNameKey except = GNameKey());

  private:
    friend class GADictIteratorNativeImp;
    using Entries = GHashMap<GNameKey, GSharedObject<GAObjectNativeImp>>;

    void RemoveEntry(GNameKey key);

    Entries entries_;
};

class GADictIteratorNativeImp : public GADictIteratorImp {
  public:
    // The dictionary must outlive the iterator.
    explicit GADictIteratorNativeImp(GADictNativeImp& dict) : entries_(dict.entries_) {}

    bool NextKey(GNameKey& key) override;
    bool NextValue(GAObject& value) override;
    bool Next(GNameKey& key, GAObject& value) override;

  private:
    using Walk = decltype(std::declval<GADictNativeImp::Entries&>().begin());

    bool Advance();

    GADictNativeImp::Entries& entries_;
    std::optional<Walk> walk_;
};
