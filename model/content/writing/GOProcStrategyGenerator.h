#pragma once

#include <set>

#include "model/content/clips/GOClippingObject.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOSoftMaskDict.h"

// For writing a content: an element is shown alone. The writer itself asks for the clip, and resources are only named.
// A soft mask whose content was changed is written once, before the first element that uses it.
class GOProcStrategyGenerator : public GOProcessingStrategy {
  public:
    bool WantsClass(const GOTypeMask& kinds) const override { return kinds.Intersects(GOType::SoftMaskContent); }
    const GOTypeMask& GetWantedClasses() const override { return none_; }
    bool GetReverseOrder() const override { return false; }
    bool GetStreamContent() const override { return false; }

    void ProcessResourceOnce(GOResource*, GOVisitor&) override {}
    GSharedObject<GOClippingObject> ProcessClipGroupOnce(GOClippingObject* clip, GOVisitor& visitor) override {
        clip->Accept(visitor);
        return clip;
    }
    void ProcessSoftMaskOnce(GOSoftMaskDict& mask, GOVisitor&) override {
        if (masks_.emplace(&mask).second) mask.WriteBack();
    }
    void ClearProcessedClipGroups() override {}
    void ClearProcessed() override {}

    bool HasReplacements() const override { return false; }
    void ResetHasReplacements() override {}
    GAReplacementMap& GetReplacementMap() override { return replacements_; }
    void RecordReplacement(GOResource&, GOResource&, bool) override {}
    void RecordClipGroupReplacement(GOClippingObject&, GOClippingObject&, bool) override {}
    void SetReplacementApplied() override {}

  private:
    struct ByAddress {
        bool operator()(const GSharedObject<GOSoftMaskDict>& a, const GSharedObject<GOSoftMaskDict>& b) const {
            return std::less<>()(a.Get(), b.Get());
        }
    };

    const GOTypeMask none_;
    std::set<GSharedObject<GOSoftMaskDict>, ByAddress> masks_;
    GAReplacementMap replacements_;  // stays empty
};
