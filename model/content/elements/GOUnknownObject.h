#pragma once

#include <memory>

#include "model/content/elements/GOContentObject.h"

// Holds the place of an operator that nobody knows, in a section whose author said that it may be passed over.
class GOUnknownObject : public GOContentObject {
  public:
    GOUnknownObject() = default;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::UnknownObject); }
    // Shares the marked-content state whatever the strategy says.
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
};
