#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOTypeMask.h"

class GOClippingObject;
class GOResource;
class GOSoftMaskDict;
class GOVisitor;

// What a visitor's walk looks at. Every Accept asks before it descends: for the kinds of objects that are wanted, for
// the order, and whether content that isn't parsed yet is to be kept. Shared objects are met many times in a walk; the
// strategy lets the visitor see them once.
//
// A visitor may replace a resource or a clip, and records that here; every later user takes the replacement too. While
// a replacement waits for the user that is being visited, HasReplacements answers true: the user resets it in any case,
// after a failure too. GOProcessResource does all of this.
class GOProcessingStrategy {
  public:
    virtual ~GOProcessingStrategy() = default;

    virtual bool WantsClass(const GOTypeMask& kinds) const = 0;
    virtual const GOTypeMask& GetWantedClasses() const = 0;
    // From the last object to the first.
    virtual bool GetReverseOrder() const = 0;
    // Content that isn't parsed yet is handed on object by object, and not kept.
    virtual bool GetStreamContent() const = 0;
    bool GetProcessFillColorSpaces() const { return fillSpaces_; }
    bool GetProcessStrokeColorSpaces() const { return strokeSpaces_; }
    void SetProcessFillColorSpaces(bool on) { fillSpaces_ = on; }
    void SetProcessStrokeColorSpaces(bool on) { strokeSpaces_ = on; }

    virtual void ProcessResourceOnce(GOResource* resource, GOVisitor& visitor) = 0;
    // Answers the clip that the user is to keep.
    virtual GSharedObject<GOClippingObject> ProcessClipGroupOnce(GOClippingObject* clip, GOVisitor& visitor) = 0;
    virtual void ProcessSoftMaskOnce(GOSoftMaskDict& mask, GOVisitor& visitor) = 0;
    virtual void ClearProcessedClipGroups() = 0;
    virtual void ClearProcessed() = 0;

    virtual bool HasReplacements() const = 0;
    virtual void ResetHasReplacements() = 0;
    virtual GAReplacementMap& GetReplacementMap() = 0;
    // With forget, the old object is shown again when it is met again.
    virtual void RecordReplacement(GOResource& oldResource, GOResource& newResource, bool forget) = 0;
    virtual void RecordClipGroupReplacement(GOClippingObject& oldClip, GOClippingObject& newClip, bool forget) = 0;
    virtual void SetReplacementApplied() = 0;
    // Whether one was applied since the last call.
    virtual bool TakeReplacementApplied() { return false; }

  private:
    bool fillSpaces_ = true;
    bool strokeSpaces_ = true;
};

// The protocol above for one user of a resource. Answers what a selected user is to take in the resource's place; null
// when it keeps what it has.
GSharedObject<GOResource> GOProcessResource(GOResource* resource, bool selected, GOVisitor& visitor);
