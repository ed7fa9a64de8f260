#pragma once

#include <cstdint>
#include <memory>

#include "model/content/elements/GOPaintedElement.h"
#include "model/content/paths/GOPathBase.h"

// A painted path: what a painting operator makes of the outline before it. Neither filled nor stroked after "n".
class GOPath : public GOPaintedElement, public GOPathBase {
  public:
    GOPath() = default;
    GOPath(const GOGraphicsState& state, const GPathData& data, const GMatrix& matrix);
    // The outline of another path, or of a clip path, painted as the state says.
    GOPath(const GOPathBase& outline, const GOGraphicsState& state);
    GOPath(const GOPath& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Path); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void AcceptColorSpaces(GOVisitor& visitor) { AcceptPaintingSpaces(visitor, IsFilled(), IsStroked()); }
    void SetParent(GOContent* parent) override;

    void GetBounds(GRect& bounds, int32_t space) const override { GOPathBase::GetBounds(bounds, space); }
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;
    const GMatrix& GetMatrix() const override { return GOElement::GetMatrix(); }
    void SetMatrix(const GMatrix& matrix) override;

    using GOPathBase::GetOwnerObject;
    GOContentObject* GetOwnerObject() override { return this; }
    bool IsSelected() const override { return GOSelectable::IsSelected(); }
    void Changed() override { NotifyChanged(); }

    bool IsStroked() const;
    bool IsFilled() const;
    int32_t GetFillRule() const override;
    void SetStroked(bool stroked);
    void SetFillRule(int32_t rule);

    void SetFillColorValue(std::unique_ptr<GOColorValue> value);
    void SetStrokeColorValue(std::unique_ptr<GOColorValue> value);

  protected:
    void ForgetShape() override { ForgetSubPathBounds(); }
};
