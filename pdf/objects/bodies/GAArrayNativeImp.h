#pragma once

#include <vector>

#include "foundation/containers/GArray.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"

// An array of a file. Holds direct values themselves and indirect ones as references.
class GAArrayNativeImp : public GAArrayImp, public GAObjectNativeImp {
  public:
    using Elements = GArray<GSharedObject<GAObjectNativeImp>>;

    GAArrayNativeImp() = default;
    explicit GAArrayNativeImp(const GAObjectID& id) : GAObjectNativeImp(id) {}
    ~GAArrayNativeImp() override;

    // For the parser: nothing is counted or marked.
    void AppendParsed(GSharedObject<GAObjectNativeImp> value) { elements_.Append(std::move(value)); }
    // Takes the parsed element out; the null object stays in its place.
    GSharedObject<GAObjectNativeImp> TakeParsed(int32_t index);

    const Elements& GetElements() const { return elements_; }
    // For who gives them back: nothing is counted or marked either.
    void SwapElements(Elements& elements) { elements_.Swap(elements); }

    void Put(int32_t index, const GAObject& value) override;
    void Insert(int32_t index, const GAObject& value) override;
    void Append(const GAObject& value) override { Insert(elements_.GetCount(), value); }
    void Remove(int32_t index) override;
    void RemoveObject(const GAObject& value) override;
    void Clear() override;
    std::unique_ptr<GAArrayIteratorImp> NewIterator(bool reverse) override;
    int32_t GetCount() const override { return elements_.GetCount(); }
    GAObject Get(int32_t index) const override;
    // What the elements refer to where that is no object, or the null object.
    std::vector<GAObjectID> GetMissingObjects() const;
    GAObjectImp* AsObject() override { return this; }
    GAArrayImp* AsArray() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Array; }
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

  private:
    friend class GAArrayIteratorNativeImp;

    Elements elements_;
};

class GAArrayIteratorNativeImp : public GAArrayIteratorImp {
  public:
    // The array must outlive the iterator.
    GAArrayIteratorNativeImp(GAArrayNativeImp& array, bool reverse) : iterator_(array.elements_, reverse) {}

    bool Next(GAObject& out) override;
    int32_t GetIndex() const override;

  private:
    GAArrayNativeImp::Elements::Iterator iterator_;
    bool atElement_ = false;
};
