#include "pdf/objects/bodies/GAObjectNativeImp.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GANativeIndirectReference.h"
#include "pdf/objects/document/GADoc.h"

namespace {

GADocNativeImp& CheckOwner(const GAObjectNativeImp& object) {
    GADocNativeImp* const owner = object.GetOwner();
    if (!owner) throw GAExLowLevelNative(1000102);
    return *owner;
}

}  // namespace

GANativeObjectFactory& GAObjectNativeImp::GetObjectFactory() const {
    GADocNativeImp& owner = CheckOwner(*this);
    if (!owner.IsLoaded()) throw GAExLowLevelNative(1000102);
    return owner.GetNativeFactory();
}

bool GAObjectNativeImp::IsValid() const {
    return GetObjectFactory().IsLoaded(_id);
}

bool GAObjectNativeImp::IsCompressed() const {
    return GetObjectFactory().IsCompressed(_id);
}

bool GAObjectNativeImp::IsInXRefStream() const {
    return GetObjectFactory().IsInXRefStream(_id);
}

void GAObjectNativeImp::SetCompressed(bool compressed) {
    if (_id.IsDirect() || (IsCompressed() == compressed && IsInXRefStream() == compressed)) return;
    GetObjectFactory().SetCompressed(_id, compressed);
    MarkDirty();
}

int32_t GAObjectNativeImp::GetObjectNumber() const {
    if (_id.IsDirect()) throw GAExLowLevelNative(1000101);
    return static_cast<int32_t>(_id.GetNumber());
}

int32_t GAObjectNativeImp::GetGeneration() const {
    if (_id.IsDirect()) throw GAExLowLevelNative(1000101);
    return _id.generation;
}

GADoc GAObjectNativeImp::GetDoc() const {
    return GADoc(CheckOwner(*this));
}

int32_t GAObjectNativeImp::GetUseCount() const {
    return GetObjectFactory().GetUseCount(*this);
}

int64_t GAObjectNativeImp::GetByteOffset() const {
    if (_id.IsDirect()) throw GAExLowLevelNative(1000106);
    return GetObjectFactory().GetByteOffset(_id);
}

GAObject GAObjectNativeImp::PrepareForContainer(const GAObjectID& container) {
    if (!_id.IsDirect()) {
        GAObject reference(new GANativeIndirectReference(_id));
        reference.GetImp()->AsNative()->AttachToDoc(_owner);
        return reference;
    }
    if (_id.GetNumber() != 0) throw GAExLowLevelNative(1000103);
    if (container.GetNumber() != 0) SetObjectNumber(container);
    return GAObject(this);
}

void GAObjectNativeImp::ClearContainer() {
    // Its contents keep the number: they still belong to a container.
    if (_id.IsDirect()) GAObjectNativeImp::SetObjectNumber(GAObjectID());
}

void GAObjectNativeImp::SetObjectNumber(const GAObjectID& id) {
    _id.word = (_id.word & ~GAObjectID::kNumberMask) | id.GetNumber();
    _id.generation = id.generation;
}

void GAObjectNativeImp::MarkDirty() {
    if (!_id.IsDirect()) {
        _id.word |= GAObjectID::kChanged;
    } else if (_id.GetNumber() != 0) {
        const GAObject container = GetObjectFactory().LoadObject({_id.GetNumber(), _id.generation});
        container.GetImp()->AsNative()->MarkDirty();
    }
    if (GADocNativeImp* const owner = GetOwner()) owner->SetModified(true);
}

bool GAObjectNativeImp::IsUnshared() const {
    return !_id.IsDirect() || GetRefCount() < 2;
}

int64_t GAObjectNativeImp::WriteObject(GOutStream& out, GASaveTable* numbers,
                                       const GAStandardSecurityHandler* encryption) {
    if (_id.IsDirect() || AsReference()) return WriteTo(out, numbers, encryption);
    const GAObjectID id = GASaveTable::GetNewID(numbers, _id);
    GBuffer header("\r");
    header += GBuffer(id.GetNumber());
    header += " ";
    header += GBuffer(uint32_t{id.generation});
    header += " obj";
    int64_t written = out.Write(header);
    written += WriteTo(out, numbers, encryption);
    return written + out.Write("\rendobj");
}
