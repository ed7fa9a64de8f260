#include "model/content/elements/GOPageContent.h"

#include "foundation/signals/GProgress.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/pages/GOPage.h"
#include "visitors/GOVisitGuard.h"

GOPageContent::GOPageContent(GOPage* page) : GOContent(page) {}

GOClone GOPageContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOPageContent>(*this, strategy);
}

void GOPageContent::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    GProgressStep step(1);
    GOGuardVisit(visitor, [&] { visitor.BeginPageContent(*this); });
    AcceptChildren(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndPageContent(*this); });
}

void GOPageContent::SetPage(GOPage* page) {
    SetOwner(page);
}

void GOPageContent::GetInitialGraphicsState(GOGraphicsState& state) const {
    state = *GOGraphicsState::GetDefault();
}
