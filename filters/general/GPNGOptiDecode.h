#pragma once

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Undoes the PNG predictors (10 to 15): each row begins with a byte that names its filter, so one class serves them
// all. An unknown one throws GSimpleException 2457, an impossible row size 2452. Can't be cloned.
class GPNGOptiDecode : public GInStream {
  public:
    GPNGOptiDecode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool DecodeRows(GBuffer& out, int32_t wanted);

    GStreamSource source_;
    int32_t rowSize_;
    int32_t pixelSize_;
    GBuffer filtered_;
    GBuffer above_;
    GFilterOutput output_;
    bool damaged_ = false;
};
