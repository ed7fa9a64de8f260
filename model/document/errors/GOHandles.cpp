#include "model/document/errors/GOHandles.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"

bool GOIsAlive(const GAObject& object) {
    return object.IsSet() && !object.IsDead();
}

bool GOIsDeadOrOf(const GAObject& object, const GADoc& doc) {
    return !GOIsAlive(object) || object.GetDoc() == doc;
}

void GOCheckAlive(const GAObject& object) {
    if (!GOIsAlive(object)) throw GAExLowLevelNative(kGAErrorNoDocument);
}

void GOCheckBelongsTo(const GAObject& object, const GADoc& doc) {
    if (!GOIsAlive(object) || object.GetDoc() != doc) throw GAExLowLevelNative(kGAErrorNoDocument);
}
