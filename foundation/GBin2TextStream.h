#pragma once

#include <cstdint>

#include "foundation/GBuffer.h"
#include "foundation/GString.h"

class GBufferedInStream;

// Reads text, token by token, out of a byte stream that can step back. A byte-order mark at the start tells the
// encoding; without one it is the given encoding, or the system's when none is given. All texts come composed.
//
// It keeps nothing read ahead: between calls the source stands just behind the last token. The source is borrowed.
class GBin2TextStream {
  public:
    explicit GBin2TextStream(GBufferedInStream& source, GEncoding* encoding = nullptr);

    // Looks for a byte-order mark again unless the encoding is in use already.
    void SetEncoding(GEncoding* encoding);

    // These answer false when the source was at its end already. A text that is damaged in its encoding comes out
    // empty. A word is what stands between white space; of a line the line end is left out.
    bool ReadWord(GString& out);
    bool ReadLine(GString& out);
    // Up to the first of the separators, given in the stream's encoding, which stays unread.
    bool ReadUntil(const GBuffer& separators, GString& out);
    bool ReadChars(int32_t count, GString& out);
    // A text in double quotes, with backslash escapes. False when the next character is no quote, which then stays
    // unread, or the closing quote is missing.
    bool ReadQuoted(GString& out);
    // Skips spaces and tabs, and if asked line ends.
    void SkipBlanks(bool alsoLineEnds);
    // Steps back over the text that was read last.
    void UnreadText(const GBuffer& text);

  private:
    void DetectEncoding(GEncoding* encoding);
    void SetUnits(GEncoding* encoding, bool swap);
    bool ConsumeMark(const char* mark);
    int32_t ReadUnits(int32_t count);
    int32_t GetUnit(int32_t index) const;
    void CollectUnit(int32_t unit);
    GBuffer MakeSet(const char* characters) const;
    int32_t FindInSet(const GBuffer& set, bool wanted) const;
    void AssignCollected(GString& out) const;

    GBufferedInStream& source_;
    GEncoding* encoding_ = nullptr;
    int32_t unitSize_ = 1;
    bool swap_ = false;
    GBuffer whiteSpace_;
    GBuffer blanks_;
    GBuffer lineEnds_;
    GBuffer chunk_;
    GBuffer collected_;
};
