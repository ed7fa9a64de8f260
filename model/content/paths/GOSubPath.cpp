#include "model/content/paths/GOSubPath.h"

#include "foundation/geometry/GGeometry.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/elements/GOBounds.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOPathGeometry.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "visitors/GOVisitGuard.h"

namespace {

// A hit test follows the outline of what isn't painted with a line of this width.
constexpr double kHairline = 0.001;
constexpr double kFlatness = 1;

// The exact extent of an outline, with curves at their extremes.
void AddOutlineBounds(const GPathData& data, const GMatrix& matrix, GRect& bounds) {
    GPoint current;
    const auto addCurve = [&](GPoint control1, GPoint control2, GPoint end) {
        GOAddRect(bounds, GBezierBounds(current, control1, control2, end));
        current = end;
    };
    for (GPathDataIterator record(data); record.Next();) {
        const GPoint first = matrix.Transform(record.GetPoint());
        switch (record.GetOpcode()) {
            case GPathOpcode::MoveTo:
            case GPathOpcode::LineTo:
                GOAddPoint(bounds, first);
                current = first;
                break;
            case GPathOpcode::Rect: {
                GRect rect = record.GetRect();
                rect.Transform(matrix);
                GOAddRect(bounds, rect);
                current = first;
                break;
            }
            case GPathOpcode::CurveTo:
                addCurve(first, matrix.Transform(record.GetPoint2()), matrix.Transform(record.GetPoint3()));
                break;
            case GPathOpcode::CurveTo5:
                addCurve(current, first, matrix.Transform(record.GetPoint2()));
                break;
            case GPathOpcode::CurveTo6: {
                const GPoint end = matrix.Transform(record.GetPoint2());
                addCurve(first, end, end);
                break;
            }
            case GPathOpcode::ClosePath:
            case GPathOpcode::None:
                break;
        }
    }
}

}  // namespace

GOSubPath::GOSubPath(const GOSubPath& other) : GOContentObject(), data_(other.data_) {}

GOClone GOSubPath::Clone(GOCloneStrategy&) const {
    return std::make_unique<GOSubPath>(*this);
}

void GOSubPath::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitSubPath(*this); });
}

void GOSubPath::NotifyChanged() {
    if (owner_) owner_->Changed();
}

void GOSubPath::Changed() {
    ForgetBounds();
    NotifyChanged();
}

void GOSubPath::SetMoveTo(const GPoint& point) {
    data_.SetMoveTo(point);
    Changed();
}

void GOSubPath::SetRect(const GRect& rect) {
    data_.SetRect(rect);
    Changed();
}

void GOSubPath::SetRectOriginSize(const GPoint& origin, const GPoint& size) {
    data_.SetRectOriginSize(origin, size);
    Changed();
}

void GOSubPath::LineTo(const GPoint& point) {
    data_.LineTo(point);
    Changed();
}

void GOSubPath::CurveTo(const GPoint& control1, const GPoint& control2, const GPoint& end) {
    data_.CurveTo(control1, control2, end);
    Changed();
}

void GOSubPath::CurveToV(const GPoint& control2, const GPoint& end) {
    data_.CurveTo5(control2, end);
    Changed();
}

void GOSubPath::CurveToY(const GPoint& control1, const GPoint& end) {
    data_.CurveTo6(control1, end);
    Changed();
}

void GOSubPath::ClosePath() {
    data_.ClosePath();
    Changed();
}

void GOSubPath::Open() {
    data_.OpenLastSubpath();
    Changed();
}

void GOSubPath::Transform(const GMatrix& matrix) {
    data_.Transform(matrix);
    Changed();
}

// Most sub-paths are a line or a rectangle, and a page may have millions.
void GOSubPath::Compact() {
    const GBuffer& records = data_.GetBuffer();
    if (records.GetCapacity() - records.GetLength() > records.GetLength() / 4) data_.Compact();
}

void GOSubPath::GetBounds(GRect& bounds, int32_t space) const {
    if (!bounds_) {
        auto computed = std::make_unique<GRect>();
        ComputeBounds(*computed);
        bounds_ = std::move(computed);
    }
    bounds = *bounds_;
    GOTransformBounds(bounds, space);
}

void GOSubPath::ComputeBounds(GRect& bounds) const {
    const GOContentObject* owner = owner_ ? owner_->GetOwnerObject() : nullptr;
    const bool stroked = owner && owner->IsKindOf(GOType::Path) && static_cast<const GOPath*>(owner)->IsStroked();
    if (stroked) {
        bounds = GOPathGeometry::PaintedBounds(*MakeTemporaryPath(false));
    } else {
        AddOutlineBounds(data_, owner_ ? owner_->GetMatrix() : GMatrix(), bounds);
    }
}

bool GOSubPath::IntersectsRect(const GRect& rect, int32_t space) const {
    return GOIntersectsRect(*this, rect, space);
}

bool GOSubPath::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    return IntersectsQuadrilateralFilled(area, false);
}

bool GOSubPath::IntersectsQuadrilateralFilled(const GOQuadrilateral& area, bool useFill) const {
    return GOPathGeometry::HitTestPath(area, *MakeTemporaryPath(useFill), kFlatness);
}

std::unique_ptr<GOPath> GOSubPath::MakeTemporaryPath(bool useFill) const {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    const GOContentObject* owner = owner_ ? owner_->GetOwnerObject() : nullptr;
    if (owner && owner->IsKindOf(GOType::Path)) {
        static_cast<const GOPath*>(owner)->GetGraphicsState(state);
        state.SetClipGroup(nullptr);
    } else if (owner && owner->IsKindOf(GOType::ClipPath)) {
        static_cast<const GOClipPath*>(owner)->GetGraphicsState(state);
        if (!useFill) state.SetFillRule(kNotFilled);
        state.SetLineWidth(kHairline);
        state.SetStroke(true);
    }
    if (!state.IsStroked() && !state.IsFilled()) {
        state.SetLineWidth(kHairline);
        state.SetStroke(true);
    }
    auto path = std::make_unique<GOPath>();
    path->AppendSubPath(std::make_unique<GOSubPath>(*this));
    path->SetGraphicsState(state);
    return path;
}

GArray<GSharedObject<GOMarkedContentProperty>> GOSubPath::GetItems() const {
    return owner_ ? owner_->GetOwnerObject()->GetItems() : GOContentObject::GetItems();
}

void GOSubPath::SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items) {
    if (owner_) return owner_->GetOwnerObject()->SetItems(items);
    GOContentObject::SetItems(items);
}

GOMarkedContentState* GOSubPath::GetMarkedContentState() const {
    return owner_ ? owner_->GetOwnerObject()->GetMarkedContentState() : GOContentObject::GetMarkedContentState();
}

void GOSubPath::SetMarkedContentState(GOMarkedContentState* state) {
    if (owner_) return owner_->GetOwnerObject()->SetMarkedContentState(state);
    GOContentObject::SetMarkedContentState(state);
}

void GOSubPath::GetFirstPoint(GPoint& point) const {
    data_.GetFirstPoint(point);
}

void GOSubPath::GetCurrentPoint(GPoint& point) const {
    data_.GetCurrentPoint(point);
}
