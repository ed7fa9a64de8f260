#include "model/content/state/GOSoftMaskDict.h"

#include <algorithm>
#include <utility>

#include "colour/spaces/functions/GOFunction.h"
#include "model/content/elements/GOElement.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "visitors/GOVisitGuard.h"

namespace {

const GNameKey kS("S"), kG("G"), kBC("BC"), kTR("TR"), kAlpha("Alpha"), kLuminosity("Luminosity");

}  // namespace

GOSoftMaskDict::GOSoftMaskDict(const GADict& dict) : dict_(dict), state_(*GOGraphicsState::GetDefault()) {}

GOSoftMaskDict::GOSoftMaskDict(const GOSoftMaskDict& other, GOCloneStrategy& strategy)
    : GRefCount(), GFastAllocatable(), GOContainer(), state_(other.state_, strategy) {
    const_cast<GOSoftMaskDict&>(other).WriteBack();
    GAObject dict = other.dict_;
    strategy.ClonePDFObject(dict);
    dict_ = dict.ToDict();
}

GOSoftMaskDict::~GOSoftMaskDict() = default;

GSharedObject<GOSoftMaskDict> GOSoftMaskDict::Clone(GOCloneStrategy& strategy) const {
    return GMakeShared<GOSoftMaskDict>(*this, strategy);
}

void GOSoftMaskDict::Accept(GOVisitor& visitor) {
    GetContent()->Accept(visitor);
}

GOContent* GOSoftMaskDict::GetContent() {
    if (content_) return content_.get();
    GOXObjectResource* group = GetGroup();
    content_ = std::make_unique<GOSoftMaskContent>(this);
    if (!group->IsKindOf(GOType::FormResource)) return content_.get();
    auto form = std::make_unique<GOForm>(static_cast<GOFormResource*>(group));
    form->SetFormGraphicsState(state_);
    content_->SuspendChangeTracking();
    content_->Append(std::move(form));
    content_->ResumeChangeTracking();
    return content_.get();
}

// The mask lies where it was set, whatever has moved since.
GMatrix GOSoftMaskDict::GetContentMatrix() const {
    const GOContentObject* user = GOProcessingContext::GetCurrentElement();
    return user && user->IsKindOf(GOType::Element) ? static_cast<const GOElement*>(user)->GetSoftMaskMatrix()
                                                   : GMatrix();
}

bool GOSoftMaskDict::IsOpen() const {
    const std::vector<GOContent*>& open = GOProcessingContext::GetContentStack();
    return std::find(open.begin(), open.end(), content_.get()) != open.end();
}

bool GOSoftMaskDict::IsAlpha() const {
    return dict_.GetName(kS).Equals(kAlpha);
}

void GOSoftMaskDict::SetAlpha(bool alpha) {
    dict_.Put(kS, GAName(dict_.GetDoc(), alpha ? kAlpha : kLuminosity, GAStorage::Direct));
}

GOXObjectResource* GOSoftMaskDict::GetGroup() {
    if (!group_) group_ = GOObjectFactory::Get()->GetXObjectResource(dict_.GetStream(kG));
    return group_.Get();
}

void GOSoftMaskDict::SetGroup(GOXObjectResource* group) {
    bool isCopied = false;
    if (group) {
        GAObject object = group->GetStream();
        isCopied = object.CopyToDoc(dict_.GetDoc(), false);
        dict_.Put(kG, object);
    }
    group_ = isCopied ? nullptr : group;
    content_.reset();
}

GOFormResource* GOSoftMaskDict::FindForm() {
    GOXObjectResource* group = GetGroup();
    return group->IsKindOf(GOType::FormResource) ? static_cast<GOFormResource*>(group) : nullptr;
}

GOColorSpaceResource* GOSoftMaskDict::GetGroupColorSpace() {
    GOFormResource* form = FindForm();
    return form ? form->GetBlendColorSpace() : nullptr;
}

void GOSoftMaskDict::SetGroupColorSpace(GOColorSpaceResource* space) {
    if (GOFormResource* form = FindForm()) form->SetBlendColorSpace(space);
}

void GOSoftMaskDict::GetBackdrop(GArray<double>& color) const {
    color.RemoveAll();
    const GAObject entry = dict_.Get(kBC);
    if (entry.GetType() != GAType::Array) return;
    const GAArray components = entry.ToArray();
    const int32_t count = components.GetCount();
    for (int32_t i = 0; i < count; ++i) color.Append(components.GetNumber(i).GetReal());
}

void GOSoftMaskDict::SetBackdrop(const GArray<double>& color) {
    if (color.IsEmpty()) return dict_.Remove(kBC);
    dict_.Put(kBC, GAMakeNumbers(dict_.GetDoc(), color));
}

GOFunction* GOSoftMaskDict::GetTransferFunction() {
    if (!transfer_) {
        const GAObject entry = dict_.Get(kTR);
        if (!entry.IsNull()) transfer_ = GOObjectFactory::Get()->GetFunction(entry);
    }
    return transfer_.Get();
}

void GOSoftMaskDict::SetTransferFunction(GOFunction* function) {
    transfer_ = function;
    if (!function) return dict_.Remove(kTR);
    GAObject object = function->GetPDFObject();
    object.CopyToDoc(dict_.GetDoc(), false);
    dict_.Put(kTR, object);
}

// The dictionary that it had stays for other pages, and for the page's own contents when they are restored.
void GOSoftMaskDict::WriteBack() {
    if (!content_ || !content_->IsChanged() || !content_->IsComplete() || content_->GetCount() != 1) return;
    if (!content_->GetAt(0)->IsKindOf(GOType::Form) || IsOpen()) return;
    GOForm& form = static_cast<GOForm&>(*content_->GetAt(0));
    form.RegenerateContent(true);
    const GAUndoSuspender suspender(dict_.GetDoc());
    const GADict old = std::exchange(dict_, GACloneShallow(dict_).ToDict());
    GOObjectFactory::Get()->RekeySoftMask(old, *this);
    SetGroup(GSharedObject<GOXObjectResource>(form.GetResource()).Get());
}

void GOSoftMaskDict::ResetState() {
    try {
        WriteBack();
    } catch (const GException&) {
    }
    content_.reset();
}

void GOSoftMaskDict::SetGraphicsState(const GOGraphicsState& state) {
    state_ = state;
    state_.SetMatrix(GMatrix());
    state_.SetClipGroup(nullptr);
    state_.SetTransparencyState(GOGraphicsState::GetDefault()->GetTransparencyState());
}

GOSoftMaskContent::GOSoftMaskContent(GOSoftMaskDict* mask) : GOContent(mask) {}

GOClone GOSoftMaskContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOSoftMaskContent>(*this, strategy);
}

void GOSoftMaskContent::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContent&>(*this));
    GOGuardVisit(visitor, [&] { visitor.BeginContent(*this); });
    AcceptChildren(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndContent(*this); });
}

void GOSoftMaskContent::MarkChanged() {
    GOContent::MarkChanged();
    if (!IsChanged()) return;
    const std::vector<GOContent*>& open = GOProcessingContext::GetContentStack();
    auto content = std::find(open.rbegin(), open.rend(), this);
    while (content != open.rend() && *content == this) ++content;
    if (content != open.rend()) (*content)->MarkChanged();
}

void GOSoftMaskContent::GetGraphicsState(GOGraphicsState& state) const {
    state = *GOGraphicsState::GetDefault();
    if (GetOwner()) GetOwner()->GetInitialGraphicsState(state);
}
