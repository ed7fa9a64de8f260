#include "model/document/resources/GOResource.h"

#include "foundation/messages/GException.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAObject.h"

// The factory and the caller hold an unshared resource.
static constexpr int32_t kUnsharedRefCount = 2;

GOClone GOResource::Clone(GOCloneStrategy& strategy) const {
    const GSharedObject<GOResource> copy = CreateCopy(strategy);
    if (copy && copy->GetPDFObject() != GetPDFObject()) GOObjectFactory::Get()->RegisterResource(*copy);
    return copy;
}

GOResource* GOResource::AddReference(GACloneStrategy& strategy) {
    GAObject object = GetPDFObject();
    try {
        const GAUndoSuspender suspender(object.GetDoc());
        const int32_t uses = object.GetUseCount();
        if (GetRefCount() > kUnsharedRefCount || uses == -1 || uses >= 2) object.Clone(strategy, object.GetDoc());
    } catch (const GException&) {
        // A resource that can't be copied is changed for all who use it.
    }
    return CreateFromPDFObject(object);
}

void GOResource::ReplacePDFObject(const GAObject& object) {
    GOObjectFactory::Get()->RekeyResource(GetPDFObject(), object);
    SetPDFObject(object);
}
