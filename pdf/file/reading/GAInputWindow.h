#pragma once

#include <cstdint>
#include <cstring>

#include "foundation/memory/GBuffer.h"

class GInStream;

// Looks at the coming bytes of a stream without taking them. Reads ahead in blocks that start small: most objects of a
// file are short, and a reader of the first page should not pay for what lies behind them.
class GAInputWindow {
  public:
    explicit GAInputWindow(GInStream& input) : input_(input) {}

    // The byte at a distance of a few bytes from the current one; -1 behind the end.
    int Peek(int32_t ahead = 0) { return end_ - at_ > ahead || ReadMore(ahead + 1) ? at_[ahead] : -1; }
    void Advance(int32_t count = 1) { at_ += count; }
    // Takes the word when it comes next.
    bool Take(const char* word) {
        const auto length = static_cast<int32_t>(std::strlen(word));
        if ((end_ - at_ < length && !ReadMore(length)) || std::memcmp(at_, word, length) != 0) return false;
        at_ += length;
        return true;
    }

    // The bytes at hand, for loops over many of them; Peek brings the next ones.
    const uint8_t* Begin() const { return at_; }
    const uint8_t* End() const { return end_; }
    void AdvanceTo(const uint8_t* at) { at_ = at; }

    // The number of bytes taken.
    int64_t GetPosition() const { return inputRead_ - (end_ - at_); }

  private:
    bool ReadMore(int32_t needed);

    GInStream& input_;
    GBuffer read_;    // the bytes at hand lie here,
    GBuffer joined_;  // or here when someone looks across two reads
    const uint8_t* at_ = nullptr;
    const uint8_t* end_ = nullptr;
    int64_t inputRead_ = 0;
    int32_t nextRead_ = 1024;
    bool inputEnded_ = false;
};
