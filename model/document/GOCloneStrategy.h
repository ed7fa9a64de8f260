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

// Copies PDF objects with all that they need, but no pages: the one that an annotation names as its own would bring the
// whole document along. In the same document the copy leads to the same page, and elsewhere to none, unless the
// strategy knows of that page's copy.
class GOPagelessCloneStrategy : public GADeepCloneStrategy {
  public:
    explicit GOPagelessCloneStrategy(const GADoc& target) : target_(target) {}

    GACloneAction GetElementAction(const GAObject& element) override;
    GACloneAction GetEntryAction(GNameKey key, const GAObject& value) override;

  protected:
    // Whether it is a page, or a node above pages.
    virtual bool IsOfPageTree(const GADict& dict);

  private:
    bool IsPageWithoutCopy(const GAObject& object);

    const GADoc target_;
};

// Shares everything.
class GOCloneStrategyShallow : public GOCloneStrategy {
  public:
    GSharedObject<GOResource> CloneResource(GOResource* resource) override;
    GSharedObject<GOClippingObject> CloneObject(GOClippingObject* clip) override;
};

// Copies everything but pages into a document, and what is shared among the copied objects once, unless told to copy it
// each time.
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
