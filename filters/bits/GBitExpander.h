#pragma once

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Unpacks samples of 1, 2 or 4 bits into one byte each; other depths pass through unchanged.
class GBitExpander : public GInStream {
  public:
    GBitExpander(GStreamSource source, uint32_t bitsPerSample);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    static constexpr int32_t kBlockSize = 65536;

    GStreamSource source_;
    uint32_t bitsPerSample_;
    GBuffer packed_;
    GFilterOutput output_;
};

// The same for count samples of 1, 2 or 4 bits in memory.
void GUnpackSamples(const uint8_t* packed, uint32_t bitsPerSample, int32_t count, uint8_t* samples);
