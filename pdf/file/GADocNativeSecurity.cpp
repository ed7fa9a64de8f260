#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/document/GAHeaderVersion.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// What a document says of its encryption, and what its reader may do with it.

bool GADocNativeImp::HasEncrypt() {
    return GetNativeFactory().GetTrailer().Has(GNameKey("Encrypt"));
}

GAEncryptionMethod GADocNativeImp::GetEncryptionMethod() {
    const GAStandardSecurityHandler* handler = GetNativeFactory().GetSecurityHandler();
    if (!handler) return GAEncryptionMethod::None;
    const GAEncryptValues& values = handler->GetValues();
    if (!(values.filterName == "Standard")) return GAEncryptionMethod::OtherHandler;
    bool hasUsualKey = values.keyLength >= 5 && values.keyLength <= 16;
    switch (values.version) {
        case 0:
        case 1:
            return GAEncryptionMethod::RC4With40Bits;
        case 2:
            if (values.revision != 2 && values.revision != 3) return GAEncryptionMethod::Other;
            return hasUsualKey ? GAEncryptionMethod::RC4 : GAEncryptionMethod::Other;
        case 3:
            return hasUsualKey ? GAEncryptionMethod::RC4 : GAEncryptionMethod::Other;
        case 4:
            if (values.revision != 4) return GAEncryptionMethod::Other;
            return values.streamMethod == GACryptMethod::AES || values.stringMethod == GACryptMethod::AES
                       ? GAEncryptionMethod::CryptFiltersWithAES
                       : GAEncryptionMethod::CryptFilters;
        default:
            return GAEncryptionMethod::Other;
    }
}

void GADocNativeImp::GetSecurityHandlerName(GBuffer& name) {
    const GAStandardSecurityHandler* handler = GetNativeFactory().GetSecurityHandler();
    name = handler ? handler->GetValues().filterName : GBuffer();
}

namespace {

enum ModificationLevel { kNoChanges = 0, kFormsOnly = 2, kFormsAndAnnotations = 3, kUnrestricted = 0xFFFF };

ModificationLevel ReadModificationLevel(const GADict& parameters) {
    GAObject value = parameters.IsSet() ? parameters.Get(GNameKey("P")) : GAObject();
    if (!value.IsSet() || value.GetType() != GAType::Number) return kFormsOnly;
    int32_t level = value.ToNumber().GetInt();
    return level == 2 ? kFormsOnly : level == 3 ? kFormsAndAnnotations : kNoChanges;
}

// What the author's signature leaves open to changes.
ModificationLevel GetModificationLevel(const GADict& catalog) {
    GADict signature = GAFindDict(GAFindDict(catalog, "Perms"), "DocMDP");
    GAObject references = signature.IsSet() ? signature.Get(GNameKey("Reference")) : GAObject();
    if (!references.IsSet() || references.GetType() != GAType::Array) return kUnrestricted;
    for (int32_t i = 0; i < references.ToArray().GetCount(); ++i) {
        GAObject reference = references.ToArray().Get(i);
        if (reference.GetType() != GAType::Dict) continue;
        if (!GAIsName(reference.ToDict().Get(GNameKey("TransformMethod")), "DocMDP")) continue;
        return ReadModificationLevel(GAFindDict(reference.ToDict(), "TransformParams"));
    }
    return kUnrestricted;
}

}  // namespace

int32_t GADocNativeImp::GetPermissions() {
    const GAStandardSecurityHandler* handler = GetNativeFactory().GetSecurityHandler();
    int32_t revision = handler ? handler->GetValues().revision : 0;
    int32_t bits = handler ? handler->GetValues().permissions : 0;
    ModificationLevel level = GetModificationLevel(GetCatalog());
    GARights rights;
    rights.print = bits & 0x4;
    rights.modify = (revision == 0 || bits & 0x8) && level != kNoChanges;
    rights.copy = bits & 0x10;
    rights.annotate = bits & 0x20 && level & 1;
    rights.fillForms = bits & 0x100 && level & 2;
    rights.accessibility = bits & 0x200;
    rights.assemble = bits & 0x400 && level != kNoChanges;
    rights.printHighQuality = bits & 0x800;
    rights.owner = !handler || handler->HasOwnerAccess();
    return GAPermissionBits(revision, rights);
}

// Only what gives owner access is kept for after a save. Without a user password, any word opens the file.
bool GADocNativeImp::Authenticate(const GBuffer& password) {
    GetNativeFactory().Authenticate(password);
    const GAStandardSecurityHandler* const handler = GetNativeFactory().GetSecurityHandler();
    if (handler && handler->HasOwnerAccess()) SetPassword(password);
    return true;
}

void GADocNativeImp::EncryptString(GBuffer& bytes, int32_t number, int32_t generation) {
    if (auto* handler = GetNativeFactory().GetSecurityHandler()) handler->EncryptString(bytes, number, generation);
}

bool GADocNativeImp::DecryptString(GBuffer& bytes, int32_t number, int32_t generation) {
    auto* handler = GetNativeFactory().GetSecurityHandler();
    if (handler) handler->DecryptString(bytes, number, generation);
    return handler != nullptr;
}
