#include "model/content/elements/GODetaching.h"

#include "colour/spaces/GOColor.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOElement.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormContent.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/content/writing/GOGeneratorDefaults.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/pages/GOPage.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/GAException.h"

namespace {

class UntrackedChange {
  public:
    explicit UntrackedChange(GOContent* content)
        : content_(content && content->IsTrackingChanges() ? content : nullptr) {
        if (content_) content_->SuspendChangeTracking();
    }
    ~UntrackedChange() {
        if (content_) content_->ResumeChangeTracking();
    }

  private:
    GOContent* const content_;
};

// Each answers whether the state changed.

bool DetachSoftMask(GOGraphicsState& state, GOResourceManager& page) {
    GOSoftMaskDict* const mask = state.GetSoftMask();
    if (!mask) return false;
    mask->WriteBack();
    const GAObject own = page.Detach(mask->GetDict());
    if (own == mask->GetDict()) return false;
    GOSoftMaskDict* const detached = GOObjectFactory::Get()->GetSoftMask(own.ToDict());
    detached->SetGraphicsState(mask->GraphicsState());
    GOCloneStrategyShallow sharing;
    const GSharedObject<GOTransparencyState> transparency = state.GetTransparencyState()->Clone(sharing);
    transparency->SetSoftMaskWithMatrix(detached, state.GetSoftMaskMatrix());
    state.SetTransparencyState(transparency.Get());
    return true;
}

bool DetachColor(GOGraphicsState& state, GOResourceManager& page, const GOColor& (GOGraphicsState::*get)() const,
                 void (GOGraphicsState::*set)(GOColorSpaceResource*)) {
    if (!GOIsPattern((state.*get)())) return false;
    GOColorSpaceResource* const pattern = (state.*get)().GetColorSpace();
    const GSharedObject<GOResource> own = page.Detach(*pattern);
    if (own == pattern) return false;
    (state.*set)(static_cast<GOColorSpaceResource*>(own.Get()));
    return true;
}

bool DetachFont(GOGraphicsState& state, GOResourceManager& page) {
    GOFontResource* const font = state.GetFont();
    if (!font || !font->IsKindOf(GOType::Type3FontResource)) return false;
    const GSharedObject<GOResource> own = page.Detach(*font);
    if (own == font) return false;
    state.SetFont(static_cast<GOFontResource*>(own.Get()));
    return true;
}

bool DetachState(GOGraphicsState& state, GOResourceManager& page) {
    bool isChanged = DetachSoftMask(state, page);
    isChanged |= DetachColor(state, page, &GOGraphicsState::GetFillColor, &GOGraphicsState::SetFillColorSpace);
    isChanged |= DetachColor(state, page, &GOGraphicsState::GetStrokeColor, &GOGraphicsState::SetStrokeColorSpace);
    isChanged |= DetachFont(state, page);
    return isChanged;
}

void DetachElement(GOElement& element, GOResourceManager& page) {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    element.GetGraphicsState(state);
    if (DetachState(state, page)) element.SetGraphicsState(state);
}

void Detach(GOContentObject& object, GOResourceManager& page);

void DetachForm(GOForm& form, GOResourceManager& page) {
    if (!form.GetResource()) return;
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    form.GetFormGraphicsState(state);
    form.GetGraphicsState(state);
    if (DetachState(state, page)) form.SetFormGraphicsState(state);
    const GSharedObject<GOResource> own = page.Detach(*form.GetResource());
    if (!(own == form.GetResource())) form.UseSelfContained(static_cast<GOXObjectResource*>(own.Get()));
    // Once it was changed, each child is written for itself.
    const GOContent* const content = form.GetParsedContent();
    for (int32_t i = 0; content && i < content->GetCount(); ++i) Detach(*content->GetAt(i), page);
}

void Detach(GOContentObject& object, GOResourceManager& page) {
    if (!object.IsKindOf(GOType::Element)) return;
    const UntrackedChange untracked(object.GetParent());
    if (object.IsKindOf(GOType::Form)) {
        DetachForm(static_cast<GOForm&>(object), page);
    } else {
        DetachElement(static_cast<GOElement&>(object), page);
    }
}

}  // namespace

// What can't be read has no names to keep.
void GODetachFromPage(GOContentObject& object) try {
    if (!object.GetParent() || !object.IsKindOf(GOType::Element)) return;
    GOPage* const page = GOProcessingContext::GetLendingPage(object);
    if (page) Detach(object, *page->GetResourceManager());
} catch (const GAException&) {
}
