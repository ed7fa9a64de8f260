#pragma once

#include <unordered_map>
#include <unordered_set>

#include "model/content/processing/GOProcessingStrategy.h"
#include "pdf/objects/values/GAObject.h"

// The strategy that visitors carry. It wants nothing until it is told what.
class GOProcessingStrategyDefault : public GOProcessingStrategy {
  public:
    GOProcessingStrategyDefault();
    // Wants the same, and has seen nothing yet.
    GOProcessingStrategyDefault(const GOProcessingStrategyDefault& other);
    GOProcessingStrategyDefault& operator=(const GOProcessingStrategyDefault&) = delete;
    ~GOProcessingStrategyDefault() override;

    bool WantsClass(const GOTypeMask& kinds) const override { return wanted_.Intersects(kinds); }
    const GOTypeMask& GetWantedClasses() const override { return wanted_; }
    GOTypeMask& EditWantedClasses() { return wanted_; }
    void AddWantedClasses(const GOTypeMask& kinds) { wanted_ |= kinds; }
    void RemoveWantedClasses(const GOTypeMask& kinds) { wanted_.Remove(kinds); }
    bool GetReverseOrder() const override { return reverse_; }
    void SetReverseOrder(bool reverse) { reverse_ = reverse; }
    bool GetStreamContent() const override { return stream_; }
    void SetStreamContent(bool stream) { stream_ = stream; }

    void ProcessResourceOnce(GOResource* resource, GOVisitor& visitor) override;
    GSharedObject<GOClippingObject> ProcessClipGroupOnce(GOClippingObject* clip, GOVisitor& visitor) override;
    void ProcessSoftMaskOnce(GOSoftMaskDict& mask, GOVisitor& visitor) override;
    // The resource is shown again when it is met again.
    void ForgetResource(GOResource& resource);
    void ClearProcessedClipGroups() override;
    // Soft masks stay processed.
    void ClearProcessed() override;

    bool HasReplacements() const override { return hasReplacements_; }
    void ResetHasReplacements() override { hasReplacements_ = false; }
    GAReplacementMap& GetReplacementMap() override { return replacements_; }
    void RecordReplacement(GOResource& oldResource, GOResource& newResource, bool forget) override;
    void RecordClipGroupReplacement(GOClippingObject& oldClip, GOClippingObject& newClip, bool forget) override;
    void SetReplacementApplied() override { replacementApplied_ = true; }
    bool TakeReplacementApplied() override;

  private:
    GOTypeMask wanted_;
    bool reverse_ = false;
    bool stream_ = false;
    bool hasReplacements_ = false;
    bool replacementApplied_ = false;
    std::unordered_map<GOClippingObject*, GSharedObject<GOClippingObject>> clips_;
    struct ClipReplacement {
        GSharedObject<GOClippingObject> oldClip;  // so that its address stays its own
        GSharedObject<GOClippingObject> newClip;
    };
    std::unordered_map<GOClippingObject*, ClipReplacement> clipReplacements_;
    std::unordered_map<GOSoftMaskDict*, GSharedObject<GOSoftMaskDict>> masks_;
    std::unordered_set<GAObject, GAObjectIdentityHash> resources_;
    GAReplacementMap replacements_;
};
