#pragma once

#include "filters/GBlockReader.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// A length byte up to 127 is followed by that many plus one literal bytes, one from 129 on by a byte to repeat 257
// minus the length times; 128, or the end of the source, ends the data.
class GRunLengthDecode : public GInStream {
  public:
    explicit GRunLengthDecode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool DecodeRun(GBuffer& out);

    GStreamSource source_;
    GBlockReader reader_;
    GDecoderOutput output_;
    bool ended_ = false;
};
