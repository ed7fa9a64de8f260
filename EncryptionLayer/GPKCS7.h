#pragma once

#include "EncryptionLayer/GPrivateKey.h"
#include "EncryptionLayer/GX509Certificate.h"
#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GInStream;

class GPKCS7Imp : public GRefCount {
  public:
    // Empty when signing failed.
    virtual const GBuffer& GetDER() = 0;
    // True if the content is what was signed and the signature belongs to the signer's certificate. Says nothing of
    // whether that certificate deserves trust.
    virtual bool Verify() = 0;
    virtual const GX509Certificate& GetSignerCertificate() const = 0;
    virtual const GArray<GX509Certificate>& GetCertificates() const = 0;
};

// A detached signature over a content stream, which must outlive it. What the stream throws comes out of Sign and
// Verify.
class GPKCS7 : public GSharedObject<GPKCS7Imp> {
  public:
    using GSharedObject::GSharedObject;

    // digestName is "SHA-1", "SHA-256", "SHA-384", "SHA-512" or "RIPEMD-160"; another one throws GCryptException. Any
    // other failure leaves a signature with an empty DER, for the caller to test; GTakeOpenSSLError says why.
    static GPKCS7 Sign(GInStream& content, const GBuffer& digestName, const GPrivateKey& key,
                       const GX509Certificate& signer, const GArray<GX509Certificate>& certificates);
    // Throws GCryptException for bytes that are no signature.
    static GPKCS7 Parse(GInStream& content, const GBuffer& der);

    const GBuffer& GetDER() const { return (*this)->GetDER(); }
    bool Verify() const { return (*this)->Verify(); }
};
