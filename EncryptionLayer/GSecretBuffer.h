#pragma once

#include "foundation/memory/GBuffer.h"

// A password's bytes, which are wiped before their memory goes back to the pool.
class GSecretBuffer {
  public:
    GSecretBuffer() = default;
    explicit GSecretBuffer(const GBuffer& bytes) : bytes_(bytes.GetData(), bytes.GetLength()) {}
    GSecretBuffer(const GSecretBuffer& other) : GSecretBuffer(other.bytes_) {}
    GSecretBuffer& operator=(GSecretBuffer other) {
        bytes_.Swap(other.bytes_);
        return *this;
    }
    ~GSecretBuffer();

    // A copy of them is no longer wiped.
    const GBuffer& GetBytes() const { return bytes_; }

  private:
    GBuffer bytes_;
};
