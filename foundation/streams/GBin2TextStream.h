#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "foundation/text/GString.h"

// Reads text, token by token, out of a byte stream that can step back. A byte-order mark at the start tells the
// encoding; without one it is the given encoding, or the system's when none is given. All texts come composed.
//
// It keeps nothing read ahead: between calls the source stands just behind the last token. The source is borrowed.
class GBin2TextStream : public GInStream {
  public:
    explicit GBin2TextStream(GBufferedInStream& source, GEncoding* encoding = nullptr);

    // The source's bytes as they are. Can't be cloned or reset.
    std::unique_ptr<GInStream> Clone() override { return nullptr; }
    int32_t Read(GBuffer& out, int32_t max) override { return source_.Read(out, max); }
    void Reset() override {}
    int32_t Unread(int32_t count) { return source_.Unread(count); }
    void Mark() { source_.Mark(); }
    int32_t ResetToMark() { return source_.ResetToMark(); }

    // Looks for a byte-order mark again unless the encoding is in use already.
    void SetEncoding(GEncoding* encoding);

    // These answer false when the source was at its end already. A text that is damaged in its encoding comes out
    // empty. A word is what stands between white space; of a line the line end is left out.
    bool ReadWord(GString& out);
    bool ReadLine(GString& out);
    // Up to the first of the separators, which are ASCII. It stays unread.
    bool ReadUntil(const GBuffer& separators, GString& out);
    // At most count UTF-16 units, or bytes in other encodings.
    bool ReadChars(int32_t count, GString& out);
    // A text in double quotes, with backslash escapes. False when the next character is no quote, which then stays
    // unread, or the closing quote is missing.
    bool ReadQuoted(GString& out);
    // Spaces and tabs, and if asked line ends.
    void SkipBlanks(bool alsoLineEnds);

  private:
    void DetectEncoding(GEncoding* encoding);
    bool ConsumeMark(const char* mark);
    void UseEncoding(GEncoding* encoding, bool isSwapped);

    // The next chunk of units, of which UnreadFrom gives back those from an index on.
    int32_t ReadChunk(int32_t count);
    void UnreadFrom(int32_t index);
    uint16_t GetUnit(int32_t index) const;
    void Collect(uint16_t unit);
    void CollectEscape(uint16_t unit);

    GBufferedInStream& source_;
    GEncoding* encoding_ = nullptr;
    int32_t unitSize_ = 1;
    bool isSwapped_ = false;
    GBuffer chunk_;
    GBuffer collected_;
};
