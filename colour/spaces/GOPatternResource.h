#pragma once

#include "colour/spaces/GOColorSpaceResource.h"

class GOGraphicsState;

// Patterns: colour spaces whose colours are pictures.
class GOPatternResource : public GOColorSpaceResource {
  public:
    using GOColorSpaceResource::GOColorSpaceResource;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::PatternResource); }

    // Told by the parser at each use: the state from which the content that uses the pattern started. Patterns with a
    // content of their own start from it.
    virtual void ResetGraphicsState(const GOGraphicsState&) {}
};
