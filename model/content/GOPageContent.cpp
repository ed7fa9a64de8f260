#include "model/content/GOPageContent.h"

#include "foundation/GProgress.h"
#include "model/content/GOGraphicsState.h"
#include "model/content/GOProcessingContext.h"
#include "model/document/GOPage.h"
#include "visitors/GOVisitGuard.h"

GOPageContent::GOPageContent(GOPage* page) : GOContent(page) {}

std::unique_ptr<GOObject> GOPageContent::Clone(GOCloneStrategy& strategy) const {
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
