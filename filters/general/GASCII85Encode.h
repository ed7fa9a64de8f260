#pragma once

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Writes its source as one unbroken run of base-85 text that ends with "~>".
class GASCII85Encode : public GInStream {
  public:
    explicit GASCII85Encode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool EncodeBlock(GBuffer& out);

    GStreamSource source_;
    GBuffer block_;
    GFilterOutput output_;
    bool ended_ = false;
};
