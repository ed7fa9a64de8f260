#pragma once

#include <cstdint>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/memory/GBuffer.h"

// Turns components in the ranges of a colour space back into samples as an image stores them.
class GOImageSamplePacker {
  public:
    // 1 to 16 bits.
    GOImageSamplePacker(const GOColorSpaceResource& space, int32_t bitsPerComponent);

    // The samples of one pixel, high bits first, padded to whole bytes. Valid until the next call.
    const GBuffer& Pack(const GArray<double>& components);

  private:
    GODecodeRanges ranges_;
    int32_t bits_;
    GBuffer packed_;
};
