#include "model/document/errors/GOHandles.h"

#include "pdf/file/GADocNativeImp.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/document/GADoc.h"

static constexpr int32_t kNoDocument = 1000102;

bool GOIsAlive(const GAObject& object) {
    if (!object.IsSet()) return false;
    const GAObjectNativeImp* const native = object.GetImp()->AsNative();
    return !native || (native->GetOwner() && native->GetOwner()->IsLoaded());
}

void GOCheckAlive(const GAObject& object) {
    if (!GOIsAlive(object)) throw GAExLowLevelNative(kNoDocument);
}

void GOCheckBelongsTo(const GAObject& object, const GADoc& doc) {
    if (!GOIsAlive(object) || object.GetDoc() != doc) throw GAExLowLevelNative(kNoDocument);
}
