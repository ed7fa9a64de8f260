#include "model/content/text/GOTextBase.h"

#include <algorithm>
#include <cmath>

#include "foundation/geometry/GGeometry.h"
#include "model/content/elements/GOContentObject.h"
#include "model/content/paths/GOPath.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOCopyOnWrite.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOTextState.h"
#include "model/content/text/GOTextIterator.h"
#include "model/resources/fonts/GOType0FontResource.h"
#include "visitors/GOVisitor.h"

namespace {

constexpr GOTypeMask GetFontTypeMask() {
    GOTypeMask mask;
    for (auto code = int32_t(GOType::FontResource); code <= int32_t(GOType::Type3FontResource); ++code) {
        mask |= GOType(code);
    }
    return mask;
}

GOType0FontResource* AsComposite(GOFontResource* font) {
    const bool composite = font && font->GetFontType() == GOFontType::Type0;
    return composite ? static_cast<GOType0FontResource*>(font) : nullptr;
}

GMatrix GetFontMatrix(GOFontResource* font) {
    GMatrix matrix;
    if (font) font->GetFontMatrix(matrix);
    return matrix;
}

}  // namespace

GOTextBase::GOTextBase() : imp_(GOTextImp::CloneDefault()), text_(GOGraphicsState::GetDefault()->GetTextState()) {}

GOTextBase::GOTextBase(const GOTextBase& other)
    : imp_(other.imp_->Clone()),
      text_(other.text_),
      bounds_(other.bounds_),
      glyphCount_(other.glyphCount_),
      boundsKnown_(other.boundsKnown_) {}

GOTextBase::GOTextBase(const GOTextBase& other, GOCloneStrategy& strategy)
    : imp_(other.imp_->Clone()), text_(other.text_->Clone(strategy)) {}

GOTextBase::~GOTextBase() = default;

void GOTextBase::ForgetGlyphs() {
    ForgetBounds();
    glyphCount_ = -1;
}

void GOTextBase::AppendRun(const GBuffer& bytes, const GMatrix& matrix) {
    imp_->AppendRun(bytes, matrix);
    ForgetGlyphs();
    Changed();
}

void GOTextBase::SetRun(int32_t index, const GBuffer& bytes) {
    imp_->SetRun(index, bytes);
    ForgetGlyphs();
    Changed();
}

// What is written there is seen only later: whatever was counted must not outlive it.
GBuffer& GOTextBase::GetRunRef(int32_t index) {
    ForgetGlyphs();
    return imp_->GetRunRef(index);
}

void GOTextBase::SetAdjustment(int32_t index, double adjustment) {
    imp_->SetAdjustment(index, adjustment);
    ForgetBounds();
    Changed();
}

void GOTextBase::AddAdjustment(double adjustment) {
    imp_->AddAdjustment(adjustment);
    ForgetBounds();
    Changed();
}

void GOTextBase::InsertAdjustment(int32_t run, int32_t offset, double adjustment) {
    const GBuffer bytes = GetRun(run);
    if (offset <= 0) return SetAdjustment(run, GetAdjustment(run) + adjustment);
    if (offset >= bytes.GetLength()) return SetAdjustment(run + 1, GetAdjustment(run + 1) + adjustment);
    imp_->SetRun(run, bytes.Substring(0, offset));
    imp_->InsertRun(run + 1, bytes.Substring(offset), adjustment);
    ForgetGlyphs();
    Changed();
}

void GOTextBase::SetTextMatrix(const GMatrix& matrix) {
    imp_->SetTextMatrix(matrix);
    ForgetBounds();
    Changed();
}

GOTextState* GOTextBase::GetTextState() const {
    return text_.Get();
}
GOFontResource* GOTextBase::GetFont() const {
    return text_->GetFont();
}
double GOTextBase::GetFontSize() const {
    return text_->GetFontSize();
}
double GOTextBase::GetCharSpacing() const {
    return text_->GetCharSpacing();
}
double GOTextBase::GetWordSpacing() const {
    return text_->GetWordSpacing();
}
double GOTextBase::GetRelativeWordSpacing() const {
    return GetWordSpacing() / GetFontSize();
}
double GOTextBase::GetHorizontalScaling() const {
    return text_->GetHorizontalScaling();
}
double GOTextBase::GetLeading() const {
    return text_->GetLeading();
}
double GOTextBase::GetTextRise() const {
    return text_->GetTextRise();
}

void GOTextBase::SetFont(GOFontResource* font) {
    GOUnshare(text_).SetFont(font);
    ForgetGlyphs();
    Changed();
}

void GOTextBase::SetFontSize(double size) {
    GOUnshare(text_).SetFontSize(size);
    ForgetBounds();
    Changed();
}

void GOTextBase::SetCharSpacing(double spacing) {
    GOUnshare(text_).SetCharSpacing(spacing);
    ForgetBounds();
    Changed();
}

void GOTextBase::SetWordSpacing(double spacing) {
    GOUnshare(text_).SetWordSpacing(spacing);
    ForgetBounds();
    Changed();
}

void GOTextBase::SetHorizontalScaling(double scaling) {
    GOUnshare(text_).SetHorizontalScaling(scaling);
    ForgetBounds();
    Changed();
}

void GOTextBase::SetLeading(double leading) {
    GOUnshare(text_).SetLeading(leading);
    Changed();
}

void GOTextBase::SetTextRise(double rise) {
    GOUnshare(text_).SetTextRise(rise);
    ForgetBounds();
    Changed();
}

double GOTextBase::GetUserFontSize() const {
    const GPoint up = (GetTextMatrix() * GetMatrix()).TransformVector({0, 1});
    return std::hypot(up.x, up.y) * GetFontSize();
}

double GOTextBase::GetUserCapHeight() const {
    GOFontResource* font = GetFont();
    if (!font) return 0;
    const double size = GetFontSize();
    const GMatrix matrix = GetFontMatrix(font) * GMatrix{size, 0, 0, size, 0, 0} * GetTextMatrix() * GetMatrix();
    const GPoint height = matrix.TransformVector({0, font->GetMHeight()});
    return std::hypot(height.x, height.y);
}

void GOTextBase::SetUserFontSize(double size) {
    const double present = GetUserFontSize();
    if (present == 0) return;
    const double scale = size / present;
    SetTextMatrix(GMatrix{scale, 0, 0, scale, 0, 0} * GetTextMatrix());
}

bool GOTextBase::IsVerticalComposite() const {
    GOType0FontResource* font = AsComposite(GetFont());
    return font && font->GetWritingMode() == 1;
}

int32_t GOTextBase::GetGlyphCount() const {
    if (glyphCount_ < 0) {
        int32_t count = 0;
        for (GOTextIterator glyph(*this); glyph.Next();) ++count;
        glyphCount_ = count;
    }
    return glyphCount_;
}

const GOQuadrilateral& GOTextBase::GetQuadrilateral() const {
    if (!boundsKnown_) {
        bounds_ = ComputeQuadrilateral();
        boundsKnown_ = true;
    }
    return bounds_;
}

// The boxes are united where the text's axes are straight, and turned afterwards.
GOQuadrilateral GOTextBase::ComputeQuadrilateral() const {
    const GMatrix& start = GetTextMatrix();
    const GMatrix straighten = start.GetInverse();
    const GMatrix fontMatrix = GetFontMatrix(GetFont());
    GRect bounds;
    for (GOTextIterator glyph(*this); glyph.Next();) {
        GRect box = glyph.GetGlyphBox();
        if (GOIsEmpty(box)) continue;
        box.Transform(fontMatrix);
        box.Transform(glyph.GetGlyphMatrix() * straighten);
        GOAddRect(bounds, box);
    }
    if (GOIsEmpty(bounds)) return GOQuadrilateral();
    GOQuadrilateral turned(bounds);
    turned.Transform(start);
    turned.Transform(GetMatrix());
    return turned;
}

void GOTextBase::GetBounds(GRect& bounds, int32_t space) const {
    bounds = GRect();
    GOQuadrilateral corners = GetQuadrilateral();
    if (corners == GOQuadrilateral()) return;
    corners.TransformToSpace(space);
    corners.GetBoundingBox(bounds);
}

bool GOTextBase::GetBaseline(GPoint& start, GPoint& end) const {
    const GMatrix fontMatrix = GetFontMatrix(GetFont());
    GOType0FontResource* vertical = IsVerticalComposite() ? AsComposite(GetFont()) : nullptr;
    bool found = false;
    for (GOTextIterator glyph(*this); glyph.Next(); found = true) {
        const GMatrix toContent = glyph.GetGlyphMatrix() * GetMatrix();
        GPoint origin{fontMatrix.e, fontMatrix.f};
        GPoint next{origin.x + glyph.GetGlyphWidth(), origin.y};
        if (vertical) {
            GCharCode code;
            GBuffer bytes;
            glyph.GetCharCode(code);
            code.ToBuffer(bytes);
            int32_t cid = 0;
            vertical->ReadCode(bytes, 0, code, cid);
            GPoint hook;
            vertical->GetPositionVector(cid, hook.x, hook.y);
            origin = fontMatrix.Transform(hook);
            next = fontMatrix.Transform({hook.x, hook.y + vertical->GetVerticalDisplacement(cid)});
        }
        if (!found) start = toContent.Transform(origin);
        end = toContent.Transform(next);
    }
    return found;
}

bool GOTextBase::IntersectsQuadrilateralEx(const GOQuadrilateral& area, bool clip) const {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    GOTextBase::GetGraphicsState(state);
    if (clip && GetOwnerObject()->IsKindOf(GOType::ClipText)) state.SetFillRule(kNonZero);
    return HitsGlyph(area, state);
}

bool GOTextBase::HitsGlyph(const GOQuadrilateral& area, const GOGraphicsState& state) const {
    GRect areaBox;
    area.GetBoundingBox(areaBox);
    const GPoint outline[] = {area[0], area[1], area[2], area[3], area[0]};
    const GMatrix fontMatrix = GetFontMatrix(GetFont());
    for (GOTextIterator glyph(*this); glyph.Next();) {
        const GMatrix matrix = fontMatrix * glyph.GetGlyphMatrix();
        if (const GPathData* shape = glyph.GetGlyphOutline()) {
            if (GOPath(state, *shape, matrix).IntersectsRect(areaBox, kContentSpace)) return true;
            continue;
        }
        GRect box = glyph.GetGlyphBox();
        box.Transform(matrix * GetMatrix());
        if (area.ContainsRect(box) || GPolylineIntersectsRect(outline, 5, box.x0, box.y0, box.x1, box.y1)) return true;
    }
    return false;
}

GBuffer GOTextBase::GetAllBytes() const {
    GBuffer bytes;
    for (int32_t run = 0; run < GetRunCount(); ++run) bytes += GetRun(run);
    return bytes;
}

void GOTextBase::SetGraphicsState(const GOGraphicsState& state) {
    text_ = state.GetTextState();
    ForgetGlyphs();
}

void GOTextBase::GetGraphicsState(GOGraphicsState& state) const {
    state.SetTextState(text_.Get());
    state.SetMatrix(GetMatrix());
}

void GOTextBase::AcceptFont(GOVisitor& visitor) {
    static constexpr GOTypeMask fonts = GetFontTypeMask();
    if (!visitor.GetProcessingStrategy().WantsClass(fonts)) return;
    if (auto font = GOProcessResource(GetFont(), IsSelected(), visitor)) {
        SetFont(static_cast<GOFontResource*>(font.Get()));
    }
}
