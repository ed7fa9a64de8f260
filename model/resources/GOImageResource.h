#pragma once

#include <memory>

#include "model/content/GOXObjectResource.h"

// The stream of an image, shared by all uses of it.
class GOImageResource : public GOXObjectResource {
  public:
    using GOXObjectResource::GOXObjectResource;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ImageResource); }
    std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    std::unique_ptr<GOXObject> CreateElement() override;

    // A stencil, through which the colour in force is painted.
    bool IsImageMask() const;
};
