#pragma once

#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"

// The one null object of the process. It belongs to no document and no container, and never changes.
class GANullNativeImp : public GANullImp, public GAObjectNativeImp {
  public:
    // Never freed: values outlive whatever starts and stops.
    static GAObjectImp* GetShared();

    GAObjectImp* AsObject() override { return this; }
    GANullImp* AsNull() override { return this; }

    GAObject Clone(GACloneStrategy&, const GADoc&) override { return GAObject(this); }
    GAObject Copy(GAStorageCopier&, const GADoc&) override { return GAObject(this); }
    bool IsValid() const override { return true; }
    GAType GetType() const override { return GAType::Null; }
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    GAObject PrepareForContainer(const GAObjectID&) override { return GAObject(this); }
    void SetIdWord(const GAObjectID&) override {}
    void SetObjectNumber(const GAObjectID&) override {}
    void AttachToDoc(const GSharedObject<GADocLink>&) override {}
    void MarkDirty() override {}
    bool IsUnshared() const override { return true; }
    void HashUpdate(GAHashAccumulator& accumulator) override { accumulator.hash ^= kHash; }
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    static constexpr uint32_t kHash = 1000001537;

    GANullNativeImp() = default;
};
