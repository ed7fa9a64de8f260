#pragma once

#include <cstdint>
#include <memory>

#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/forms/GOTransparencyGroup.h"
#include "model/content/forms/GOXObject.h"

class GAObject;
class GDateTime;
class GOColorState;
class GOFormContent;
class GOFormResource;
class GOLineState;
class GOResourceManager;
class GOTextState;

// One use of a form. The content is parsed on first use and belongs to this use alone. When it was changed, it is
// written as a new stream and this use turns to that; the old stream stays for the others. Setters of the form's
// attributes likewise first get a stream of their own.
//
// A form may draw itself, directly or through others. Inside itself it is nothing: a walk doesn't enter it while its
// stream is open. Nor does it deeper than real files nest, or once a page's forms have drawn more forms than any honest
// ones; of that the visitor's handler hears once for a page.
class GOForm : public GOXObject, public GOContainer, public GOTransparencyGroup {
  public:
    explicit GOForm(GOFormResource* resource);
    GOForm(const GOForm& other, GOCloneStrategy& strategy);
    ~GOForm() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Form); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void NotifyChanged() override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;

    // Throws GAExWrongObjectType for a use without a form's resource.
    GOFormResource& GetFormResource() const;
    // Drops what was derived from the old one.
    void SetResource(GOXObjectResource* resource) override;

    // For a copy that draws the same without its page.
    void UseSelfContained(GOXObjectResource* resource);

    // Parsed on first use. A failure passes to the caller; what was parsed before it is there from then on.
    GOContent* GetContent() override;
    // Null while nothing was parsed.
    GOFormContent* GetParsedContent() const { return content_.get(); }
    GOResourceManager* GetResourceManager() override;
    // Hands each object to the visitor as it is parsed, and keeps none.
    void StreamContent(GOVisitor& visitor);

    // Whether the content was changed since it was read. One that couldn't be read to the end never counts as changed.
    bool NeedsRegeneration() const;
    // Writes a changed content as a new stream with resources of its own, and turns to that. After a failure all is as
    // it was.
    void RegenerateContent(bool compress);

    // The graphics state in force where the form is drawn.
    void SetFormGraphicsState(const GOGraphicsState& state);
    // Shares the state in force where another use is drawn. True when only its transformation and clip are new.
    bool TakePlaceOf(const GOForm& use);
    GOColorState* GetColorState() const;
    // The state its content starts from.
    void GetFormGraphicsState(GOGraphicsState& state) const;
    void GetInitialGraphicsState(GOGraphicsState& state) override { GetFormGraphicsState(state); }
    GMatrix GetContentMatrix() const override;

    // Colours that the content paints with but doesn't set: it takes them from where the form is drawn.
    enum InheritedColors : int32_t { kInheritsFill = 1, kInheritsStroke = 2 };
    int32_t GetInheritedColors() const { return inheritedColors_; }
    void SetInheritedColors(int32_t flags) { inheritedColors_ = flags; }

    // Without a usable BBox this and the bounds throw 1115000.
    void GetBBox(GRect& box) const;
    void GetFormMatrix(GMatrix& matrix) const;
    void SetFormMatrix(const GMatrix& matrix);
    GAObject GetOPI() const;
    void SetOPI(const GAObject& opi);
    void RemoveOPI();
    int32_t GetStructParent() const;
    void GetLastModified(GDateTime& time) const;
    void TouchLastModified();

    bool IsTransparencyGroup() const override;
    void RemoveTransparencyGroup() override;
    GOColorSpaceResource* GetBlendColorSpace() override;
    void SetBlendColorSpace(GOColorSpaceResource* space) override;
    bool GetKnockout() const override;
    void SetKnockout(bool on) override;
    bool GetIsolated() const override;
    void SetIsolated(bool on) override;

    // For who walks forms by GetContent, inside the form's scope: false inside itself, and beyond the limits.
    bool MayBeEntered();
    // Its two reasons, for a form that has a resource. The second counts this use.
    bool IsInsideItself() const;
    bool IsBeyondLimits();
    static bool IsNestedTooDeeply();

  private:
    template <class Change>
    void ChangeEntry(const char* name, Change&& change);
    void AcceptContent(GOVisitor& visitor);
    void ParseInto(GOContent& content);

    std::unique_ptr<GOFormContent> content_;
    std::unique_ptr<GOResourceManager> resources_;
    GSharedObject<GOLineState> line_;
    GSharedObject<GOColorState> color_;
    GSharedObject<GOTextState> text_;
    mutable GMatrix formMatrix_;
    mutable bool formMatrixKnown_ = false;
    bool isLeftOut_ = false;
    int32_t inheritedColors_ = 0;
};
