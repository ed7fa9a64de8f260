#include "pdf/objects/bodies/GANativeContents.h"

#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"

namespace GANativeContents {

void Adopt(const GSharedObject<GADocLink>& doc, GAObjectNativeImp& value) {
    if (value.GetOwnerLink().Get() == doc.Get() || value.GetType() == GAType::Null) return;
    if (value.IsDead() || value.IsIndirect()) throw GAExLowLevelNative(kGAErrorNoDocument);
    GAHashAccumulator contents;
    value.HashUpdate(contents);
    if (!contents.references.empty()) throw GAExLowLevelNative(kGAErrorNoDocument);
    if (value.GetID().GetNumber() != 0) throw GAExLowLevelNative(kGAErrorHasContainer);
    value.AttachToDoc(doc);
}

Content Prepare(const GAObjectNativeImp& container, const GAObject& value) {
    GAObject own = value;
    if (own.IsInline()) own.ConvertStorage(GAStorage::Direct, container.GetDoc());
    GAObjectNativeImp& native = *own.GetImp()->AsNative();
    Adopt(container.GetOwnerLink(), native);
    return native.PrepareForContainer(container.GetID()).GetImp()->AsNative();
}

void StartHolding(const GAObjectNativeImp& container, const Content& content) {
    if (content->AsReference()) container.GetObjectFactory().AddObjectReference(content->GetID());
}

void StopHolding(const GAObjectNativeImp& container, const Content& content) {
    const GANativeIndirectReference* const reference = content->AsReference();
    if (!reference) return content->ClearContainer();
    if (!reference->IsFromFile()) container.GetObjectFactory().RemoveObjectReference(content->GetID());
}

}  // namespace GANativeContents
