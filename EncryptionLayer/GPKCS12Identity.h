#pragma once

#include "EncryptionLayer/GPrivateKey.h"
#include "EncryptionLayer/GX509Certificate.h"

class GPathName;

// Who signs: a certificate and its private key.
class GPKCS12Identity {
  public:
    // With an empty certificate and an empty key.
    GPKCS12Identity();

    // Reads both from a PKCS#12 file. Failures throw exceptions of code 2450 that name the file.
    static GPKCS12Identity Load(const GPathName& path, const GBuffer& passPhrase);

    const GX509Certificate& GetCertificate() const { return certificate_; }
    const GPrivateKey& GetPrivateKey() const { return privateKey_; }

  private:
    GX509Certificate certificate_;
    GPrivateKey privateKey_;
};
