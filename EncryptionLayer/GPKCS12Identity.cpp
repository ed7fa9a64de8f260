#include "EncryptionLayer/GPKCS12Identity.h"

#include <openssl/err.h>
#include <openssl/pkcs12.h>
#include <openssl/provider.h>

#include <cstdio>

#include "EncryptionLayer/GCrypt.h"
#include "EncryptionLayer/GOpenSSLKeys.h"
#include "foundation/messages/GStringTables.h"
#include "platform/files/GPathName.h"

namespace {

using PKCS12Ptr = std::unique_ptr<PKCS12, GOpenSSLDeleter<PKCS12_free>>;

GString MakeText(GCryptMessage text, const GPathName& path) {
    GString message = GGetString(text);
    message.Substitute1(path.GetDisplayPath());
    return message;
}

PKCS12Ptr ReadFile(const GPathName& path) {
    const std::unique_ptr<FILE, GOpenSSLDeleter<fclose>> file(std::fopen(path.GetSystemPath(), "rb"));
    if (!file) throw GCustomException(kErrorGeneral, MakeText(kCryptMessageCouldNotOpen, path));
    PKCS12Ptr structure(d2i_PKCS12_fp(file.get(), nullptr));
    if (structure) return structure;
    ERR_clear_error();
    throw GCustomException(kErrorGeneral, MakeText(kCryptMessageNoStructure, path));
}

bool Parse(PKCS12* structure, const char* passPhrase, GKeyPtr& key, GX509Ptr& certificate) {
    EVP_PKEY* rawKey = nullptr;
    X509* rawCertificate = nullptr;
    if (PKCS12_parse(structure, passPhrase, &rawKey, &rawCertificate, nullptr) != 1) return false;
    key.reset(rawKey);
    certificate.reset(rawCertificate);
    return true;
}

// Files that are some years old are encrypted with ciphers that OpenSSL keeps apart. Loading them by name takes the
// usual ones away unless these are named too.
bool LoadOldCiphers() {
    static OSSL_PROVIDER* const usual = OSSL_PROVIDER_load(nullptr, "default");
    static OSSL_PROVIDER* const old = OSSL_PROVIDER_load(nullptr, "legacy");
    return usual && old;
}

bool IsCipherMissing() {
    return ERR_GET_REASON(ERR_peek_last_error()) == ERR_R_UNSUPPORTED ||
           ERR_GET_REASON(ERR_peek_error()) == ERR_R_UNSUPPORTED;
}

}  // namespace

GPKCS12Identity::GPKCS12Identity()
    : certificate_(new GOpenSSLX509CertificateImp()), privateKey_(new GOpenSSLPrivateKeyImp()) {}

GPKCS12Identity GPKCS12Identity::Load(const GPathName& path, const GBuffer& passPhrase) {
    const PKCS12Ptr structure = ReadFile(path);
    GKeyPtr key;
    GX509Ptr certificate;
    ERR_clear_error();
    bool parsed = Parse(structure.get(), passPhrase.GetCString(), key, certificate);
    if (!parsed && IsCipherMissing() && LoadOldCiphers()) {
        ERR_clear_error();
        parsed = Parse(structure.get(), passPhrase.GetCString(), key, certificate);
    }
    if (!parsed) throw OpenSSLException(MakeText(kCryptMessageParsing, path));
    if (!key) throw GCustomException(kErrorGeneral, MakeText(kCryptMessageNoPrivateKey, path));
    if (!certificate) throw GCustomException(kErrorGeneral, MakeText(kCryptMessageNoCertificate, path));
    GPKCS12Identity identity;
    identity.privateKey_ = GPrivateKey(new GOpenSSLPrivateKeyImp(std::move(key)));
    identity.certificate_ = GX509Certificate(new GOpenSSLX509CertificateImp(std::move(certificate)));
    return identity;
}
