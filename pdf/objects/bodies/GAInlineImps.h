#pragma once

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/document/GADoc.h"

// Values that live in memory only. They belong to a document and keep it alive, but no file holds them.
class GAObjectInlineImp : public GAObjectImp {
  public:
    explicit GAObjectInlineImp(const GADoc& doc) : _doc(doc) {}

    bool IsValid() const override { return true; }
    GAStorage GetStorage() const override { return GAStorage::Inline; }
    bool IsCompressed() const override { return false; }
    bool IsInXRefStream() const override { return false; }
    void SetCompressed(bool) override {}
    int32_t GetObjectNumber() const override { return 0; }
    int32_t GetGeneration() const override { return 0; }
    GADoc GetDoc() const override { return _doc; }
    int32_t GetUseCount() const override { return 0; }

  private:
    GADoc _doc;
};

class GAArrayInlineImp : public GAArrayImp, public GAObjectInlineImp {
  public:
    using GAObjectInlineImp::GAObjectInlineImp;

    void Put(int32_t index, const GAObject& value) override;
    void Insert(int32_t index, const GAObject& value) override;
    void Append(const GAObject& value) override { _elements.Append(value); }
    void Remove(int32_t index) override;
    void RemoveObject(const GAObject& value) override { _elements.Remove(value); }
    void Clear() override { _elements.Clear(); }
    std::unique_ptr<GAArrayIteratorImp> NewIterator(bool reverse) override;
    int32_t GetCount() const override { return _elements.GetCount(); }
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

    GArray<GAObject> _elements;
};

class GADictInlineImp : public GADictImp, public GAObjectInlineImp {
  public:
    using GAObjectInlineImp::GAObjectInlineImp;

    void Put(GNameKey key, const GAObject& value) override { _entries.Put(key, value); }
    void Remove(GNameKey key) override { _entries.Remove(key); }
    void Clear() override { _entries.RemoveAll(); }
    GAObject Get(GNameKey key) const override;
    bool Has(GNameKey key) const override { return _entries.Contains(key); }
    std::unique_ptr<GADictIteratorImp> NewIterator() override;
    int32_t GetCount() const override { return _entries.GetCount(); }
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

    GHashMap<GNameKey, GAObject> _entries;
};

class GABoolInlineImp : public GABoolImp, public GAObjectInlineImp {
  public:
    GABoolInlineImp(const GADoc& doc, bool value) : GAObjectInlineImp(doc), _value(value) {}

    bool Get() const override { return _value; }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Bool; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GABoolImp* AsBool() override { return this; }

  private:
    const bool _value;
};

class GANameInlineImp : public GANameImp, public GAObjectInlineImp {
  public:
    GANameInlineImp(const GADoc& doc, GNameKey key) : GAObjectInlineImp(doc), _key(key) {}

    GNameKey GetKey() const override { return _key; }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Name; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GANameImp* AsName() override { return this; }

  private:
    const GNameKey _key;
};

class GANumberInlineImp : public GANumberImp, public GAObjectInlineImp {
  public:
    GANumberInlineImp(const GADoc& doc, double value) : GAObjectInlineImp(doc), _value(value) {}

    double GetReal() const override { return _value; }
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
    const double _value;
};

class GAStringInlineImp : public GAStringImp, public GAObjectInlineImp {
  public:
    // Copies the bytes even if they are borrowed.
    GAStringInlineImp(const GADoc& doc, const GBuffer& bytes)
        : GAObjectInlineImp(doc), _bytes(bytes.GetData(), bytes.GetLength()) {}

    const GBuffer& GetBytes() const override { return _bytes; }
    bool IsHex() const override { return _isHex; }
    void SetHex(bool hex) override { _isHex = hex; }
    GAObjectImp* AsObject() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::String; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GAStringImp* AsString() override { return this; }

  private:
    const GBuffer _bytes;
    bool _isHex = false;
};

class GAArrayIteratorInlineImp : public GAArrayIteratorImp {
  public:
    GAArrayIteratorInlineImp(GAArrayInlineImp& array, bool reverse) : _position(array._elements, reverse) {}

    bool Next(GAObject& out) override;
    int32_t GetIndex() const override { return _onElement && !_position.IsRemoved() ? _position.GetIndex() : -1; }

  private:
    GArray<GAObject>::Iterator _position;
    bool _onElement = false;
};

class GADictIteratorInlineImp : public GADictIteratorImp {
  public:
    explicit GADictIteratorInlineImp(GADictInlineImp& dict) : _entries(dict._entries), _position(_entries.end()) {}

    bool NextKey(GNameKey& key) override;
    bool NextValue(GAObject& value) override;
    bool Next(GNameKey& key, GAObject& value) override;

  private:
    bool Step();

    GHashMap<GNameKey, GAObject>& _entries;
    decltype(_entries.end()) _position;
    bool _started = false;
};
