#pragma once

#include "filters/GBlockReader.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Writes runs of at most 128 bytes: two equal bytes open a repeat run, three break a literal one. 128 ends the data.
class GRunLengthEncode : public GInStream {
  public:
    explicit GRunLengthEncode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool EncodeRun(GBuffer& out);
    void EncodeRepeat(uint8_t byte, int32_t count, GBuffer& out);

    GStreamSource source_;
    GBlockReader reader_;
    GFilterOutput output_;
    bool finished_ = false;
};
