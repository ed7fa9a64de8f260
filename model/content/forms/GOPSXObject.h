#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "model/content/forms/GOXObject.h"
#include "model/content/forms/GOXObjectResource.h"

// PostScript in a page, kept so that the page can be written back as it was. Nothing here interprets it.

class GOPSXObjectResource : public GOXObjectResource {
  public:
    using GOXObjectResource::GOXObjectResource;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::PSXObjectResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    std::unique_ptr<GOXObject> CreateElement() override;
};

class GOPSXObject : public GOXObject {
  public:
    explicit GOPSXObject(GOPSXObjectResource* resource) : GOXObject(resource) {}
    GOPSXObject(const GOPSXObject& other, GOCloneStrategy& strategy) : GOXObject(other, strategy) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::PSXObject); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
};

// The operand of a PS operator.
class GOInlinePS : public GOContentObject {
  public:
    explicit GOInlinePS(const GBuffer& postScript) : text(postScript) {}
    // In no content, but in the same sequences.
    GOInlinePS(const GOInlinePS& other) = default;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::InlinePS); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    const GBuffer text;
};
