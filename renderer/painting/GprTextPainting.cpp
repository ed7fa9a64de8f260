// Text.
//
// Nearly all text is filled with one colour. Its glyphs are united into one mask and painted at once, which is also
// what text knockout means: no place of a text is painted twice. Only text that strokes, or fills with something else
// than a plain colour, or wants its glyphs to overlap, is painted glyph by glyph.

#include "foundation/encodings/GCharCode.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GOTextIterator.h"
#include "model/resources/fonts/GOFontResource.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/coverage/GprOutlines.h"
#include "renderer/painting/GprObjectBlender.h"

namespace {

// Names a code of up to three bytes; longer ones only occur in fonts with strange encodings.
bool PackCode(const GCharCode& code, uint32_t& packed) {
    packed = 1u << 8 * std::min(code.GetLength(), 3) | code.GetValue();
    return code.GetLength() <= 3;
}

bool HasPlainFill(const GOText& text) {
    const GOColorSpaceResource* space = text.GetFillColor().GetColorSpace();
    return space && space->IsUniform();
}

struct GlyphMasks {
    GprMask fill, stroke;
};

// Leaves to each glyph what no later one paints.
void KnockOut(std::vector<GlyphMasks>& glyphs, const GprPixelRect& area, GprCoverageSum& later) {
    later.Begin(area);
    for (auto glyph = glyphs.rbegin(); glyph != glyphs.rend(); ++glyph) {
        const GlyphMasks whole = *glyph;
        *glyph = {GMakeShared<GprScanlines>(), GMakeShared<GprScanlines>()};
        later.Subtract(*whole.fill, *glyph->fill);
        later.Subtract(*whole.stroke, *glyph->stroke);
        later.Add(*whole.fill, 0, 0);
        later.Add(*whole.stroke, 0, 0);
    }
    GprScanlines all;
    later.Take(all);
}

}  // namespace

bool GprObjectBlender::ShowsOverlaps(const GOText& text) const {
    GArray<GBuffer> modes;
    text.GetBlendModes(modes);
    return text.GetFillAlpha() != 1 || (text.IsTextStroked() && text.GetStrokeAlpha() != 1) || text.GetSoftMask() ||
           formMask_.softMask || GprBlendModeFromNames(modes) != GprBlendMode::Normal;
}

void GprObjectBlender::VisitText(GOText& text) {
    if (!IsPainted(text) || (!text.IsTextFilled() && !text.IsTextStroked())) return;
    if (text.GetFont() && text.GetFont()->IsKindOf(GOType::Type3FontResource)) return PaintType3Text(text);
    const bool overlaps = !text.GetTextKnockout() && ShowsOverlaps(text);
    if (text.IsTextStroked() || overlaps || !HasPlainFill(text)) return PaintGlyphByGlyph(text);
    PaintGlyphsAtOnce(text);
}

void GprObjectBlender::PaintGlyphsAtOnce(GOText& text) {
    const GMatrix matrix = GetDeviceMatrix(text);
    tools_.glyphs.Begin(area_);
    for (GOTextIterator glyph(text); glyph.Next();) {
        int32_t dx = 0, dy = 0;
        if (const GprScanlines* mask = GetGlyphMask(text, glyph, matrix, dx, dy)) tools_.glyphs.Add(*mask, dx, dy);
    }
    PaintGatheredGlyphs(text);
}

void GprObjectBlender::PaintGatheredGlyphs(GOText& text) {
    tools_.glyphs.Take(*fill_);
    stroke_->Clear();
    CompositeElement(text, fill_, stroke_);
}

const GprScanlines* GprObjectBlender::GetGlyphMask(const GOTextBase& text, GOTextIterator& glyph, const GMatrix& matrix,
                                                   int32_t& dx, int32_t& dy) {
    GOFontResource* font = text.GetFont();
    if (!font) return nullptr;
    GMatrix fontMatrix{0.001, 0, 0, 0.001, 0, 0};
    font->GetFontMatrix(fontMatrix);
    const GMatrix toDevice = fontMatrix * glyph.GetGlyphMatrix() * matrix;

    GCharCode code;
    glyph.GetCharCode(code);
    uint32_t packed = 0;
    GprGlyphCache::Place place;
    const bool hasPlace = PackCode(code, packed) && GprGlyphCache::Locate(*font, packed, toDevice, place);
    if (const GprMask known = hasPlace ? tools_.glyphCache.Find(place) : nullptr) {
        dx = place.x, dy = place.y;
        return known.Get();  // the cache keeps it
    }

    GprPathStorage outline(GprScaleOf(matrix));
    GprAppendGlyphOutline(text, glyph, tools_.tolerateMissingGlyphs, outline);
    // The outline stands where the glyph does; a kept mask stands at the origin.
    GMatrix atOrigin = matrix;
    atOrigin.e += place.matrix.e - toDevice.e, atOrigin.f += place.matrix.f - toDevice.f;
    const GRect bounds = outline.GetBounds(atOrigin);
    if (!hasPlace || !GprGlyphCache::Keeps(bounds)) {
        GprFillGlyph(tools_.rasterizer, outline, matrix, area_, scratch_);
        return &scratch_;
    }
    dx = place.x, dy = place.y;
    GprFillGlyph(tools_.rasterizer, outline, atOrigin, GprPixelRectAround(bounds), scratch_);
    return &(tools_.glyphCache.Add(*font, place) = scratch_);  // the copy takes no more memory than it needs
}

void GprObjectBlender::PaintGlyphByGlyph(GOText& text) {
    const GMatrix matrix = GetDeviceMatrix(text);
    const double scale = GprScaleOf(matrix);
    std::vector<GlyphMasks> masks;
    for (GOTextIterator glyph(text); glyph.Next();) {
        GprPathStorage outline(scale);
        GprAppendGlyphOutline(text, glyph, tools_.tolerateMissingGlyphs, outline);
        GprMask fill = GMakeShared<GprScanlines>(), stroke = GMakeShared<GprScanlines>();
        if (text.IsTextFilled()) GprFillGlyph(tools_.rasterizer, outline, matrix, area_, *fill);
        if (text.IsTextStroked()) StrokeOutline(text, outline, matrix, 0, *stroke);
        if (!fill->IsEmpty() || !stroke->IsEmpty()) masks.push_back({std::move(fill), std::move(stroke)});
    }
    if (text.GetTextKnockout() && ShowsOverlaps(text)) KnockOut(masks, area_, tools_.glyphs);
    for (const auto& [fill, stroke] : masks) CompositeElement(text, fill, stroke);
}
