#pragma once

#include "foundation/text/GNameKey.h"

class GADict;

// Where the entry is a direct dictionary, puts an indirect one in its place, to which others can refer. The values move
// over, so whoever holds one of them still holds what the document has.
void GAMakeEntryIndirect(const GADict& holder, GNameKey key);
