#include "model/content/clips/GOClippingObject.h"

#include "model/document/GOCloneStrategy.h"

GSharedObject<GOClippingObject> GOClippingObject::GetUnshared() {
    if (GetRefCount() < 2) return this;
    GOCloneStrategyShallow sharing;
    return GOCloneOf(*this, sharing);
}
