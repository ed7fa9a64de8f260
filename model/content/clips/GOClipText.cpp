#include "model/content/clips/GOClipText.h"

#include "foundation/geometry/GMatrix.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOCopyOnWrite.h"
#include "model/content/state/GOGraphicsState.h"
#include "visitors/GOVisitGuard.h"

GOClipText::GOClipText(const GOTextBase& text)
    : GOTextBase(text), matrixState_(GOGraphicsState::GetDefault()->GetMatrixState()) {
    const GOContentObject& owner = *text.GetOwnerObject();
    SetMarkedContentState(owner.GetMarkedContentState());
    SetCompatibilityDepth(owner.GetCompatibilityDepth());
}

GOClipText::GOClipText(const GOClipText& source, GOCloneStrategy& strategy)
    : GOClippingObject(source, strategy), GOTextBase(source, strategy), matrixState_(source.matrixState_) {}

GOClone GOClipText::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOClipText>(*this, strategy);
}

void GOClipText::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContentObject&>(*this));
    AcceptFont(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitClipText(*this); });
}

bool GOClipText::TestIntersection(const GOQuadrilateral& quad, bool withInterior) const {
    return IntersectsQuadrilateralEx(quad, withInterior);
}

bool GOClipText::IntersectsRect(const GRect& rect, int32_t space) const {
    return GOIntersectsRect(*this, rect, space);
}

void GOClipText::GetBounds(GRect& bounds, int32_t space) const {
    GOTextBase::GetBounds(bounds, space);
}

void GOClipText::SetMatrix(const GMatrix& matrix) {
    GOUnshare(matrixState_).matrix = matrix;
    ForgetBounds();
    NotifyChanged();
}

void GOClipText::SetMatrixState(GOMatrixState* state) {
    matrixState_ = state;
    ForgetBounds();
    NotifyChanged();
}

void GOClipText::SetGraphicsState(const GOGraphicsState& state) {
    SetMatrixState(state.GetMatrixState());
    GOTextBase::SetGraphicsState(state);
}

void GOClipText::GetGraphicsState(GOGraphicsState& state) const {
    GOTextBase::GetGraphicsState(state);
    state.SetMatrixState(matrixState_.Get());
}
