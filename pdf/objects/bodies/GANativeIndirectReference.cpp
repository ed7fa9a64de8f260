#include "pdf/objects/bodies/GANativeIndirectReference.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GANull.h"

GAObject GANativeIndirectReference::Resolve() const {
    GADocNativeImp* const owner = GetOwner();
    if (!owner || owner->IsClosed()) throw GAExLowLevelNative(kGAErrorNoDocument);
    // While a file's cross-reference is being read, its objects can't be found yet.
    if (!owner->IsLoaded()) return GANull();
    if (!LeadsNowhere()) return owner->GetNativeFactory().LoadObject(GetID());
    owner->GetNativeFactory().GetLoader().NoteDeadReference(GetID());
    return GANull();
}

bool GANativeIndirectReference::LeadsNowhere() const {
    const GADocNativeImp* const owner = GetOwner();
    return fromFile_ && owner && owner->IsLoaded() && !owner->GetXRef().IsListedInUse(GetID());
}

GAObject GANativeIndirectReference::Clone(GACloneStrategy&, const GADoc&) {
    return {};
}

GAObject GANativeIndirectReference::Copy(GAStorageCopier&, const GADoc&) {
    return {};
}

int32_t GANativeIndirectReference::Hash(GAHashingStrategy& strategy) {
    return Resolve().GetImp()->Hash(strategy);
}

static int64_t WriteReference(GOutStream& out, const GAObjectID& id) {
    GBuffer text(" ");
    text += GBuffer(id.GetNumber());
    text += " ";
    text += GBuffer(uint32_t{id.generation});
    text += " R";
    return out.Write(text);
}

static int64_t WriteMissing(GOutStream& out, const GASaveTable* numbers, const GAObjectID& missing) {
    const GAObjectID id = numbers ? numbers->GetIDOfMissing(missing) : GAObjectID();
    return id.IsEmpty() ? out.Write(" null") : WriteReference(out, id);
}

int64_t GANativeIndirectReference::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler*) {
    GAObjectID id = GetID();
    if (LeadsNowhere()) return WriteMissing(out, numbers, id);
    if (numbers && !numbers->IsIncremental() && !numbers->Find(id)) {
        // Either an object that is nothing but a reference stood in between, or no object is written. In a file with
        // new numbers the old one would lead to another object.
        const GAObjectID found = Resolve().GetID();
        if (!numbers->Find(found)) return WriteMissing(out, numbers, id);
        id = found;
    }
    return WriteReference(out, GASaveTable::GetNewID(numbers, id));
}
