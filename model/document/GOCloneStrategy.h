#pragma once

#include <memory>

#include "foundation/memory/GRefCount.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/walks/GACloneStrategy.h"

class GOClippingObject;
class GOMarkedContentCopies;
class GOResource;
class GOSoftMaskDict;

// Decides for every resource and every clip that a copied object holds whether the copy shares it, gets a copy of it,
// or gets something else. Also says how the PDF objects behind copied resources are cloned, and into which document.
class GOCloneStrategy {
  public:
    virtual ~GOCloneStrategy();
    GOCloneStrategy(const GOCloneStrategy&) = delete;
    GOCloneStrategy& operator=(const GOCloneStrategy&) = delete;

    // What the copy is to hold. Null gives null.
    virtual GSharedObject<GOResource> CloneResource(GOResource* resource) = 0;
    virtual GSharedObject<GOClippingObject> CloneObject(GOClippingObject* clip) = 0;

    // Replaces the object by the one that a copied resource stands on: its clone, or with a strategy that shares PDF
    // objects, the same.
    void ClonePDFObject(GAObject& object);

    // Not set when PDF objects are shared.
    const GADoc& GetTargetDoc() const { return target_; }
    // Null when PDF objects are shared.
    GACloneStrategy* GetPDFStrategy() const { return pdfStrategy_.get(); }
    // Null unless a content is being copied.
    GOMarkedContentCopies* GetMarkedContentCopies() const { return markedContentCopies_; }

  protected:
    GOCloneStrategy();
    GOCloneStrategy(const GADoc& target, std::unique_ptr<GACloneStrategy> pdfStrategy);

  private:
    friend class GOMarkedContentCopies;

    GOMarkedContentCopies* markedContentCopies_ = nullptr;
    GADoc target_;
    std::unique_ptr<GACloneStrategy> pdfStrategy_;
};

// Shares everything.
class GOCloneStrategyShallow : public GOCloneStrategy {
  public:
    GSharedObject<GOResource> CloneResource(GOResource* resource) override;
    GSharedObject<GOClippingObject> CloneObject(GOClippingObject* clip) override;
};

// Copies everything into a document, and what is shared among the copied objects once, unless told to copy it each
// time.
class GOCloneStrategyDeepRes : public GOCloneStrategy {
  public:
    GOCloneStrategyDeepRes(const GADoc& target, bool alwaysCopy);

    GSharedObject<GOResource> CloneResource(GOResource* resource) override;
    GSharedObject<GOClippingObject> CloneObject(GOClippingObject* clip) override;

  private:
    bool alwaysCopy_;
};

// Replaces resources as the map says, and adds to it every replacement that has to be made. The map belongs to the
// caller and outlives the strategy.
class GOCloneStrategyReplaceRes : public GOCloneStrategy {
  public:
    GOCloneStrategyReplaceRes(GAReplacementMap& replacements, const GADoc& target);

    GSharedObject<GOResource> CloneResource(GOResource* resource) override;
    GSharedObject<GOClippingObject> CloneObject(GOClippingObject* clip) override;
    GSharedObject<GOSoftMaskDict> CloneSoftMask(GOSoftMaskDict* mask);

  private:
    GAReplacementMap& replacements_;
};
