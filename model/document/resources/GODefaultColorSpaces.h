#pragma once

#include "foundation/memory/GRefCount.h"

class GOColorSpaceResource;
class GOResourceManager;

// The spaces that a content's resources put in the place of the device spaces, so that its colours mean the same on
// every device.
class GODefaultColorSpaces {
  public:
    GODefaultColorSpaces();
    explicit GODefaultColorSpaces(GOResourceManager& resources);
    GODefaultColorSpaces(const GODefaultColorSpaces&);
    GODefaultColorSpaces& operator=(const GODefaultColorSpaces&);
    ~GODefaultColorSpaces();

    bool IsEmpty() const { return !gray_ && !rgb_ && !cmyk_; }
    // The space to use for this one: itself, unless it is a device space that has another in its place.
    GOColorSpaceResource* Replace(GOColorSpaceResource* space) const;

  private:
    GSharedObject<GOColorSpaceResource> gray_, rgb_, cmyk_;
};
