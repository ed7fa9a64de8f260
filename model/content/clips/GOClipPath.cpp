#include "model/content/clips/GOClipPath.h"

#include "foundation/geometry/GMatrix.h"
#include "model/content/paths/GOPath.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOCopyOnWrite.h"
#include "model/content/state/GOGraphicsState.h"
#include "visitors/GOVisitGuard.h"

GOClipPath::GOClipPath() : matrixState_(GOGraphicsState::GetDefault()->GetMatrixState()) {}

GOClipPath::GOClipPath(const GOPathBase& path)
    : GOPathBase(path), matrixState_(GOGraphicsState::GetDefault()->GetMatrixState()) {
    const GOContentObject& owner = *path.GetOwnerObject();
    SetMarkedContentState(owner.GetMarkedContentState());
    SetCompatibilityDepth(owner.GetCompatibilityDepth());
}

GOClipPath::GOClipPath(const GOClipPath& source, GOCloneStrategy& strategy)
    : GOClippingObject(source, strategy),
      GOPathBase(source),
      matrixState_(source.matrixState_),
      windingRule_(source.windingRule_) {}

GOClone GOClipPath::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOClipPath>(*this, strategy);
}

void GOClipPath::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContentObject&>(*this));
    if (visitor.GetProcessingStrategy().WantsClass(GOType::SubPath)) AcceptSubPaths(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitClipPath(*this); });
}

void GOClipPath::SetParent(GOContent* parent) {
    if (parent == GetParent()) return;
    SetSubPathParents(parent);
    GOClippingObject::SetParent(parent);
}

// An outline alone is hit where a line of width 1 along it would be.
bool GOClipPath::TestIntersection(const GOQuadrilateral& quad, bool withInterior) const {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    GetGraphicsState(state);
    state.SetLineWidth(1);
    state.SetStroke(true);
    if (!withInterior) state.SetFillRule(kGONoWindingRule);
    return GOPath(*this, state).IntersectsQuadrilateral(quad);
}

void GOClipPath::GetBounds(GRect& bounds, int32_t space) const {
    GOPathBase::GetBounds(bounds, space);
}

void GOClipPath::SetWindingRule(int32_t rule) {
    windingRule_ = rule;
    NotifyChanged();
}

void GOClipPath::SetMatrix(const GMatrix& matrix) {
    GOUnshare(matrixState_).matrix = matrix;
    ForgetSubPathBounds();
    NotifyChanged();
}

void GOClipPath::SetMatrixState(GOMatrixState* state) {
    matrixState_ = state;
    ForgetSubPathBounds();
    NotifyChanged();
}

void GOClipPath::SetGraphicsState(const GOGraphicsState& state) {
    SetMatrixState(state.GetMatrixState());
    SetWindingRule(state.GetFillRule());
}

void GOClipPath::GetGraphicsState(GOGraphicsState& state) const {
    state.SetMatrixState(matrixState_.Get());
    state.SetFillRule(windingRule_);
}
