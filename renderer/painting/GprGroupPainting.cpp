// Forms, transparency groups and soft masks.

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/content/state/GOTransparencyState.h"
#include "renderer/GprDamage.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprObjectBlender.h"
#include "renderer/painting/GprPaintedBox.h"

namespace {

GSharedObject<GOColorSpaceResource> GroupSpace(GOTransparencyGroup& group) {
    GOColorSpaceResource* space = group.GetBlendColorSpace();
    return GSharedObject<GOColorSpaceResource>(GprCanBlendIn(space) ? space : nullptr);
}

}  // namespace

void GprObjectBlender::BeginForm(GOForm& form) {
    // Nothing is selected in a form inside itself. A mask may well draw the form that it masks.
    if (!GWorkBudget::CanPaint() || !form.GetResource() || (!paintUnselected_ && form.IsInsideItself())) return;
    const bool isUnread = !form.GetParsedContent();
    if (isUnread && !IsPainted(form)) return;
    // Forms in the page's own content can't multiply.
    const bool isNested = GOProcessingContext::GetFormStack().size() > 1;
    if (GOForm::IsNestedTooDeeply() || (isNested && ++tools_.nestedForms > kMaxFormsPerPage)) {
        tools_.hasLeftOutForm = true;
        return;
    }
    if (clips_->GetClipMask(form.GetClipGroup())->IsEmpty()) return;
    const GOSharedForms::Loan lent(tools_.forms, form);
    GOContent& content = *lent->GetContent();
    const GprMask clip = ClipToForm(form, content);
    if (clip->IsEmpty()) return;
    clips_->Push(clip);
    const bool isOuterSelected = std::exchange(isInSelectedForm_, isInSelectedForm_ || isUnread);
    if (form.IsTransparencyGroup()) {
        PaintGroup(form, content, clip);
    } else {
        GDepthGuard guard(tools_.depth, kMaxNestedForms);
        // Each object of a plain form is masked by itself, as if it stood in the place of the form.
        GprCompositeParams outer = formMask_;
        ApplySoftMask(form, clip->GetBounds(), formMask_);
        if (MayNest(guard)) content.Accept(*this);
        formMask_ = std::move(outer);
    }
    isInSelectedForm_ = isOuterSelected;
    clips_->Pop();
}

GprMask GprObjectBlender::ClipToForm(GOForm& form, GOContent& content) {
    const GprMask clip = clips_->GetClipMask(form.GetClipGroup());
    GprMask box = GMakeShared<GprScanlines>();
    GOProcessingScope scope(content);
    GRect bounds;
    form.GetBBox(bounds);
    GprTransformedRectangleMask(tools_.rasterizer, bounds, GetContextMatrix(), area_, *box);
    return GprIntersectMasks(box, clip);
}

void GprObjectBlender::PaintGroup(GOForm& form, GOContent& content, const GprMask& clip) {
    const GprPixelRect box = GprFindPaintedBox(content, tools_.forms, pageMatrix_, clip->GetBounds());
    if (box.IsEmpty()) return;
    GprColorContext context = context_.Plain();
    if (!form.GetIsolated()) {
        // Inside a knockout group every object starts from what was there before the group.
        context.backdrop = context_.knockout ? context_.backdrop : target_.get();
    } else if (const auto space = tools_.blends ? GroupSpace(form) : nullptr) {
        context.space = space;
        context.isOutputSpace = false;
    }
    context.knockout = form.GetKnockout();
    const GRect edges = GprIntersectEdges(clip->GetEdges(), GprToRect(box));
    const auto group = PaintWithChildBlender(content, edges, paintUnselected_, context, heritage_);
    if (!group) return;
    Composition how = CompositionOf(form, form.GetFillAlpha(), false);
    ApplySoftMask(form, box, how.params);
    target_->CompositeGroup(*clip, *group, GprPaintSettings(form, true), how.params, how.mode);
}

void GprObjectBlender::ApplyFormMask(GOElement& element, GprCompositeParams& params) const {
    const bool inherits = !element.GetTransparencyState()->IsSoftMaskNone();
    params.softMask = inherits ? formMask_.softMask : nullptr;
    params.outsideShape = inherits ? formMask_.outsideShape : 1;
    params.outsideOpacity = inherits ? formMask_.outsideOpacity : 1;
}

// A mask as large as the page may hide one small thing, so at first it is painted for that alone. What comes next often
// has the same mask, and finds it whole.
void GprObjectBlender::ApplySoftMask(GOElement& element, const GprPixelRect& part, GprCompositeParams& params) {
    GOSoftMaskDict* dict = element.GetSoftMask();
    if (!dict) return ApplyFormMask(element, params);
    const bool toShape = element.GetAlphaIsShape();
    GOProcessingScope owner(element);
    GprSoftMask& last = tools_.softMask;
    const GMatrix matrix = element.GetSoftMaskMatrix() * GetContextMatrix();
    const bool isKnown =
        last.dict == dict && last.matrix == matrix && last.toShape == toShape && last.space == context_.space.Get();
    const GprPixelRect needed = GprIntersectRects(part, area_);
    if (!isKnown || !last.area.Contains(needed)) {
        const GprPixelRect& area = isKnown || !GprIsLargeArea(area_) ? area_ : needed;
        GprSoftMask mask{GSharedObject<GOSoftMaskDict>(dict), matrix, area, context_.space.Get(), toShape, nullptr, 1};
        BuildSoftMask(*dict, mask);
        last = std::move(mask);
    }
    params.softMask = last.raster;
    params.outsideShape = toShape ? last.outside : 1;
    params.outsideOpacity = toShape ? 1 : last.outside;
}

// A damaged mask is none.
void GprObjectBlender::BuildSoftMask(GOSoftMaskDict& mask, GprSoftMask& result) try {
    GOContent* content = mask.GetContent();
    GOForm* group = content && content->GetCount() ? dynamic_cast<GOForm*>(content->GetAt(0)) : nullptr;
    if (!group) return;
    GOProcessingScope maskScope(*content);
    GOProcessingScope formScope(*group);
    const GOSharedForms::Loan lent(tools_.forms, *group);
    GOContent& painted = *lent->GetContent();

    GprColorContext context = context_.Plain();
    if (const auto space = GroupSpace(*group)) context.space = space;
    context.isOutputSpace = false;
    context.colorants = tools_.maskColorants;
    context.knockout = group->GetKnockout();

    GRect bounds;
    group->GetBBox(bounds);
    GprPixelRect area;
    {
        GOProcessingScope scope(painted);
        area = GprIntersectRects(GetDeviceBox(bounds), result.area);
    }
    area = GprFindPaintedBox(painted, tools_.forms, pageMatrix_, area);

    GOFunction* transfer = mask.GetTransferFunction();
    if (mask.IsAlpha()) {
        result.outside = GprTransfer(transfer, 0);
        auto raster = PaintWithChildBlender(painted, GprToRect(area), true, context, {});
        if (raster) raster->MakeAlphaMask(transfer, result.toShape);
        result.raster = std::move(raster);
        return;
    }

    GArray<double> numbers;
    mask.GetBackdrop(numbers);
    if (numbers.GetCount() != context.space->GetComponentCount()) {
        numbers.RemoveAll();
        context.space->CreateInitialValue()->GetComponents(numbers);
    }
    const std::vector<double> backdropColor(numbers.begin(), numbers.end());
    result.outside = GprTransfer(transfer, GprLuminosity(backdropColor.data(), numbers.GetCount()));
    auto raster = PaintWithChildBlender(painted, GprToRect(area), true, context, {});
    if (raster) raster->MakeLuminosityMask(transfer, backdropColor, result.toShape);
    result.raster = std::move(raster);
} catch (const GException& failure) {
    GprReportDamage(failure);
    result.raster = nullptr;
    result.outside = 1;
}
