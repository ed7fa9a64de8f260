#include "model/content/paths/GOPath.h"

#include "colour/spaces/GOColorValue.h"
#include "model/content/elements/GOContent.h"
#include "model/content/paths/GOPathGeometry.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOLineState.h"
#include "model/document/GOCloneStrategy.h"
#include "visitors/GOVisitGuard.h"

GOPath::GOPath(const GOGraphicsState& state, const GPathData& data, const GMatrix& matrix) : GOPaintedElement(state) {
    AppendPathData(data, matrix);
}

GOPath::GOPath(const GOPathBase& outline, const GOGraphicsState& state) : GOPaintedElement(state), GOPathBase(outline) {
    const GOContentObject& owner = *outline.GetOwnerObject();
    SetMarkedContentState(owner.GetMarkedContentState());
    SetCompatibilityDepth(owner.GetCompatibilityDepth());
}

GOPath::GOPath(const GOPath& other, GOCloneStrategy& strategy) : GOPaintedElement(other, strategy), GOPathBase(other) {}

GOClone GOPath::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOPath>(*this, strategy);
}

void GOPath::Accept(GOVisitor& visitor) {
    const GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (strategy.WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    if (strategy.WantsClass(GOGetColorSpaceTypeMask())) AcceptColorSpaces(visitor);
    if (strategy.WantsClass(GOType::SubPath)) AcceptSubPaths(visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitPath(*this); });
}

void GOPath::SetParent(GOContent* parent) {
    GOPaintedElement::SetParent(parent);
    SetSubPathParents(parent);
}

// What isn't painted is hit where a line of width 1 along it would be.
bool GOPath::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    constexpr double kFlatness = 1;
    if (IsStroked() || IsFilled()) return GOPathGeometry::HitTestPath(area, *this, kFlatness);
    GOCloneStrategyShallow strategy;
    GOPath outline(*this, strategy);
    outline.SetLineWidth(1);
    outline.SetStroked(true);
    return GOPathGeometry::HitTestPath(area, outline, kFlatness);
}

void GOPath::SetMatrix(const GMatrix& matrix) {
    ForgetSubPathBounds();
    GOPaintedElement::SetMatrix(matrix);
}

bool GOPath::IsStroked() const {
    return GetLineState()->IsStroked();
}
bool GOPath::IsFilled() const {
    return GetLineState()->IsFilled();
}
int32_t GOPath::GetFillRule() const {
    return GetLineState()->GetFillRule();
}

void GOPath::SetStroked(bool stroked) {
    UnshareLineState().SetStroke(stroked);
    ForgetSubPathBounds();
    NotifyChanged();
}

void GOPath::SetFillRule(int32_t rule) {
    UnshareLineState().SetFillRule(rule);
    ForgetSubPathBounds();
    NotifyChanged();
}

void GOPath::SetFillColorValue(std::unique_ptr<GOColorValue> value) {
    SetFillValue(std::move(value));
}
void GOPath::SetStrokeColorValue(std::unique_ptr<GOColorValue> value) {
    SetStrokeValue(std::move(value));
}
