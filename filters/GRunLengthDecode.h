#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// A length byte up to 127 is followed by that many plus one literal bytes, one from 129 on by a byte to repeat 257
// minus the length times; 128, or the end of the source, ends the data.
class GRunLengthDecode : public GInStream {
  public:
    explicit GRunLengthDecode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool FillBlock();

    GStreamSource source_;
    GBuffer block_;
    int32_t cursor_ = 0;
    GBuffer pending_;
    bool ended_ = false;
};
