#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Undoes predictor 2: every sample is stored as its difference from the pixel to the left. Impossible row sizes and
// sample depths throw GSimpleException 2452. Can't be cloned.
class GTIFFPred2Decode : public GInStream {
  public:
    GTIFFPred2Decode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    GStreamSource source_;
    int32_t colors_;
    int32_t bitsPerComponent_;
    int32_t rowSize_;
    GBuffer row_;
    int32_t delivered_ = 0;
    bool ended_ = false;
};
