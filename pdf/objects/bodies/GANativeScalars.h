#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GNameKey.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"

// The simple values of a file. They don't change once made, except a string's form and its bytes at decryption: edits
// replace them. The constructors without an identifier serve the parser.

class GABoolNativeImp : public GABoolImp, public GAObjectNativeImp {
  public:
    explicit GABoolNativeImp(bool value) : value_(value) {}
    GABoolNativeImp(const GAObjectID& id, bool value) : GAObjectNativeImp(id), value_(value) {}

    bool Get() const override { return value_; }
    GAObjectImp* AsObject() override { return this; }
    GABoolImp* AsBool() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Bool; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    void HashUpdate(GAHashAccumulator& accumulator) override;
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    bool value_;
};

class GANumberNativeImp : public GANumberImp, public GAObjectNativeImp {
  public:
    explicit GANumberNativeImp(double value) : value_(value), keepsDigits_(true) {}
    GANumberNativeImp(const GAObjectID& id, double value) : GAObjectNativeImp(id), value_(value) {}

    double GetReal() const override { return value_; }
    bool IsInteger() const override;
    GAObjectImp* AsObject() override { return this; }
    GANumberImp* AsNumber() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Number; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    void HashUpdate(GAHashAccumulator& accumulator) override;
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    double value_;
    // A number that was read from a file is written back as it was; one that was computed, with six decimals.
    bool keepsDigits_ = false;
};

class GANameNativeImp : public GANameImp, public GAObjectNativeImp {
  public:
    explicit GANameNativeImp(GNameKey key) : key_(key) {}
    GANameNativeImp(const GAObjectID& id, GNameKey key) : GAObjectNativeImp(id), key_(key) {}

    GNameKey GetKey() const override { return key_; }
    GAObjectImp* AsObject() override { return this; }
    GANameImp* AsName() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Name; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    void HashUpdate(GAHashAccumulator& accumulator) override;
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    GNameKey key_;
};

class GAStringNativeImp : public GAStringImp, public GAObjectNativeImp {
  public:
    GAStringNativeImp(const GBuffer& bytes, bool hex) : bytes_(bytes), hex_(hex) {}
    GAStringNativeImp(const GAObjectID& id, const GBuffer& bytes) : GAObjectNativeImp(id), bytes_(bytes) {}

    const GBuffer& GetBytes() const override { return bytes_; }
    bool IsHex() const override { return hex_; }
    void SetHex(bool hex) override;
    GAObjectImp* AsObject() override { return this; }
    GAStringImp* AsString() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::String; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    void Decrypt(const GAStandardSecurityHandler& handler) override;
    void HashUpdate(GAHashAccumulator& accumulator) override;
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    GBuffer bytes_;
    bool hex_ = false;
};
