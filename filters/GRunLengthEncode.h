#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Writes runs of at most 128 bytes: two equal bytes open a repeat run, three break a literal one. 128 ends the data.
class GRunLengthEncode : public GInStream {
  public:
    explicit GRunLengthEncode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    int NextByte();
    void EncodeRun(GBuffer& out);
    void EncodeRepeat(GBuffer& out, uint8_t byte, int count);

    GStreamSource source_;
    GBuffer block_;
    int32_t cursor_ = 0;
    GBuffer pending_;
    bool finished_ = false;
};
