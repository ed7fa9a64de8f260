#pragma once

#include <memory>

#include "model/content/elements/GOContent.h"

// A content that keeps nothing: what the parser appends is shown to a visitor and deleted. To those who ask, it is of
// the kind of its owner's own content.
class GOProcessOnceContent : public GOContent {
  public:
    GOProcessOnceContent(GOContainer& owner, GOVisitor& visitor);
    GOProcessOnceContent(const GOProcessOnceContent& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return mask_; }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor&) override {}
    void Append(std::unique_ptr<GOContentObject> object) override;

  private:
    GOTypeMask mask_;
    GOVisitor& visitor_;
};
