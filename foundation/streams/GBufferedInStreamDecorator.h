#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// Reads its source in blocks and can step back over the current block and the one before.
//
// The three blocks change places instead of being copied: the current one, the one before it, and a spare one into
// which the source is read next. After a step back over the boundary, the older block is the current one and the newer
// one waits in the place of the previous.
class GBufferedInStreamDecorator : public GBufferedInStream {
  public:
    GBufferedInStreamDecorator(GStreamSource source, int32_t blockSize)
        : source_(std::move(source)), blockSize_(blockSize) {}

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;
    int32_t Unread(int32_t count) override;
    void Mark() override { sinceMark_ = 0; }
    int32_t ResetToMark() override;

    // The next byte, or -1 at the end: Read for those who go byte by byte.
    int32_t ReadByte() {
        if (position_ == current_.GetLength() && !Refill()) return -1;
        if (sinceMark_ >= 0) ++sinceMark_;
        return current_[position_++];
    }

  private:
    bool Refill();

    GStreamSource source_;
    int32_t blockSize_;
    GBuffer current_;
    GBuffer previous_;
    GBuffer spare_;
    int32_t position_ = 0;  // in the current block
    bool steppedBack_ = false;
    int32_t sinceMark_ = -1;  // bytes delivered since Mark, -1 without a mark
};
