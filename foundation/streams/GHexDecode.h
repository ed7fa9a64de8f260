#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Decodes hexadecimal text. White space is skipped, ">" ends the data (a lone last digit before it counts as the high
// half of a byte, without ">" it is dropped). Behind what precedes anything else, every Read throws GSimpleException
// 2452.
class GHexDecode : public GInStream {
  public:
    explicit GHexDecode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool Decode(GBuffer& out, int32_t wanted);

    GStreamSource source_;
    GBuffer characters_;
    GDecoderOutput output_;
    int high_ = -1;  // a digit that waits for the other half of its byte
    bool ended_ = false;
};
