#pragma once

#include <memory>

#include "foundation/streams/GOutStream.h"

class GEncoding;
class GString;

// Writes text into a byte stream in one encoding. UTF-16 begins with a byte-order mark, which is written at once.
class GText2BinStream : public GOutStream {
  public:
    GText2BinStream(std::unique_ptr<GOutStream> sink, GEncoding* encoding);

    int32_t Write(const GBuffer& bytes) override { return sink_->Write(bytes); }
    void WriteText(const GString& text);
    // Passes on what the sink still holds, and its failures.
    void Flush() override;

  private:
    std::unique_ptr<GOutStream> sink_;
    GEncoding* encoding_;
};
