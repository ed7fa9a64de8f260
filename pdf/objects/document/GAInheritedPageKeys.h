#pragma once

#include <array>

#include "foundation/text/GNameKey.h"

// The entries that a page takes from the nodes of the page tree above it, unless it has its own.
inline const std::array<GNameKey, 4>& GAGetInheritedPageKeys() {
    static const std::array keys = {GNameKey("Resources"), GNameKey("MediaBox"), GNameKey("CropBox"),
                                    GNameKey("Rotate")};
    return keys;
}
