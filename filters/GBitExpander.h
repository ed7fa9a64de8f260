#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Unpacks samples of 1, 2 or 4 bits into one byte each; other depths pass through unchanged.
class GBitExpander : public GInStream {
  public:
    GBitExpander(GStreamSource source, uint32_t bitsPerSample);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    GStreamSource source_;
    uint32_t bitsPerSample_;
    GBuffer packed_;
    GBuffer pending_;
};
