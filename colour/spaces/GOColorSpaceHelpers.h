#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"

class GOColorSpaceResource;

// Questions about colour spaces of any kind. Spaces are lent.

// Below Indexed spaces and patterns. A shading pattern stands on its shading's space.
GOColorSpaceResource* GOColorSpaceGetUnderlying(GOColorSpaceResource* space);
// More of a component is lighter.
bool GOColorSpaceIsAdditive(const GOColorSpaceResource& space);
// All colours are shades of gray.
bool GOColorSpaceIsGray(const GOColorSpaceResource& space);
// False for a space without colorants.
bool GOColorSpaceHasNoneColorant(const GOColorSpaceResource& space);

// Whether all colorants are process inks or None. Indices go 0 to 3 for Cyan, Magenta, Yellow and Black, -1 for None;
// exact says that they are all four in this order.
bool GOColorSpaceGetProcessColorantIndices(const GOColorSpaceResource& space, GArray<int32_t>& indices, bool& exact);
