#pragma once

#include "pdf/objects/bodies/GAObjectNativeImp.h"

// What a container holds in place of an indirect object. Its identifier is that of the object it refers to. Nobody but
// containers sees references: reading follows them.
//
// A reference that was read from the file means an object of the file. Where that lists none, it is dead, also when a
// created object takes the number later, and it is written as null (but see GASaveTable::KeepReferencesTo).
class GANativeIndirectReference : public GAObjectNativeImp {
  public:
    GANativeIndirectReference(const GAObjectID& id, bool fromFile) : GAObjectNativeImp(id), fromFile_(fromFile) {}

    bool IsFromFile() const { return fromFile_; }
    bool LeadsNowhere() const;
    // The object, or the null object when the file has none.
    GAObject Resolve() const;

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Reference; }
    int32_t GetGeneration() const override { return GetID().generation; }
    bool IsEquivalent(const GAObject&, GAEquivalenceStrategy&) override { return false; }
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack&) override {}
    GANativeIndirectReference* AsReference() override { return this; }
    bool IsUnshared() const override { return true; }
    void HashUpdate(GAHashAccumulator& accumulator) override { accumulator.references.push_back(GetID()); }
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    const bool fromFile_;
};
