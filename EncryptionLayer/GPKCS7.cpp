#include "EncryptionLayer/GPKCS7.h"

#include <openssl/err.h>

#include "EncryptionLayer/GCrypt.h"
#include "EncryptionLayer/GOpenSSLKeys.h"
#include "foundation/streams/GInStream.h"

namespace {

constexpr int kSignFlags = PKCS7_DETACHED | PKCS7_BINARY | PKCS7_NOATTR | PKCS7_NOSMIMECAP;

const EVP_MD* FindDigest(const GBuffer& name) {
    if (name == "SHA-1") return EVP_sha1();
    if (name == "SHA-256") return EVP_sha256();
    if (name == "SHA-384") return EVP_sha384();
    if (name == "SHA-512") return EVP_sha512();
    if (name == "RIPEMD-160") return EVP_ripemd160();
    throw GCryptException(kCryptUnsupportedAlgorithm);
}

X509* GetCertificate(const GX509Certificate& certificate) {
    const auto* imp = dynamic_cast<const GOpenSSLX509CertificateImp*>(certificate.Get());
    return imp ? imp->GetCertificate() : nullptr;
}

class GOpenSSLPKCS7Imp : public GPKCS7Imp {
  public:
    GOpenSSLPKCS7Imp(GInStream& content, const GBuffer& digestName, const GPrivateKey& key,
                     const GX509Certificate& signer, const GArray<GX509Certificate>& certificates)
        : content_(content), signer_(signer), certificates_(certificates) {
        ERR_clear_error();
        const EVP_MD* digest = FindDigest(digestName);
        const auto* keyImp = dynamic_cast<const GOpenSSLPrivateKeyImp*>(key.Get());
        if (keyImp && keyImp->GetKey() && GetCertificate(signer)) Sign(digest, keyImp->GetKey());
    }

    GOpenSSLPKCS7Imp(GInStream& content, const GBuffer& der)
        : content_(content), signer_(new GOpenSSLX509CertificateImp()), der_(der.GetData(), der.GetLength()) {
        ERR_clear_error();
        signature_.reset(d2i_PKCS7_bio(GMemoryBIO(der_).get(), nullptr));
        if (!signature_) throw GCryptException(kCryptDecodingError, GTakeOpenSSLError());
        if (PKCS7_type_is_signed(signature_.get()) && !signature_->d.sign) throw GCryptException(kCryptDecodingError);
        TakeCertificates();
    }

    const GBuffer& GetDER() override {
        if (der_.IsEmpty() && signature_) {
            const GBIOPtr bio = GMemoryBIO();
            if (i2d_PKCS7_bio(bio.get(), signature_.get()) == 1) der_ = GTakeBIOBytes(bio.get());
        }
        return der_;
    }

    bool Verify() override {
        if (!signature_) return false;
        content_.Reset();
        const GBIOPtr content = GInStreamBIO(content_);
        const bool holds =
            PKCS7_verify(signature_.get(), nullptr, nullptr, content.get(), nullptr, PKCS7_NOVERIFY) == 1;
        GRethrowStreamFailure(content.get());
        return holds;
    }

    const GX509Certificate& GetSignerCertificate() const override { return signer_; }
    const GArray<GX509Certificate>& GetCertificates() const override { return certificates_; }

  private:
    // Leaves no signature when a step fails.
    void Sign(const EVP_MD* digest, EVP_PKEY* key) {
        GPKCS7Ptr made(PKCS7_sign(nullptr, nullptr, nullptr, nullptr, kSignFlags | PKCS7_PARTIAL));
        if (!made || !PKCS7_sign_add_signer(made.get(), GetCertificate(signer_), key, digest, kSignFlags)) return;
        for (const GX509Certificate& certificate : certificates_) {
            X509* other = GetCertificate(certificate);
            if (other && !PKCS7_add_certificate(made.get(), other)) return;
        }
        content_.Reset();
        const GBIOPtr content = GInStreamBIO(content_);
        const bool isSigned = PKCS7_final(made.get(), content.get(), kSignFlags) == 1;
        GRethrowStreamFailure(content.get());
        if (isSigned) signature_ = std::move(made);
    }

    void TakeCertificates() {
        X509* signer = nullptr;
        if (STACK_OF(X509)* signers = PKCS7_get0_signers(signature_.get(), nullptr, 0)) {
            signer = sk_X509_value(signers, 0);
            if (signer) signer_ = GX509Certificate(new GOpenSSLX509CertificateImp(signer));
            sk_X509_free(signers);
        }
        if (!PKCS7_type_is_signed(signature_.get())) return;
        const STACK_OF(X509)* all = signature_->d.sign->cert;
        for (int i = 0; i < sk_X509_num(all); i++) {
            X509* other = sk_X509_value(all, i);
            if (signer && X509_cmp(signer, other) == 0) continue;
            certificates_.Append(GX509Certificate(new GOpenSSLX509CertificateImp(other)));
        }
    }

    GInStream& content_;
    GX509Certificate signer_;
    GArray<GX509Certificate> certificates_;
    GBuffer der_;
    GPKCS7Ptr signature_;
};

}  // namespace

GPKCS7 GPKCS7::Sign(GInStream& content, const GBuffer& digestName, const GPrivateKey& key,
                    const GX509Certificate& signer, const GArray<GX509Certificate>& certificates) {
    return GPKCS7(new GOpenSSLPKCS7Imp(content, digestName, key, signer, certificates));
}

GPKCS7 GPKCS7::Parse(GInStream& content, const GBuffer& der) {
    return GPKCS7(new GOpenSSLPKCS7Imp(content, der));
}
