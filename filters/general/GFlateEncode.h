#pragma once

#include <zlib.h>

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Deflates its source into a zlib stream; an empty source gives no output at all. zlib's failures throw
// GSimpleException 2455.
class GFlateEncode : public GInStream {
  public:
    // Reads the first block of the source at once. Levels outside 0 to 9 count as the nearest of these.
    GFlateEncode(GStreamSource source, int32_t level);
    ~GFlateEncode() override;

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

    // Starts a new stream over what the source still holds. Returns 0, or the source's answer when it has nothing.
    int32_t Restart(int32_t level);

  private:
    enum class State { Reading, SourceExhausted, Finished };

    void End();
    void TakeInput(int32_t count);
    bool Deflate(GBuffer& out, int32_t wanted);
    void DeflateBlock();

    GStreamSource source_;
    GBuffer input_;
    z_stream zlib_{};
    State state_ = State::Finished;
    int32_t level_ = 0;
    GFilterOutput output_;
    int64_t delivered_ = 0;
};
