#pragma once

#include <memory>

#include "foundation/streams/GOutStream.h"

class GEncoding;
class GString;

// Writes text into a byte stream in one encoding. UTF-16 begins with a byte-order mark, which is written at once.
class GText2BinStream {
  public:
    GText2BinStream(std::unique_ptr<GOutStream> sink, GEncoding* encoding);

    void WriteText(const GString& text);
    // Passes on what the sink still holds, and its failures.
    void Flush();

  private:
    std::unique_ptr<GOutStream> sink_;
    GEncoding* encoding_;
};
