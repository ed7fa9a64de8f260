#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/content/clips/GOClippingObject.h"
#include "model/content/state/GOMatrixState.h"
#include "model/content/text/GOTextBase.h"

class GOGraphicsState;

// A clip by the outlines of text.
class GOClipText : public GOClippingObject, public GOTextBase {
  public:
    // From a text under construction, with the default matrix.
    explicit GOClipText(const GOTextBase& text);
    GOClipText(const GOClipText& source, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ClipText); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    bool TestIntersection(const GOQuadrilateral& quad, bool withInterior) const override;
    bool IntersectsRect(const GRect& rect, int32_t space) const;
    void GetBounds(GRect& bounds, int32_t space) const override;

    const GMatrix& GetMatrix() const override { return matrixState_->matrix; }
    // Other holders of the matrix keep theirs.
    void SetMatrix(const GMatrix& matrix) override;
    void SetMatrixState(GOMatrixState* state);

    // The matrix and the text state.
    void SetGraphicsState(const GOGraphicsState& state) override;
    void GetGraphicsState(GOGraphicsState& state) const override;

    GOContentObject* GetOwnerObject() override { return this; }
    GOContentObject* GetOwnerContentObject() { return this; }
    bool IsSelected() const override { return GOSelectable::IsSelected(); }
    void Changed() override { NotifyChanged(); }

  private:
    GSharedObject<GOMatrixState> matrixState_;
};
