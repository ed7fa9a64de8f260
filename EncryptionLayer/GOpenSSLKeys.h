#pragma once

#include "EncryptionLayer/GOpenSSL.h"
#include "EncryptionLayer/GPrivateKey.h"
#include "EncryptionLayer/GX509Certificate.h"

// Keys and certificates as OpenSSL holds them. Either may be empty; an empty one has empty texts.

class GOpenSSLPrivateKeyImp : public GPrivateKeyImp {
  public:
    GOpenSSLPrivateKeyImp() = default;
    explicit GOpenSSLPrivateKeyImp(GKeyPtr key) : key_(std::move(key)) {}
    // Throws GCryptException when the text holds no key that the pass phrase opens.
    GOpenSSLPrivateKeyImp(const GBuffer& pem, const GBuffer& passPhrase);

    GBuffer GetPEM(const GBuffer& passPhrase) const override;
    EVP_PKEY* GetKey() const { return key_.get(); }

  private:
    GKeyPtr key_;
};

class GOpenSSLX509CertificateImp : public GX509CertificateImp {
  public:
    GOpenSSLX509CertificateImp() = default;
    explicit GOpenSSLX509CertificateImp(GX509Ptr certificate) : certificate_(std::move(certificate)) {}
    // Shares the certificate with whoever else holds it.
    explicit GOpenSSLX509CertificateImp(X509* certificate);
    // Empty when the text holds no certificate.
    explicit GOpenSSLX509CertificateImp(const GBuffer& pem);

    GBuffer GetPEM() const override;
    const GX509Subject& GetSubject() override;
    X509* GetCertificate() const { return certificate_.get(); }

  private:
    GX509Ptr certificate_;
    GX509Subject subject_;
    bool subjectRead_ = false;
};
