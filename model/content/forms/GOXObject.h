#pragma once

#include <cstdint>
#include <memory>

#include "model/content/elements/GOElement.h"

class GOXObjectResource;

// One use of an external object. Forms, images and PostScript have classes of their own; this one stands for the rest
// and has no extent.
class GOXObject : public GOElement {
  public:
    // The resource may be null.
    explicit GOXObject(GOXObjectResource* resource);
    GOXObject(const GOXObject& other, GOCloneStrategy& strategy);
    ~GOXObject() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::XObject); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;

    GOXObjectResource* GetResource() const;
    virtual void SetResource(GOXObjectResource* resource);

  protected:
    // Without a word to the content.
    void StoreResource(GOXObjectResource* resource);
    // Lets the visitor see the resource once, and takes the replacement when it made one. True when it did.
    bool AcceptResource(GOVisitor& visitor);

  private:
    GSharedObject<GOXObjectResource> resource_;
};
