#pragma once

#include "foundation/memory/GRefCount.h"

class GOClippingObject;
class GOContent;

// Narrows a clip, which may be null, by another one. A clip that others hold stays as it is for them.
void GOAddClip(GSharedObject<GOClippingObject>& clip, GOClippingObject& added, GOContent* parent);
