#pragma once

#include <openssl/rc4.h>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// Runs the RC4 cipher over its source: the same operation encrypts and decrypts. An empty key throws GSimpleException
// 2452.
class GRC4EnDeCrypt : public GInStream {
  public:
    GRC4EnDeCrypt(GStreamSource source, const GBuffer& key);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    void SetKey();

    GStreamSource source_;
    GBuffer key_;
    RC4_KEY cipher_;
};
