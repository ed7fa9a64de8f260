#include "model/content/elements/GOPaintedElement.h"

#include <cmath>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorValue.h"
#include "foundation/geometry/GMatrix.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOCopyOnWrite.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "visitors/GOVisitor.h"

namespace {

// How much longer the matrix makes a diagonal.
double GetScale(const GMatrix& matrix) {
    return std::hypot(matrix.a + matrix.c, matrix.b + matrix.d) / std::sqrt(2);
}

}  // namespace

const GOTypeMask& GOGetColorSpaceTypeMask() {
    static constexpr GOTypeMask mask = GOTypeMask(GOType::ColorSpaces) | GOType::TilingPatternContent;
    return mask;
}

GOPaintedElement::GOPaintedElement() : GOPaintedElement(*GOGraphicsState::GetDefault()) {}

GOPaintedElement::GOPaintedElement(const GOGraphicsState& state)
    : GOElement(state), line_(state.GetLineState()), color_(state.GetColorState()) {}

GOPaintedElement::GOPaintedElement(const GOPaintedElement& other, GOCloneStrategy& strategy)
    : GOElement(other, strategy), line_(other.line_), color_(other.color_->Clone(strategy)) {}

GOPaintedElement::~GOPaintedElement() = default;

void GOPaintedElement::SetGraphicsState(const GOGraphicsState& state) {
    line_ = state.GetLineState();
    color_ = state.GetColorState();
    ForgetShape();
    GOElement::SetGraphicsState(state);
}

void GOPaintedElement::GetGraphicsState(GOGraphicsState& state) const {
    GOElement::GetGraphicsState(state);
    state.SetLineState(line_.Get());
    state.SetColorState(color_.Get());
}

GOLineState* GOPaintedElement::GetLineState() const {
    return line_.Get();
}
GOColorState* GOPaintedElement::GetColorState() const {
    return color_.Get();
}

GOLineState& GOPaintedElement::UnshareLineState() {
    return GOUnshare(line_);
}

void GOPaintedElement::AcceptPaintingSpaces(GOVisitor& visitor, bool filled, bool stroked) {
    const GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (filled && strategy.GetProcessFillColorSpaces()) {
        if (auto space = GOProcessResource(GetFillColor().GetColorSpace(), IsSelected(), visitor)) {
            SetFillColorSpace(static_cast<GOColorSpaceResource*>(space.Get()));
        }
    }
    if (stroked && strategy.GetProcessStrokeColorSpaces()) {
        if (auto space = GOProcessResource(GetStrokeColor().GetColorSpace(), IsSelected(), visitor)) {
            SetStrokeColorSpace(static_cast<GOColorSpaceResource*>(space.Get()));
        }
    }
}

double GOPaintedElement::GetScaledLineWidth() const {
    return GetLineWidth() * GetScale(GetMatrix());
}

// Without a scale to undo, the width stays as it is.
void GOPaintedElement::SetScaledLineWidth(double width) {
    const double scale = GetScale(GetMatrix());
    SetLineWidth(scale > 0 ? width / scale : width);
}

const GOColor& GOPaintedElement::GetFillColor() const {
    return color_->GetFillColor();
}
const GOColor& GOPaintedElement::GetStrokeColor() const {
    return color_->GetStrokeColor();
}

void GOPaintedElement::SetFillColor(const GOColor& color) {
    GOUnshare(color_).SetFillColor(color);
    NotifyChanged();
}
void GOPaintedElement::SetFillColorSpace(GOColorSpaceResource* space) {
    GOUnshare(color_).SetFillColorSpace(space);
    NotifyChanged();
}
void GOPaintedElement::SetFillValue(std::unique_ptr<GOColorValue> value) {
    GOUnshare(color_).SetFillValue(std::move(value));
    NotifyChanged();
}
void GOPaintedElement::SetStrokeColor(const GOColor& color) {
    GOUnshare(color_).SetStrokeColor(color);
    NotifyChanged();
}
void GOPaintedElement::SetStrokeColorSpace(GOColorSpaceResource* space) {
    GOUnshare(color_).SetStrokeColorSpace(space);
    NotifyChanged();
}
void GOPaintedElement::SetStrokeValue(std::unique_ptr<GOColorValue> value) {
    GOUnshare(color_).SetStrokeValue(std::move(value));
    NotifyChanged();
}

double GOPaintedElement::GetLineWidth() const {
    return line_->GetLineWidth();
}
int32_t GOPaintedElement::GetLineCap() const {
    return line_->GetLineCap();
}
int32_t GOPaintedElement::GetLineJoin() const {
    return line_->GetLineJoin();
}
const GArray<double>& GOPaintedElement::GetDashArray() const {
    return line_->GetDashArray();
}
double GOPaintedElement::GetDashPhase() const {
    return line_->GetDashPhase();
}
double GOPaintedElement::GetMiterLimit() const {
    return line_->GetMiterLimit();
}
double GOPaintedElement::GetFlatness() const {
    return line_->GetFlatness();
}
int32_t GOPaintedElement::GetStrokeAdjustment() const {
    return line_->GetStrokeAdjustment();
}

void GOPaintedElement::SetLineWidth(double width) {
    GOUnshare(line_).SetLineWidth(width);
    ForgetShape();
    NotifyChanged();
}
void GOPaintedElement::SetLineCap(int32_t cap) {
    GOUnshare(line_).SetLineCap(cap);
    ForgetShape();
    NotifyChanged();
}
void GOPaintedElement::SetLineJoin(int32_t join) {
    GOUnshare(line_).SetLineJoin(join);
    ForgetShape();
    NotifyChanged();
}
void GOPaintedElement::SetDash(const GArray<double>& array, double phase) {
    GOUnshare(line_).SetDash(array, phase);
    NotifyChanged();
}
void GOPaintedElement::SetMiterLimit(double limit) {
    GOUnshare(line_).SetMiterLimit(limit);
    ForgetShape();
    NotifyChanged();
}
void GOPaintedElement::SetFlatness(double flatness) {
    GOUnshare(line_).SetFlatness(flatness);
    NotifyChanged();
}
void GOPaintedElement::SetStrokeAdjustment(int32_t adjustment) {
    GOUnshare(line_).SetStrokeAdjustment(adjustment);
    NotifyChanged();
}
