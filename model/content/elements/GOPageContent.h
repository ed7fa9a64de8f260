#pragma once

#include "model/content/elements/GOContent.h"

class GOGraphicsState;
class GOPage;

class GOPageContent : public GOContent {
  public:
    explicit GOPageContent(GOPage* page);
    GOPageContent(const GOPageContent& source, GOCloneStrategy& strategy) : GOContent(source, strategy) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::PageContent); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    // A copy belongs to no page until this is called.
    void SetPage(GOPage* page);
    void GetInitialGraphicsState(GOGraphicsState& state) const;
};
