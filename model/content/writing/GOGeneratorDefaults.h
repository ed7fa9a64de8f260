#pragma once

#include "model/document/resources/GODefaultColorSpaces.h"

class GOColor;
class GOContent;
class GOGraphicsState;
class GOResourceManager;

bool GOIsPattern(const GOColor& color);
// For the fill or the stroke.
bool GOHasPattern(const GOGraphicsState& state);
// Whether it holds a form, a soft mask, a pattern or a Type 3 font, whose contents may look for names in its resources.
bool GOMayPaintOtherContent(const GOContent& content);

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

    // What is written for a space or a shading, lent: the device space in place of a default space that stays, also
    // below.
    GOColorSpaceResource& GetWritten(GOColorSpaceResource& space) const { return *toDevice_.Replace(&space); }
    GOShadingResource& GetWritten(GOShadingResource& shading) const { return *toDevice_.Replace(&shading); }

  private:
    GODefaultColorSpaces toDevice_;
};
