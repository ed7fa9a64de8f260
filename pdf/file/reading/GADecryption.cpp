#include "pdf/file/reading/GADecryption.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

GBuffer GetDocumentID(const GADict& trailer) {
    static const GNameKey kID("ID");
    return trailer.Has(kID) ? trailer.GetArray(kID).GetString(0).GetBytes() : GBuffer();
}

bool HasType(const GADict& dict, const char* name) {
    static const GNameKey kType("Type");
    return GAIsName(dict.Get(kType), name);
}

}  // namespace

void GADecryption::SetUp(const GADict& trailer, const GBuffer& password) {
    static const GNameKey kEncrypt("Encrypt");
    if (!trailer.Has(kEncrypt)) return;
    GAEncryptValues values;
    GBuffer documentID;
    try {
        const GADict encrypt = trailer.GetDict(kEncrypt);
        values = GAStandardSecurityHandler::ReadEncryptDict(encrypt);
        documentID = GetDocumentID(trailer);
    } catch (const GAExWrongObjectType&) {
        throw GAExLowLevel(kGAErrorEncryptDict);
    }
    auto handler = std::make_unique<GAStandardSecurityHandler>();
    handler->Open(values, documentID, password);
    handler_ = std::move(handler);
    trailer_ = trailer;
    encryptDict_ = trailer.GetReferenceID(kEncrypt);
}

const GAStandardSecurityHandler* GADecryption::GetDecryptHandlerFor(GAObjectNativeImp& object) const {
    return handler_ && ShouldDecrypt(object) ? handler_.get() : nullptr;
}

bool GADecryption::ShouldDecrypt(GAObjectNativeImp& object) const {
    if (!encryptDict_.IsDirect() && object.GetID() == encryptDict_) return false;
    if (object.GetType() != GAType::Stream) return true;
    if (HasType(GAStream(object.AsStream()).GetDict(), "XRef")) return false;
    const GAEncryptValues& values = handler_->GetValues();
    return values.version != 4 || values.encryptMetadata || !IsMetadataOfDocument(object);
}

// Asks for the catalog, which may lie in an object stream, only when the object can be what it is looking for.
bool GADecryption::IsMetadataOfDocument(GAObjectNativeImp& object) const {
    static const GNameKey kRoot("Root"), kMetadata("Metadata");
    if (!HasType(GAStream(object.AsStream()).GetDict(), "Metadata")) return false;
    const GAObject catalog = trailer_.Get(kRoot);
    return catalog.GetType() == GAType::Dict && catalog.ToDict().GetReferenceID(kMetadata) == object.GetID();
}
