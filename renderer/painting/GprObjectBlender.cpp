#include "renderer/painting/GprObjectBlender.h"

#include "colour/spaces/patterns/GOPatternResource.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOElement.h"
#include "model/content/forms/GOForm.h"
#include "model/content/processing/GOProcessingContext.h"
#include "renderer/GprDamage.h"
#include "renderer/GprModule.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprColorantMap.h"

GprObjectBlender::GprObjectBlender(const GMatrix& pageMatrix, const GprPixelRect& area, const GprColorContext& context,
                                   GprPaintTools& tools)
    : pageMatrix_(pageMatrix), area_(area), edges_(GprToRect(area)), context_(context), tools_(tools) {
    // The contents of forms, patterns, glyphs and soft masks are entered from here, not by the walk.
    strategy_.AddWantedClasses(GOTypeMask::OfClass(GOType::PageContent));
    strategy_.RemoveWantedClasses(GOTypeMask::OfClass(GOType::SoftMaskContent));
}

GprObjectBlender::~GprObjectBlender() = default;

GMatrix GprObjectBlender::GetContextMatrix() const {
    return GOProcessingContext::GetPageLevelMatrix() * pageMatrix_;
}

GMatrix GprObjectBlender::GetDeviceMatrix(const GOElement& element) const {
    return element.GetMatrix() * GetContextMatrix();
}

bool GprObjectBlender::IsPainted(const GOElement& element) const {
    return (paintUnselected_ || isInSelectedForm_ || element.IsSelected()) && GWorkBudget::CanPaint();
}

GprPixelRect GprObjectBlender::GetDeviceBox(const GRect& box) const {
    GRect mapped = box;
    mapped.Transform(GetContextMatrix());
    return GprPixelRectAround(mapped);
}

void GprObjectBlender::BeginTarget(const GprPixelRect& area) {
    area_ = context_.backdrop ? GprIntersectRects(area, context_.backdrop->GetRect()) : area;
    GWorkBudget::SpendPaintedPixels(int64_t{area_.Width()} * area_.Height());
    target_ = std::make_unique<GprRaster>(area_, context_);
    GprMask base = GMakeShared<GprScanlines>();
    base->SetRectangle(GprIntersectEdges(edges_, GprToRect(area_)));
    clips_ = std::make_unique<GprClipManager>(pageMatrix_, std::move(base), tools_.rasterizer);
}

void GprObjectBlender::BeginPageContent(GOContent&) {
    BeginTarget(area_);
}

void GprObjectBlender::EndPageContent(GOContent&) {
    EndTarget();
}

// A plain form is painted into the target that is there; only a child blender, which has none yet, makes one.
void GprObjectBlender::BeginFormContent(GOContent&) {
    if (!target_) BeginTarget(area_);
}

void GprObjectBlender::EndFormContent(GOContent&) {}

void GprObjectBlender::BeginTilingPatternContent(GOContent&) {
    BeginTarget(area_);
}

void GprObjectBlender::EndTilingPatternContent(GOContent&) {
    EndTarget();
}

void GprObjectBlender::BeginType3GlyphContent(GOContent&) {
    BeginTarget(area_);
}

void GprObjectBlender::EndType3GlyphContent(GOContent&) {
    EndTarget();
}

bool GprObjectBlender::MayNest(const GDepthGuard& guard) {
    if (guard) return true;
    if (!std::exchange(tools_.hasReportedDepth, true)) GprReport(GprSimpleException(kGprNestedTooDeeply));
    return false;
}

std::unique_ptr<GprRaster> GprObjectBlender::PaintWithChildBlender(GOContent& content, const GRect& edges,
                                                                   bool paintUnselected, const GprColorContext& context,
                                                                   const Heritage& heritage) {
    GDepthGuard guard(tools_.depth, kMaxNestedForms);
    if (!MayNest(guard)) return nullptr;
    GprObjectBlender child(pageMatrix_, GprPixelRectAround(edges), context, tools_);
    child.edges_ = edges;
    child.paintUnselected_ = paintUnselected;
    child.isInSelectedForm_ = isInSelectedForm_;
    child.heritage_ = heritage;
    child.fineness_ = fineness_;
    content.Accept(child);
    return child.TakeRaster();
}
