#pragma once

#include <cstdint>

class GBuffer;

// A sink of bytes.
class GOutStream {
  public:
    virtual ~GOutStream() = default;

    // Takes all bytes or throws; returns their number.
    virtual int32_t Write(const GBuffer& bytes) = 0;
    // Moves the place of writing by delta and returns the distance really moved: 0 in a stream that can't.
    virtual int64_t Seek(int64_t /*delta*/) { return 0; }
    virtual void Rewind() {}
    // Passes on what is held back. Call it before the stream is destroyed: a destructor can't report a failure.
    virtual void Flush() {}
};
