#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

// The bytes of a filter's source one at a time, read in blocks. A copy stands at the same byte, for a clone of the
// source to go on from.
class GBlockReader {
  public:
    static constexpr int32_t kBlockSize = 4096;

    // The next byte, or -1 at the end.
    int Next(GInStream& source) {
        if (cursor_ == block_.GetLength() && !Fill(source)) return -1;
        return block_[cursor_++];
    }
    // Steps back over the byte that Next has just returned.
    void StepBack() { cursor_--; }

    // What is left of the current block, of a new one if that is nothing; empty at the end.
    std::string_view GetRest(GInStream& source) {
        if (cursor_ == block_.GetLength() && !Fill(source)) return {};
        return block_.GetView().substr(cursor_);
    }
    void Drop(int32_t count) { cursor_ += count; }

  private:
    bool Fill(GInStream& source) {
        cursor_ = 0;
        if (source.Read(block_, kBlockSize) > 0) return true;
        block_.SetLength(0);
        return false;
    }

    GBuffer block_;
    int32_t cursor_ = 0;
};
