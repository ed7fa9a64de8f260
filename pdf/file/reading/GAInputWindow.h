#pragma once

#include <cstdint>
#include <cstring>

#include "foundation/memory/GBuffer.h"

class GInStream;

// Looks at the coming bytes of a stream without taking them. Reads ahead in blocks that start small: most objects of a
// file are short, and a reader of the first page should not pay for what lies behind them.
class GAInputWindow {
  public:
    explicit GAInputWindow(GInStream& input) : _input(input) {}

    // The byte at a distance of a few bytes from the current one; -1 behind the end.
    int Peek(int32_t ahead = 0) { return _end - _at > ahead || ReadMore(ahead + 1) ? _at[ahead] : -1; }
    void Advance(int32_t count = 1) { _at += count; }
    // Takes the word when it comes next.
    bool Take(const char* word) {
        const auto length = static_cast<int32_t>(std::strlen(word));
        if ((_end - _at < length && !ReadMore(length)) || std::memcmp(_at, word, length) != 0) return false;
        _at += length;
        return true;
    }

    // The bytes at hand, for loops over many of them; Peek brings the next ones.
    const uint8_t* Begin() const { return _at; }
    const uint8_t* End() const { return _end; }
    void AdvanceTo(const uint8_t* at) { _at = at; }

    // The number of bytes taken.
    int64_t GetPosition() const { return _inputRead - (_end - _at); }

  private:
    bool ReadMore(int32_t needed);

    GInStream& _input;
    GBuffer _read;    // the bytes at hand lie here,
    GBuffer _joined;  // or here when someone looks across two reads
    const uint8_t* _at = nullptr;
    const uint8_t* _end = nullptr;
    int64_t _inputRead = 0;
    int32_t _nextRead = 1024;
    bool _inputEnded = false;
};
