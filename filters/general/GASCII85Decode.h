#pragma once

#include "filters/GBlockReader.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Decodes base-85 text up to "~>" or the end of the source. Characters that don't belong there throw GSimpleException
// 2452, a last group of a single character 2453.
class GASCII85Decode : public GInStream {
  public:
    explicit GASCII85Decode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool DecodeGroup(GBuffer& out);
    int32_t ReadGroup(uint8_t (&digits)[5]);
    void ExpectEndMarker();

    GStreamSource source_;
    GBlockReader reader_;
    GDecoderOutput output_;
    bool ended_ = false;
};
