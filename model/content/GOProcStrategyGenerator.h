#pragma once

#include <unordered_map>

#include "model/content/GOProcessingStrategy.h"

// The strategy of a walk that only writes content back: it sees every clip at every use, replaces nothing, and has each
// soft mask written once.
class GOProcStrategyGenerator : public GOProcessingStrategy {
  public:
    GOProcStrategyGenerator();
    ~GOProcStrategyGenerator() override;

    bool WantsClass(const GOTypeMask& kinds) const override { return kinds.Intersects(GOType::SoftMaskContent); }
    const GOTypeMask& GetWantedClasses() const override { return wanted_; }
    bool GetReverseOrder() const override { return false; }
    bool GetStreamContent() const override { return false; }

    void ProcessResourceOnce(GOResource*, GOVisitor&) override {}
    GSharedObject<GOClippingObject> ProcessClipGroupOnce(GOClippingObject* clip, GOVisitor& visitor) override;
    void ProcessSoftMaskOnce(GOSoftMaskDict& mask, GOVisitor& visitor) override;
    void ClearProcessedClipGroups() override {}
    void ClearProcessed() override {}

    bool HasReplacements() const override { return false; }
    void ResetHasReplacements() override {}
    GAReplacementMap& GetReplacementMap() override { return replacements_; }
    void RecordReplacement(GOResource&, GOResource&, bool) override {}
    void RecordClipGroupReplacement(GOClippingObject&, GOClippingObject&, bool) override {}
    void SetReplacementApplied() override {}

  private:
    GOTypeMask wanted_;
    GAReplacementMap replacements_;  // stays empty
    std::unordered_map<GOSoftMaskDict*, GSharedObject<GOSoftMaskDict>> masks_;
};
