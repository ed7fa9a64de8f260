#include "model/content/forms/GOForm.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "foundation/GLimits.h"
#include "foundation/text/GDateTime.h"
#include "model/content/forms/GOFormContent.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/parsing/GOContentStream.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessOnceContent.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOTextState.h"
#include "model/content/writing/GOGeneratorDefaults.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "visitors/GOVisitGuard.h"

namespace {

const GNameKey kResources("Resources"), kColorSpace("ColorSpace");

// A resource manager takes a thousand bytes, and a plot has a form for each of a million points.
bool MayHaveDefaultSpaces(const GOXObjectResource* resource) {
    if (!resource) return false;
    const GAObject resources = resource->GetStream().GetDict().Get(kResources);
    return resources.GetType() == GAType::Dict && resources.ToDict().Has(kColorSpace);
}

// The content says itself that it is incomplete.
void ParseAsFarAsItGoes(GOForm& form) try { form.GetContent(); } catch (const GAException&) {
}

}  // namespace

GOForm::GOForm(GOFormResource* resource) : GOXObject(resource) {
    const GOGraphicsState& state = *GOGraphicsState::GetDefault();
    line_ = state.GetLineState();
    color_ = state.GetColorState();
    text_ = state.GetTextState();
    if (MayHaveDefaultSpaces(resource)) UpdateDefaultColorSpaces();
}

GOForm::GOForm(const GOForm& other, GOCloneStrategy& strategy)
    : GOXObject(other, strategy),
      GOContainer(other, strategy),
      line_(other.line_->Clone(strategy)),
      color_(other.color_->Clone(strategy)),
      text_(other.text_->Clone(strategy)),
      inheritedColors_(other.inheritedColors_) {
    if (!other.content_) return;
    content_ = GOCloneOf(*other.content_, strategy);
    content_->SetOwnerForm(this);
}

// Resources that were added go with the form, unless that fails: a destructor has nobody to tell.
GOForm::~GOForm() {
    content_.reset();
    if (!resources_ || !resources_->IsChanged() || !GetResource()) return;
    try {
        const GADict& resources = resources_->EnsureResourcesDict();
        if (resources.GetCount() > 0) GetResource()->GetStream().GetDict().Put(kResources, resources);
    } catch (const GException&) {
    }
}

GOClone GOForm::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOForm>(*this, strategy);
}

void GOForm::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    const GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (strategy.WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    GOGuardVisit(visitor, [&] { visitor.BeginForm(*this); });
    if (strategy.WantsClass(GOType::FormResource) && AcceptResource(visitor)) formMatrixKnown_ = false;
    if (strategy.WantsClass(GOType::FormContent) && GetResource() && !IsInsideItself()) AcceptContent(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndForm(*this); });
}

void GOForm::AcceptContent(GOVisitor& visitor) {
    if (IsBeyondLimits()) return GOGuardVisit(visitor, GOProcessingContext::ReportLeftOutForm);
    if (!content_ && visitor.GetProcessingStrategy().GetStreamContent()) {
        GOGuardVisit(visitor, [&] { StreamContent(visitor); });
        return;
    }
    // What was parsed before a failure is visited all the same.
    GOGuardVisit(visitor, [&] { GetContent()->ThrowFailure(); });
    if (content_) GOGuardVisit(visitor, [&] { content_->Accept(visitor); });
}

bool GOForm::MayBeEntered() {
    return GetResource() && !IsInsideItself() && !IsBeyondLimits();
}

bool GOForm::IsInsideItself() const {
    const std::vector<GOForm*>& open = GOProcessingContext::GetFormStack();
    const GAObject& stream = GetResource()->GetPDFObject();
    return std::any_of(open.begin(), open.end(), [&](const GOForm* form) {
        return form != this && form->GetResource() && form->GetResource()->GetPDFObject() == stream;
    });
}

// Forms in the page's own content can't multiply. A form that was left out stays so: otherwise each walk would parse as
// many more.
bool GOForm::IsBeyondLimits() {
    if (IsNestedTooDeeply()) return true;
    if (content_) return false;
    const bool isNested = GOProcessingContext::GetFormStack().size() > 1;
    isLeftOut_ = isLeftOut_ || (isNested && !GOProcessingContext::CountNestedForm());
    return isLeftOut_;
}

bool GOForm::IsNestedTooDeeply() {
    return GOProcessingContext::GetFormStack().size() > size_t{kMaxNestedForms};
}

GOContent* GOForm::GetContent() {
    if (!content_) {
        content_ = std::make_unique<GOFormContent>(this);
        GOParseToKeep(content_, [this](GOContent& content) { ParseInto(content); });
    }
    return content_.get();
}

void GOForm::StreamContent(GOVisitor& visitor) {
    GOProcessOnceContent content(*this, visitor);
    ParseInto(content);
    content.ThrowFailure();
}

void GOForm::ParseInto(GOContent& content) {
    if (!GetResource()) return content.SetComplete(false);
    const GArray<GAStream> streams{GetResource()->GetStream()};
    // What it draws looks for the page's resources too.
    const GOLendingScope scope(GOProcessingContext::GetLendingPage(*this));
    GOContentParser().Parse(streams, *GetResourceManager(), content);
}

GOResourceManager* GOForm::GetResourceManager() {
    if (resources_ || !GetResource()) return resources_.get();
    const GADict form = GetResource()->GetStream().GetDict();
    GOPage* const lender = GOProcessingContext::GetLendingPage(*this);
    resources_ = GOResourceManager::Create(form.Get(kResources), form.GetDoc(), lender);
    return resources_.get();
}

bool GOForm::NeedsRegeneration() const {
    return content_ && content_->IsChanged() && content_->IsComplete();
}

void GOForm::RegenerateContent(bool compress) {
    if (!NeedsRegeneration()) return;
    const GADict form = GetResource()->GetStream().GetDict();
    const GADoc doc = form.GetDoc();
    GODocument::CheckPermissions(doc, kGOModify);
    const GAUndoSuspender suspender(doc);

    auto resources = std::make_unique<GOResourceManager>(GADict(doc, GAStorage::Direct));
    resources->SetParent(GetResourceManager()->GetParent());
    const GAObject oldResources = form.Get(kResources);
    if (oldResources.GetType() == GAType::Dict) {
        // Thousands of forms may share one dictionary. Its names are of use only to contents inside this one.
        if (GOMayPaintOtherContent(*content_)) {
            resources->ReadResources(oldResources.ToDict());
        } else {
            GOResourceManager old(oldResources.ToDict());
            resources->CopyDefaultSpaces(old);
        }
    } else if (GOResourceManager* page = resources->GetParent()) {
        resources->CopyDefaultSpaces(*page);
    }
    const GAStream stream = GOWriteContentStream(*content_, *resources, form, compress);
    const GADict indirect(doc, GAStorage::Indirect);
    GAShallowCloneStrategy sharing;
    resources->GetResourcesDict().CopyEntriesTo(indirect, sharing);
    resources->SetResourcesDict(indirect);
    stream.GetDict().Put(kResources, indirect);
    StoreResource(GOObjectFactory::Get()->GetXObjectResource(stream));
    resources_ = std::move(resources);
    content_->ClearChanged();
    if (GetFormResource().HasPieceInfo()) TouchLastModified();
}

void GOForm::NotifyChanged() {
    GOXObject::NotifyChanged();
    ParseAsFarAsItGoes(*this);
    content_->MarkChanged();
}

GOFormResource& GOForm::GetFormResource() const {
    GOXObjectResource* resource = GetResource();
    if (!resource || !resource->IsKindOf(GOType::FormResource)) throw GAExWrongObjectType();
    return static_cast<GOFormResource&>(*resource);
}

void GOForm::SetResource(GOXObjectResource* resource) {
    content_.reset();
    resources_.reset();
    formMatrixKnown_ = false;
    StoreResource(resource);
    GOContentObject::NotifyChanged();
}

void GOForm::UseSelfContained(GOXObjectResource* resource) {
    StoreResource(resource);
    if (resources_ && !resources_->IsChanged()) resources_.reset();
}

void GOForm::SetFormGraphicsState(const GOGraphicsState& state) {
    ShareStates(state);
    line_ = state.GetLineState();
    color_ = state.GetColorState();
    text_ = state.GetTextState();
}

bool GOForm::TakePlaceOf(const GOForm& use) {
    const bool isAlike = GetTransparencyState() == use.GetTransparencyState() && line_ == use.line_ &&
                         color_ == use.color_ && text_ == use.text_;
    GOGraphicsState place(*GOGraphicsState::GetDefault());
    use.GetGraphicsState(place);
    ShareStates(place);
    line_ = use.line_;
    color_ = use.color_;
    text_ = use.text_;
    return isAlike;
}

GOColorState* GOForm::GetColorState() const {
    return color_.Get();
}

void GOForm::GetFormGraphicsState(GOGraphicsState& state) const {
    GOXObject::GetGraphicsState(state);
    state.SetLineState(line_.Get());
    state.SetColorState(color_.Get());
    state.SetTextState(text_.Get());
    state.SetMatrix(GMatrix());
    state.SetClipGroup(nullptr);
    if (state.GetSoftMask() || state.IsSoftMaskNone()) state.SetSoftMask(nullptr);
    if (!IsTransparencyGroup()) return;
    state.SetBlendMode("Normal");
    state.SetFillAlpha(1);
    state.SetStrokeAlpha(1);
}

GMatrix GOForm::GetContentMatrix() const {
    GMatrix matrix;
    GetFormMatrix(matrix);
    return matrix * GetMatrix();
}

void GOForm::GetBounds(GRect& bounds, int32_t space) const {
    GetFormResource().GetTransformedBBox(bounds);
    if (space == kContentSpace) return bounds.Transform(GetMatrix());
    GOQuadrilateral corners(bounds);
    corners.Transform(GetMatrix());
    corners.TransformToSpace(space);
    corners.GetBoundingBox(bounds);
}

bool GOForm::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    GRect box;
    GetBBox(box);
    GOQuadrilateral form(box);
    form.Transform(GetContentMatrix());
    return GOQuadContainsQuad(area, form) || GOQuadContainsQuad(form, area) || area.Intersects(form);
}

void GOForm::GetBBox(GRect& box) const {
    GetFormResource().GetBBox(box);
}

void GOForm::GetFormMatrix(GMatrix& matrix) const {
    if (!formMatrixKnown_) {
        GetFormResource().GetMatrix(formMatrix_);
        formMatrixKnown_ = true;
    }
    matrix = formMatrix_;
}

GAObject GOForm::GetOPI() const {
    return GetFormResource().GetOPI();
}
int32_t GOForm::GetStructParent() const {
    return GetFormResource().GetStructParent();
}
void GOForm::GetLastModified(GDateTime& time) const {
    GetFormResource().GetLastModified(time);
}
bool GOForm::IsTransparencyGroup() const {
    return GetFormResource().IsTransparencyGroup();
}
GOColorSpaceResource* GOForm::GetBlendColorSpace() {
    return GetFormResource().GetBlendColorSpace();
}
bool GOForm::GetKnockout() const {
    return GetFormResource().GetKnockout();
}
bool GOForm::GetIsolated() const {
    return GetFormResource().GetIsolated();
}

// A change of one entry, on a stream that no other use of the form shares, and in a value that no other stream shares.
// Nothing of it is recorded: the element, which no undo knows of, keeps that stream.
template <class Change>
void GOForm::ChangeEntry(const char* name, Change&& change) {
    const GAUndoSuspender suspender(GetFormResource().GetStream().GetDoc());
    GAShallowCloneStrategy sharing;
    StoreResource(static_cast<GOXObjectResource*>(GetFormResource().AddReference(sharing)));
    const GADict dict = GetFormResource().GetStream().GetDict();
    const GNameKey key(name);
    if (const GAObject value = dict.Get(key); value.IsIndirect()) dict.Put(key, GACloneShallow(value));
    change(GetFormResource());
    GOContentObject::NotifyChanged();
}

void GOForm::SetFormMatrix(const GMatrix& matrix) {
    formMatrixKnown_ = false;
    ChangeEntry("Matrix", [&](GOFormResource& form) { form.SetMatrix(matrix); });
}
void GOForm::SetOPI(const GAObject& opi) {
    ChangeEntry("OPI", [&](GOFormResource& form) { form.SetOPI(opi); });
}
void GOForm::RemoveOPI() {
    ChangeEntry("OPI", [](GOFormResource& form) { form.RemoveOPI(); });
}
void GOForm::TouchLastModified() {
    ChangeEntry("LastModified", [](GOFormResource& form) { form.SetLastModifiedNow(); });
}
void GOForm::RemoveTransparencyGroup() {
    ChangeEntry("Group", [](GOFormResource& form) { form.RemoveTransparencyGroup(); });
}
void GOForm::SetBlendColorSpace(GOColorSpaceResource* space) {
    ChangeEntry("Group", [&](GOFormResource& form) { form.SetBlendColorSpace(space); });
}
void GOForm::SetKnockout(bool on) {
    ChangeEntry("Group", [&](GOFormResource& form) { form.SetKnockout(on); });
}
void GOForm::SetIsolated(bool on) {
    ChangeEntry("Group", [&](GOFormResource& form) { form.SetIsolated(on); });
}
