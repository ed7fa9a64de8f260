#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GAObject;
struct GMatrix;
class GOClippingObject;
class GOCloneStrategy;
class GOColor;
class GOColorSpaceResource;
class GOColorState;
class GOColorValue;
class GOFontResource;
class GOFunction;
class GOLineState;
class GOMatrixState;
class GOSoftMaskDict;
class GOTextState;
class GOTransparencyState;

// The graphics state of page content: six counted sub-states that graphics states and elements share until one of them
// changes a value. A copy, such as "q" makes for each saved state, costs six counts; the first change after it copies
// one sub-state.
//
// Getters lend what they return. Setters of a sub-state share the given one; setters of a value first make the
// sub-state this graphics state's own.
class GOGraphicsState {
  public:
    GOGraphicsState();
    GOGraphicsState(const GOGraphicsState& other);
    GOGraphicsState(const GOGraphicsState& other, GOCloneStrategy& strategy);
    GOGraphicsState& operator=(const GOGraphicsState& other);
    ~GOGraphicsState();

    // The state a page starts from. It lives while the object model is started.
    static void CreateDefault();
    static void DestroyDefault();
    static const GOGraphicsState* GetDefault();

    // The clip may be null; the others never are.
    GOClippingObject* GetClipGroup() const;
    GOColorState* GetColorState() const;
    GOTextState* GetTextState() const;
    GOLineState* GetLineState() const;
    GOTransparencyState* GetTransparencyState() const;
    GOMatrixState* GetMatrixState() const;
    void SetClipGroup(GOClippingObject* clip);
    void SetColorState(GOColorState* state);
    void SetTextState(GOTextState* state);
    void SetLineState(GOLineState* state);
    void SetTransparencyState(GOTransparencyState* state);
    void SetMatrixState(GOMatrixState* state);

    // Narrows the clip.
    void AddClip(GOClippingObject& clip);

    const GMatrix& GetMatrix() const;
    void SetMatrix(const GMatrix& matrix);

    const GOColor& GetFillColor() const;
    const GOColor& GetStrokeColor() const;
    void SetFillColor(const GOColor& color);
    void SetFillColorSpace(GOColorSpaceResource* space);
    void SetFillValue(std::unique_ptr<GOColorValue> value);
    void SetStrokeColor(const GOColor& color);
    void SetStrokeColorSpace(GOColorSpaceResource* space);
    void SetStrokeValue(std::unique_ptr<GOColorValue> value);

    double GetCharSpacing() const;
    double GetWordSpacing() const;
    double GetHorizontalScaling() const;
    double GetLeading() const;
    GOFontResource* GetFont() const;
    double GetFontSize() const;
    double GetTextRise() const;
    void SetCharSpacing(double spacing);
    void SetWordSpacing(double spacing);
    void SetHorizontalScaling(double scaling);
    void SetLeading(double leading);
    void SetFont(GOFontResource* font);
    void SetFontSize(double size);
    void SetTextRise(double rise);

    double GetLineWidth() const;
    int32_t GetLineCap() const;
    int32_t GetLineJoin() const;
    const GArray<double>& GetDashArray() const;
    double GetDashPhase() const;
    double GetMiterLimit() const;
    double GetFlatness() const;
    int32_t GetStrokeAdjustment() const;
    bool IsStroked() const;
    bool IsFilled() const;
    int32_t GetFillRule() const;
    bool IsTextStroked() const;
    bool IsTextFilled() const;
    void SetLineWidth(double width);
    void SetLineCap(int32_t cap);
    void SetLineJoin(int32_t join);
    void SetDash(const GArray<double>& array, double phase);
    void SetMiterLimit(double limit);
    void SetFlatness(double flatness);
    void SetStrokeAdjustment(int32_t adjustment);
    void SetStroke(bool stroked);
    void SetFillRule(int32_t rule);
    void SetTextStroke(bool stroked);
    void SetTextFill(int32_t rule);

    bool GetStrokeOverprint() const;
    bool GetFillOverprint() const;
    int32_t GetOverprintMode() const;
    const GBuffer& GetRenderingIntent() const;
    void GetBlendModes(GArray<GBuffer>& names) const;
    double GetFillAlpha() const;
    double GetStrokeAlpha() const;
    bool GetAlphaIsShape() const;
    bool GetTextKnockout() const;
    double GetSmoothness() const;
    GOSoftMaskDict* GetSoftMask() const;
    bool IsSoftMaskNone() const;
    const GMatrix& GetSoftMaskMatrix() const;
    const GOGraphicsState& GetSoftMaskGraphicsState() const;
    GOFunction* GetBlackGeneration() const;
    GOFunction* GetUndercolorRemoval() const;
    void GetTransferFunctions(GArray<GSharedObject<GOFunction>>& functions) const;
    const GAObject& GetHalftone() const;
    void GetHalftonePhase(int32_t& x, int32_t& y) const;
    void SetStrokeOverprint(bool on);
    void SetFillOverprint(bool on);
    void SetOverprintMode(int32_t mode);
    void SetRenderingIntent(const GBuffer& name);
    void SetBlendMode(const GBuffer& name);
    void SetBlendModes(const GArray<GBuffer>& names);
    void SetFillAlpha(double alpha);
    void SetStrokeAlpha(double alpha);
    void SetAlphaIsShape(bool on);
    void SetTextKnockout(bool on);
    void SetSmoothness(double smoothness);
    // Null takes the mask away; ClearSoftMask also notes that it was asked for by name.
    void SetSoftMask(GOSoftMaskDict* mask);
    void ClearSoftMask();
    void SetBlackGeneration(GOFunction* function);
    void SetUndercolorRemoval(GOFunction* function);
    void SetTransferFunction(GOFunction* function);
    void SetTransferFunctions(const GArray<GSharedObject<GOFunction>>& functions);
    void SetHalftone(const GAObject& halftone);
    void SetHalftonePhase(int32_t x, int32_t y);

  private:
    GSharedObject<GOClippingObject> clip_;
    GSharedObject<GOColorState> color_;
    GSharedObject<GOTextState> text_;
    GSharedObject<GOLineState> line_;
    GSharedObject<GOTransparencyState> transparency_;
    GSharedObject<GOMatrixState> matrix_;
};
