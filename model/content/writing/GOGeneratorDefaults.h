#pragma once

#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/memory/GRefCount.h"

class GOContent;
class GOResourceManager;

// What becomes of the default colour spaces of a content that is written.
//
// A viewer paints every device colour in the default space of its family. The content's objects hold the space that
// they mean: the default space where the content was read so, a device space where somebody set one. So a default space
// stays among the resources while no object means the device space itself, and its colours are written as device
// colours. Otherwise it goes, and its colours are written in it by name. A default space that the content's owner
// only inherits always stays: the content was read without it, and its device colours mean what viewers make of them.
class GOGeneratorDefaults {
  public:
    GOGeneratorDefaults() = default;
    GOGeneratorDefaults(GOContent& content, GOResourceManager& resources);

    // The device type for a default space that stays, and the space's own type for any other.
    GOColorSpaceType GetWrittenType(const GOColorSpaceResource& space) const;

  private:
    struct Default {
        GOColorSpaceType deviceType;
        GSharedObject<GOColorSpaceResource> space;
    };

    std::vector<Default> kept_;
};
