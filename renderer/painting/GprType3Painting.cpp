// Text in fonts whose glyphs are page content.
//
// Most such glyphs take the text's colour: scanned letters, or those of old typesetting programs. What one of them
// covers is kept as a mask, and the masks of a text are painted at once. A glyph with colours of its own is painted
// like a group, in which whatever has none takes the text's.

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

// What a raster covers, in place of its colours.
void MakeMask(const GprRaster& raster, GprScanlines& out) {
    const GprPixelRect& rect = raster.GetRect();
    GprScanline writer(out);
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

GRect GetBounds(GOType3GlyphContent& glyph, const GMatrix& toDevice) {
    const GOType3GlyphUse use(glyph);
    GRect bounds = glyph.GetContentBounds();
    bounds.Transform(toDevice);
    return bounds;
}

// Two rasters change places for as long as it lives.
class ExchangedRasters {
  public:
    ExchangedRasters(std::unique_ptr<GprRaster>& a, std::unique_ptr<GprRaster>& b) : a_(a), b_(b) { a_.swap(b_); }
    ~ExchangedRasters() { a_.swap(b_); }
    ExchangedRasters(const ExchangedRasters&) = delete;

  private:
    std::unique_ptr<GprRaster>&a_, &b_;
};

}  // namespace

void GprObjectBlender::PaintType3Text(GOText& text) {
    auto& font = static_cast<GOType3FontResource&>(*text.GetFont());
    GMatrix fontMatrix;
    font.GetFontMatrix(fontMatrix);
    const GMatrix matrix = GetDeviceMatrix(text);
    const bool showsOverlaps = text.GetGlyphCount() > 1 && ShowsOverlaps(text);
    const bool knocksOut = showsOverlaps && text.GetTextKnockout();
    std::vector<PlacedMask> masks;
    std::unique_ptr<GprRaster> knockout;  // where glyphs replace each other and some have colours of their own
    for (GOTextIterator glyph(text); glyph.Next();) {
        GCharCode code;
        glyph.GetCharCode(code);
        GOType3GlyphContent* content = font.GetGlyphContent(static_cast<uint8_t>(code.GetValue()));
        if (!content) continue;
        const GMatrix toDevice = fontMatrix * glyph.GetGlyphMatrix() * matrix;
        if (auto placed = GetType3Mask(font, code.GetValue(), *content, toDevice)) {
            if (placed->mask) masks.push_back(std::move(*placed));
            if (showsOverlaps && !knocksOut) PaintType3Masks(text, masks, target_);
            continue;
        }
        if (knocksOut && !knockout) knockout = BeginKnockout(text);
        std::unique_ptr<GprRaster>& target = knockout ? knockout : target_;
        PaintType3Masks(text, masks, target);
        PaintColoredGlyph(text, *content, toDevice, *target);
    }
    PaintType3Masks(text, masks, knockout ? knockout : target_);
    if (knockout) target_->CompositeRaster(*knockout, GprPaintSettings(), {}, GprBlendMode::Normal, {});
}

std::optional<GprObjectBlender::PlacedMask> GprObjectBlender::GetType3Mask(GOFontResource& font, uint32_t code,
                                                                           GOType3GlyphContent& glyph,
                                                                           const GMatrix& toDevice) {
    GprGlyphCache::Place place;
    const bool hasPlace = GprGlyphCache::Locate(font, code, toDevice, place);
    if (GprMask known = hasPlace ? tools_.glyphCache.Find(place) : nullptr) {
        return PlacedMask{std::move(known), place.x, place.y};
    }
    if (glyph.HasOwnColors()) return std::nullopt;

    const GRect bounds = GetBounds(glyph, place.matrix);
    if (hasPlace && GprGlyphCache::Keeps(bounds)) {
        const auto raster = PaintType3Glyph(glyph, place.matrix, GprPixelRectAround(bounds), context_.Plain(), {});
        PlacedMask placed{GprMask(&tools_.glyphCache.Add(font, place)), place.x, place.y};
        if (raster) MakeMask(*raster, *placed.mask);
        return placed;
    }
    const GprPixelRect box = GprIntersectRects(GprPixelRectAround(GetBounds(glyph, toDevice)), area_);
    const auto raster = PaintType3Glyph(glyph, toDevice, box, context_.Plain(), {});
    if (!raster) return PlacedMask();
    PlacedMask placed{GMakeShared<GprScanlines>()};
    MakeMask(*raster, *placed.mask);
    return placed;
}

// Glyphs may hold text themselves, so all masks are made before the first one is added.
void GprObjectBlender::PaintType3Masks(GOText& text, std::vector<PlacedMask>& masks,
                                       std::unique_ptr<GprRaster>& target) {
    if (masks.empty()) return;
    tools_.glyphs.Begin(area_);
    for (const PlacedMask& placed : masks) tools_.glyphs.Add(*placed.mask, placed.dx, placed.dy);
    masks.clear();
    const ExchangedRasters exchange(target_, target);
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

// A glyph has many colours, and each selects other channels when its text overprints. So they all overprint in a copy
// of what lies beneath, and the copy is blended back, as in a GprBlendTarget.
void GprObjectBlender::PaintColoredGlyph(GOText& text, GOType3GlyphContent& glyph, const GMatrix& toDevice,
                                         GprRaster& target) {
    const GprMask clip = clips_->GetClipMask(text.GetClipGroup());
    Composition how = CompositionOf(text, text.GetFillAlpha(), text.GetFillOverprint());
    GprColorContext colors = context_.Plain();
    if (how.overprint)
        colors.backdrop = target.GetColorContext().knockout ? target.GetColorContext().backdrop : &target;
    const GprPixelRect area = GprIntersectRects(GprPixelRectAround(GetBounds(glyph, toDevice)), clip->GetBounds());
    const auto raster =
        PaintType3Glyph(glyph, toDevice, area, colors, {heritage_.ink, &text, this, how.overprint, how.overprintMode});
    if (!raster) return;
    ApplySoftMask(text, raster->GetRect(), how.params);
    GprMask box = GMakeShared<GprScanlines>();
    GprRectangleMask(raster->GetRect(), target.GetRect(), *box);
    target.CompositeRasterOverCoverage(*GprIntersectMasks(box, clip), *raster, GprPaintSettings(text, true), how.params,
                                       how.mode, {});
}

// Null for an empty box.
std::unique_ptr<GprRaster> GprObjectBlender::PaintType3Glyph(GOType3GlyphContent& glyph, const GMatrix& toDevice,
                                                             const GprPixelRect& box, const GprColorContext& colors,
                                                             const Heritage& heritage) {
    GDepthGuard guard(tools_.depth, kMaxNestedForms);
    if (box.IsEmpty() || !MayNest(guard)) return nullptr;
    const GOType3GlyphUse use(glyph);
    GWorkBudget::SpendPixels(int64_t{box.Width()} * box.Height());
    // The glyph has a space of its own, whatever the context of the text.
    const GMatrix context = GOProcessingContext::GetPageLevelMatrix().GetInverse() * toDevice;
    GprObjectBlender child(context, box, colors, tools_);
    child.paintUnselected_ = true;
    child.heritage_ = heritage;
    child.fineness_ = fineness_;
    glyph.Accept(child);
    return child.TakeRaster();
}
