#pragma once

#include "colour/spaces/GOColorSpaceResource.h"

class GOGraphicsState;
struct GRect;

// Patterns: colour spaces whose colours are pictures. Colours in them have no value, except in uncoloured patterns.
class GOPatternResource : public GOColorSpaceResource {
  public:
    using GOColorSpaceResource::GOColorSpaceResource;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::PatternResource); }

    // In the pattern's own space, without its matrix.
    virtual void GetBBox(GRect& box) const = 0;
    // Told by the parser at each use: the state from which the content that uses the pattern started. Patterns with a
    // content of their own start from it.
    virtual void ResetGraphicsState(const GOGraphicsState&) {}
};
