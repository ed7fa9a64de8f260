#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Applies predictor 2, see GTIFFPred2Decode. Can't be cloned or reset.
class GTIFFPred2Encode : public GInStream {
  public:
    GTIFFPred2Encode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent);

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
