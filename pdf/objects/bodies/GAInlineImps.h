#pragma once

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/document/GADoc.h"

// Values that live in memory only. They belong to a document and keep it alive, but no file holds them.
class GAObjectInlineImp : public GAObjectImp {
  public:
    explicit GAObjectInlineImp(const GADoc& doc) : doc_(doc) {}

    bool IsValid() const override { return true; }
    GAStorage GetStorage() const override { return GAStorage::Inline; }
    bool IsCompressed() const override { return false; }
    bool IsInXRefStream() const override { return false; }
    void SetCompressed(bool) override {}
    int32_t GetObjectNumber() const override { return 0; }
    int32_t GetGeneration() const override { return 0; }
    GADoc GetDoc() const override { return doc_; }
    int32_t GetUseCount() const override { return 0; }

  private:
    GADoc doc_;
};

class GAArrayInlineImp : public GAArrayImp, public GAObjectInlineImp {
  public:
    using GAObjectInlineImp::GAObjectInlineImp;

    void Put(int32_t index, const GAObject& value) override;
    void Insert(int32_t index, const GAObject& value) override;
    void Append(const GAObject& value) override { elements_.Append(value); }
    void Remove(int32_t index) override;
    void RemoveObject(const GAObject& value) override { elements_.Remove(value); }
    void Clear() override { elements_.Clear(); }
    std::unique_ptr<GAArrayIteratorImp> NewIterator(bool reverse) override;
    int32_t GetCount() const override { return elements_.GetCount(); }
    GAObject Get(int32_t index) const override;
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Array; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GAArrayImp* AsArray() override { return this; }

  private:
    friend class GAArrayIteratorInlineImp;
    void FillUpTo(int32_t count);

    GArray<GAObject> elements_;
};

class GADictInlineImp : public GADictImp, public GAObjectInlineImp {
  public:
    using GAObjectInlineImp::GAObjectInlineImp;

    void Put(GNameKey key, const GAObject& value) override { entries_.Put(key, value); }
    void Remove(GNameKey key) override { entries_.Remove(key); }
    void Clear() override { entries_.RemoveAll(); }
    GAObject Get(GNameKey key) const override;
    bool Has(GNameKey key) const override { return entries_.Contains(key); }
    std::unique_ptr<GADictIteratorImp> NewIterator() override;
    int32_t GetCount() const override { return entries_.GetCount(); }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Dict; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GADictImp* AsDict() override { return this; }

  private:
    friend class GADictIteratorInlineImp;

    GHashMap<GNameKey, GAObject> entries_;
};

class GABoolInlineImp : public GABoolImp, public GAObjectInlineImp {
  public:
    GABoolInlineImp(const GADoc& doc, bool value) : GAObjectInlineImp(doc), value_(value) {}

    bool Get() const override { return value_; }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Bool; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GABoolImp* AsBool() override { return this; }

  private:
    const bool value_;
};

class GANameInlineImp : public GANameImp, public GAObjectInlineImp {
  public:
    GANameInlineImp(const GADoc& doc, GNameKey key) : GAObjectInlineImp(doc), key_(key) {}

    GNameKey GetKey() const override { return key_; }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Name; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GANameImp* AsName() override { return this; }

  private:
    const GNameKey key_;
};

class GANumberInlineImp : public GANumberImp, public GAObjectInlineImp {
  public:
    GANumberInlineImp(const GADoc& doc, double value) : GAObjectInlineImp(doc), value_(value) {}

    double GetReal() const override { return value_; }
    bool IsInteger() const override;
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Number; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GANumberImp* AsNumber() override { return this; }

  private:
    const double value_;
};

class GAStringInlineImp : public GAStringImp, public GAObjectInlineImp {
  public:
    // Copies the bytes even if they are borrowed.
    GAStringInlineImp(const GADoc& doc, const GBuffer& bytes)
        : GAObjectInlineImp(doc), bytes_(bytes.GetData(), bytes.GetLength()) {}

    const GBuffer& GetBytes() const override { return bytes_; }
    bool IsHex() const override { return isHex_; }
    void SetHex(bool hex) override { isHex_ = hex; }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::String; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GAStringImp* AsString() override { return this; }

  private:
    const GBuffer bytes_;
    bool isHex_ = false;
};

class GAArrayIteratorInlineImp : public GAArrayIteratorImp {
  public:
    GAArrayIteratorInlineImp(GAArrayInlineImp& array, bool reverse) : position_(array.elements_, reverse) {}

    bool Next(GAObject& out) override;
    int32_t GetIndex() const override { return onElement_ && !position_.IsRemoved() ? position_.GetIndex() : -1; }

  private:
    GArray<GAObject>::Iterator position_;
    bool onElement_ = false;
};

class GADictIteratorInlineImp : public GADictIteratorImp {
  public:
    explicit GADictIteratorInlineImp(GADictInlineImp& dict) : entries_(dict.entries_), position_(entries_.end()) {}

    bool NextKey(GNameKey& key) override;
    bool NextValue(GAObject& value) override;
    bool Next(GNameKey& key, GAObject& value) override;

  private:
    bool Step();

    GHashMap<GNameKey, GAObject>& entries_;
    decltype(entries_.end()) position_;
    bool started_ = false;
};
