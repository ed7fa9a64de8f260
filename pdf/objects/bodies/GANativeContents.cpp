#include "pdf/objects/bodies/GANativeContents.h"

#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/document/GADoc.h"

namespace GANativeContents {

Content Prepare(const GAObjectNativeImp& container, const GAObject& value) {
    GAObject own = value;
    if (own.IsInline()) own.ConvertStorage(GAStorage::Direct, container.GetDoc());
    return own.GetImp()->AsNative()->PrepareForContainer(container.GetID()).GetImp()->AsNative();
}

void StartHolding(const GAObjectNativeImp& container, const Content& content) {
    if (content->AsReference()) container.GetObjectFactory().AddObjectReference(content->GetID());
}

void StopHolding(const GAObjectNativeImp& container, const Content& content) {
    if (content->AsReference()) {
        container.GetObjectFactory().RemoveObjectReference(content->GetID());
    } else {
        content->ClearContainer();
    }
}

}  // namespace GANativeContents
