#pragma once

#include <vector>

#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"

class GBuffer;

// The presses and screens that a document was made for, in the catalog's order.
std::vector<GADict> GOGetOutputIntents(const GADoc& doc);

// The null object without one.
GAObject GOOutputIntentGetDestProfile(const GADict& intent);
// False, and empty, when the intent doesn't name the standard it belongs to.
bool GOOutputIntentGetSubtype(const GADict& intent, GBuffer& subtype);
