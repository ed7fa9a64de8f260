#pragma once

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Delivers the samples of an image of less than 8 bits as one byte each, without the bits that fill up the last byte of
// a row. Deeper samples pass through unchanged. An impossible row size throws GSimpleException 2452.
class GImageBitExpander : public GInStream {
  public:
    // size is the image's width and height.
    GImageBitExpander(GStreamSource source, const int32_t size[2], int32_t colors, int32_t bitsPerComponent);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool ExpandRow(GBuffer& out);

    GStreamSource source_;
    int32_t size_[2];
    int32_t colors_;
    int32_t bitsPerComponent_;
    int32_t rowSize_;
    GBuffer packed_;
    GFilterOutput output_;
};
