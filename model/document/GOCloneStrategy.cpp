#include "model/document/GOCloneStrategy.h"

#include "model/content/clips/GOClippingObject.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOHandles.h"
#include "model/document/resources/GOResource.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"

GOCloneStrategy::GOCloneStrategy() = default;

GOCloneStrategy::GOCloneStrategy(const GADoc& target, std::unique_ptr<GACloneStrategy> pdfStrategy)
    : target_(target), pdfStrategy_(std::move(pdfStrategy)) {}

GOCloneStrategy::~GOCloneStrategy() = default;

// Off the record: an undo would empty what the copy stands on.
void GOCloneStrategy::ClonePDFObject(GAObject& object) {
    if (!pdfStrategy_) return;
    GOCheckAlive(object);
    const GAUndoSuspender suspender(target_);
    object.Clone(*pdfStrategy_, target_);
}

GACloneAction GOPagelessCloneStrategy::GetElementAction(const GAObject& element) {
    if (!IsPageWithoutCopy(element)) return GACloneAction::Clone;
    return element.GetDoc() == target_ ? GACloneAction::Share : GACloneAction::Replace;
}

GACloneAction GOPagelessCloneStrategy::GetEntryAction(GNameKey, const GAObject& value) {
    const GACloneAction action = GetElementAction(value);
    return action == GACloneAction::Replace ? GACloneAction::Skip : action;
}

bool GOPagelessCloneStrategy::IsPageWithoutCopy(const GAObject& object) {
    GAObject copy;
    return object.GetType() == GAType::Dict && IsOfPageTree(object.ToDict()) && !FindCloneIn(target_, object, copy);
}

bool GOPagelessCloneStrategy::IsOfPageTree(const GADict& dict) {
    const GAObject type = dict.Get(GNameKey("Type"));
    return GAIsName(type, "Page") || GAIsName(type, "Pages");
}

GSharedObject<GOResource> GOCloneStrategyShallow::CloneResource(GOResource* resource) {
    return resource;
}

GSharedObject<GOClippingObject> GOCloneStrategyShallow::CloneObject(GOClippingObject* clip) {
    return clip;
}

GOCloneStrategyDeepRes::GOCloneStrategyDeepRes(const GADoc& target, bool alwaysCopy)
    : GOCloneStrategy(target, std::make_unique<GOPagelessCloneStrategy>(target)), alwaysCopy_(alwaysCopy) {}

GSharedObject<GOResource> GOCloneStrategyDeepRes::CloneResource(GOResource* resource) {
    if (!resource) return nullptr;
    GOCheckAlive(resource->GetPDFObject());
    GACloneStrategy& clones = *GetPDFStrategy();
    GAObject clone;
    if (alwaysCopy_) {
        clones.RemoveClone(resource->GetPDFObject());
    } else if (clones.FindClone(resource->GetPDFObject(), clone)) {
        return resource->CreateFromPDFObject(clone);
    }
    return GOCloneOf(*resource, *this);
}

GSharedObject<GOClippingObject> GOCloneStrategyDeepRes::CloneObject(GOClippingObject* clip) {
    return clip ? GSharedObject<GOClippingObject>(GOCloneOf(*clip, *this)) : nullptr;
}

GOCloneStrategyReplaceRes::GOCloneStrategyReplaceRes(GAReplacementMap& replacements, const GADoc& target)
    : GOCloneStrategy(target, std::make_unique<GAShallowCloneReplaceStrategy>(replacements)),
      replacements_(replacements) {}

GSharedObject<GOResource> GOCloneStrategyReplaceRes::CloneResource(GOResource* resource) {
    if (!resource) return nullptr;
    const GAObject original = resource->GetPDFObject();
    if (auto found = replacements_.find(original); found != replacements_.end()) {
        if (GOResource* replacement = GOObjectFactory::Get()->GetResource(found->second)) return replacement;
    }
    GSharedObject<GOResource> copy = GOCloneOf(*resource, *this);
    replacements_[original] = copy->GetPDFObject();
    return copy;
}

GSharedObject<GOClippingObject> GOCloneStrategyReplaceRes::CloneObject(GOClippingObject* clip) {
    return clip;
}

GSharedObject<GOSoftMaskDict> GOCloneStrategyReplaceRes::CloneSoftMask(GOSoftMaskDict* mask) {
    if (!mask) return nullptr;
    const GAObject original = mask->GetDict();
    if (auto found = replacements_.find(original); found != replacements_.end()) {
        if (GOSoftMaskDict* replacement = GOObjectFactory::Get()->GetSoftMask(found->second.ToDict()))
            return replacement;
    }
    GSharedObject<GOSoftMaskDict> copy = mask->Clone(*this);
    replacements_[original] = copy->GetDict();
    return copy;
}
