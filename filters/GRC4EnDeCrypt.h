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

    GStreamSource source_;
    GBuffer key_;
    std::array<uint8_t, 256> state_;
    uint8_t x_ = 0;
    uint8_t y_ = 0;
};
