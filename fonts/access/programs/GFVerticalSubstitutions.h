#pragma once

#include <cstdint>

#include "foundation/containers/GHashMap.h"

class GBuffer;

// Puts the glyphs that a font has for vertical writing into the map, under the glyphs that they replace. Damaged tables
// give what stands before the damage.
void GFReadVerticalSubstitutions(const GBuffer& gsub, GHashMap<int32_t, int32_t>& substitutes);
