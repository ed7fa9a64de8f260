#pragma once

#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/state/GOGraphicsState.h"
#include "pdf/objects/values/GADict.h"

class GOFormResource;
class GOSoftMaskDict;
class GOXObjectResource;

// A content made up so that visitors can reach the group that makes a soft mask: one form, or nothing when the mask's
// group is no form.
class GOSoftMaskContent : public GOContent {
  public:
    explicit GOSoftMaskContent(GOSoftMaskDict* mask);
    GOSoftMaskContent(const GOSoftMaskContent& other, GOCloneStrategy& strategy) : GOContent(other, strategy) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SoftMaskContent); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    // Also marks the content around the element that uses the mask.
    void MarkChanged() override;

    void GetGraphicsState(GOGraphicsState& state) const;
};

// A soft-mask dictionary, together with the graphics state in which its group is drawn: that in force where the mask
// was set last, with neither transformation, clip nor transparency.
class GOSoftMaskDict : public GRefCount, public GFastAllocatable, public GOContainer {
  public:
    explicit GOSoftMaskDict(const GADict& dict);
    GOSoftMaskDict(const GOSoftMaskDict& other, GOCloneStrategy& strategy);
    ~GOSoftMaskDict() override;

    GSharedObject<GOSoftMaskDict> Clone(GOCloneStrategy& strategy) const;
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Container); }
    void Accept(GOVisitor& visitor) override;

    GOContent* GetContent() override;
    GOResourceManager* GetResourceManager() override { return nullptr; }
    void GetInitialGraphicsState(GOGraphicsState& state) override { state = state_; }
    GMatrix GetContentMatrix() const override;

    // True while a visitor is inside the mask's content.
    bool IsOpen() const;

    bool IsAlpha() const;
    void SetAlpha(bool alpha);
    // Throws when there is no stream.
    GOXObjectResource* GetGroup();
    void SetGroup(GOXObjectResource* group);
    // Null when the group is no form.
    GOColorSpaceResource* GetGroupColorSpace();
    void SetGroupColorSpace(GOColorSpaceResource* space);
    // Empty when the mask says nothing.
    void GetBackdrop(GArray<double>& color) const;
    void SetBackdrop(const GArray<double>& color);
    GOFunction* GetTransferFunction();
    void SetTransferFunction(GOFunction* function);

    void SetGraphicsState(const GOGraphicsState& state);
    const GOGraphicsState& GraphicsState() const { return state_; }
    void GetGraphicsState(GOGraphicsState& state) const { state = state_; }

    GADict GetDict() const { return dict_; }

    // Turns to a new group, and a dictionary of its own, when the content of the present group was changed. Does
    // nothing while a visitor is inside.
    void WriteBack();
    // Lets go of the parsed content, whose elements may hold this very mask, and keeps what was changed there.
    void ResetState();

  private:
    // Null when the group is no form.
    GOFormResource* FindForm();

    GADict dict_;
    GSharedObject<GOXObjectResource> group_;
    GSharedObject<GOFunction> transfer_;
    GOGraphicsState state_;
    std::unique_ptr<GOSoftMaskContent> content_;
};
