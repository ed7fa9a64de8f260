// Paths, and how every element's masks get their colours.

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOColorValue.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "model/content/paths/GOPath.h"
#include "model/content/state/GOLineState.h"
#include "model/content/text/GOText.h"
#include "model/document/GOObjectFactory.h"
#include "renderer/GprDamage.h"
#include "renderer/GprModule.h"
#include "renderer/coverage/GprOutlines.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"
#include "renderer/pixels/GprBlendTarget.h"

namespace {

constexpr std::array<std::pair<std::string_view, GprBlendMode>, 17> kBlendModes = {{
    {"Compatible", GprBlendMode::Normal},
    {"Normal", GprBlendMode::Normal},
    {"Multiply", GprBlendMode::Multiply},
    {"Screen", GprBlendMode::Screen},
    {"Overlay", GprBlendMode::Overlay},
    {"Darken", GprBlendMode::Darken},
    {"Lighten", GprBlendMode::Lighten},
    {"ColorDodge", GprBlendMode::ColorDodge},
    {"ColorBurn", GprBlendMode::ColorBurn},
    {"HardLight", GprBlendMode::HardLight},
    {"SoftLight", GprBlendMode::SoftLight},
    {"Difference", GprBlendMode::Difference},
    {"Exclusion", GprBlendMode::Exclusion},
    {"Hue", GprBlendMode::Hue},
    {"Saturation", GprBlendMode::Saturation},
    {"Color", GprBlendMode::Color},
    {"Luminosity", GprBlendMode::Luminosity},
}};

// In device pixels. On a thumbnail the lines of a drawing are hundredths of a pixel wide, and would be gone.
constexpr double kThinnestLine = 0.25;
// In points. A line of width 0 is one pixel of the device, but no wider than on a good screen: it would be the boldest
// of a thumbnail.
constexpr double kHairline = 0.5;
constexpr double kFinerThanGlyphs = 3;

GSharedObject<GOColorSpaceResource> ColorSpaceOf(const GOColor& color) {
    return GSharedObject<GOColorSpaceResource>(color.GetColorSpace());
}

// A colour that can't be worked out, because its tint transform, palette or transfer function is damaged, is a gray as
// dark as there is ink: text stays readable, and the page goes on.
GprPaintColor ConvertColor(const GOColor& color, const GprPaintSettings& settings, const GprColorContext& context) try {
    return context.ConvertPaintColor(*color.GetValue(), ColorSpaceOf(color), false, settings);
} catch (const GException& failure) {
    GprReportDamage(failure);
    GArray<double> tints;
    if (color.GetColorSpace()->GetType() != GOColorSpaceType::Indexed) color.GetValue()->GetComponents(tints);
    const double tint = tints.IsEmpty() ? 1 : *std::max_element(tints.begin(), tints.end());
    const GOColorNValue light(GArray<double>{tint > 0 ? 1 - std::min(tint, 1.0) : 1});
    const GSharedObject<GOColorSpaceResource> gray(GOObjectFactory::Get()->GetDeviceGray());
    return context.ConvertPaintColor(light, gray, false, GprPaintSettings());
}

}  // namespace

GprBlendMode GprBlendModeFromNames(const GArray<GBuffer>& names) {
    for (const GBuffer& name : names) {
        const std::string_view text(name.GetData(), static_cast<size_t>(name.GetLength()));
        const auto known = std::find_if(kBlendModes.begin(), kBlendModes.end(),
                                        [text](const auto& entry) { return entry.first == text; });
        if (known != kBlendModes.end()) return known->second;
    }
    return GprBlendMode::Normal;
}

GprOverprintSelection GprOverprintSelection::Build(bool overprint, int32_t overprintMode, bool constant,
                                                   const GSharedObject<GOColorSpaceResource>& space,
                                                   const GprColorContext& context) {
    GprOverprintSelection selection;
    if (!overprint || !space || !space->IsUniform()) return selection;
    const auto base = GprPatternBaseSpace(space);
    if (overprintMode == 1 && constant && base->GetComponentCount() == 4 &&
        context.SameProfile(base, false, GprPaintSettings::kPath)) {
        selection.mode = GprOverprintSelection::kNonZeroMode;
        return selection;
    }

    selection.mode = GprOverprintSelection::kByFlags;
    const size_t processCount = static_cast<size_t>(context.space->GetComponentCount());
    if (!context.colorants->KeepsInks(base)) {
        selection.process.assign(processCount, 1);
        selection.spots.assign(static_cast<size_t>(context.colorants->GetSpotCount()), 0);
        return selection;
    }
    GprProcessTarget used;
    std::vector<uint8_t> process;
    context.colorants->SpotMasks(base, {context.space, context.isOutputSpace}, process, selection.spots, used);
    if (std::find(process.begin(), process.end(), 1) == process.end()) {
        selection.process.assign(processCount, 0);
    } else if (used.isOutputSpace == context.isOutputSpace && used.space->IsSameSpace(*context.space)) {
        selection.process = process;
    } else {
        selection.process.assign(processCount, 1);
    }
    return selection;
}

void GprObjectBlender::StrokeOutline(const GOPaintedElement& element, const GprPathStorage& outline,
                                     const GMatrix& matrix, double leastPixels, GprScanlines& out) {
    GprStrokeStyle style = GprStrokeStyleOf(element);
    style.fineness = fineness_;
    style.leastPixels = leastPixels;
    if (style.width == 0) {
        const GMatrix pointsToDevice = pageMatrix_ * GMatrix{1 / fineness_.x, 0, 0, 1 / fineness_.y, 0, 0};
        style.leastPixels = std::clamp(kHairline * GprScaleOf(pointsToDevice), leastPixels, 1.0);
    }
    if (GprStrokePath(tools_.rasterizer, outline, matrix, style, area_, out)) return;
    if (!std::exchange(tools_.hasReportedDashes, true)) GprReport(GprSimpleException(kGprTooManyDashes));
}

void GprObjectBlender::FillOutline(const GOElement& element, const GprPathStorage& outline, const GMatrix& matrix,
                                   bool evenOdd, GprScanlines& out) {
    const GPoint least{kThinnestLine * fineness_.x, kThinnestLine * fineness_.y};
    const std::optional<GprPathStorage> widened = GprWidenRules(outline, matrix, evenOdd, least);
    const bool replaces = widened && CompositionOf(element, element.GetFillAlpha(), false).Replaces();
    // Most tables draw each rule by itself.
    using Vertex = GprPathStorage::Vertex;
    if (replaces && std::ranges::count(outline.GetVertices(), Vertex::MoveTo, &Vertex::command) == 1)
        return GprFillPath(tools_.rasterizer, *widened, {}, false, area_, out);
    GprFillPath(tools_.rasterizer, outline, matrix, evenOdd, area_, out);
    // Strips that show what lies beneath would get darker where they run into each other. Without thickness there would
    // be nothing to see.
    if (!widened || !(replaces || out.IsEmpty())) return;
    // The scan converter adds up what lies in one pixel, which turns the close rules of a table black. So they show as
    // no more than two that cross.
    const double rest = std::max(1 - std::max(least.x, least.y), 0.0);
    GprScanlines thin, wide;
    std::swap(thin, out);
    GprFillPath(tools_.rasterizer, *widened, {}, false, area_, wide);
    GprScanlines::Widen(thin, wide, static_cast<uint8_t>(255 * (1 - rest * rest)), out);
}

void GprObjectBlender::VisitPath(GOPath& path) {
    if (!IsPainted(path) || (!path.IsFilled() && !path.IsStroked())) return;
    const GMatrix matrix = GetDeviceMatrix(path);
    const double scale = GprScaleOf(matrix);
    // The edge of a wide line strays further from its curve than the middle. Dots of less than a pixel would be squares
    // with two thirds of their ink at the precision that serves glyphs.
    const double strokePixels = path.IsStroked() ? std::min(std::abs(path.GetLineWidth()) * scale, 1000.0) : 0;
    GprPathStorage outline(scale * (kFinerThanGlyphs + strokePixels));
    GprAppendSubPaths(path, outline);

    fill_->Clear();
    stroke_->Clear();
    if (path.IsFilled()) FillOutline(path, outline, matrix, path.GetFillRule() == kEvenOdd, *fill_);
    if (path.IsStroked()) StrokeOutline(path, outline, matrix, kThinnestLine, *stroke_);
    CompositeElement(path, fill_, stroke_);
}

GprObjectBlender::Composition GprObjectBlender::CompositionOf(const GOElement& element, double alpha, bool overprint) {
    Composition how;
    (element.GetAlphaIsShape() ? how.params.shape : how.params.opacity) = GClamp(alpha, 0, 1);
    GArray<GBuffer> modes;
    element.GetBlendModes(modes);
    how.mode = GprBlendModeFromNames(modes);
    how.overprint = overprint || heritage_.overprints;
    how.overprintMode = std::max(element.GetOverprintMode(), heritage_.overprintMode);
    how.smoothness = element.GetSmoothness();
    return how;
}

bool GprObjectBlender::Composition::Replaces() const {
    return params.shape * params.opacity == 1 && !params.softMask && params.outsideShape * params.outsideOpacity == 1 &&
           mode == GprBlendMode::Normal;
}

bool GprObjectBlender::Composition::Hides(const GOColor& color) const {
    return Replaces() && !overprint && color.HasColorSpace() && color.GetColorSpace()->IsUniform();
}

void GprObjectBlender::CompositeElement(GOPaintedElement& element, const GprMask& fill, const GprMask& stroke) {
    if (fill->IsEmpty() && stroke->IsEmpty()) return;
    const GprMask clip = clips_->GetClipMask(element.GetClipGroup());
    GprMask inner = GprIntersectMasks(fill, clip);
    const GprMask line = GprIntersectMasks(stroke, clip);
    if (inner->IsEmpty() && line->IsEmpty()) return;

    Composition fillHow = CompositionOf(element, element.GetFillAlpha(), element.GetFillOverprint());
    ApplySoftMask(element, GprUniteRects(inner->GetBounds(), line->GetBounds()), fillHow.params);
    if (line->IsEmpty()) {
        return FillCoverage(*inner, element.GetFillColor(), GprPaintSettings(element, true), fillHow, *target_);
    }
    Composition strokeHow = CompositionOf(element, element.GetStrokeAlpha(), element.GetStrokeOverprint());
    const GprCompositeParams& masked = fillHow.params;
    strokeHow.params.softMask = masked.softMask;
    strokeHow.params.outsideShape = masked.outsideShape;
    strokeHow.params.outsideOpacity = masked.outsideOpacity;
    const GprPaintSettings fillSettings(element, true), strokeSettings(element, false);

    const bool together = !inner->IsEmpty() && fillHow.overprint && strokeHow.overprint &&
                          element.GetFillAlpha() == element.GetStrokeAlpha();
    if (together) {
        // They overprint each other at full strength and meet the page once.
        GprRaster both(GprIntersectRects(GprUniteRects(inner->GetBounds(), line->GetBounds()), target_->GetRect()),
                       context_.Over(*target_));
        const Composition whole = fillHow;
        fillHow.params = strokeHow.params = {};
        fillHow.mode = strokeHow.mode = GprBlendMode::Normal;
        FillCoverage(*inner, element.GetFillColor(), fillSettings, fillHow, both);
        FillCoverage(*line, element.GetStrokeColor(), strokeSettings, strokeHow, both);
        return target_->CompositeRaster(both, GprPaintSettings(), whole.params, whole.mode, {});
    }
    // A line that hides the fill needs no room made for it, which would let the page through between the two.
    if (!inner->IsEmpty() && !strokeHow.Hides(element.GetStrokeColor())) {
        GprMask rest = GMakeShared<GprScanlines>();
        GprScanlines::Subtract(*inner, *line, *rest);
        inner = rest;
    }
    FillCoverage(*inner, element.GetFillColor(), fillSettings, fillHow, *target_);
    FillCoverage(*line, element.GetStrokeColor(), strokeSettings, strokeHow, *target_);
}

void GprObjectBlender::FillCoverage(const GprScanlines& mask, const GOColor& color, const GprPaintSettings& settings,
                                    const Composition& how, GprRaster& target) {
    const GprOverrideColor* ink = heritage_.ink;
    if (!ink && heritage_.text && color.IsInherited()) {
        // A pattern belongs to the space of the content that has the text.
        const GOText& text = *heritage_.text;
        const GOColor& ofText = settings.fill ? text.GetFillColor() : text.GetStrokeColor();
        return heritage_.textBlender->FillCoverage(mask, ofText, GprPaintSettings(text, settings.fill), how, target);
    }
    const GOColor& paint = ink ? ink->color : color;
    const GprPaintSettings& with = ink ? ink->settings : settings;
    if (mask.IsEmpty() || !paint.HasColorSpace()) return;
    const auto space = ColorSpaceOf(paint);
    if (!space->IsUniform()) return PaintPattern(mask, paint, with, how, target);
    const GprColorContext& colors = target.GetColorContext();
    if (colors.colorants->MarksNothing(space)) return;
    const auto selection = GprOverprintSelection::Build(how.overprint, how.overprintMode, true, space, colors);
    PaintUniformColor(mask, paint, with, how, selection, target);
}

void GprObjectBlender::PaintUniformColor(const GprScanlines& mask, const GOColor& color,
                                         const GprPaintSettings& settings, const Composition& how,
                                         const GprOverprintSelection& selection, GprRaster& target) {
    if (!color.GetValue()) return;
    const GprPaintColor paint = ConvertColor(color, settings, target.GetColorContext());
    GprBlendTarget blend(mask.GetBounds(), how.mode, selection.IsActive(), target);
    blend.GetRaster().CompositeColorThroughMask(mask, paint, how.params, blend.GetMode(), selection);
    blend.End();
}
