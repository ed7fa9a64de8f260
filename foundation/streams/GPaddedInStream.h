#pragma once

#include <cstdint>
#include <memory>

#include "foundation/streams/GInStream.h"

// Another stream from its start, followed by as many pad bytes as make its length a multiple of the block size.
class GPaddedInStream : public GInStream {
  public:
    GPaddedInStream(std::unique_ptr<GInStream> source, uint32_t blockSize, uint8_t padByte);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    std::unique_ptr<GInStream> source_;
    uint64_t delivered_ = 0;
    uint32_t blockSize_;
    uint8_t padByte_;
};
