#include "model/content/processing/GOProcessingStrategyDefault.h"

#include "model/content/clips/GOClippingObject.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/resources/GOResource.h"

GOProcessingStrategyDefault::GOProcessingStrategyDefault() = default;
GOProcessingStrategyDefault::~GOProcessingStrategyDefault() = default;

GOProcessingStrategyDefault::GOProcessingStrategyDefault(const GOProcessingStrategyDefault& other)
    : wanted_(other.wanted_),
      reverse_(other.reverse_),
      stream_(other.stream_),
      hasReplacements_(other.hasReplacements_),
      replacementApplied_(other.replacementApplied_) {
    SetProcessFillColorSpaces(other.GetProcessFillColorSpaces());
    SetProcessStrokeColorSpaces(other.GetProcessStrokeColorSpaces());
}

void GOProcessingStrategyDefault::ProcessResourceOnce(GOResource* resource, GOVisitor& visitor) {
    if (!resource) return;
    const GAObject& object = resource->GetPDFObject();
    if (resources_.insert(object).second) {
        resource->Accept(visitor);
    } else if (replacements_.count(object) > 0) {
        hasReplacements_ = true;
    }
}

void GOProcessingStrategyDefault::RecordReplacement(GOResource& oldResource, GOResource& newResource, bool forget) {
    replacements_[oldResource.GetPDFObject()] = newResource.GetPDFObject();
    hasReplacements_ = true;
    if (forget) ForgetResource(oldResource);
}

void GOProcessingStrategyDefault::ForgetResource(GOResource& resource) {
    resources_.erase(resource.GetPDFObject());
}

GSharedObject<GOClippingObject> GOProcessingStrategyDefault::ProcessClipGroupOnce(GOClippingObject* clip,
                                                                                  GOVisitor& visitor) {
    const GSharedObject<GOClippingObject> held(clip);
    if (clips_.emplace(clip, held).second) clip->Accept(visitor);
    auto replacement = clipReplacements_.find(clip);
    return replacement == clipReplacements_.end() ? held : replacement->second.newClip;
}

void GOProcessingStrategyDefault::RecordClipGroupReplacement(GOClippingObject& oldClip, GOClippingObject& newClip,
                                                             bool forget) {
    clipReplacements_[&oldClip] = {&oldClip, &newClip};
    if (forget) clips_.erase(&oldClip);
}

void GOProcessingStrategyDefault::ProcessSoftMaskOnce(GOSoftMaskDict& mask, GOVisitor& visitor) {
    if (masks_.emplace(&mask, &mask).second) mask.Accept(visitor);
}

void GOProcessingStrategyDefault::ClearProcessedClipGroups() {
    clips_.clear();
    clipReplacements_.clear();
}

void GOProcessingStrategyDefault::ClearProcessed() {
    ClearProcessedClipGroups();
    resources_.clear();
    replacements_.clear();
}

bool GOProcessingStrategyDefault::TakeReplacementApplied() {
    return std::exchange(replacementApplied_, false);
}
