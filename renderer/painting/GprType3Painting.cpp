// Text in fonts whose glyphs are page content.
//
// Most such glyphs take the text's colour: scanned letters, or those of old typesetting programs. What one of them
// covers is kept as a mask, and the masks of a text are painted at once. A glyph with colours of its own is painted
// like a group.

#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/encodings/GCharCode.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GOTextIterator.h"
#include "model/resources/fonts/GOType3FontResource.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"

namespace {

struct PlacedMask {
    GprMask mask;
    int32_t dx = 0, dy = 0;
};

// What a raster covers, in place of its colours.
void MakeMask(const GprRaster& raster, GprScanlines& out) {
    const GprPixelRect& rect = raster.GetRect();
    GprScanlines::RowWriter writer(out);
    for (int32_t y = rect.y0; y < rect.y1; ++y) {
        for (int32_t x = rect.x0; x < rect.x1; ++x) {
            const size_t pixel = raster.IndexOf(x, y);
            const long cover = std::lround(255 * raster.Shape()[pixel] * raster.Opacity()[pixel]);
            if (cover > 0) writer.add_cell(x, static_cast<unsigned>(cover));
        }
        writer.finalize(y);
    }
    out.UpdateBounds();
}

}  // namespace

// Glyphs may hold text themselves, so all masks are made before the first one is added.
void GprObjectBlender::PaintType3Text(GOText& text) {
    auto& font = static_cast<GOType3FontResource&>(*text.GetFont());
    GMatrix fontMatrix;
    font.GetFontMatrix(fontMatrix);
    const double em = 1 / GprScaleOf(fontMatrix);
    const GMatrix matrix = GetDeviceMatrix(text);
    std::vector<PlacedMask> masks;
    std::unique_ptr<GprRaster> knockout;  // holds the glyphs with colours of their own, where they replace each other
    for (GOTextIterator glyph(text); glyph.Next();) {
        GCharCode code;
        glyph.GetCharCode(code);
        GOType3GlyphContent* content = font.GetGlyphContent(static_cast<uint8_t>(code.GetValue()));
        if (!content) continue;
        const GMatrix toDevice = fontMatrix * glyph.GetGlyphMatrix() * matrix;
        if (content->HasOwnColors()) {
            if (!knockout && text.GetGlyphCount() > 1 && KnocksOutGlyphs(text)) knockout = BeginKnockout(text);
            PaintColoredGlyph(text, *content, toDevice, knockout ? *knockout : *target_);
            continue;
        }
        GprGlyphCache::Place place;
        if (!tools_.glyphCache.Locate(font, code.GetValue(), toDevice, place, em)) {
            if (const auto raster = PaintGlyphContent(*content, toDevice, area_)) {
                masks.push_back({GMakeShared<GprScanlines>()});
                MakeMask(*raster, *masks.back().mask);
            }
            continue;
        }
        GprMask mask = tools_.glyphCache.Find(place);
        if (!mask) {
            const auto raster = PaintGlyphContent(*content, place.matrix, {-256, -256, 256, 256});
            mask = &tools_.glyphCache.Add(font, place);
            if (raster) MakeMask(*raster, *mask);
        }
        masks.push_back({std::move(mask), place.x, place.y});
    }
    if (knockout) target_->CompositeRaster(*knockout, GprPaintSettings(), {}, GprBlendMode::Normal, {});
    tools_.glyphs.Begin(area_);
    for (const PlacedMask& placed : masks) tools_.glyphs.Add(*placed.mask, placed.dx, placed.dy);
    PaintGatheredGlyphs(text);
}

std::unique_ptr<GprRaster> GprObjectBlender::BeginKnockout(const GOText& text) {
    GprColorContext context = context_.Plain();
    context.backdrop = context_.knockout ? context_.backdrop : target_.get();
    context.knockout = true;
    const GprMask clip = clips_->GetClipMask(text.GetClipGroup());
    auto raster = std::make_unique<GprRaster>(GprIntersectRects(clip->GetBounds(), target_->GetRect()), context);
    GWorkBudget::SpendPixels(static_cast<int64_t>(raster->GetPixelCount()));
    return raster;
}

void GprObjectBlender::PaintColoredGlyph(GOText& text, GOType3GlyphContent& glyph, const GMatrix& toDevice,
                                         GprRaster& target) {
    const GprMask clip = clips_->GetClipMask(text.GetClipGroup());
    const auto raster = PaintGlyphContent(glyph, toDevice, clip->GetBounds());
    if (!raster) return;
    Composition how = CompositionOf(text, text.GetFillAlpha(), false);
    ApplySoftMask(text, how.params);
    GprMask box = GMakeShared<GprScanlines>();
    box->SetFullRectangle(raster->GetRect());
    target.CompositeRasterThroughMask(*GprIntersectMasks(box, clip), *raster, GprPaintSettings(text, true), how.params,
                                      how.mode, {});
}

// Null for a glyph that paints nothing in the area.
std::unique_ptr<GprRaster> GprObjectBlender::PaintGlyphContent(GOType3GlyphContent& glyph, const GMatrix& toDevice,
                                                               const GprPixelRect& area) {
    GDepthGuard guard(tools_.depth, kMaxNestedForms);
    if (!guard) return nullptr;
    const GOType3GlyphUse use(glyph);
    GRect bounds = glyph.GetContentBounds();
    bounds.Transform(toDevice);
    const GprPixelRect box = GprIntersectRects(GprPixelRectAround(bounds), area);
    if (box.IsEmpty()) return nullptr;
    GWorkBudget::SpendPixels(int64_t{box.Width()} * box.Height());
    // The glyph has a space of its own, whatever the context of the text.
    const GMatrix context = GOProcessingContext::GetPageLevelMatrix().GetInverse() * toDevice;
    GprObjectBlender child(context, box, context_.Plain(), tools_);
    child.paintUnselected_ = true;
    glyph.Accept(child);
    return child.TakeRaster();
}
