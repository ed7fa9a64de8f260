#include "pdf/file/saving/GASaveEncryption.h"

#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAVGatherObjects.h"

namespace {

const GBuffer* GetPassword(const std::optional<GBuffer>& password) {
    return password ? &*password : nullptr;
}

// With settings alone, a document without passwords stays as it is.
std::unique_ptr<GAStandardSecurityHandler> MakeHandler(const GADoc& doc, const GASaveSecurity& security) {
    const GBuffer user = security.userPassword.value_or(GBuffer());
    const GBuffer owner = security.ownerPassword.value_or(GBuffer());
    if (user.IsEmpty() && owner.IsEmpty()) return nullptr;
    GBuffer id, unused;
    doc.GetID(id, unused);
    auto handler = std::make_unique<GAStandardSecurityHandler>();
    handler->ChangeSecurity(user, owner, "Standard", id, security.HasSettings() ? &*security.settings : nullptr);
    return handler;
}

// Null when no password is left.
std::unique_ptr<GAStandardSecurityHandler> ChangeHandler(const GAStandardSecurityHandler& old,
                                                         const GASaveSecurity& security) {
    if (!old.GetOwnerPassword() || !old.GetUserPassword()) throw GAExLowLevelNative(kGAErrorNoRightToChangePassword);
    const GBuffer user = security.userPassword.value_or(*old.GetUserPassword());
    const GBuffer owner = security.ownerPassword.value_or(*old.GetOwnerPassword());
    if (user.IsEmpty() && owner.IsEmpty()) return nullptr;
    auto handler = std::make_unique<GAStandardSecurityHandler>(old);
    handler->SetUpForSave(GetPassword(security.userPassword), GetPassword(security.ownerPassword),
                          security.HasSettings() ? &*security.settings : nullptr);
    return handler;
}

// Names that "StmF" and "StrF" give; none for data that is left alone.
const char* GetFilterName(GACryptMethod method) {
    if (method == GACryptMethod::None) return nullptr;
    return method == GACryptMethod::Identity ? "Identity" : "StdCF";
}

}  // namespace

GASaveEncryption::GASaveEncryption(GANativeObjectFactory& factory, const GASaveSecurity& security)
    : doc_(factory.GetTrailer().GetDoc()) {
    const GAStandardSecurityHandler* const old = factory.GetSecurityHandler();
    if (security.withoutEncryption) {
        UseNone();
    } else if (security.ChangesNothing()) {
        UseOwn(factory);
    } else {
        UseNew(old ? ChangeHandler(*old, security) : MakeHandler(doc_, security));
    }
    if (handler_) FindClearObjects(factory);
}

void GASaveEncryption::FindClearObjects(GANativeObjectFactory& factory) {
    for (const GAObjectID& id : GAGetReachableObjects(encryptDict_)) clear_.insert(id);
    oldClearMetadata_ = factory.GetDecryption().GetClearMetadata();
    const GAObjectID named = GADecryption::FindClearMetadata(factory.GetCatalog(), *handler_);
    const GAObject metadata = named.IsEmpty() ? GANull() : factory.LoadObject(named);
    if (metadata.GetType() != GAType::Stream) return;
    clearMetadata_ = metadata.GetID();
    clear_.insert(clearMetadata_);
}

void GASaveEncryption::UseOwn(GANativeObjectFactory& factory) {
    handler_ = factory.GetSecurityHandler();
    encryptDict_ = factory.GetTrailer().Get(GNameKey("Encrypt"));
}

void GASaveEncryption::UseNone() {
    encryptDict_ = GANull();
    newPassword_ = GBuffer();
}

void GASaveEncryption::UseNew(std::unique_ptr<GAStandardSecurityHandler> handler) {
    if (!handler) return UseNone();
    new_ = std::move(handler);
    handler_ = new_.get();
    encryptDict_ = MakeEncryptDict();
    newPassword_ = new_->GetOwnerPassword()->IsEmpty() ? *new_->GetUserPassword() : *new_->GetOwnerPassword();
}

GADict GASaveEncryption::MakeEncryptDict() const {
    const GAEncryptValues& values = handler_->GetValues();
    const GADict dict(doc_, GAStorage::Direct);
    const auto putName = [&](const GADict& target, const char* key, const char* name) {
        if (name) target.Put(GNameKey(key), GAName(doc_, GBuffer(name), GAStorage::Direct));
    };
    const auto putNumber = [&](const char* key, int32_t value) {
        dict.Put(GNameKey(key), GANumber(doc_, value, GAStorage::Direct));
    };
    const auto putHash = [&](const char* key, const GBuffer& hash) {
        const GAString text(doc_, hash, GAStorage::Direct);
        text.SetHex(true);
        dict.Put(GNameKey(key), text);
    };
    putName(dict, "Filter", values.filterName.GetCString());
    putNumber("V", values.version);
    putNumber("Length", values.keyLength * 8);
    putNumber("R", values.revision);
    putNumber("P", values.permissions);
    putHash("U", values.userHash);
    putHash("O", values.ownerHash);
    if (values.version != 4) return dict;

    dict.Put(GNameKey("EncryptMetadata"), GABool(doc_, values.encryptMetadata, GAStorage::Direct));
    putName(dict, "StmF", GetFilterName(values.streamMethod));
    putName(dict, "StrF", GetFilterName(values.stringMethod));
    const GADict standard(doc_, GAStorage::Direct);
    putName(standard, "CFM",
            values.streamMethod == GACryptMethod::RC4   ? "V2"
            : values.streamMethod == GACryptMethod::AES ? "AESV2"
                                                        : nullptr);
    const GADict filters(doc_, GAStorage::Direct);
    filters.Put(GNameKey("StdCF"), standard);
    dict.Put(GNameKey("CF"), filters);
    return dict;
}

const GAStandardSecurityHandler* GASaveEncryption::GetCryptHandlerFor(const GAObjectID& id) const {
    return clear_.contains(id) ? nullptr : handler_;
}
