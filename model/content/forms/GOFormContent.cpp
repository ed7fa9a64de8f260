#include "model/content/forms/GOFormContent.h"

#include "model/content/forms/GOForm.h"
#include "model/content/processing/GOProcessingContext.h"
#include "visitors/GOVisitGuard.h"

GOFormContent::GOFormContent(GOForm* form) : GOContent(form), form_(form) {}

GOClone GOFormContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOFormContent>(*this, strategy);
}

void GOFormContent::SetOwnerForm(GOForm* form) {
    SetOwner(form);
    form_ = form;
}

void GOFormContent::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContent&>(*this));
    GOGuardVisit(visitor, [&] { visitor.BeginFormContent(*this); });
    AcceptChildren(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndFormContent(*this); });
}

void GOFormContent::MarkChanged() {
    GOContent::MarkChanged();
    if (IsChanged() && form_ && form_->GetParent()) form_->GetParent()->MarkChanged();
}
