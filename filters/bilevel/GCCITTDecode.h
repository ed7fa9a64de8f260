#pragma once

#include <memory>

#include "filters/bilevel/GCCITTParameters.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Decodes Group 3 and Group 4 fax data into rows of 1-bit samples. A row that can't be completed repeats the last good
// one; a code that doesn't exist throws GSimpleException 2458, impossible Columns 2452. Can't be cloned.
class GCCITTDecode : public GInStream {
  public:
    GCCITTDecode(GStreamSource source, const GCCITTParameters& parameters);
    GCCITTDecode(GStreamSource source, int32_t K, bool endOfLine, bool encodedByteAlign, int32_t columns, int32_t rows,
                 bool endOfBlock, bool blackIs1, int32_t damagedRowsBeforeError);
    ~GCCITTDecode() override;

    // The pixels of a row, whatever the image is said to have.
    int32_t GetWidth() const { return parameters_.Columns; }

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    class Decoder;

    GStreamSource source_;
    GCCITTParameters parameters_;
    int32_t rowSize_;
    std::unique_ptr<Decoder> decoder_;
    GDecoderOutput output_;
};
