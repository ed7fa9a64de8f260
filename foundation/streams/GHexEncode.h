#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// Writes every byte of its source as two lowercase hexadecimal digits, and ">" at the end if asked to.
class GHexEncode : public GInStream {
  public:
    GHexEncode(GStreamSource source, bool endMarker);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    GStreamSource source_;
    GBuffer scratch_;
    char pendingDigit_ = 0;
    bool ended_ = false;
    bool endMarker_;
};
