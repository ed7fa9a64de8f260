#include "model/content/text/GOText.h"

#include "model/content/elements/GOBounds.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOTransparencyState.h"
#include "visitors/GOVisitGuard.h"

GOText::GOText(const GOText& other, GOCloneStrategy& strategy)
    : GOPaintedElement(other, strategy), GOTextBase(other, strategy), textObjectID_(other.textObjectID_) {}

GOClone GOText::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOText>(*this, strategy);
}

void GOText::Accept(GOVisitor& visitor) {
    const GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (strategy.WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    if (strategy.WantsClass(GOGetColorSpaceTypeMask())) AcceptColorSpaces(visitor);
    AcceptFont(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitText(*this); });
}

void GOText::GetBounds(GRect& bounds, int32_t space) const {
    GOTextBase::GetBounds(bounds, kContentSpace);
    if (GOIsEmpty(bounds)) return;
    if (IsTextStroked()) {
        const double margin = GetLineWidth() / 2;
        bounds = {bounds.x0 - margin, bounds.y0 - margin, bounds.x1 + margin, bounds.y1 + margin};
    }
    GOTransformBounds(bounds, space);
}

bool GOText::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    GOElement::GetGraphicsState(state);
    state.SetTextState(GetTextState());
    state.SetFillRule(IsTextFilled() ? kEvenOdd : kNotFilled);
    state.SetStroke(IsTextStroked());
    return HitsGlyph(area, state);
}

void GOText::SetMatrix(const GMatrix& matrix) {
    ForgetBounds();
    GOPaintedElement::SetMatrix(matrix);
}

void GOText::SetGraphicsState(const GOGraphicsState& state) {
    GOTextBase::SetGraphicsState(state);
    GOPaintedElement::SetGraphicsState(state);
}

void GOText::GetGraphicsState(GOGraphicsState& state) const {
    GOPaintedElement::GetGraphicsState(state);
    state.SetTextState(GetTextState());
}

bool GOText::IsTextStroked() const {
    return GetLineState()->IsTextStroked();
}
bool GOText::IsTextFilled() const {
    return GetLineState()->IsTextFilled();
}
bool GOText::GetTextKnockout() const {
    return GetTransparencyState()->GetTextKnockout();
}

void GOText::SetTextStroke(bool stroked) {
    UnshareLineState().SetTextStroke(stroked);
    ForgetBounds();
    NotifyChanged();
}

void GOText::SetTextFill(int32_t rule) {
    UnshareLineState().SetTextFill(rule);
    ForgetBounds();
    NotifyChanged();
}

void GOText::SetTextKnockout(bool on) {
    UnshareTransparencyState().SetTextKnockout(on);
}
