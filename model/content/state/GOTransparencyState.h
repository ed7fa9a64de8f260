#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GAObject.h"

class GOCloneStrategy;
class GOFunction;
class GOGraphicsState;
class GOSoftMaskDict;

// What extended graphics states set apart from the line parameters: overprint, rendering intent, blending, alpha, soft
// mask, transfer functions and halftone.
class GOTransparencyState : public GRefCount, public GFastAllocatable {
  public:
    GOTransparencyState();
    ~GOTransparencyState() override;

    GSharedObject<GOTransparencyState> Clone(GOCloneStrategy& strategy) const;

    bool GetStrokeOverprint() const { return strokeOverprint_; }
    bool GetFillOverprint() const { return fillOverprint_; }
    int32_t GetOverprintMode() const { return overprintMode_; }
    void SetStrokeOverprint(bool on) { strokeOverprint_ = on; }
    void SetFillOverprint(bool on) { fillOverprint_ = on; }
    void SetOverprintMode(int32_t mode) { overprintMode_ = mode != 0; }

    // Empty when none was set.
    const GBuffer& GetRenderingIntent() const;
    void SetRenderingIntent(const GBuffer& name);

    // The first of the blend modes.
    const GBuffer& GetBlendMode() const;
    void GetBlendModes(GArray<GBuffer>& names) const;
    void SetBlendMode(const GBuffer& name);
    void SetBlendModes(const GArray<GBuffer>& names);

    double GetFillAlpha() const { return fillAlpha_; }
    double GetStrokeAlpha() const { return strokeAlpha_; }
    bool GetAlphaIsShape() const { return alphaIsShape_; }
    bool GetTextKnockout() const { return textKnockout_; }
    // -1 when none was set.
    double GetSmoothness() const { return smoothness_; }
    void SetFillAlpha(double alpha) { fillAlpha_ = alpha; }
    void SetStrokeAlpha(double alpha) { strokeAlpha_ = alpha; }
    void SetAlphaIsShape(bool on) { alphaIsShape_ = on; }
    void SetTextKnockout(bool on) { textKnockout_ = on; }
    void SetSmoothness(double smoothness) { smoothness_ = smoothness; }

    // Null when there is none. "None" tells that a file asked for no mask, against one that said nothing.
    GOSoftMaskDict* GetSoftMask() const;
    bool IsSoftMaskNone() const { return softMaskIsNone_; }
    // The transformation in force when the mask was set; the identity without a mask.
    const GMatrix& GetSoftMaskMatrix() const { return softMaskMatrix_; }
    const GOGraphicsState& GetSoftMaskGraphicsState() const;
    // The mask also learns the graphics state, in which its group is drawn.
    void SetSoftMask(GOSoftMaskDict* mask, const GOGraphicsState& state);
    void SetSoftMaskWithMatrix(GOSoftMaskDict* mask, const GMatrix& matrix);
    void SetSoftMaskMatrix(const GMatrix& matrix);
    void ClearSoftMask();

    GOFunction* GetBlackGeneration() const;
    GOFunction* GetUndercolorRemoval() const;
    void SetBlackGeneration(GOFunction* function);
    void SetUndercolorRemoval(GOFunction* function);

    // None, one for all components, or four, some of which may be null.
    void GetTransferFunctions(GArray<GSharedObject<GOFunction>>& functions) const;
    void SetTransferFunction(GOFunction* function);
    // Lists of other lengths change nothing.
    void SetTransferFunctions(const GArray<GSharedObject<GOFunction>>& functions);

    // A null object when none was set, or when a name stood for it.
    const GAObject& GetHalftone() const { return halftone_; }
    void SetHalftone(const GAObject& halftone);
    void GetHalftonePhase(int32_t& x, int32_t& y) const;
    void SetHalftonePhase(int32_t x, int32_t y);

  private:
    GOTransparencyState(const GOTransparencyState& other, GOCloneStrategy& strategy);

    bool strokeOverprint_ = false;
    bool fillOverprint_ = false;
    bool overprintMode_ = false;
    bool alphaIsShape_ = false;
    bool textKnockout_ = true;
    bool softMaskIsNone_ = false;
    int16_t halftonePhaseX_ = 0;
    int16_t halftonePhaseY_ = 0;
    GNameKey renderingIntent_;
    GNameKey blendMode_;
    std::vector<GNameKey> otherBlendModes_;  // after the first
    double fillAlpha_ = 1;
    double strokeAlpha_ = 1;
    double smoothness_ = -1;
    GSharedObject<GOSoftMaskDict> softMask_;
    GMatrix softMaskMatrix_;
    GSharedObject<GOFunction> blackGeneration_;
    GSharedObject<GOFunction> undercolorRemoval_;
    std::array<GSharedObject<GOFunction>, 4> transfer_;
    GAObject halftone_;
};
