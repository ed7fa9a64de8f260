#pragma once

#include <array>

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Runs the RC4 cipher over its source: the same operation encrypts and decrypts. The key holds at least one byte.
class GRC4EnDeCrypt : public GInStream {
  public:
    GRC4EnDeCrypt(GStreamSource source, const GBuffer& key);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    void SetKey();

    GStreamSource _source;
    GBuffer _key;
    std::array<uint8_t, 256> _state;
    uint8_t _x = 0;
    uint8_t _y = 0;
};
