#pragma once

#include <cstdint>
#include <memory>

#include "model/content/elements/GOPaintedElement.h"
#include "model/content/text/GOTextBase.h"

// A painted text: consecutive strings that were shown under one graphics state.
class GOText : public GOPaintedElement, public GOTextBase {
  public:
    GOText() = default;
    GOText(const GOText& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Text); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void AcceptColorSpaces(GOVisitor& visitor) { AcceptPaintingSpaces(visitor, IsTextFilled(), IsTextStroked()); }

    // With half the line width around stroked text.
    void GetBounds(GRect& bounds, int32_t space) const override;
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;
    const GMatrix& GetMatrix() const override { return GOElement::GetMatrix(); }
    void SetMatrix(const GMatrix& matrix) override;
    void SetGraphicsState(const GOGraphicsState& state) override;
    void GetGraphicsState(GOGraphicsState& state) const override;

    using GOTextBase::GetOwnerObject;
    GOContentObject* GetOwnerObject() override { return this; }
    bool IsSelected() const override { return GOSelectable::IsSelected(); }
    void Changed() override { NotifyChanged(); }

    // Texts of one BT..ET have one id; 0 for a text made otherwise.
    int32_t GetTextObjectID() const { return textObjectID_; }
    void SetTextObjectID(int32_t id) { textObjectID_ = id; }

    bool IsTextStroked() const;
    bool IsTextFilled() const;
    void SetTextStroke(bool stroked);
    void SetTextFill(int32_t rule);
    bool GetTextKnockout() const;
    void SetTextKnockout(bool on);

  protected:
    void ForgetShape() override { ForgetBounds(); }

  private:
    int32_t textObjectID_ = 0;
};
