#pragma once

#include <memory>

#include "model/content/elements/GOContent.h"

class GOForm;

// The content of a form. A change in it is a change of the content that draws the form.
class GOFormContent : public GOContent {
  public:
    explicit GOFormContent(GOForm* form);
    GOFormContent(const GOFormContent& other, GOCloneStrategy& strategy) : GOContent(other, strategy) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::FormContent); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void MarkChanged() override;

    // A copy belongs to no form until this is called.
    void SetOwnerForm(GOForm* form);

  private:
    GOForm* form_ = nullptr;
};
