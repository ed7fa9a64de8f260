#include "EncryptionLayer/GOpenSSLKeys.h"

#include <openssl/err.h>
#include <openssl/pem.h>

#include "EncryptionLayer/GCrypt.h"
#include "foundation/encodings/GUTF8Encoding.h"

namespace {

// The first entry of that kind as UTF-8, whatever it is stored as.
GBuffer GetEntry(const X509* certificate, int kind) {
    const X509_NAME* name = X509_get_subject_name(certificate);
    const int index = X509_NAME_get_index_by_NID(name, kind, -1);
    if (index < 0) return {};
    unsigned char* utf8 = nullptr;
    const int length = ASN1_STRING_to_UTF8(&utf8, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, index)));
    if (length < 0) return {};
    GBuffer text(utf8, length);
    OPENSSL_free(utf8);
    return text;
}

GString GetText(const X509* certificate, int kind) {
    return GString(GetEntry(certificate, kind), GUTF8Encoding::GetGlobal(), true);
}

}  // namespace

GOpenSSLPrivateKeyImp::GOpenSSLPrivateKeyImp(const GBuffer& pem, const GBuffer& passPhrase) {
    ERR_clear_error();
    const GBIOPtr bio = GMemoryBIO(pem);
    key_.reset(PEM_read_bio_PrivateKey(bio.get(), nullptr, nullptr, const_cast<char*>(passPhrase.GetCString())));
    if (!key_) throw GCryptException(kCryptUnsupportedPrivateKey, GTakeOpenSSLError());
}

GBuffer GOpenSSLPrivateKeyImp::GetPEM(const GBuffer& passPhrase) const {
    if (!key_) return {};
    ERR_clear_error();
    const GBIOPtr bio = GMemoryBIO();
    const EVP_CIPHER* cipher = passPhrase.IsEmpty() ? nullptr : EVP_aes_256_cbc();
    if (PEM_write_bio_PKCS8PrivateKey(bio.get(), key_.get(), cipher, passPhrase.GetData(), passPhrase.GetLength(),
                                      nullptr, nullptr) != 1) {
        throw GCryptException(kCryptUnsupportedPrivateKey, GTakeOpenSSLError());
    }
    return GTakeBIOBytes(bio.get());
}

GOpenSSLX509CertificateImp::GOpenSSLX509CertificateImp(X509* certificate) {
    if (certificate && X509_up_ref(certificate)) certificate_.reset(certificate);
}

GOpenSSLX509CertificateImp::GOpenSSLX509CertificateImp(const GBuffer& pem) {
    const GBIOPtr bio = GMemoryBIO(pem);
    certificate_.reset(PEM_read_bio_X509(bio.get(), nullptr, nullptr, const_cast<char*>("")));
    if (!certificate_) GTakeOpenSSLError();
}

GBuffer GOpenSSLX509CertificateImp::GetPEM() const {
    if (!certificate_) return {};
    const GBIOPtr bio = GMemoryBIO();
    PEM_write_bio_X509(bio.get(), certificate_.get());
    return GTakeBIOBytes(bio.get());
}

const GX509Subject& GOpenSSLX509CertificateImp::GetSubject() {
    if (certificate_ && !subjectRead_) {
        subject_.SetCommonName(GetText(certificate_.get(), NID_commonName));
        subject_.SetOrganisation(GetText(certificate_.get(), NID_organizationName));
        subject_.SetOrganisationalUnit(GetText(certificate_.get(), NID_organizationalUnitName));
        subject_.SetCountry(GetEntry(certificate_.get(), NID_countryName));
        subjectRead_ = true;
    }
    return subject_;
}
