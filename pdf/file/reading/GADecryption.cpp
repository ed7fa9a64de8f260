#include "pdf/file/reading/GADecryption.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAVGatherObjects.h"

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
    // The first time, while nothing is decrypted yet.
    if (!handler_) {
        for (const GAObjectID& id : GAGetReachableObjects(trailer.Get(kEncrypt))) ofEncryptDict_.insert(id);
    }
    handler_ = std::move(handler);
}

void GADecryption::SetCatalog(const GADict& catalog) {
    if (handler_) clearMetadata_ = FindClearMetadata(catalog, *handler_);
}

GAObjectID GADecryption::FindClearMetadata(const GADict& catalog, const GAStandardSecurityHandler& handler) {
    static const GNameKey kMetadata("Metadata");
    const GAEncryptValues& values = handler.GetValues();
    return values.version == 4 && !values.encryptMetadata ? catalog.GetReferenceID(kMetadata) : GAObjectID();
}

const GAStandardSecurityHandler* GADecryption::GetDecryptHandlerFor(GAObjectNativeImp& object) const {
    return handler_ && ShouldDecrypt(object) ? handler_.get() : nullptr;
}

bool GADecryption::ShouldDecrypt(GAObjectNativeImp& object) const {
    if (ofEncryptDict_.contains(object.GetID())) return false;
    if (object.GetType() != GAType::Stream) return true;
    return object.GetID() != clearMetadata_ && !HasType(GAStream(object.AsStream()).GetDict(), "XRef");
}
