#include "model/content/state/GOTransparencyState.h"

#include "colour/spaces/functions/GOFunction.h"
#include "foundation/GGuards.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GOCloneStrategy.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GANull.h"

namespace {

const GNameKey& GetCompatible() {
    static const GNameKey compatible("Compatible");
    return compatible;
}

// What a file gives beyond this range is no phase of a halftone cell.
int16_t ToInt16(int32_t value) {
    return static_cast<int16_t>(value < INT16_MIN ? INT16_MIN : value > INT16_MAX ? INT16_MAX : value);
}

}  // namespace

GOTransparencyState::GOTransparencyState() : blendMode_(GetCompatible()), halftone_(GANull()) {}
GOTransparencyState::~GOTransparencyState() = default;

GOTransparencyState::GOTransparencyState(const GOTransparencyState& other, GOCloneStrategy& strategy)
    : GRefCount(),
      GFastAllocatable(),
      strokeOverprint_(other.strokeOverprint_),
      fillOverprint_(other.fillOverprint_),
      overprintMode_(other.overprintMode_),
      alphaIsShape_(other.alphaIsShape_),
      textKnockout_(other.textKnockout_),
      softMaskIsNone_(other.softMaskIsNone_),
      halftonePhaseX_(other.halftonePhaseX_),
      halftonePhaseY_(other.halftonePhaseY_),
      renderingIntent_(other.renderingIntent_),
      blendMode_(other.blendMode_),
      otherBlendModes_(other.otherBlendModes_),
      fillAlpha_(other.fillAlpha_),
      strokeAlpha_(other.strokeAlpha_),
      smoothness_(other.smoothness_),
      softMaskMatrix_(other.softMaskMatrix_),
      halftone_(other.halftone_) {
    if (other.softMask_) softMask_ = other.softMask_->Clone(strategy);
    if (other.blackGeneration_) blackGeneration_ = other.blackGeneration_->Clone(strategy);
    if (other.undercolorRemoval_) undercolorRemoval_ = other.undercolorRemoval_->Clone(strategy);
    for (size_t i = 0; i < transfer_.size(); ++i) {
        if (other.transfer_[i]) transfer_[i] = other.transfer_[i]->Clone(strategy);
    }
    if (GACloneStrategy* pdfStrategy = strategy.GetPDFStrategy()) {
        const GAUndoSuspender suspender(strategy.GetTargetDoc());
        halftone_.CloneOrShare(*pdfStrategy, strategy.GetTargetDoc());
    }
}

GSharedObject<GOTransparencyState> GOTransparencyState::Clone(GOCloneStrategy& strategy) const {
    return GSharedObject<GOTransparencyState>(new GOTransparencyState(*this, strategy));
}

const GBuffer& GOTransparencyState::GetRenderingIntent() const {
    return renderingIntent_.GetBuffer();
}

void GOTransparencyState::SetRenderingIntent(const GBuffer& name) {
    renderingIntent_ = GNameKey(name);
}

const GBuffer& GOTransparencyState::GetBlendMode() const {
    return blendMode_.GetBuffer();
}

void GOTransparencyState::GetBlendModes(GArray<GBuffer>& names) const {
    names.RemoveAll();
    names.Append(blendMode_.GetBuffer());
    for (GNameKey name : otherBlendModes_) names.Append(name.GetBuffer());
}

void GOTransparencyState::SetBlendMode(const GBuffer& name) {
    blendMode_ = GNameKey(name);
    otherBlendModes_.clear();
}

void GOTransparencyState::SetBlendModes(const GArray<GBuffer>& names) {
    otherBlendModes_.clear();
    blendMode_ = names.IsEmpty() ? GetCompatible() : GNameKey(names[0]);
    for (int32_t i = 1; i < names.GetCount(); ++i) otherBlendModes_.emplace_back(names[i]);
}

GOSoftMaskDict* GOTransparencyState::GetSoftMask() const {
    return softMask_.Get();
}

const GOGraphicsState& GOTransparencyState::GetSoftMaskGraphicsState() const {
    return softMask_ ? softMask_->GraphicsState() : *GOGraphicsState::GetDefault();
}

void GOTransparencyState::SetSoftMask(GOSoftMaskDict* mask, const GOGraphicsState& state) {
    SetSoftMaskWithMatrix(mask, state.GetMatrix());
    if (mask) mask->SetGraphicsState(state);
}

void GOTransparencyState::SetSoftMaskWithMatrix(GOSoftMaskDict* mask, const GMatrix& matrix) {
    softMaskIsNone_ = false;
    softMask_ = mask;
    softMaskMatrix_ = mask ? matrix : GMatrix();
}

void GOTransparencyState::SetSoftMaskMatrix(const GMatrix& matrix) {
    if (softMask_) softMaskMatrix_ = matrix;
}

void GOTransparencyState::ClearSoftMask() {
    SetSoftMaskWithMatrix(nullptr, GMatrix());
    softMaskIsNone_ = true;
}

GOFunction* GOTransparencyState::GetBlackGeneration() const {
    return blackGeneration_.Get();
}
GOFunction* GOTransparencyState::GetUndercolorRemoval() const {
    return undercolorRemoval_.Get();
}
void GOTransparencyState::SetBlackGeneration(GOFunction* function) {
    blackGeneration_ = function;
}
void GOTransparencyState::SetUndercolorRemoval(GOFunction* function) {
    undercolorRemoval_ = function;
}

void GOTransparencyState::GetTransferFunctions(GArray<GSharedObject<GOFunction>>& functions) const {
    functions.RemoveAll();
    const bool several = transfer_[1] || transfer_[2] || transfer_[3];
    if (several) {
        functions.AppendRange(transfer_.data(), 4);
    } else if (transfer_[0]) {
        functions.Append(transfer_[0]);
    }
}

void GOTransparencyState::SetTransferFunction(GOFunction* function) {
    transfer_ = {};
    transfer_[0] = function;
}

void GOTransparencyState::SetTransferFunctions(const GArray<GSharedObject<GOFunction>>& functions) {
    switch (functions.GetCount()) {
        case 0:
            return SetTransferFunction(nullptr);
        case 1:
            return SetTransferFunction(functions[0].Get());
        case 4:
            for (int32_t i = 0; i < 4; ++i) transfer_[i] = functions[i];
    }
}

void GOTransparencyState::SetHalftone(const GAObject& halftone) {
    halftone_ = halftone.GetType() == GAType::Name ? GANull() : halftone;
}

void GOTransparencyState::GetHalftonePhase(int32_t& x, int32_t& y) const {
    x = halftonePhaseX_;
    y = halftonePhaseY_;
}

void GOTransparencyState::SetHalftonePhase(int32_t x, int32_t y) {
    halftonePhaseX_ = ToInt16(x);
    halftonePhaseY_ = ToInt16(y);
}
