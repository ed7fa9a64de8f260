#include "pdf/objects/bodies/GAObjectNativeImp.h"

#include <utility>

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
    if (!owner) throw GAExLowLevelNative(kGAErrorNoDocument);
    return *owner;
}

}  // namespace

void GAHashAccumulator::Add(uint32_t place, GAObjectNativeImp& value) {
    const uint32_t others = std::exchange(hash, place);
    value.HashUpdate(*this);
    hash = others + GAScrambleHash(hash);
}

bool GADocLink::IsDead() const {
    return !doc_ || doc_->IsClosed();
}

GANativeObjectFactory& GAObjectNativeImp::GetObjectFactory() const {
    return CheckOwner(*this).GetNativeFactory();
}

bool GAObjectNativeImp::IsValid() const {
    return GetObjectFactory().IsLoaded(id_);
}

bool GAObjectNativeImp::IsCompressed() const {
    return GetObjectFactory().TestObjectFlag4(id_);
}

bool GAObjectNativeImp::IsInXRefStream() const {
    return GetObjectFactory().TestObjectFlag8(id_);
}

void GAObjectNativeImp::SetCompressed(bool compressed) {
    if (id_.IsDirect() || (IsCompressed() == compressed && IsInXRefStream() == compressed)) return;
    GetObjectFactory().SetObjectFlag(id_, compressed);
    MarkDirty();
}

int32_t GAObjectNativeImp::GetObjectNumber() const {
    if (id_.IsDirect()) throw GAExLowLevelNative(kGAErrorDirectObjectHasNoID);
    return static_cast<int32_t>(id_.GetNumber());
}

int32_t GAObjectNativeImp::GetGeneration() const {
    if (id_.IsDirect()) throw GAExLowLevelNative(kGAErrorDirectObjectHasNoID);
    return id_.generation;
}

GADoc GAObjectNativeImp::GetDoc() const {
    return GADoc(CheckOwner(*this));
}

int32_t GAObjectNativeImp::GetUseCount() const {
    return GetObjectFactory().GetUseCount(*this);
}

int64_t GAObjectNativeImp::GetByteOffset() const {
    if (id_.IsDirect()) throw GAExLowLevelNative(kGAErrorNoOffsetOfDirectObject);
    return GetObjectFactory().GetByteOffset(id_);
}

GAObject GAObjectNativeImp::PrepareForContainer(const GAObjectID& container) {
    if (!id_.IsDirect()) {
        GAObject reference(new GANativeIndirectReference(id_, false));
        reference.GetImp()->AsNative()->AttachToDoc(owner_);
        return reference;
    }
    if (id_.GetNumber() != 0) throw GAExLowLevelNative(kGAErrorHasContainer);
    if (container.GetNumber() != 0) SetObjectNumber(container);
    return GAObject(this);
}

void GAObjectNativeImp::ClearContainer() {
    // Its contents keep the number: they still belong to a container.
    if (id_.IsDirect()) GAObjectNativeImp::SetObjectNumber(GAObjectID());
}

void GAObjectNativeImp::SetObjectNumber(const GAObjectID& id) {
    id_.word = (id_.word & ~GAObjectID::kNumberMask) | id.GetNumber();
    id_.generation = id.generation;
}

void GAObjectNativeImp::MarkDirty() {
    if (!id_.IsDirect()) {
        id_.word |= GAObjectID::kChanged;
    } else if (id_.GetNumber() != 0) {
        const GAObject container = GetObjectFactory().LoadObject({id_.GetNumber(), id_.generation});
        container.GetImp()->AsNative()->MarkDirty();
    }
    if (GADocNativeImp* const owner = GetOwner()) owner->SetModified(true);
}

bool GAObjectNativeImp::IsUnshared() const {
    return !id_.IsDirect() || GetRefCount() < 2;
}

int64_t GAObjectNativeImp::WriteObject(GOutStream& out, GASaveTable* numbers,
                                       const GAStandardSecurityHandler* encryption) {
    if (id_.IsDirect() || AsReference()) return WriteTo(out, numbers, encryption);
    // Containers that stood alone may have come to share a direct value, which then has the other's number or none.
    if (encryption) SetObjectNumber(GAObjectID(id_));
    const GAObjectID id = GASaveTable::GetNewID(numbers, id_);
    GBuffer header("\r");
    header += GBuffer(id.GetNumber());
    header += " ";
    header += GBuffer(uint32_t{id.generation});
    header += " obj";
    int64_t written = out.Write(header);
    written += WriteTo(out, numbers, encryption);
    return written + out.Write("\rendobj");
}
