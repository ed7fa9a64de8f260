#include "model/content/elements/GOElement.h"

#include "colour/spaces/functions/GOFunction.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/parsing/GOClipBuilder.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOCopyOnWrite.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOMatrixState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/content/state/GOTransparencyState.h"
#include "visitors/GOVisitGuard.h"

GOElement::GOElement() : GOElement(*GOGraphicsState::GetDefault()) {}

GOElement::GOElement(const GOGraphicsState& state)
    : matrix_(state.GetMatrixState()), transparency_(state.GetTransparencyState()), clip_(state.GetClipGroup()) {}

GOElement::GOElement(const GOElement& other, GOCloneStrategy& strategy)
    : GOContentObject(other, strategy),
      matrix_(other.matrix_),
      transparency_(other.transparency_->Clone(strategy)),
      clip_(GOMarkedContentCopies::CloneClip(other.clip_.Get(), strategy)) {}

GOElement::~GOElement() = default;

void GOElement::SetParent(GOContent* parent) {
    GOContentObject::SetParent(parent);
    if (clip_ && parent) clip_->SetParent(parent);
}

void GOElement::TakeClip(GOClippingObject* clip) {
    clip_ = clip;
    if (clip && GetParent()) clip->SetParent(GetParent());
}

bool GOElement::IntersectsRect(const GRect& rect, int32_t space) const {
    return GOIntersectsRect(*this, rect, space);
}

const GMatrix& GOElement::GetMatrix() const {
    return matrix_->matrix;
}

void GOElement::SetMatrix(const GMatrix& matrix) {
    GOUnshare(matrix_).matrix = matrix;
    NotifyChanged();
}

void GOElement::SetGraphicsState(const GOGraphicsState& state) {
    ShareStates(state);
    NotifyChanged();
}

void GOElement::ShareStates(const GOGraphicsState& state) {
    matrix_ = state.GetMatrixState();
    transparency_ = state.GetTransparencyState();
    TakeClip(state.GetClipGroup());
}

void GOElement::GetGraphicsState(GOGraphicsState& state) const {
    state.SetMatrixState(matrix_.Get());
    state.SetTransparencyState(transparency_.Get());
    state.SetClipGroup(clip_.Get());
}

GOClippingObject* GOElement::GetClipGroup() const {
    return clip_.Get();
}

void GOElement::SetClipGroup(GOClippingObject* clip) {
    if (clip_ == clip) return;
    TakeClip(clip);
    NotifyChanged();
}

void GOElement::AddClip(GOClippingObject& clip) {
    if (!clip_) clip.SetParent(GetParent());
    GOAddClip(clip_, clip, GetParent());
    NotifyChanged();
}

bool GOElement::RemoveClip(GOClippingObject& clip) {
    bool removed = clip_ == &clip;
    if (removed) {
        clip_.Reset();
    } else if (clip_ && clip_->IsKindOf(GOType::ClippingGroup)) {
        removed = static_cast<GOClippingGroup&>(*clip_).Remove(&clip);
    }
    NotifyChanged();
    return removed;
}

GOTransparencyState& GOElement::UnshareTransparencyState() {
    NotifyChanged();
    return GOUnshare(transparency_);
}

GOMatrixState* GOElement::GetMatrixState() const {
    return matrix_.Get();
}
GOTransparencyState* GOElement::GetTransparencyState() const {
    return transparency_.Get();
}

void GOElement::AcceptClip(GOVisitor& visitor) {
    if (!clip_) return;
    GOGuardVisit(visitor, [&] {
        GSharedObject<GOClippingObject> clip = clip_;
        SetClipGroup(visitor.GetProcessingStrategy().ProcessClipGroupOnce(clip.Get(), visitor).Get());
    });
}

void GOElement::AcceptSoftMask(GOVisitor& visitor) {
    GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (!strategy.WantsClass(GOType::SoftMaskContent)) return;
    GSharedObject<GOSoftMaskDict> mask = GetSoftMask();
    if (!mask) return;
    GOGuardVisit(visitor, [&] {
        GOProcessingScope scope(static_cast<GOContentObject&>(*this));
        strategy.ProcessSoftMaskOnce(*mask, visitor);
    });
}

void GOElement::SetSoftMask(GOSoftMaskDict* mask) {
    UnshareTransparencyState().SetSoftMaskWithMatrix(mask, GetMatrix());
}

bool GOElement::GetStrokeOverprint() const {
    return transparency_->GetStrokeOverprint();
}
bool GOElement::GetFillOverprint() const {
    return transparency_->GetFillOverprint();
}
int32_t GOElement::GetOverprintMode() const {
    return transparency_->GetOverprintMode();
}
const GBuffer& GOElement::GetRenderingIntent() const {
    return transparency_->GetRenderingIntent();
}
const GBuffer& GOElement::GetBlendMode() const {
    return transparency_->GetBlendMode();
}
void GOElement::GetBlendModes(GArray<GBuffer>& names) const {
    transparency_->GetBlendModes(names);
}
double GOElement::GetFillAlpha() const {
    return transparency_->GetFillAlpha();
}
double GOElement::GetStrokeAlpha() const {
    return transparency_->GetStrokeAlpha();
}
bool GOElement::GetAlphaIsShape() const {
    return transparency_->GetAlphaIsShape();
}
double GOElement::GetSmoothness() const {
    return transparency_->GetSmoothness();
}
GOFunction* GOElement::GetBlackGeneration() const {
    return transparency_->GetBlackGeneration();
}
GOFunction* GOElement::GetUndercolorRemoval() const {
    return transparency_->GetUndercolorRemoval();
}
void GOElement::GetTransferFunctions(GArray<GSharedObject<GOFunction>>& functions) const {
    transparency_->GetTransferFunctions(functions);
}

void GOElement::SetStrokeOverprint(bool on) {
    UnshareTransparencyState().SetStrokeOverprint(on);
}
void GOElement::SetFillOverprint(bool on) {
    UnshareTransparencyState().SetFillOverprint(on);
}
void GOElement::SetOverprintMode(int32_t mode) {
    UnshareTransparencyState().SetOverprintMode(mode);
}
void GOElement::SetRenderingIntent(const GBuffer& name) {
    UnshareTransparencyState().SetRenderingIntent(name);
}
void GOElement::SetBlendMode(const GBuffer& name) {
    UnshareTransparencyState().SetBlendMode(name);
}
void GOElement::SetBlendModes(const GArray<GBuffer>& names) {
    UnshareTransparencyState().SetBlendModes(names);
}
void GOElement::SetFillAlpha(double alpha) {
    UnshareTransparencyState().SetFillAlpha(alpha);
}
void GOElement::SetStrokeAlpha(double alpha) {
    UnshareTransparencyState().SetStrokeAlpha(alpha);
}
void GOElement::SetAlphaIsShape(bool on) {
    UnshareTransparencyState().SetAlphaIsShape(on);
}

GOSoftMaskDict* GOElement::GetSoftMask() const {
    return transparency_->GetSoftMask();
}
const GMatrix& GOElement::GetSoftMaskMatrix() const {
    return transparency_->GetSoftMaskMatrix();
}

void GOElement::SetSoftMaskMatrix(const GMatrix& matrix) {
    UnshareTransparencyState().SetSoftMaskMatrix(matrix);
}
