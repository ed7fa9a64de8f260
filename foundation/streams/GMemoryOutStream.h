#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"

// Appends to a buffer that outlives it.
class GMemoryOutStream : public GOutStream {
  public:
    explicit GMemoryOutStream(GBuffer& target) : target_(target) {}
    int32_t Write(const GBuffer& bytes) override {
        target_ += bytes;
        return bytes.GetLength();
    }

  private:
    GBuffer& target_;
};
