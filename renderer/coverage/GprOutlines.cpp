#include "renderer/coverage/GprOutlines.h"

#include <cmath>

#include "model/content/elements/GOPaintedElement.h"
#include "model/content/paths/GOPathBase.h"
#include "model/content/paths/GOSubPath.h"
#include "model/content/text/GOTextBase.h"
#include "model/content/text/GOTextIterator.h"
#include "model/resources/fonts/GOFontResource.h"
#include "renderer/GprDamage.h"
#include "renderer/GprModule.h"

namespace {

GMatrix FontMatrixOf(const GOTextBase& text) {
    GMatrix matrix{0.001, 0, 0, 0.001, 0, 0};
    if (GOFontResource* font = text.GetFont()) font->GetFontMatrix(matrix);
    return matrix;
}

void AppendGlyphFrame(const GRect& box, const GMatrix& matrix, GprPathStorage& out) {
    const double border = 0.1 * (box.x1 - box.x0);
    if (!std::isfinite(border + box.y0 + box.y1)) return;
    GPathData frame;
    frame.AppendRect({box.x0 + border, box.y0, box.x1 - border, box.y1});
    // The other way round, so that it is a hole.
    frame.AppendRect({box.x1 - 2 * border, box.y0 + border, box.x0 + 2 * border, box.y1 - border});
    GprAppendPathData(frame, &matrix, out);
}

}  // namespace

void GprAppendSubPaths(const GOPathBase& path, GprPathStorage& out) {
    for (int32_t i = 0; i < path.GetSubPathCount(); ++i) {
        GprAppendPathData(path.GetSubPath(i)->GetPathData(), nullptr, out);
    }
}

void GprAppendClipTextOutlines(const GOTextBase& text, GprPathStorage& out) {
    const GMatrix fontMatrix = FontMatrixOf(text);
    for (GOTextIterator glyph(text); glyph.Next();) {
        const GMatrix matrix = fontMatrix * glyph.GetGlyphMatrix();
        if (const GPathData* outline = glyph.GetGlyphOutline()) GprAppendPathData(*outline, &matrix, out);
    }
}

void GprAppendGlyphOutline(const GOTextBase& text, GOTextIterator& glyph, bool tolerateMissing, GprPathStorage& out) {
    const GMatrix matrix = FontMatrixOf(text) * glyph.GetGlyphMatrix();
    const GPathData* outline = nullptr;
    try {
        outline = glyph.GetGlyphOutline();
    } catch (const GException& failure) {
        if (!tolerateMissing) throw;
        GprPassOnUnlessDamage(failure);
    }
    if (outline) return GprAppendPathData(*outline, &matrix, out);
    if (!tolerateMissing) throw GprSimpleException(kGprMissingGlyphs);
    AppendGlyphFrame(glyph.GetGlyphBox(), matrix, out);
}

GprStrokeStyle GprStrokeStyleOf(const GOPaintedElement& element) {
    GprStrokeStyle style;
    style.width = element.GetLineWidth();
    style.cap = element.GetLineCap();
    style.join = element.GetLineJoin();
    style.miterLimit = element.GetMiterLimit();
    const GArray<double>& dashes = element.GetDashArray();
    style.dashes.assign(dashes.begin(), dashes.end());
    style.dashPhase = element.GetDashPhase();
    return style;
}
