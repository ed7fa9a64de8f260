#pragma once

#include <cstdint>
#include <memory>

class GBuffer;

// A source of bytes from which the consumer pulls. Files, decoders, ciphers and text readers are all of this kind and
// wrap one another.
//
// Only a result of 0 or less is the end. A stream gives all that it is asked for while it can, so a short Read says
// that it has stopped, but not why: a decoder hands out the good bytes before damage first and throws at the next Read.
// Who must know that it has all of the data asks again, as GReadFully does.
class GInStream {
  public:
    virtual ~GInStream() = default;

    // An independent stream over the same data at the same position, owning all that it needs; null when that can't be
    // had.
    virtual std::unique_ptr<GInStream> Clone() = 0;
    // Replaces out by the next bytes, at most max, and returns their number; -1 with out empty when there are none.
    virtual int32_t Read(GBuffer& out, int32_t max) = 0;
    // Drops the next bytes and returns how many there were. The default reads them.
    virtual int64_t Skip(int64_t count);
    // Back to the start of the data, where the stream can.
    virtual void Reset() = 0;
};

// As Read, but fewer than max bytes are the sound end of the data, and none are 0. When it throws, out holds the bytes
// that came before the failure.
int32_t GReadFully(GInStream& source, GBuffer& out, int32_t max);

// A stream that can go back over what it has just read.
class GBufferedInStream : public GInStream {
  public:
    // Steps back over the last count bytes, as far as they are still held, and returns how many those were.
    virtual int32_t Unread(int32_t count) = 0;
    virtual void Mark() = 0;
    // Returns to the mark and forgets it; answers the distance, or -1 when there is no mark.
    virtual int32_t ResetToMark() = 0;
};
