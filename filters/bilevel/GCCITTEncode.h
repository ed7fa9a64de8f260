#pragma once

#include "filters/bilevel/GCCITTParameters.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// Encodes rows of 1-bit samples as Group 3 or Group 4 fax data. The whole image is encoded by the first Read. A source
// that ends before Rows rows throws GSimpleException 2453, impossible Columns 2452. Can't be cloned or reset.
class GCCITTEncode : public GInStream {
  public:
    GCCITTEncode(GStreamSource source, const GCCITTParameters& parameters);
    GCCITTEncode(GStreamSource source, int32_t K, bool endOfLine, bool encodedByteAlign, int32_t columns, int32_t rows,
                 bool endOfBlock, bool blackIs1, int32_t damagedRowsBeforeError);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    enum class State { Waiting, Failed, Encoded };

    void Encode();

    GStreamSource source_;
    GCCITTParameters parameters_;
    int32_t rowSize_;
    GBuffer output_;
    int32_t position_ = 0;
    State state_ = State::Waiting;
};
