#include "model/content/state/GOGraphicsState.h"

#include "colour/spaces/GOColor.h"
#include "colour/spaces/functions/GOFunction.h"
#include "model/content/clips/GOClippingObject.h"
#include "model/content/parsing/GOClipBuilder.h"
#include "model/content/state/GOCopyOnWrite.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOMatrixState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/content/state/GOTextState.h"
#include "model/content/state/GOTransparencyState.h"

namespace {

GOGraphicsState* theDefault = nullptr;

}  // namespace

GOGraphicsState::GOGraphicsState()
    : color_(GMakeShared<GOColorState>()),
      text_(GMakeShared<GOTextState>()),
      line_(GMakeShared<GOLineState>()),
      transparency_(GMakeShared<GOTransparencyState>()),
      matrix_(GMakeShared<GOMatrixState>()) {}

GOGraphicsState::GOGraphicsState(const GOGraphicsState& other) = default;
GOGraphicsState& GOGraphicsState::operator=(const GOGraphicsState& other) = default;
GOGraphicsState::~GOGraphicsState() = default;

GOGraphicsState::GOGraphicsState(const GOGraphicsState& other, GOCloneStrategy& strategy)
    : clip_(strategy.CloneObject(other.clip_.Get())),
      color_(other.color_->Clone(strategy)),
      text_(other.text_->Clone(strategy)),
      line_(other.line_),
      transparency_(other.transparency_->Clone(strategy)),
      matrix_(other.matrix_) {}

void GOGraphicsState::CreateDefault() {
    if (!theDefault) theDefault = new GOGraphicsState;
}

void GOGraphicsState::DestroyDefault() {
    delete std::exchange(theDefault, nullptr);
}

const GOGraphicsState* GOGraphicsState::GetDefault() {
    return theDefault;
}

GOClippingObject* GOGraphicsState::GetClipGroup() const {
    return clip_.Get();
}
GOColorState* GOGraphicsState::GetColorState() const {
    return color_.Get();
}
GOTextState* GOGraphicsState::GetTextState() const {
    return text_.Get();
}
GOLineState* GOGraphicsState::GetLineState() const {
    return line_.Get();
}
GOTransparencyState* GOGraphicsState::GetTransparencyState() const {
    return transparency_.Get();
}
GOMatrixState* GOGraphicsState::GetMatrixState() const {
    return matrix_.Get();
}
void GOGraphicsState::SetClipGroup(GOClippingObject* clip) {
    clip_ = clip;
}
void GOGraphicsState::SetColorState(GOColorState* state) {
    color_ = state;
}
void GOGraphicsState::SetTextState(GOTextState* state) {
    text_ = state;
}
void GOGraphicsState::SetLineState(GOLineState* state) {
    line_ = state;
}
void GOGraphicsState::SetTransparencyState(GOTransparencyState* state) {
    transparency_ = state;
}
void GOGraphicsState::SetMatrixState(GOMatrixState* state) {
    matrix_ = state;
}

void GOGraphicsState::AddClip(GOClippingObject& clip) {
    GOAddClip(clip_, clip, clip_ ? clip_->GetParent() : nullptr);
}

const GMatrix& GOGraphicsState::GetMatrix() const {
    return matrix_->matrix;
}

void GOGraphicsState::SetMatrix(const GMatrix& matrix) {
    GOUnshare(matrix_).matrix = matrix;
}

const GOColor& GOGraphicsState::GetFillColor() const {
    return color_->GetFillColor();
}
const GOColor& GOGraphicsState::GetStrokeColor() const {
    return color_->GetStrokeColor();
}

void GOGraphicsState::SetFillColor(const GOColor& color) {
    GOUnshare(color_).SetFillColor(color);
}
void GOGraphicsState::SetFillColorSpace(GOColorSpaceResource* space) {
    GOUnshare(color_).SetFillColorSpace(space);
}
void GOGraphicsState::SetFillValue(std::unique_ptr<GOColorValue> value) {
    GOUnshare(color_).SetFillValue(std::move(value));
}
void GOGraphicsState::SetStrokeColor(const GOColor& color) {
    GOUnshare(color_).SetStrokeColor(color);
}
void GOGraphicsState::SetStrokeColorSpace(GOColorSpaceResource* space) {
    GOUnshare(color_).SetStrokeColorSpace(space);
}
void GOGraphicsState::SetStrokeValue(std::unique_ptr<GOColorValue> value) {
    GOUnshare(color_).SetStrokeValue(std::move(value));
}

double GOGraphicsState::GetCharSpacing() const {
    return text_->GetCharSpacing();
}
double GOGraphicsState::GetWordSpacing() const {
    return text_->GetWordSpacing();
}
double GOGraphicsState::GetHorizontalScaling() const {
    return text_->GetHorizontalScaling();
}
double GOGraphicsState::GetLeading() const {
    return text_->GetLeading();
}
GOFontResource* GOGraphicsState::GetFont() const {
    return text_->GetFont();
}
double GOGraphicsState::GetFontSize() const {
    return text_->GetFontSize();
}
double GOGraphicsState::GetTextRise() const {
    return text_->GetTextRise();
}

void GOGraphicsState::SetCharSpacing(double spacing) {
    GOUnshare(text_).SetCharSpacing(spacing);
}
void GOGraphicsState::SetWordSpacing(double spacing) {
    GOUnshare(text_).SetWordSpacing(spacing);
}
void GOGraphicsState::SetHorizontalScaling(double scaling) {
    GOUnshare(text_).SetHorizontalScaling(scaling);
}
void GOGraphicsState::SetLeading(double leading) {
    GOUnshare(text_).SetLeading(leading);
}
void GOGraphicsState::SetFont(GOFontResource* font) {
    GOUnshare(text_).SetFont(font);
}
void GOGraphicsState::SetFontSize(double size) {
    GOUnshare(text_).SetFontSize(size);
}
void GOGraphicsState::SetTextRise(double rise) {
    GOUnshare(text_).SetTextRise(rise);
}

double GOGraphicsState::GetLineWidth() const {
    return line_->GetLineWidth();
}
int32_t GOGraphicsState::GetLineCap() const {
    return line_->GetLineCap();
}
int32_t GOGraphicsState::GetLineJoin() const {
    return line_->GetLineJoin();
}
const GArray<double>& GOGraphicsState::GetDashArray() const {
    return line_->GetDashArray();
}
double GOGraphicsState::GetDashPhase() const {
    return line_->GetDashPhase();
}
double GOGraphicsState::GetMiterLimit() const {
    return line_->GetMiterLimit();
}
double GOGraphicsState::GetFlatness() const {
    return line_->GetFlatness();
}
int32_t GOGraphicsState::GetStrokeAdjustment() const {
    return line_->GetStrokeAdjustment();
}
bool GOGraphicsState::IsStroked() const {
    return line_->IsStroked();
}
bool GOGraphicsState::IsFilled() const {
    return line_->IsFilled();
}
int32_t GOGraphicsState::GetFillRule() const {
    return line_->GetFillRule();
}
bool GOGraphicsState::IsTextStroked() const {
    return line_->IsTextStroked();
}
bool GOGraphicsState::IsTextFilled() const {
    return line_->IsTextFilled();
}

void GOGraphicsState::SetLineWidth(double width) {
    GOUnshare(line_).SetLineWidth(width);
}
void GOGraphicsState::SetLineCap(int32_t cap) {
    GOUnshare(line_).SetLineCap(cap);
}
void GOGraphicsState::SetLineJoin(int32_t join) {
    GOUnshare(line_).SetLineJoin(join);
}
void GOGraphicsState::SetDash(const GArray<double>& array, double phase) {
    GOUnshare(line_).SetDash(array, phase);
}
void GOGraphicsState::SetMiterLimit(double limit) {
    GOUnshare(line_).SetMiterLimit(limit);
}
void GOGraphicsState::SetFlatness(double flatness) {
    GOUnshare(line_).SetFlatness(flatness);
}
void GOGraphicsState::SetStrokeAdjustment(int32_t adjustment) {
    GOUnshare(line_).SetStrokeAdjustment(adjustment);
}
void GOGraphicsState::SetStroke(bool stroked) {
    GOUnshare(line_).SetStroke(stroked);
}
void GOGraphicsState::SetFillRule(int32_t rule) {
    GOUnshare(line_).SetFillRule(rule);
}
void GOGraphicsState::SetTextStroke(bool stroked) {
    GOUnshare(line_).SetTextStroke(stroked);
}
void GOGraphicsState::SetTextFill(int32_t rule) {
    GOUnshare(line_).SetTextFill(rule);
}

bool GOGraphicsState::GetStrokeOverprint() const {
    return transparency_->GetStrokeOverprint();
}
bool GOGraphicsState::GetFillOverprint() const {
    return transparency_->GetFillOverprint();
}
int32_t GOGraphicsState::GetOverprintMode() const {
    return transparency_->GetOverprintMode();
}
const GBuffer& GOGraphicsState::GetRenderingIntent() const {
    return transparency_->GetRenderingIntent();
}
void GOGraphicsState::GetBlendModes(GArray<GBuffer>& names) const {
    transparency_->GetBlendModes(names);
}
double GOGraphicsState::GetFillAlpha() const {
    return transparency_->GetFillAlpha();
}
double GOGraphicsState::GetStrokeAlpha() const {
    return transparency_->GetStrokeAlpha();
}
bool GOGraphicsState::GetAlphaIsShape() const {
    return transparency_->GetAlphaIsShape();
}
bool GOGraphicsState::GetTextKnockout() const {
    return transparency_->GetTextKnockout();
}
double GOGraphicsState::GetSmoothness() const {
    return transparency_->GetSmoothness();
}
GOSoftMaskDict* GOGraphicsState::GetSoftMask() const {
    return transparency_->GetSoftMask();
}
bool GOGraphicsState::IsSoftMaskNone() const {
    return transparency_->IsSoftMaskNone();
}
const GMatrix& GOGraphicsState::GetSoftMaskMatrix() const {
    return transparency_->GetSoftMaskMatrix();
}
const GOGraphicsState& GOGraphicsState::GetSoftMaskGraphicsState() const {
    return transparency_->GetSoftMaskGraphicsState();
}
GOFunction* GOGraphicsState::GetBlackGeneration() const {
    return transparency_->GetBlackGeneration();
}
GOFunction* GOGraphicsState::GetUndercolorRemoval() const {
    return transparency_->GetUndercolorRemoval();
}
void GOGraphicsState::GetTransferFunctions(GArray<GSharedObject<GOFunction>>& functions) const {
    transparency_->GetTransferFunctions(functions);
}
const GAObject& GOGraphicsState::GetHalftone() const {
    return transparency_->GetHalftone();
}
void GOGraphicsState::GetHalftonePhase(int32_t& x, int32_t& y) const {
    transparency_->GetHalftonePhase(x, y);
}

void GOGraphicsState::SetStrokeOverprint(bool on) {
    GOUnshare(transparency_).SetStrokeOverprint(on);
}
void GOGraphicsState::SetFillOverprint(bool on) {
    GOUnshare(transparency_).SetFillOverprint(on);
}
void GOGraphicsState::SetOverprintMode(int32_t mode) {
    GOUnshare(transparency_).SetOverprintMode(mode);
}
void GOGraphicsState::SetRenderingIntent(const GBuffer& name) {
    GOUnshare(transparency_).SetRenderingIntent(name);
}
void GOGraphicsState::SetBlendMode(const GBuffer& name) {
    GOUnshare(transparency_).SetBlendMode(name);
}
void GOGraphicsState::SetBlendModes(const GArray<GBuffer>& names) {
    GOUnshare(transparency_).SetBlendModes(names);
}
void GOGraphicsState::SetFillAlpha(double alpha) {
    GOUnshare(transparency_).SetFillAlpha(alpha);
}
void GOGraphicsState::SetStrokeAlpha(double alpha) {
    GOUnshare(transparency_).SetStrokeAlpha(alpha);
}
void GOGraphicsState::SetAlphaIsShape(bool on) {
    GOUnshare(transparency_).SetAlphaIsShape(on);
}
void GOGraphicsState::SetTextKnockout(bool on) {
    GOUnshare(transparency_).SetTextKnockout(on);
}
void GOGraphicsState::SetSmoothness(double smoothness) {
    GOUnshare(transparency_).SetSmoothness(smoothness);
}
void GOGraphicsState::SetSoftMask(GOSoftMaskDict* mask) {
    GOUnshare(transparency_).SetSoftMask(mask, *this);
}
void GOGraphicsState::ClearSoftMask() {
    GOUnshare(transparency_).ClearSoftMask();
}
void GOGraphicsState::SetBlackGeneration(GOFunction* function) {
    GOUnshare(transparency_).SetBlackGeneration(function);
}
void GOGraphicsState::SetUndercolorRemoval(GOFunction* function) {
    GOUnshare(transparency_).SetUndercolorRemoval(function);
}
void GOGraphicsState::SetTransferFunction(GOFunction* function) {
    GOUnshare(transparency_).SetTransferFunction(function);
}
void GOGraphicsState::SetTransferFunctions(const GArray<GSharedObject<GOFunction>>& functions) {
    GOUnshare(transparency_).SetTransferFunctions(functions);
}
void GOGraphicsState::SetHalftone(const GAObject& halftone) {
    GOUnshare(transparency_).SetHalftone(halftone);
}
void GOGraphicsState::SetHalftonePhase(int32_t x, int32_t y) {
    GOUnshare(transparency_).SetHalftonePhase(x, y);
}
