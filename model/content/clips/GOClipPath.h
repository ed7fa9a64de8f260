#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/content/clips/GOClippingObject.h"
#include "model/content/paths/GOPathBase.h"
#include "model/content/state/GOMatrixState.h"

class GOGraphicsState;

enum GOWindingRule : int32_t { kGONoWindingRule = 0, kGOEvenOdd = 1, kGONonZero = 2 };

// A clip by an outline.
class GOClipPath : public GOClippingObject, public GOPathBase {
  public:
    // Without an outline, a rule or a transformation.
    GOClipPath();
    // From the outline of a path under construction, with the default matrix and no rule yet.
    explicit GOClipPath(const GOPathBase& path);
    GOClipPath(const GOClipPath& source, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ClipPath); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void SetParent(GOContent* parent) override;

    bool TestIntersection(const GOQuadrilateral& quad, bool withInterior) const override;
    void GetBounds(GRect& bounds, int32_t space) const override;

    int32_t GetWindingRule() const { return windingRule_; }
    void SetWindingRule(int32_t rule);
    const GMatrix& GetMatrix() const override { return matrixState_->matrix; }
    // Other holders of the matrix keep theirs.
    void SetMatrix(const GMatrix& matrix);
    void SetMatrixState(GOMatrixState* state);

    // The matrix, and the winding rule as fill rule.
    void SetGraphicsState(const GOGraphicsState& state);
    void GetGraphicsState(GOGraphicsState& state) const;

    int32_t GetFillRule() const override { return windingRule_; }
    GOContentObject* GetOwnerObject() override { return this; }
    GOContentObject* GetOwnerContentObject() { return this; }
    bool IsSelected() const override { return GOSelectable::IsSelected(); }
    void Changed() override { NotifyChanged(); }

  private:
    GSharedObject<GOMatrixState> matrixState_;
    int32_t windingRule_ = kGONoWindingRule;
};
