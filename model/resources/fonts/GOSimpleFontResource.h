#pragma once

#include "model/resources/fonts/GOFontResource.h"

// Fonts with one byte for a code.
class GOSimpleFontResource : public GOFontResource {
  public:
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SimpleFontResource); }

    // In glyph space, without loading an outline.
    virtual void GetCodeMetrics(uint8_t code, double& width, GRect& box) = 0;
};
