#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

class GADict;

// What the name of a font says, beside the operations on names that GOFontResource has.

// BaseFont, without the tags of subsets if so wanted; empty when there is none.
GBuffer GOGetFontName(const GADict& dict, bool withoutSubsetTag);
GString GOGetFontNameText(const GADict& dict, bool withoutSubsetTag);

// Whether the name means the standard font Symbol or ZapfDingbats, in whatever style. These have encodings of their
// own.
bool GOIsSymbolFont(const GBuffer& name);
bool GOIsDingbatsFont(const GBuffer& name);

// Takes the place on each axis from the end of the name of a multiple-master instance, as in "Name_400_600_".
std::vector<int32_t> GOTakeDesignValues(GBuffer& name);
