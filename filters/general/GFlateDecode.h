#pragma once

#include <zlib.h>

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Inflates a zlib stream. Truncated data ends where it ends. Behind what precedes damage, every Read throws
// GSimpleException 2455.
class GFlateDecode : public GInStream {
  public:
    explicit GFlateDecode(GStreamSource source);
    ~GFlateDecode() override;

    // Decodes again from the start up to this stream's position: costly, don't clone for every read.
    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    enum class State { NotStarted, Running, Ended };

    void Start();
    void End();
    bool Refill();
    bool Inflate(GBuffer& out, int32_t wanted);
    void InflateBlock();

    GStreamSource source_;
    GBuffer input_;
    z_stream zlib_{};
    State state_ = State::NotStarted;
    GDecoderOutput output_;
    int64_t delivered_ = 0;
};
