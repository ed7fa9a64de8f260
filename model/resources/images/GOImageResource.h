#pragma once

#include <memory>

#include "model/content/forms/GOXObjectResource.h"

class GOColorSpaceResource;

// The stream of an image, shared by all uses of it.
class GOImageResource : public GOXObjectResource {
  public:
    using GOXObjectResource::GOXObjectResource;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ImageResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    std::unique_ptr<GOXObject> CreateElement() override;

    // A stencil, through which the colour in force is painted.
    bool IsImageMask() const;
    // Null for a stencil, and for an image that brings its colours in its data.
    GOColorSpaceResource* GetColorSpace() const;
};
